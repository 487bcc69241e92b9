/*
 * Runs texts and prefixes through `applyCustomElementPrefix`, both those it rewrites and those it
 * must leave alone.
 */
import { expect, test } from 'vitest';
import { applyCustomElementPrefix } from './custom-element-prefix.ts';

// Only the first key changes: its tab and line ending stay, its trailing "# tag" goes.
test.each([
  [
    'a:\r\n\tcustomElementPrefix:\t"ds" # tag\r\n  customElementPrefix: x\r\n',
    ' PFX--',
    'a:\r\n\tcustomElementPrefix:\t"pfx-"\r\n  customElementPrefix: x\r\n',
  ],
  ['  customElementPrefix:\n', 'true', '  customElementPrefix: "true-"\n'],
  ['# customElementPrefix: ds\n', 'pfx', '# customElementPrefix: ds\n'],
  ...['1ds', 'ds_x', 'a--b', '-', ''].map((prefix) => ['customElementPrefix: ds', prefix, 'customElementPrefix: ds']),
])('%j with the prefix %j', (text, prefix, expected) => {
  expect(applyCustomElementPrefix(text as string, prefix as string)).toBe(expected);
});
