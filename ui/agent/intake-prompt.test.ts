/*
 * Pins the wording of the request that the intake sends to the agent. One test compares a whole
 * prompt, with its parts in order. The table after it looks only at the last line, where it shows
 * whether the agent may still ask questions.
 */
import { expect, test } from 'vitest';
import { buildIntakePrompt } from './intake-prompt.ts';
import type { QuestionnaireRequest } from './tools/questions.ts';

/**
 * Values and labels differ, so an answer that was passed on without its label would show.
 */
const options = [
  { value: 'a', label: 'Small' },
  { value: 'b', label: 'Large' },
];
const questionnaire: QuestionnaireRequest = {
  title: 'Card',
  sections: [
    { fields: [{ id: 'size', type: 'single_select', label: 'Size?', options }] },
    {
      fields: [
        { id: 'sizes', type: 'multi_select', label: 'Others?', options },
        { id: 'none', type: 'multi_select', label: 'None?', options },
        { id: 'link', type: 'boolean', label: 'Link?' },
        { id: 'more', type: 'text', label: 'More?' },
      ],
    },
  ],
};

test('a request says what was settled, in the words that the designer saw', () => {
  // `none` and `more` are empty and leave no line, whereas `link: false` is an answer and reads
  // "no".
  const answers = { size: 'b', sizes: ['a', 'b'], none: [], link: false, more: ' ' };
  const given = { artifactKind: 'recipe', focus: 'variant', detail: ' Calmer ', questionnaire, answers } as const;
  expect(buildIntakePrompt('change', 'Checkout', { ...given, why: 'It shouts', imageCount: 2 })).toBe(
    `Change the Checkout recipe.

What they want to change: Add a new variant
In their words: Calmer

The user attached 2 reference images. Treat them as the design reference for appearance.

They answered:
- Size? Large
- Others? Small, Large
- Link? no

Why they want this: It shouts

---
Record why they want this in the spec, as the rationale behind the decision. It is not a build instruction.

These answers come from an intake that the user has filled in already: do not call present_questionnaire.`,
  );
});

// Words of one's own and a skipped questionnaire add no closing instruction. A focus does, and a
// Figma selection brings its own, which names the spec or the recipe YAML depending on the mode.
test.each([
  ['the user’s own words alone leave room for questions', 'change', { detail: 'Calmer' }, 'In their words: Calmer'],
  ['so does a skipped questionnaire', 'new', { questionnaire, answers: null }, 'Create a Card component.'],
  ['a focus is an answer', 'change', { focus: 'appearance' }, /do not call present_questionnaire\.$/],
  ['a design answers for a component', 'new', { figmaSelection: 'Frame' }, /Do not call .*the spec's decisions\.$/],
  ['and for a recipe', 'recipe', { figmaSelection: 'Frame' }, /Do not call .*the recipe YAML's decisions\.$/],
] as const)('%s', (_, mode, answers, end) => {
  // A string has to be the whole last line, while a pattern only has to match within it.
  const lines = buildIntakePrompt(mode, 'Card', answers).split('\n');
  expect(lines.at(-1)).toEqual(typeof end === 'string' ? end : expect.stringMatching(end));
});
