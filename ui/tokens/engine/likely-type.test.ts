/*
 * Follows a typed text through the steps of an edit: `likelyType` guesses a type from the
 * neighbors, `valueFromText` writes the value in that type, and `findFault` judges the result.
 */
import { expect, test } from 'vitest';
import type { TokenDocument } from '../../../common/tokens/token-tree.ts';
import { valueFromText } from '../values/value-notation.ts';
import { likelyType } from './likely-type.ts';
import { findFault } from './token-check.ts';

/**
 * `group('8px', '1.5')` gives the tokens `v0` and `v1`, neither with a type, so their values have
 * to speak.
 */
const group = (...values: unknown[]) => Object.fromEntries(values.map(($value, index) => [`v${index}`, { $value }]));
/**
 * The value is a reference, so the declared type is the sole clue.
 */
const typed = ($type: string) => ({ a: { $type, $value: '{elsewhere}' } });
/**
 * A length and a plain number disagree, so the group tells nothing and the form of the new text
 * decides.
 */
const MIXED = { ...group('8px', '1.5'), inner: {} };

// The columns are the text, its neighbors, the saved value and the correction offered, or null. In
// the row with `slip`, the declared `dimension` outweighs the untyped “1.5”, which would otherwise
// make the group look mixed.
test.each<[string, TokenDocument, string, string | null]>([
  ['FF8800', typed('color'), '#FF8800', null],
  ['abc', group('#123456', 'red'), '#abc', null],
  ['FF8800', MIXED, '#FF8800', null],
  ['0,5', typed('number'), '0.5', null],
  ['1,5rem', {}, '1,5rem', '1.5rem'],
  ['12', typed('spacing'), '12px', null],
  ['12', group('8px', { value: 1, unit: 'rem' }), '12px', null],
  ['300', group('200ms'), '300ms', null],
  ['.3', group('200ms'), '.3s', null],
  // It may be a ratio among lengths.
  ['1.5', group('20px'), '1.5', '1.5px'],
  ['2', group('20px'), '2px', null],
  ['1.5', { ...typed('dimension'), slip: { $value: '1.5' } }, '1.5', '1.5px'],
  ['12', MIXED, '12', null],
  ['Semi Bold', group(400, 500), '600', null],
  ['regular', typed('fontWeights'), '400', null],
  ['regular', {}, 'regular', null],
  // Whoever says no type may mean anything else.
  ['print', group('640px'), 'print', null],
])('%s beside %j is saved as %s', (text, beside, value, meant) => {
  // The new token is not in the document yet, just its neighbors are.
  const document = { group: beside };
  const likely = likelyType(document, 'group.new', text);
  const saved = valueFromText(text, undefined, undefined, likely);
  expect(saved).toBe(value);
  expect(findFault(saved, undefined, likely)?.meant ?? null).toBe(meant);
});

test('a word among colors that is none of them is told, and stays', () => {
  // The type comes from the group, as “tomatoe” matches no color name or form by itself.
  const likely = likelyType({ group: typed('color') }, 'group.new', 'tomatoe');
  expect(findFault('tomatoe', undefined, likely)).toEqual({ reason: '“tomatoe” is not a color', isKept: true });
});
