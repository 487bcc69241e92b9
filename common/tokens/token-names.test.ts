/*
 * Checks how token paths become custom property names and how definitions are found in a
 * stylesheet.
 */
import { expect, it } from 'vitest';
import { definedCustomProperties, tokenPathToCssVar } from './token-names.ts';

// In `IOSize` the split falls before the last capital that a small letter follows, which gives
// `io-size`.
it.each([
  ['color.primaryHover', '--color-primary-hover'],
  ['size.IOSize', '--size-io-size'],
  ['icon.URL', '--icon-url'],
  ['Color.primary', '--color-primary'],
  ['spacing.2xl', '--spacing-2xl'],
  ['space_lg.größe', '--space_lg-größe'],
  ['Brand Colors.Blue / 500', '--brand-colors-blue-500'],
  ['opacity.50%', '--opacity-50'],
  ['--radius-2', '--radius-2'],
  ['color.text.$root', '--color-text'],
])('names the custom property of %s', (path, name) => {
  expect(tokenPathToCssVar(path)).toBe(name);
  expect(tokenPathToCssVar(path, 'ds')).toBe(name.replace('--', '--ds-'));
});

it('finds definitions and nothing that looks like one', () => {
  // `--primary:` and `--b :` follow a letter, and `--used` has no colon after it, so none counts.
  const stylesheet = `
    .btn--primary:hover, .a--b :focus { color: var(--used); }
    :root { --color-text : #000;--Größe_2:1px; --color-text: #111 }`;
  expect(definedCustomProperties(stylesheet)).toEqual(['--color-text', '--Größe_2', '--color-text']);
});
