/*
 * Draws the fields of one font face, with a row for each of its source files. It holds no values
 * itself: an edit of a field or a source goes up through `onChange` as a whole new face, and the
 * owner of the list puts it in place. Removing the face is left to that owner, while sources are
 * added and removed here.
 */
import { Plus } from 'lucide-react';
import type { FontFace } from '../../../common/tokens/font-config.ts';
import { Button, Icon, TextInput, useRowKeys } from '../../kit/kit.ts';
import { DialogField } from './dialog-field.tsx';

interface FontFaceFieldsProps {
  face: FontFace;
  /**
   * The family, or a numbered name while that is blank. It changes as the user types, so it serves
   * as a label and not as a key.
   */
  title: string;
  onChange: (face: FontFace) => void;
  onRemove: () => void;
}

/**
 * The names must be keys of `FontFace` that hold text, as one input is drawn for each and writes
 * back under the same name. `as const` keeps them as literals, which lets `face[name]` type-check.
 * The family field takes the focus when it is drawn for a face without a family, as a newly added
 * one is.
 */
const FIELDS = [
  { name: 'family', label: 'Family', placeholder: 'Brand Sans' },
  { name: 'weight', label: 'Weight', placeholder: '400' },
  { name: 'style', label: 'Style', placeholder: 'normal' },
  { name: 'display', label: 'Display', placeholder: 'swap' },
] as const;

export function FontFaceFields({ face, title, onChange, onRemove }: FontFaceFieldsProps) {
  const { sources } = face;
  // A change to one source passes through two copies, the list and the face around it. Editing the
  // path of source 1 keeps its format, the other sources and the family.
  const changeSources = (changed: FontFace['sources']) => onChange({ ...face, sources: changed });
  // Each face has its own set of keys for its sources, apart from the keys that the panel keeps
  // for the faces.
  const { keys, dropKey } = useRowKeys(sources.length);
  const removeSource = (index: number) => {
    // Goes together with the shorter list, so that the sources after the removed one keep their
    // inputs. The last source can be removed too, which leaves an empty list and the button that
    // adds one.
    dropKey(index);
    changeSources(sources.toSpliced(index, 1));
  };
  return (
    <fieldset className="font-config-panel__face" aria-label={title}>
      <div className="font-config-panel__row">
        <span className="font-config-panel__face-title">{title}</span>
        <Button variant="ghost" size="small" onClick={onRemove}>
          Remove
        </Button>
      </div>
      <div className="font-config-panel__fields">
        {FIELDS.map(({ name, label, placeholder }) => (
          <DialogField key={name} label={label}>
            {(control) => (
              <TextInput
                {...control}
                size="small"
                autoFocus={name === 'family' && !face.family}
                placeholder={placeholder}
                value={face[name] ?? ''}
                onChange={(event) => onChange({ ...face, [name]: event.target.value })}
              />
            )}
          </DialogField>
        ))}
      </div>
      <span className="font-config-panel__sources-title">Sources</span>
      {sources.map((source, index) => (
        <div key={keys[index]} className="font-config-panel__row">
          <TextInput
            className="font-config-panel__code"
            size="small"
            aria-label={`Path of source ${index + 1}`}
            placeholder="fonts/BrandSans-Regular.woff2"
            value={source.path}
            onChange={(event) => changeSources(sources.with(index, { ...source, path: event.target.value }))}
          />
          <TextInput
            className="font-config-panel__format"
            size="small"
            aria-label={`Format of source ${index + 1}`}
            placeholder="woff2"
            value={source.format ?? ''}
            onChange={(event) => changeSources(sources.with(index, { ...source, format: event.target.value }))}
          />
          <Button variant="ghost" size="small" onClick={() => removeSource(index)}>
            Remove
          </Button>
        </div>
      ))}
      <Button
        className="font-config-panel__add-source"
        variant="ghost"
        size="small"
        leadingIcon={<Icon icon={Plus} size="small" />}
        onClick={() => changeSources([...sources, { path: '', format: 'woff2' }])}
      >
        Add source
      </Button>
    </fieldset>
  );
}
