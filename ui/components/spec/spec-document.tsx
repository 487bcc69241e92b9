/*
 * Lays a parsed spec out as an article of sections in a fixed order and leaves out those with
 * nothing to show. The loosely typed values are first brought into lists and views, which the
 * sections then draw. Changes leave by two ways: an edit by hand is applied to the source text and
 * goes to `onSpecChange`, and a request to the agent becomes a sentence for `onAiEdit`. The edited
 * spec is not kept here, so the owner has to pass a matching `spec` and `source` back in.
 */
import './spec-document.css';
import { Braces } from 'lucide-react';
import { useState } from 'react';
import type { Document } from 'yaml';
import { namedEntries } from '../../../common/specs/named-entries.ts';
import { editSpec, setDecisionField, setTopLevelText } from '../../../common/specs/spec-source.ts';
import { toDisplayText, toJson } from '../../../common/specs/value-text.ts';
import { fieldsOf } from '../../../common/values/records.ts';
import { Badge, Heading } from '../../kit/kit.ts';
import { EditableText } from './editable-text.tsx';
import { AccessibilitySection, BehaviourSection, KeyboardSection } from './sections/behaviour.tsx';
import { CompositionSection, EventsSection, PropsSection, StructureSection } from './sections/interface.tsx';
import { DecisionsSection, IntentSection, UsageSection } from './sections/reasoning.tsx';
import { type SectionAiEdit, SpecSection } from './spec-section.tsx';
import {
  filledList,
  KNOWN_SPEC_KEYS,
  normalizeAccessibility,
  normalizeUsage,
  SPEC_STATUS_BADGES,
  toText,
} from './spec-values.ts';

export interface SpecDocumentProps {
  spec: Record<string, unknown>;
  /** The text that `spec` was read from. */
  source: string;
  /** Takes the whole text after an edit, and the one that the edit was made in. */
  onSpecChange?: (source: string, before: string) => void;
  /** Takes a request to the agent. */
  onAiEdit?: (request: string) => void;
  editingDisabled?: boolean;
}

export function SpecDocument({ spec, source, onSpecChange, onAiEdit, editingDisabled = false }: SpecDocumentProps) {
  // Called below with a section's title, it gives that section its part of the shared state.
  const aiEdit = useAiEdit(spec, onAiEdit, editingDisabled);
  // Undefined without `onSpecChange`, so each `edit && …` below is undefined too and the sections
  // turn read-only. The change is made in the `source` of this render, which goes along as the
  // text before it, so the receiver can tell what the edit was based on.
  const edit =
    onSpecChange && ((change: (document: Document) => void) => onSpecChange(editSpec(source, change), source));

  // Fields of the result are read below without a check, so `fieldsOf` has to give a record even
  // when the spec has no `api`.
  const api = fieldsOf(spec.api);
  // Both spellings are read. If a spec has both, `behaviour` wins unless it is null, and the two
  // are not merged.
  const behaviour = fieldsOf(spec.behaviour ?? spec.behavior);
  // Anything but a string counts as no intent. The section still appears when editing is possible,
  // so that an intent can be written.
  const intent = typeof spec.intent === 'string' ? spec.intent : '';
  const usage = normalizeUsage(spec.usage);
  // This and the lists below are tested for truth before their section is drawn, so `filledList`
  // decides which sections appear.
  const decisions = filledList(spec.decisions);
  const uses = filledList(fieldsOf(spec.composition).uses);
  const props = filledList(namedEntries(api.props));
  const events = filledList(namedEntries(api.events));
  const regions = filledList(namedEntries(fieldsOf(spec.structure).regions));
  // States and interactions share one section, which appears when either has entries; missing
  // states are then passed as an empty list.
  const states = filledList(namedEntries(behaviour.states));
  const interactions = filledList(behaviour.interactions);
  const keyboard = filledList(spec.keyboard);
  const accessibility = normalizeAccessibility(spec.accessibility);
  // Keys that the format does not know get raw sections at the end. A new section here needs its
  // key in `KNOWN_SPEC_KEYS`, or its value is shown twice; a key listed there without a section is
  // not shown at all.
  const others = Object.entries(spec).filter(([key]) => !KNOWN_SPEC_KEYS.includes(key));
  return (
    <article className="spec-document">
      <DocumentHeader
        spec={spec}
        onSave={edit && ((text) => edit((document) => setTopLevelText(document, 'description', text)))}
        editingDisabled={editingDisabled}
      />
      {(edit || intent.trim()) && (
        <IntentSection
          intent={intent}
          onSave={edit && ((text) => edit((document) => setTopLevelText(document, 'intent', text)))}
          editingDisabled={editingDisabled}
        />
      )}
      {usage && <UsageSection usage={usage} />}
      {decisions && (
        <DecisionsSection
          decisions={decisions}
          onSaveField={
            edit && ((position, field, text) => edit((document) => setDecisionField(document, position, field, text)))
          }
          editingDisabled={editingDisabled}
        />
      )}
      {uses && <CompositionSection uses={uses} />}
      {props && <PropsSection props={props} aiEdit={aiEdit('Props')} />}
      {events && <EventsSection events={events} aiEdit={aiEdit('Events')} />}
      {regions && <StructureSection regions={regions} aiEdit={aiEdit('Structure')} />}
      {(states || interactions) && (
        <BehaviourSection states={states ?? []} interactions={interactions} aiEdit={aiEdit('Behaviour')} />
      )}
      {keyboard && <KeyboardSection keyboard={keyboard} aiEdit={aiEdit('Keyboard')} />}
      {accessibility && <AccessibilitySection accessibility={accessibility} />}
      {others.map(([key, value]) => (
        <ExtraKeySection key={key} name={key} value={value} />
      ))}
    </article>
  );
}
SpecDocument.displayName = 'SpecDocument';

