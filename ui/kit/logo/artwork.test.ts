/*
 * Guards the colours repeated in artwork.ts against drifting from tokens.css, by looking up each
 * ink's token in the stylesheet and comparing the two sets whole.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { artworkColors } from './artwork.ts';

test('the artwork has the colours of the palette', () => {
  const css = readFileSync(new URL('../tokens.css', import.meta.url), 'utf8');
  // Follows a token that is only a var() reference to the token it names, until a literal value is
  // reached. A token that isn't found yields no colour, so the comparison fails.
  const colorOf = (token: string): string => {
    const value = css.match(new RegExp(`${token}: ([^;]+);`))?.[1] ?? '';
    const other = value.match(/^var\((.+)\)$/)?.[1];
    return other ? colorOf(other) : value;
  };
  const palette = Object.keys(artworkColors).map((ink) => [ink, colorOf(`--color-palette-${ink}`)]);
  expect(artworkColors).toEqual(Object.fromEntries(palette));
});
