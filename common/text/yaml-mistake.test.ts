/*
 * Checks the line and the hint told for a failure that the YAML parser throws. For an open bracket
 * or quote, that is the line where it was opened, though the parser stumbles further down.
 */
import { expect, test } from 'vitest';
import { parse } from 'yaml';
import { yamlMistake } from './yaml-mistake.ts';

test.each([
  ['a: b: c', 1, 'A second key stands in the same line.'],
  ['a:\n\t- b', 2, 'Lines are indented by blanks, not by tabs.'],
  ['a: [1, 2', 1, 'A bracket is opened here and never closed.'],
  ['a:\n  b: 1\n c: 2', 3, 'This line is indented differently'],
  ['a: 1\nhello\nb: 2', 2, 'There is no colon after the key.'],
  ['a: 1\n<<<<<<< HEAD\nb: 2\n=======\nb: 3\n>>>>>>> x', 2, 'Git has left two versions of these lines here.'],
  ['a: "x', 1, 'A closing quote, a comma or a colon is missing.'],
  ["a: 'x\n  y\n  it's\nb: 1", 1, 'A quote is opened here and never closed.'],
  ['a: 1\nb: [1, 2\nc: [3]\nd: 4', 2, 'A bracket is opened here and never closed.'],
])('%j is explained in words of ours', (text, line, hint) => {
  // Stays empty if the parser accepts the text, so that such a case fails below.
  let said = '';
  try {
    parse(text);
  } catch (error) {
    said = yamlMistake(text, error);
  }
  expect(said).toContain(`a mistake in line ${line}. ${hint}`);
});
