/*
 * Runs the merge on small token trees and compares the result together with the paths of its
 * clashes. A row without a sixth entry therefore also demands that no clash is reported.
 */
import { expect, test } from 'vitest';
import { mergeChange } from './merge-change.ts';

const BLUE = { $value: { colorSpace: 'srgb', hex: '#0000ff' }, $description: 'Old' };
const NAVY = { ...BLUE, $value: { colorSpace: 'oklch', hex: '#000080' } };
const merge = (before: unknown, after: unknown, now: unknown) => {
  const clashes: string[] = [];
  return [mergeChange(before, after, now, (path) => clashes.push(path)), ...clashes];
};

// In the row "the same value" all three values are records, yet a path that ends in "$value" isn't
// merged member by member: the clash is "a.$value", not "a.$value.hex". In the last row the merge
// yields undefined for "a", which drops the member.
test.each<[what: string, before: unknown, after: unknown, now: unknown, merged: unknown, clash?: string]>([
  ['another member', BLUE, NAVY, { ...BLUE, $description: 'New' }, { ...NAVY, $description: 'New' }],
  ['a member more', BLUE, NAVY, { ...BLUE, $extensions: { a: 1 } }, { ...NAVY, $extensions: { a: 1 } }],
  ['other tokens', { a: BLUE }, { a: NAVY, b: BLUE }, { a: BLUE, c: BLUE }, { a: NAVY, c: BLUE, b: BLUE }],
  ['what was dropped', { a: BLUE, b: BLUE }, { a: BLUE }, { a: NAVY, b: BLUE }, { a: NAVY }],
  ['new groups of one name', {}, { a: { b: BLUE } }, { a: { c: BLUE } }, { a: { c: BLUE, b: BLUE } }],
  ['the same value', { a: BLUE }, { a: NAVY }, { a: { ...BLUE, $value: { hex: '#0f0' } } }, { a: NAVY }, 'a.$value'],
  ['a token into a group', { a: BLUE }, { a: NAVY }, { a: { dark: BLUE } }, { a: NAVY }, 'a'],
  ['what is dropped here', { a: BLUE }, {}, { a: NAVY }, {}, 'a'],
])('a change stays beside others who changed %s', (_, before, after, now, merged, ...clash) => {
  expect(merge(before, after, now)).toEqual([merged, ...clash]);
});
