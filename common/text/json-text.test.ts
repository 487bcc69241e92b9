/*
 * Checks in which line broken JSON is reported: where reading must stop, not where the mistake
 * began, and 1 for empty text.
 */
import { expect, test } from 'vitest';
import { jsonMistakeLine } from './json-text.ts';

test.each([
  ['{\n  "a": [1, true]\n}\n', null],
  ['{\n  "a": 1\n  "b": 2\n}', 3],
  ['{\n  "a": "one\n}', 2],
  ['{\n  "a": tru,\n  "b": 1\n}', 2],
  ['{\n  "a": 1,\n>>>>>>> main\n}', 3],
  ['{\n  "a": 1,\n}', 3],
  ['{\n  "a": {\n', 2],
  ['', 1],
])('%j stops being JSON in line %s', (text, line) => {
  expect(jsonMistakeLine(text)).toBe(line);
});
