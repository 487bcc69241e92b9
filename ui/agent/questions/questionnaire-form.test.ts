/*
 * Checks the steps from what a model asks to what the form shows: reading loose input, giving each
 * question a first answer, and spreading the questions over pages. The paging cases build
 * well-formed requests directly, while the other tests go through the readers with input that is
 * partly malformed.
 */
import { expect, test } from 'vitest';
import type { QuestionnaireField, QuestionnaireRequest } from '../tools/questions.ts';
import { readPlan, readQuestionnaire } from '../tools/read-questions.ts';
import { questionnaireDefaults, questionnairePages } from './questionnaire-form.ts';

/**
 * Ids start from 0 again in each section, which does no harm here because paging looks at the
 * number of fields alone.
 */
const withSections = (...sizes: number[]): QuestionnaireRequest => ({
  title: 'Look',
  sections: sizes.map((size, section) => ({
    heading: `Section ${section}`,
    fields: Array.from({ length: size }, (_, id): QuestionnaireField => ({ id: `${id}`, type: 'text', label: 'Why?' })),
  })),
});

// Sizes per section go in, pages come out. For `[0, 6]` the empty section drops out and the one
// left is cut into 4 and 2. For `[9, 1]` the 9 exceeds the limit of 8, so all ten questions run
// together as 4, 4 and 2, without headings.
test.each([
  ['a section a page', [5, 3], ['Section 0: 5', 'Section 1: 3']],
  ['empty sections don’t count', [0, 6], ['4', '2']],
  ['one section in pieces', [6], ['4', '2']],
  ['a section that is too long for a page', [9, 1], ['4', '4', '2']],
  ['nothing to ask', [0], ['0']],
])('pages: %s', (_, sizes, pages) => {
  const shown = questionnairePages(withSections(...sizes)).map(({ heading, fields }) =>
    heading ? `${heading}: ${fields.length}` : `${fields.length}`,
  );
  expect(shown).toEqual(pages);
});

test('whatever a model asks becomes questions that have an answer to begin with', () => {
  const tones = ['info', { value: 'ok', label: 'All is well' }, 7, null];
  // A default may name an option by its label, as in `best`. A field whose id is missing or
  // already taken goes by its label, and one with neither id nor label is dropped.
  const questionnaire = readQuestionnaire({
    title: { text: 'Look' },
    sections: [
      'nonsense',
      { heading: null },
      {
        fields: [
          { id: 'tone', type: 'single_select', label: 'Tone', options: tones },
          { id: 'best', type: 'single_select', label: 'Best', options: tones, default: 'All is well' },
          { id: 'all', type: 'multi_select', label: 'All', options: tones, default: ['ok', 'gone'] },
          { id: 'some', type: 'multi_select', label: 'Some', options: tones },
          { id: 'none', type: 'single_select', label: 'No options' },
          { id: 'icon', type: 'boolean', label: 'Icon', default: 'yes' },
          { type: 'text', label: 'Anything else?', default: 'No' },
          { id: 'unnamed', type: 'text' },
          { type: 'text' },
          { id: 'tone', type: 'text', label: 'Tone of voice' },
        ],
      },
    ],
  });
  // The title came as an object, not as text, so a general one takes its place.
  expect(questionnaire.title).toBe('A few questions');
  // Ten fields went in and nine answers come out. `gone` is no option and falls away, and `'yes'`
  // is no boolean, so `icon` starts as false.
  expect(questionnaireDefaults(questionnaire)).toEqual({
    tone: 'info',
    best: 'ok',
    all: ['ok'],
    some: [],
    none: '',
    icon: false,
    'Anything else?': 'No',
    unnamed: '',
    'Tone of voice': '',
  });
});

test('each step of a plan keeps its number', () => {
  // The cast lets steps through that the type forbids. The second has no title and is named by its
  // position.
  const steps = ['Draw', { detail: 'In red.' }, { title: 'Check', detail: ['a', 'b'] }] as never;
  expect(readPlan({ title: 'A card', steps }).steps).toEqual([
    { title: 'Draw', detail: '' },
    { title: 'Step 2', detail: 'In red.' },
    { title: 'Check', detail: '' },
  ]);
});
