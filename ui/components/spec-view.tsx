import './spec-view.css';
import { ScrollText } from 'lucide-react';
import { useMemo, useState } from 'react';
import { strangeSizes } from '../../common/specs/size-scale.ts';
import { parseSpecForDisplay } from '../../common/specs/spec-source.ts';
import { validateYaml } from '../../common/text/yaml-validation.ts';
import { Button, EmptyState } from '../kit/kit.ts';
import { HoldText } from './spec/editable-text.tsx';
import { SpecDocument } from './spec/spec-document.tsx';
import { InvalidYamlNotice, SpecNotice, UnsavedNotice } from './spec/spec-notices.tsx';
import { SpecViewHeader, type SpecViewMode } from './spec/spec-view-header.tsx';
import { SpecYamlView } from './spec/spec-yaml-view.tsx';
import { UnsavedTexts, unsavedTexts } from './spec/unsaved-texts.ts';
import type { UnsavedSpec } from './spec-saving.ts';

export const SPEC_EMPTY_DESCRIPTION =
  'The spec is the framework-agnostic description of this component — what it does, the design decisions behind it, and how it behaves. Corvalen reads the spec when regenerating or refining the component, so the reasoning travels with the code.';

export interface SpecViewProps {
  /** The YAML source. */
  spec: string;
  /** Whether the component has been written. */
  hasComponent: boolean;
  componentName?: string;
  /** Takes the whole source after an edit, and the one that the edit was made in. Without it the spec can only be read. */
  onSpecChange?: (spec: string, before: string) => void;
  /** Takes a request to the agent, in plain language. */
  onAiEdit?: (request: string) => void;
  /** The sizes that the design system allows. */
  sizeScale?: readonly string[] | undefined;
  editingDisabled?: boolean;
  /** Why the file doesn't hold all of `spec`. */
  unsaved?: Omit<UnsavedSpec, 'text'> | null;
  onSaveAgain?: () => void;
  /** Gives up what couldn't be saved. */
  onDropEdits?: () => void;
}

export function SpecView({ hasComponent, componentName, ...rest }: SpecViewProps) {
  if (rest.spec.trim() !== '') return <FilledSpecView componentName={componentName} {...rest} />;
  return (
    <div className="spec-view">
      <SpecViewHeader componentName={componentName} />
      <EmptyState
        size="large"
        icon={ScrollText}
        title="No spec yet"
        description={
          hasComponent
            ? "This component doesn't have a spec on disk. Use the prompt to ask Corvalen to regenerate it with a spec."
            : SPEC_EMPTY_DESCRIPTION
        }
      />
    </div>
  );
}
SpecView.displayName = 'SpecView';

function FilledSpecView({
  spec: newest,
  componentName,
  sizeScale,
  unsaved = null,
  onSaveAgain,
  onDropEdits,
  ...editing
}: Omit<SpecViewProps, 'hasComponent'>) {
  const [mode, setMode] = useState<SpecViewMode>('doc');
  const [spec, setSpec] = useState(newest);
  const [isTyping, setIsTyping] = useState(false);
  if (!isTyping && spec !== newest) setSpec(newest);
  const parsed = useMemo(() => parseSpecForDisplay(spec), [spec]);
  const sizes = parsed.ok && strangeSizes(parsed.spec, sizeScale);
  const problems = useMemo(() => validateYaml(spec, { requireMapping: true }), [spec]);
  const whyUnsaved = useMemo(() => (unsaved ? unsavedTexts(spec, unsaved) : {}), [spec, unsaved]);
  const { onSpecChange, editingDisabled = false } = editing;
  // A save refuses such a spec with the same list.
  const isExplained = unsaved && problems.every(({ message }) => unsaved.reason.includes(message));
  return (
    <div className="spec-view">
      <SpecViewHeader
        componentName={componentName}
        mode={mode}
        onModeChange={setMode}
        editing={!onSpecChange ? 'read-only' : editingDisabled ? 'locked' : 'editable'}
        isUnsaved={unsaved !== null}
      />
      {unsaved && (
        <UnsavedNotice
          reason={unsaved.reason}
          hasClash={unsaved.hasClash}
          isDisabled={editingDisabled}
          onSaveAgain={onSaveAgain}
          onDropEdits={onDropEdits}
        />
      )}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll the region that has the focus. */}
      <section className="spec-view__body" aria-label="Spec" tabIndex={0}>
        {parsed.ok && problems.length > 0 && !isExplained && <InvalidYamlNotice problems={problems} />}
        {sizes && <SpecNotice variant="info">{sizes}</SpecNotice>}
        {mode === 'raw' && <SpecYamlView text={spec} problems={problems} />}
        {mode === 'doc' && parsed.ok && (
          // What was begun for one component doesn't go to the next.
          <HoldText value={setIsTyping}>
            <UnsavedTexts value={whyUnsaved}>
              <SpecDocument key={componentName} {...editing} spec={parsed.spec} source={spec} />
            </UnsavedTexts>
          </HoldText>
        )}
        {mode === 'doc' && !parsed.ok && (
          <SpecNotice
            variant="error"
            className="spec-notice--code"
            heading="Couldn't parse this spec as YAML"
            action={
              <Button variant="secondary" size="small" inverted onClick={() => setMode('raw')}>
                Show raw YAML
              </Button>
            }
          >
            {parsed.error}
          </SpecNotice>
        )}
      </section>
    </div>
  );
}
