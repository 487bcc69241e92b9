import { expect, test } from 'vitest';
import type { CanvasA11yViolation } from '../../../common/canvas/protocol.ts';
import type { CanvasNote } from '../frame/notes.ts';
import { standInStory } from '../frame/stand-in-story.ts';
import { pinnedNotesPrompt, quickFixPrompt } from './note-requests.ts';
import { a11yFixPrompt, makeAdjustablePrompt } from './story-requests.ts';

/**
 * Ready to send unless told otherwise: it has text and was never sent. `more` is spread last, so
 * it can override any default, `sentAt` included.
 */
const noteOn = (componentName: string, text: string, more: Partial<CanvasNote> = {}): CanvasNote => ({
  id: text,
  selector: '.label',
  label: 'span.label “Save”',
  text,
  storyId: 'story',
  storyName: 'Primary',
  componentName,
  importPath: `src/${componentName}.stories.tsx`,
  sentAt: null,
  ...more,
});

test('notes go together, each with its element, and only those that are ready', () => {
  // Three of the five are ready: the first was sent before and the third is blank. The prompt
  // numbers what is left, so the fourth note becomes item 2.
  const notes = [
    noteOn('Button', 'Sent before', { sentAt: 1 }),
    noteOn('Button', ' More room\n\n\non both sides\n'),
    noteOn('Card', ' \n '),
    noteOn('Card', 'Smaller', { components: ['Button', 'Card'] }),
    noteOn('Button', 'Bolder', { components: ['Button'] }),
  ];
  // Only the note on Card gets the hint, because its first component is Button. The last note also
  // lists Button first, but is pinned on Button itself.
  expect(pinnedNotesPrompt(notes)).toBe(`I've pinned notes on Button, Card in the preview canvas. Apply these changes:

1. Button — “Primary” story (src/Button.stories.tsx), element span.label “Save”
   selector: \`.label\`
   More room
   on both sides
2. Card — “Primary” story (src/Card.stories.tsx), element span.label “Save”
   selector: \`.label\`
   This element is a Button inside Card. Unless the note asks to change Button itself, change how it is used
   where Card renders it (or where the story passes it in) — its props, such as size or variant — not Button's own styles or API.
   Smaller
3. Button — “Primary” story (src/Button.stories.tsx), element span.label “Save”
   selector: \`.label\`
   Bolder

Each note names the element it is pinned to. Change the component and its styles to match,
keep using design tokens rather than literal values, and leave anything I did not mention alone.`);
  // Just the note that was sent before, so none is ready and there is no prompt.
  expect(pinnedNotesPrompt(notes.slice(0, 1))).toBe('');
});

test('a quick fix asks for one small change', () => {
  // Card is missing from `components` here, so the hint points to the story as the place where the
  // button is used. The line break and the space around the text are trimmed.
  expect(
    quickFixPrompt(noteOn('Card', '\nSmaller ', { components: ['Button'] })),
  ).toBe(`Quick fix from the preview canvas, on Card — “Primary” story (src/Card.stories.tsx),
element span.label “Save” (selector: \`.label\`):

   Smaller

This element is a Button inside Card. Unless the note asks to change Button itself, change how it is used
where the story renders it or passes it in — its props, such as size or variant — not Button's own styles or API.

Make just this change, as small as it can be: edit the rule or markup behind that element, keep using
design tokens rather than literal values, and leave everything else alone. Run your usual checks on
what you touched, then stop — no questions first, no other improvements.
Do not call present_plan for this: it is a small edit. Only if it truly meets your rules for a plan
(more than two files, new tokens or dependencies, restructured variants or markup, focus/ARIA/keyboard
changes) present one as usual.`);
  expect(quickFixPrompt(noteOn('Card', ' \n'))).toBe('');
  // The title of its stories spells it differently.
  expect(quickFixPrompt(noteOn('Date Picker', 'x', { components: ['DatePicker'] }))).not.toContain('inside');
});

test('a story that ignores its args is to take them', () => {
  expect(makeAdjustablePrompt(standInStory('All Sizes'))).toBe(
    `The "All Sizes" story (export AllSizes in src/components/Button/Button.stories.tsx) has a render() that ignores args, so it can't be adjusted in the canvas.
Keep what it shows, but make it take args: render from \`args\` (spreading them onto the component where it makes sense) and move the values it hardcodes into \`args\`, with argTypes for any that pick from a set of options.
Do not change the component itself.`,
  );
});

test('an accessibility fault names every story that has it, and some of its elements', () => {
  // Only '#a' has a summary, so one run covers both an element with a second line and elements
  // without. The null impact is to read as “minor”.
  const violation = (id: string, targets: string[]): CanvasA11yViolation => ({
    id,
    impact: null,
    help: 'Buttons must have text',
    helpUrl: 'https://rules.test/button-name',
    description: 'Ensures that buttons have text',
    nodes: targets.map((target) => ({
      target,
      html: '<button>',
      failureSummary: target === '#a' ? 'Fix one:\n  no text' : '',
    })),
  });
  const result = (storyName: string, violations: CanvasA11yViolation[]) => {
    return { storyId: standInStory(storyName).id, storyName, violations, passCount: 0, incompleteCount: 0 };
  };
  // Violations are matched by rule id and not by object, so the separate 'button-name' of Ghost
  // counts as well.
  const clicked = violation('button-name', ['#a', '#b', '#c', '#d']);
  // The contrast rule and the story without violations must leave no trace in the prompt. “Gone”
  // is absent from the index passed below: it is still named, but adds no path.
  const results = [
    result('Primary', [clicked, violation('contrast', ['#x'])]),
    result('Fine', []),
    result('Ghost', [violation('button-name', ['#e', '#f', '#g'])]),
    result('Gone', [clicked]),
  ];
  // Eleven elements fail (4 + 3 + 4) and the first six are shown, which ends the list at '#f'.
  // Primary and Ghost share a file, so its path appears once. The line break in the summary
  // becomes a space in front of the two already there, hence three spaces before “no text”.
  expect(
    a11yFixPrompt(clicked, results, [standInStory('Ghost'), standInStory('Primary')]),
  ).toBe(`Fix this accessibility violation found by axe-core in the preview canvas (minor impact):
- Rule: button-name — Buttons must have text (https://rules.test/button-name)
- Ensures that buttons have text
- Fails in: "Primary", "Ghost", "Gone" (src/components/Button/Button.stories.tsx)
- Failing elements:
  - \`#a\`: <button>
    Fix one:   no text
  - \`#b\`: <button>
  - \`#c\`: <button>
  - \`#d\`: <button>
  - \`#e\`: <button>
  - \`#f\`: <button>
Fix the component (not just the story) so the rule passes in every story, using design tokens for any visual change.`);
});
