/*
 * Checks the rows that a line diff gives, and which of them stay when only the surroundings of
 * changes are kept, by comparing short texts made from the rows.
 */
import { expect, test } from 'vitest';
import { diffLines, withContext } from './diff-lines.ts';

const MARKS = { context: ' ', removed: '-', added: '+' };
const short = (before: string, after: string) =>
  diffLines(before, after).map((row) => {
    const lines = ['oldLine' in row ? row.oldLine : '', 'newLine' in row ? row.newLine : ''];
    return `${MARKS[row.kind]}${row.text} ${lines.join(':')}`;
  });

test.each([
  ['a replaced line', 'a\nb', 'a\nc', [' a 1:1', '-b 2:', '+c :2']],
  ['a new file', '', 'x', ['+x :1']],
  ['an emptied file', 'x\n', '', ['-x 1:', '- 2:']],
  ['a moved line', 'a\nb\nc', 'b\nc\na', ['-a 1:', ' b 2:1', ' c 3:2', '+a :3']],
])('%s', (_, before, after, rows) => {
  expect(short(before, after)).toEqual(rows);
});

test('far from a change, lines are only counted', () => {
  const lines = [...'abcdefghijklmnopqrst'];
  // "q" goes with its line feed, which makes it a plain removal. Two lines stay around a change,
  // so a to e become the 5 and k to n the 4.
  const rows = withContext(diffLines(lines.join('\n'), lines.join('\n').replace('h', 'H').replace('q\n', '')), 2);
  expect(rows.map((row) => (row.kind === 'skip' ? row.count : MARKS[row.kind] + row.text))).toEqual([
    ...[5, ' f', ' g', '-h', '+H', ' i', ' j', 4, ' o', ' p', '-q', ' r', ' s', 1],
  ]);
});

test('finds two changes in a long file', () => {
  const lines = Array.from({ length: 5000 }, (_, line) => `${line}`);
  const changed = lines.with(7, 'early').with(4990, 'late').join('\n');
  // If the search ran out of time, all 5000 lines would come as removed and added, not just these
  // two.
  const found = short(lines.join('\n'), changed).filter((row) => !row.startsWith(' '));
  expect(found).toEqual(['-7 8:', '+early :8', '-4990 4991:', '+late :4991']);
});
