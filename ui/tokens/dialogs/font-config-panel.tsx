/*
 * Edits a font configuration in a dialog: remote stylesheets in one section, local font faces in
 * the other. The panel keeps no draft. Each keystroke, addition or removal builds a new
 * `FontConfig` from the current one and passes it to `onChange`, and the caller must hand it back
 * as `config` for the change to show. “Done” therefore just closes, and there is nothing to
 * cancel. Row keys are kept beside the lists, because the entries have no identity of their own.
 */
import './font-config-panel.css';
import { Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import type { FontConfig, FontFace } from '../../../common/tokens/font-config.ts';
import { Button, Heading, Icon, ModalDialog, TextInput, useRowKeys } from '../../kit/kit.ts';
import { FontFaceFields } from './font-face-fields.tsx';

interface FontConfigPanelProps {
  config: FontConfig;
  /** Where font files may lie, from the project's folder. */
  folder: string | undefined;
  onChange: (config: FontConfig) => void;
  onClose: () => void;
}

/**
 * A template that is cloned for each new face, so that no two faces share the nested `sources`
 * array with each other or with this constant. The empty family makes the new face show as “Face
 * 1”, “Face 2” and so on until a name is typed.
 */
const NEW_FACE: FontFace = {
  family: '',
  weight: '400',
  style: 'normal',
  display: 'swap',
  sources: [{ path: '', format: 'woff2' }],
};

export function FontConfigPanel({ config, folder, onChange, onClose }: FontConfigPanelProps) {
  const { imports, faces } = config;
  // Both of these start from the `config` of this render and replace one list, leaving the other
  // as it was. Two calls before the next render would both start from the old `config`, and the
  // later one would win, so make one call per event.
  const changeImports = (changed: FontConfig['imports']) => onChange({ ...config, imports: changed });
  const changeFaces = (changed: FontFace[]) => onChange({ ...config, faces: changed });
  // The index would not do as a key: after a removal, the rows below would take over the inputs of
  // their neighbors. An address or family would not do either, as it changes while it is typed and
  // may be empty or occur twice.
  const importRows = useRowKeys(imports.length);
  const faceRows = useRowKeys(faces.length);
  const removeImport = (index: number) => {
    // The hook is given just the length of the list and can't tell from it which row went. So the
    // key is dropped by hand, together with the entry: of three rows, removing index 1 must leave
    // the keys of the first and the third.
    importRows.dropKey(index);
    changeImports(imports.toSpliced(index, 1));
  };
  const removeFace = (index: number) => {
    // The same pairing as for imports: without it, the fields of a later face would be drawn under
    // the key of the removed one.
    faceRows.dropKey(index);
    changeFaces(faces.toSpliced(index, 1));
  };
  return (
    <ModalDialog
      title="Fonts"
      onClose={onClose}
      footer={
        <Button size="small" onClick={onClose}>
          Done
        </Button>
      }
    >
      <div className="token-dialog font-config-panel">
        <Section
          title="Remote imports"
          hint={
            <>
              Stylesheet URLs for hosted fonts. Family stacks still come from your <code>fontFamily</code> tokens.
            </>
          }
          add="Add import"
          onAdd={() => changeImports([...imports, { url: '' }])}
        >
          {imports.length === 0 && <p className="font-config-panel__empty">No remote imports yet.</p>}
          {imports.map(({ url }, index) => (
            <div key={importRows.keys[index]} className="font-config-panel__row">
              <TextInput
                className="font-config-panel__code"
                size="small"
                type="url"
                autoFocus={!url}
                aria-label={`Address of import ${index + 1}`}
                placeholder="https://fonts.example.com/css2?family=Inter"
                value={url}
                onChange={(event) => changeImports(imports.with(index, { url: event.target.value }))}
              />
              <Button variant="ghost" size="small" onClick={() => removeImport(index)}>
                Remove
              </Button>
            </div>
          ))}
        </Section>
        <Section
          title="Local faces"
          hint={
            <>
              Use brand-relative file paths such as <code>fonts/BrandSans-Regular.woff2</code>.
              {folder && (
                <>
                  {' '}
                  That file lies in <code>{folder}</code>.
                </>
              )}
            </>
          }
          add="Add face"
          onAdd={() => changeFaces([...faces, structuredClone(NEW_FACE)])}
        >
          {faces.length === 0 && <p className="font-config-panel__empty">No local faces yet.</p>}
          {faces.map((face, index) => (
            <FontFaceFields
              key={faceRows.keys[index]}
              face={face}
              title={face.family.trim() || `Face ${index + 1}`}
              onChange={(changed) => changeFaces(faces.with(index, changed))}
              onRemove={() => removeFace(index)}
            />
          ))}
        </Section>
      </div>
    </ModalDialog>
  );
}

interface SectionProps {
  title: string;
  hint: ReactNode;
  /**
   * The text on the button that calls `onAdd`.
   */
  add: string;
  onAdd: () => void;
  children: ReactNode;
}

function Section({ title, hint, add, onAdd, children }: SectionProps) {
  return (
    <section className="font-config-panel__section">
      <header className="font-config-panel__head">
        <Heading level="h3" size="subsection" className="font-config-panel__title">
          {title}
        </Heading>
        <Button variant="tertiary" size="small" leadingIcon={<Icon icon={Plus} size="small" />} onClick={onAdd}>
          {add}
        </Button>
        <p className="dialog-field__hint">{hint}</p>
      </header>
      {children}
    </section>
  );
}
