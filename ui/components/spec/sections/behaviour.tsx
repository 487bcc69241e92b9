/** How the component answers its users, whatever they use it with. */
import { Accessibility, Keyboard, Workflow } from 'lucide-react';
import { toDisplayText } from '../../../../common/specs/value-text.ts';
import { fieldsOf, isRecord } from '../../../../common/values/records.ts';
import { TableCell } from '../../../kit/kit.ts';
import { Chips, Code, Each, SpecTable, Subtitle } from '../spec-parts.tsx';
import { type SectionAiEdit, SectionWithAi, SpecSection } from '../spec-section.tsx';
import { type AccessibilityView, entryName, toText } from '../spec-values.ts';

/**
 * Entries are `unknown` because nothing has checked their shape by this point; they are narrowed
 * only while being drawn.
 */
export interface BehaviourSectionProps {
  states: readonly unknown[];
  interactions?: readonly unknown[];
  aiEdit?: SectionAiEdit;
}

/**
 * Either list may be empty, and its subtitle then goes with it. The section itself is returned
 * even when both are, so a caller that wants no empty section has to decide that beforehand.
 */
export function BehaviourSection({ states, interactions = [], aiEdit }: BehaviourSectionProps) {
  // An interaction reads as trigger, then ` · when ` and the guard, then ` → ` and the effect.
  // `toText` only decides whether guard and effect appear; the words shown come from
  // `toDisplayText` and `effectText`. The separators sit inside the conditional spans, so a
  // missing part leaves no stray arrow.
  return (
    <SectionWithAi icon={Workflow} title="Behaviour" aiEdit={aiEdit}>
      {states.length > 0 && (
        <>
          <Subtitle>States</Subtitle>
          <Chips of={states}>{(state, position) => entryName(state, position, 'state')}</Chips>
        </>
      )}
      {interactions.length > 0 && (
        <>
          <Subtitle>Interactions</Subtitle>
          <ul className="spec-entries">
            <Each of={interactions.map(fieldsOf)}>
              {({ trigger, guard, effect }) => (
                <li>
                  {toDisplayText(trigger)}
                  {toText(guard) && <span className="spec-entries__aside">{` · when ${toDisplayText(guard)}`}</span>}
                  {toText(effect) && <span className="spec-entries__effect">{` → ${effectText(effect)}`}</span>}
                </li>
              )}
            </Each>
          </ul>
        </>
      )}
    </SectionWithAi>
  );
}
BehaviourSection.displayName = 'BehaviourSection';

/**
 * Flattens a record by one level: `{ state, focus }` becomes `state: …, focus: …` in the order of
 * its keys. Nested values are left to `toDisplayText`. BehaviourSection calls this only once
 * `toText` has found something in the effect.
 */
function effectText(effect: unknown): string {
  if (!isRecord(effect)) return toDisplayText(effect);
  return Object.entries(effect)
    .map(([key, value]) => `${key}: ${toDisplayText(value)}`)
    .join(', ');
}

export interface KeyboardSectionProps {
  keyboard: readonly unknown[];
  aiEdit?: SectionAiEdit;
}

/**
 * `count` is the number of raw entries, and each of them becomes a row, even one that lacks `key`
 * or `action`. Both cells are always drawn, which keeps every row in line with the two column
 * headings.
 */
export function KeyboardSection({ keyboard, aiEdit }: KeyboardSectionProps) {
  return (
    <SectionWithAi icon={Keyboard} title="Keyboard" count={keyboard.length} aiEdit={aiEdit}>
      <SpecTable label="Keyboard" columns={['Key', 'Action']} rows={keyboard.map(fieldsOf)}>
        {({ key, action }) => (
          <>
            <TableCell>
              <kbd className="spec-key">{toDisplayText(key)}</kbd>
            </TableCell>
            <TableCell>{toDisplayText(action)}</TableCell>
          </>
        )}
      </SpecTable>
    </SectionWithAi>
  );
}
KeyboardSection.displayName = 'KeyboardSection';

/**
 * Takes a prepared view instead of raw entries, so the section tests lengths and truthiness
 * directly and needs no conversion. It has no `aiEdit`, unlike the other two sections.
 */
export interface AccessibilitySectionProps {
  accessibility: AccessibilityView;
}

export function AccessibilitySection({ accessibility }: AccessibilitySectionProps) {
  // The lists are read through `.length` without a fallback, so the view must supply all four,
  // empty where there is nothing to tell.
  const { aria, focus, announcements, reducedMotion, contrast, notes } = accessibility;
  // Each block disappears when its part is empty. Role and attributes bring their own leading
  // space, so either can be missing without leaving a gap. For announcements, `filter(Boolean)`
  // removes a missing trigger or message before joining: both give `trigger → message`, one alone
  // stands without an arrow. The notes close the section without a subtitle.
  return (
    <SpecSection icon={Accessibility} title="Accessibility">
      {aria.length > 0 && (
        <>
          <Subtitle>ARIA</Subtitle>
          <ul className="spec-entries">
            <Each of={aria}>
              {({ element, role, attributes, rationale }) => (
                <li>
                  {element && <Code>{element}</Code>}
                  <span className="spec-entries__element">
                    {role && ` role="${role}"`}
                    {attributes && ` ${attributes}`}
                  </span>
                  {rationale && <p className="spec-note">{rationale}</p>}
                </li>
              )}
            </Each>
          </ul>
        </>
      )}
      {focus.length > 0 && (
        <>
          <Subtitle>Focus</Subtitle>
          <TextEntries texts={focus} />
        </>
      )}
      {announcements.length > 0 && (
        <>
          <Subtitle>Announcements</Subtitle>
          <ul className="spec-entries">
            <Each of={announcements}>
              {({ trigger, message, politeness }) => (
                <li>
                  {[trigger, message].filter(Boolean).join(' → ')}
                  {politeness && (
                    <>
                      {' '}
                      <Code>{politeness}</Code>
                    </>
                  )}
                </li>
              )}
            </Each>
          </ul>
        </>
      )}
      {reducedMotion && (
        <p className="spec-paragraph">
          <strong>Reduced motion:</strong> {reducedMotion}
        </p>
      )}
      {contrast && (
        <p className="spec-paragraph">
          <strong>Contrast:</strong> {contrast}
        </p>
      )}
      {notes.length > 0 && <TextEntries texts={notes} />}
    </SpecSection>
  );
}
AccessibilitySection.displayName = 'AccessibilitySection';

/**
 * Shared by the focus entries and the notes. The strings are rendered as React text, so markup in
 * them shows up as plain characters. An empty array would still leave an empty list element, which
 * is why both callers check the length first.
 */
function TextEntries({ texts }: { texts: readonly string[] }) {
  return (
    <ul className="spec-entries">
      <Each of={texts}>{(text) => <li>{text}</li>}</Each>
    </ul>
  );
}