/** One section at a time asks what the agent shall change. */
function useAiEdit(
  spec: Record<string, unknown>,
  onAiEdit: ((request: string) => void) | undefined,
  disabled: boolean,
): (scope: string) => SectionAiEdit | undefined {
  // The title of the section whose prompt is open, or null. A single value is what keeps two
  // prompts from being open together.
  const [open, setOpen] = useState<string | null>(null);
  const name = toText(spec.name);
  // Gives undefined without `onAiEdit`, which leaves the sections without their button.
  return (scope) =>
    onAiEdit && {
      scope,
      isEditing: open === scope,
      // With "Props" open, a click in Events sets "Events" and so closes the other prompt; a
      // second click there sets null.
      onToggleEdit: () => setOpen(open === scope ? null : scope),
      onCancel: () => setOpen(null),
      onSubmit: (request) => {
        // Closes the prompt before the request goes out. For the scope "Props", the name "Card"
        // and the request "add a size", the agent gets "Update the Props section of the Card spec:
        // add a size"; without a name it reads "of this spec".
        setOpen(null);
        onAiEdit(`Update the ${scope} section of ${name ? `the ${name} spec` : 'this spec'}: ${request}`);
      },
      disabled,
    };
}

interface DocumentHeaderProps {
  spec: Record<string, unknown>;
  onSave?: (description: string) => void;
  editingDisabled: boolean;
}

function DocumentHeader({ spec, onSave, editingDisabled }: DocumentHeaderProps) {
  // The keys count, not their values: an empty `description` still gets its field. With neither
  // key there is no header, even when editing is possible.
  if (!('name' in spec || 'description' in spec)) return null;
  const name = toText(spec.name);
  // Trimmed before it is looked up, so blanks around a status do not cost it its colour; one
  // without an entry in `SPEC_STATUS_BADGES` is neutral. It stands beside the name and is not
  // shown without one.
  const status = typeof spec.status === 'string' && spec.status.trim();
  const description = toDisplayText(spec.description);
  return (
    <header className="spec-document__header">
      {name && (
        <div className="spec-document__title">
          <Heading level="h2" className="spec-document__name">
            {name}
          </Heading>
          {status && (
            <Badge size="extra-small" variant={SPEC_STATUS_BADGES[status] ?? 'neutral'} inverted>
              {status}
            </Badge>
          )}
        </div>
      )}
      {onSave ? (
        <div className="spec-document__description">
          <EditableText
            value={description}
            onSave={onSave}
            multiline
            ariaLabel="description"
            placeholder="Add a one-line description of this component…"
            inputClassName="spec-document__input"
            disabled={editingDisabled}
          />
        </div>
      ) : (
        description && <p className="spec-document__description">{description}</p>
      )}
    </header>
  );
}

export interface ExtraKeySectionProps {
  name: string;
  value: unknown;
}

/** What the format has no place for is shown as it is. */
export function ExtraKeySection({ name, value }: ExtraKeySectionProps) {
  // A string is shown directly, as JSON would put it in quotes and write its line breaks as
  // escapes.
  return (
    <SpecSection icon={Braces} title={name}>
      <pre className="spec-raw">{typeof value === 'string' ? value : toJson(value, 2)}</pre>
    </SpecSection>
  );
}
ExtraKeySection.displayName = 'ExtraKeySection';
