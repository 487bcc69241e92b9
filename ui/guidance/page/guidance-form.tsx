/*
 * Draws the guidance document as a form that holds no state itself. An edit goes up through
 * `onChange` as a partial document with the one top-level key that changed, and shows once the new
 * draft comes down. Nested groups are merged here before they are sent, and lists are sent whole.
 * Removing a row is the exception: it goes by its place to `removeRow` in the draft module, next
 * to the `restoreRow` that undoes it.
 */
import type { SystemGuidance } from '../../../common/project/system-guidance.ts';
import { TextInput } from '../../kit/kit.ts';
import { removeRow } from '../guidance-draft.ts';
import { GrowingText } from './growing-text.tsx';
import { PairList } from './pair-list.tsx';
import { Field, Section } from './section.tsx';
import { SizeScale } from './size-scale.tsx';

export interface GuidanceFormProps {
  draft: SystemGuidance;
  /**
   * Partial at the top level only: under its key, a group or list comes complete, with the
   * untouched parts included. A receiver can therefore replace the value of that key and need not
   * merge deeper.
   */
  onChange: (change: Partial<SystemGuidance>) => void;
}

export function GuidanceForm({ draft, onChange }: GuidanceFormProps) {
  // Either group may be missing from a draft. The fields below read them with `?.`, and spreading
  // undefined adds nothing, so the first edit creates the group.
  const { conventions, accessibility } = draft;
  // Keeps the other conventions. With `{ sizes: ['sm'] }` in the draft, an edit of the events
  // sends `{ sizes: ['sm'], events: '…' }`; without the spread, the sizes would be lost.
  const setConventions = (change: SystemGuidance['conventions']) =>
    onChange({ conventions: { ...conventions, ...change } });
  // The same merge for the accessibility group. Both setters start from the draft of the current
  // render, so a handler that has to change two fields of a group should pass them in one call; of
  // two calls, the second would carry the old value of the first field.
  const setAccessibility = (change: SystemGuidance['accessibility']) =>
    onChange({ accessibility: { ...accessibility, ...change } });
  // The `name` and `text` given to a `PairList` must be the property names of its rows, such as
  // `principle` and `guidance`, because rows are read and written by them. A cleared field sends
  // an empty string, not undefined.
  return (
    <>
      <Section
        title="Intent"
        hint="What this design system is for, who consumes it, and the feel it aims at — written for a contributor (human or agent) who has never seen it before."
      >
        <GrowingText
          aria-label="Intent"
          rows={3}
          placeholder="e.g. A dense, motion-minimal system for data-heavy internal tools…"
          value={draft.intent}
          onText={(intent) => onChange({ intent })}
        />
      </Section>
      <Section title="Principles" hint="Named principles with the guidance that makes each one actionable.">
        <PairList
          name="principle"
          text="guidance"
          rows={draft.principles}
          placeholders={{
            principle: 'Principle — e.g. Dense over airy',
            guidance: 'Guidance — e.g. Prefer compact spacing; reach for spacing.2/spacing.3 before spacing.4+.',
          }}
          onChange={(principles) => onChange({ principles })}
          onRemove={(place) => removeRow('principles', place)}
        />
      </Section>
      <Section
        title="API Conventions"
        hint="Declared, not just prompted — the size scale is checked against generated specs."
      >
        <Field label="Size scale">
          {(id) => <SizeScale id={id} sizes={conventions?.sizes} onChange={(sizes) => setConventions({ sizes })} />}
        </Field>
        <LineField
          label="Events"
          placeholder="past-tense — changed, dismissed; never onChanging"
          value={conventions?.events}
          onText={(events) => setConventions({ events })}
        />
        <LineField
          label="Controlled pattern"
          placeholder="controlled-with-uncontrolled-fallback"
          value={conventions?.controlled}
          onText={(controlled) => setConventions({ controlled })}
        />
        <LineField
          label="Naming"
          placeholder="PascalCase nouns; sub-components ParentChild (AccordionItem)"
          value={conventions?.naming}
          onText={(naming) => setConventions({ naming })}
        />
      </Section>
      <Section
        title="Accessibility Baseline"
        hint="The system-wide floor. Component specs may tighten it, never loosen it."
      >
        <LineField
          label="Conformance target"
          placeholder="WCAG 2.2 AA"
          value={accessibility?.conformance}
          onText={(conformance) => setAccessibility({ conformance })}
        />
        <Field label="Focus">
          {(id) => (
            <GrowingText
              id={id}
              placeholder="Focus-visible ring via --focus-ring tokens; never outline:none without replacement."
              value={accessibility?.focus}
              onText={(focus) => setAccessibility({ focus })}
            />
          )}
        </Field>
        <Field label="Announcements">
          {(id) => (
            <GrowingText
              id={id}
              placeholder="assertive only for errors that block the user's task."
              value={accessibility?.announcements}
              onText={(announcements) => setAccessibility({ announcements })}
            />
          )}
        </Field>
      </Section>
      <Section title="Decisions" hint="System-level choices and the reasoning that should travel with them.">
        <PairList
          name="decision"
          text="rationale"
          rows={draft.decisions}
          placeholders={{
            decision: 'Decision — e.g. 4px spacing grid',
            rationale: 'Rationale — e.g. Matches the icon grid and keeps density consistent across platforms.',
          }}
          onChange={(decisions) => onChange({ decisions })}
          onRemove={(place) => removeRow('decisions', place)}
        />
      </Section>
    </>
  );
}

interface LineFieldProps {
  label: string;
  placeholder: string;
  /**
   * Undefined when the document lacks the field, which then shows as empty.
   */
  value: string | undefined;
  /**
   * Gets the full text at each change, not only when the field is left.
   */
  onText: (text: string) => void;
}

/**
 * The single-line counterpart to a labelled `GrowingText`. The default of `value` keeps the input
 * controlled from its first render; passing undefined would make React treat it as uncontrolled
 * until the first edit. The id comes from `Field`, so that the label belongs to this input.
 */
function LineField({ label, placeholder, value = '', onText }: LineFieldProps) {
  return (
    <Field label={label}>
      {(id) => (
        <TextInput
          id={id}
          size="small"
          placeholder={placeholder}
          value={value}
          onChange={(event) => onText(event.currentTarget.value)}
        />
      )}
    </Field>
  );
}
