/*
 * Checks which parts of a value a token can stand in for, how one of them is replaced, and how a
 * list of selectors is split.
 */
import { expect, test } from 'vitest';
import { literalParts, replaceLiteralPart, splitSelectorList } from './css-value-parts.ts';

// A zero is not listed but keeps its number, so `8px` in `0 8px` is dimension 1. `calc()` is
// neither a colour nor a dimension and yields nothing.
test.each([
  ['margin', '0 8px', ['dimension 1 8px']],
  ['margin', '0px auto', []],
  ['padding', '-.5em 10% !important', ['dimension 0 -.5em', 'dimension 1 10%']],
  ['border', '1px solid #ccc', ['dimension 0 1px', 'color 0 #ccc']],
  ['background', 'url("a b,1px.png") RGB(0 0 0 / 50%), Teal', ['color 0 RGB(0 0 0 / 50%)', 'color 1 Teal']],
  ['width', 'calc(1px + 2px)', []],
  ['color', 'currentColor', []],
  ['box-shadow', '0 1px 2px 0 rgba(0, 0, 0, 0.5)', ['whole 0 0 1px 2px 0 rgba(0, 0, 0, 0.5)']],
  ['Font-Family', 'Arial, sans-serif !important', ['whole 0 Arial, sans-serif']],
  ['opacity', ' ', []],
])('%s: %s has the parts %j', (property, value, parts) => {
  expect(literalParts(property, value).map(({ kind, nth, text }) => `${kind} ${nth} ${text}`)).toEqual(parts);
});

// The numbers are those of the listing, zeros included. `!important` lies outside the part and
// survives, and `margin` has no `whole` part to find.
test.each([
  ['outline', '2px dashed teal', 'color', 0, 'outline: 2px dashed var(--to)'],
  ['outline', '2px dashed teal', 'dimension', 0, 'outline: var(--to) dashed teal'],
  ['margin', '0 8px', 'dimension', 1, 'margin: 0 var(--to)'],
  ['opacity', '.5 !important', 'whole', 0, 'opacity: var(--to) !important'],
  ['margin', '0 8px', 'dimension', 2, null],
  ['margin', '0 8px', 'whole', 0, null],
] as const)('replaces in %s: %s the %s at %i', (property, value, kind, nth, declaration) => {
  const replaced = replaceLiteralPart(property, value, { kind, nth }, 'var(--to)');
  expect(replaced && `${property}: ${replaced}`).toBe(declaration);
});

// A backslash takes the next character with it, so `\(` opens no bracket and `\,` splits nothing.
// Two commas in a row give no empty selector.
test('a comma inside brackets, or one that is part of a name, belongs to its selector', () => {
  expect(splitSelectorList('.a:not(.b, .c) , [title="d, e"],, .f\\(\\,, i')).toEqual([
    '.a:not(.b, .c)',
    '[title="d, e"]',
    '.f\\(\\,',
    'i',
  ]);
});
