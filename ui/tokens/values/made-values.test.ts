/*
 * Follows a typed text to what is saved for it: the value, the type written beside it and the
 * fault that is reported. The helper make runs these steps on a small document, and the tables
 * vary the text, its path and its neighbours. Two tests also call findFault directly, for values
 * that already stand in a file.
 */
import { expect, test } from 'vitest';
import { faultOfMade, likelyType, typeToWrite } from '../../../common/tokens/likely-type.ts';
import type { TokenDocument } from '../../../common/tokens/token-tree.ts';
import { findFault } from '../../../common/tokens/value-faults.ts';
import { valueFromText } from './value-notation.ts';

/**
 * Tokens without a $type, named by position: group('8px', '1.5') gives v0 and v1.
 */
const group = (...values: unknown[]) => Object.fromEntries(values.map(($value, index) => [`v${index}`, { $value }]));
const typed = ($type: string) => ({ a: { $type, $value: '{elsewhere}' } });
/**
 * Neighbours that disagree, a length and a number, plus a nested group. Beside them 12 gets no
 * unit.
 */
const MIXED = { ...group('8px', '1.5'), inner: {} };

/**
 * The document is the only layer, under an empty name. One guess, likely, feeds all three later
 * steps, so value, type and fault rest on the same assumption.
 */
function make(text: string, path: string, document: TokenDocument) {
  const layers = new Map([['', document]]);
  const likely = likelyType(text, path, '', layers);
  const value = valueFromText(text, undefined, undefined, likely);
  return { value, type: typeToWrite(value, likely), fault: faultOfMade(value, undefined, likely) };
}

// Columns are the text, its neighbours, the saved value and the proposal of the fault, if there is
// one. Beside 200ms, 300 becomes 300ms but .3 becomes .3s.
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
  // The path puts the new token into the same group as its neighbours.
  const made = make(text, 'group.new', { group: beside });
  expect(made.value).toBe(value);
  expect(made.fault?.meant ?? null).toBe(meant);
});

/**
 * None has a $type, so a type must come from the values: {scale.4} leads to 16px, which makes its
 * double a dimension.
 */
const SCALE = { scale: { 4: { $value: '16px' }, half: { $value: 0.5 }, odd: { $value: 'some text' } } };

test.each([
  ['{scale.4} * 2', 'gap.new', 'dimension'],
  ['({scale.half} + 1) * 2', 'x.new', 'number'],
  ['{gone} - 2px', 'x.new', 'dimension'],
  ['12', 'spacing.new', 'dimension'],
  ['Source Sans 3, sans-serif', 'x.new', 'fontFamily'],
  ['Press Start 2P', 'x.new', 'fontFamily'],
  ['0 1px 2px rgb(0 0 0 / 20%)', 'x.new', 'shadow'],
  // The token that it leads to has a type.
  ['{scale.4}', 'spacing.new', undefined],
  ['600 16px/1.5 Inter, sans-serif', 'x.new', undefined],
  ['16 / 9', 'x.new', undefined],
])('%s at %s is written down as %s', (text, path, type) => {
  // Only 12 changes, into 12px. SCALE has no spacing group, so no neighbour suggests that unit.
  expect(make(text, path, SCALE)).toEqual({ value: text === '12' ? '12px' : text, type, fault: null });
});

test('what nothing can be made of without a type asks for one', () => {
  const choose = (meant: string) => ({ reason: 'Choose a type', meant });
  expect(make('{scale.odd} * 2', 'x.new', SCALE).fault).toEqual(choose('calc({scale.odd} * 2)'));
  // It stands in a file like this.
  expect(findFault('Source Sans 3, serif', undefined, 'fontFamily')).toEqual(choose("'Source Sans 3', serif"));
});

// The second column is the proposed text, and undefined means that no fault is found. In "0 2 4
// {color.ink}" the zero needs no unit, while 2 and 4 get px.
test.each([
  ['{scale.4}px', '{scale.4} * 1px'],
  ['-{scale.half}em', '{scale.half} * -1em'],
  ['0 ({scale.4} * 2) 4px #000', '0 calc({scale.4} * 2) 4px #000'],
  ['0 1px {scale.4} / 2 {color.ink}', '0 1px calc({scale.4} / 2) {color.ink}'],
  ['0 2 4 {color.ink}', '0 2px 4px {color.ink}'],
  ['600 16px/24px Exo 2', "600 16px/24px 'Exo 2'"],
  ['0.4, 0, 0.2, 1', 'cubic-bezier(0.4, 0, 0.2, 1)'],
  // Numbers inside of a function have no units.
  ['inset 0 1px 0 rgb(255 255 255 / 10%)', undefined],
  ['0 1px calc(1px + 2px * 3 + 1px) #000', undefined],
  ['8px 4px 8px 4px / 2px', undefined],
  ['5% auto 0', undefined],
  ['1px solid {color.ink}', undefined],
])('what browsers make nothing of is marked, and stays: %s', (text, meant) => {
  expect(findFault(text, undefined, undefined)).toEqual(
    meant === undefined ? null : { reason: expect.stringContaining(`“${text}”`), meant, isKept: true },
  );
});

// No proposal is expected here, only the reason.
test('a word among colors that is none of them is told, and stays', () => {
  const { fault } = make('tomatoe', 'group.new', { group: typed('color') });
  expect(fault).toEqual({ reason: '“tomatoe” is not a color', isKept: true });
});
