/*
 * Pins down how loosely written spec values are brought into a fixed shape and how texts and YAML
 * are prepared for display. The tables pair an input with the view expected of it, undefined
 * standing for nothing to show. The single tests cover cases that a table would hide, such as a
 * value that contains itself or a key that spans two lines.
 */
import { expect, test } from 'vitest';
import { toDisplayText } from '../../../common/specs/value-text.ts';
import { reflow } from './reflow.ts';
import { attributesText, normalizeAccessibility, normalizeDecision, normalizeUsage } from './spec-values.ts';
import { highlightYamlLines } from './yaml-lines.ts';

// `test.for` passes a row as one argument, hence the destructuring below; `%j` puts the first
// item, the input, into the test's title.
test.for([
  [null, undefined],
  ['A sentence', undefined],
  [{ do: [], avoid: [null, {}, ' '] }, undefined],
  [['one', 2, ' '], { do: ['one', '2'], avoid: [] }],
  [
    { do: 'one', avoid: { description: 'steps', instead: 'Stepper', rationale: 'order' } },
    { do: ['one'], avoid: [{ situation: 'steps', instead: 'Stepper', why: 'order' }] },
  ],
  [{ avoid: 'long labels' }, { do: [], avoid: [{ situation: 'long labels' }] }],
])('usage %j', ([value, expected]) => {
  // `toEqual` ignores keys that are undefined, so "long labels" also matches a view that carries
  // an undefined `instead` or `why`.
  expect(normalizeUsage(value)).toEqual(expected);
});

/**
 * The empty view; rows spread it and replace only the lists that they fill. Input under keys
 * outside these four is expected among the notes, as "zoom: 200" shows.
 */
const NOTHING = { aria: [], focus: [], announcements: [], notes: [] };

test.for([
  [undefined, undefined],
  [{ aria: [null], announcements: {}, focus: '' }, undefined],
  ['Works with a keyboard', { ...NOTHING, notes: ['Works with a keyboard'] }],
  [['one', ' two '], { ...NOTHING, notes: ['one', 'two'] }],
  [
    { notes: 'one', zoom: 200, targets: { min: 24 } },
    { ...NOTHING, notes: ['one', 'zoom: 200', 'targets: {"min":24}'] },
  ],
  [
    { aria: { element: 'tab', 'aria-selected': 'true', attributes: 'hidden' }, announcements: 'Saved' },
    {
      ...NOTHING,
      aria: [{ element: 'tab', attributes: 'hidden aria-selected="true"' }],
      announcements: [{ message: 'Saved' }],
    },
  ],
])('accessibility %j', ([value, expected]) => {
  expect(normalizeAccessibility(value)).toEqual(expected);
});

test('attributes read as they would stand in a tag', () => {
  // True and null both leave the bare name, while false is written out, because
  // `aria-busy="false"` says something that a missing attribute does not.
  expect(attributesText({ hidden: true, inert: null, 'aria-level': 2, 'aria-busy': false })).toBe(
    'hidden inert aria-level="2" aria-busy="false"',
  );
  // In a list the parts are trimmed and joined by single blanks, and empty ones add none.
  expect(attributesText([' a ', '', { b: '' }, {}])).toBe('a b');
});

test('a decision keeps its blanks; what is none is empty', () => {
  // The rationale 1 becomes empty and not "1": numbers are not turned into text here, unlike in
  // the usage lists.
  expect([' bare ', { decision: 'a\n', rationale: 1 }, 7, null].map(normalizeDecision)).toEqual([
    { decision: ' bare ', rationale: '' },
    { decision: 'a\n', rationale: '' },
    { decision: '', rationale: '' },
    { decision: '', rationale: '' },
  ]);
});

test('a value that contains itself has a text', () => {
  const loop: unknown[] = [];
  // The list is now its own only entry, so a walk that did not notice this would never end.
  loop.push(loop);
  expect(toDisplayText(loop)).toBe('(contains itself)');
});

test('a text flows anew where only the width of its source broke it', () => {
  // Fifteen times five characters make 75, so with "end" the line is 78 wide, long enough to count
  // as broken by its width.
  const full = 'word '.repeat(15);
  const text = `${full}end\nnext line\nshort\n\n${full}end\n- ${full}\n`;
  // Only the first break is expected to go. Those after short lines, around the blank line and
  // before the list item stay, although the line before that item is just as wide.
  expect(reflow(text)).toBe(text.replace('end\nnext', 'end next'));
  expect(reflow('one\ntwo')).toBe('one\ntwo');
});

test('each line of YAML is coloured for itself, and a word in a sentence is no value', () => {
  // The quoted key runs over the first two lines, and the last line has "no" and 7 inside a
  // sentence. The break at the end adds no sixth line.
  const lines = highlightYamlLines('"a\n  b": <i>\nn: 1 # one\nl: [no, yes]\nt: in no order, 7 of them\n');
  expect(lines.map(({ indent }) => indent)).toEqual([0, 2, 0, 0, 0]);
  for (const { html } of lines) {
    // Equal numbers of opening and closing tags mean that no colour runs on into the next line. In
    // a line without any, both sides are undefined and still match.
    expect(html.match(/<span/g)?.length).toBe(html.match(/<\/span>/g)?.length);
    expect(html).not.toContain('<i>');
  }
  // Collects the words coloured as a literal or a number, line by line.
  const values = lines.map(({ html }) =>
    [...html.matchAll(/hljs-(?:literal|number)">([^<]*)/g)].map(([, word]) => word),
  );
  expect(values).toEqual([[], [], ['1'], ['no', 'yes'], []]);
});
