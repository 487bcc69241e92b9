/*
 * Checks that a message ending in a bare status number gets advice in front and keeps its own text
 * in brackets, while a message that gives a reason passes through unchanged.
 */
import { expect, test } from 'vitest';
import { cloudFailureText } from './cloud-failure.ts';

test.each([
  [
    new Error('Listing releases failed (502)'),
    'The cloud has a problem right now. Try again in a few minutes. (Listing releases failed (502))',
  ],
  ['Creating branch failed (403)', 'Your team doesn’t let you do this. Ask its owner. (Creating branch failed (403))'],
  [new Error('“main” takes no changes.'), '“main” takes no changes.'],
])('a number is put into words, and a reason stays as it is: %s', (failure, text) => {
  expect(cloudFailureText(failure)).toBe(text);
});
