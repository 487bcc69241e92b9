/*
 * Turns notes pinned to elements into the text that the agent is sent: one prompt for a batch,
 * another for a single small edit. Both draw on the same helpers, which name the story and its
 * file, indent the designer's words and add a hint when the element belongs to a component inside
 * the one on show. Nothing is sent from here, and an empty string means that there is nothing to
 * ask.
 */
import { titleKey } from '../../../common/canvas/protocol.ts';
import { type CanvasNote, readyNotes } from '../frame/notes.ts';

/** What the agent is asked about elements that the designer pinned. Empty when there is nothing to ask. */

/** For several notes at once: only those that are ready take part. */
export function pinnedNotesPrompt(notes: CanvasNote[]): string {
  const ready = readyNotes(notes);
  if (ready.length === 0) return '';
  const names = new Set(ready.map(({ componentName }) => componentName));
  return [
    `I've pinned notes on ${[...names].join(', ')} in the preview canvas. Apply these changes:`,
    '',
    ...ready.map((note, place) => `${place + 1}. ${noteBlock(note)}`),
    '',
    'Each note names the element it is pinned to. Change the component and its styles to match,',
    'keep using design tokens rather than literal values, and leave anything I did not mention alone.',
  ].join('\n');
}

/**
 * Doesn't look at `sentAt`: only blank text gives the empty string.
 */
export function quickFixPrompt(note: CanvasNote): string {
  if (!note.text.trim()) return '';
  const hint = innerComponentHint(note);
  return [
    `Quick fix from the preview canvas, on ${placeOf(note)},`,
    `element ${note.label} (selector: \`${note.selector}\`):`,
    '',
    indentedText(note),
    '',
    ...(hint ? [hint, ''] : []),
    'Make just this change, as small as it can be: edit the rule or markup behind that element, keep using',
    'design tokens rather than literal values, and leave everything else alone. Run your usual checks on',
    'what you touched, then stop — no questions first, no other improvements.',
    'Do not call present_plan for this: it is a small edit. Only if it truly meets your rules for a plan',
    '(more than two files, new tokens or dependencies, restructured variants or markup, focus/ARIA/keyboard',
    'changes) present one as usual.',
  ].join('\n');
}

function noteBlock(note: CanvasNote): string {
  const hint = innerComponentHint(note);
  // The hint has two lines, so the `m` flag is needed to indent both under the item's number.
  return [
    `${placeOf(note)}, element ${note.label}`,
    `   selector: \`${note.selector}\``,
    ...(hint ? [hint.replace(/^/gm, INDENT)] : []),
    indentedText(note),
  ].join('\n');
}

/** A note on a button in a card is about the card, and would otherwise change every button there is. */
export function innerComponentHint({ componentName, components = [] }: CanvasNote): string {
  const [inner] = components;
  // Compared by key, so “Date Picker” and “DatePicker” count as one component and get no hint.
  const isItself = (name: string) => titleKey(name) === titleKey(componentName);
  if (!inner || isItself(inner)) return '';
  // With ['Button', 'Card'] on Card, Card itself renders the button. With ['Button'] alone, the
  // button comes from the story.
  const where = components.some(isItself)
    ? `where ${componentName} renders it (or where the story passes it in)`
    : 'where the story renders it or passes it in';
  return [
    `This element is a ${inner} inside ${componentName}. Unless the note asks to change ${inner} itself, change how it is used`,
    `${where} — its props, such as size or variant — not ${inner}'s own styles or API.`,
  ].join('\n');
}

const INDENT = '   ';
/**
 * Runs of line breaks shrink to one, so a blank line in a note can't split its list item.
 */
const indentedText = ({ text }: CanvasNote) => `${INDENT}${text.trim().replace(/\n+/g, `\n${INDENT}`)}`;
const placeOf = ({ componentName, storyName, importPath }: CanvasNote) =>
  `${componentName} — “${storyName}” story (${importPath})`;
