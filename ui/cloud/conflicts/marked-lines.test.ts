/*
 * Compares two versions of 24 one-letter lines, one changed and one left out, and reads the marked
 * result from either side.
 */
import { expect, test } from 'vitest';
import { markedLines } from './marked-lines.ts';

test('a version shows its own lines, and where it lacks the other’s', () => {
  const theirs = [...'abcdefghijklmnopqrstuvwx'];
  const mine = theirs.map((line) => (line === 'k' ? 'K' : line)).filter((line) => line !== 'w');
  const shown = (own: string[], other: string[]) =>
    markedLines(own.join('\n'), other.join('\n')).map((line) => {
      return 'text' in line ? (line.kind === 'own' ? `> ${line.text}` : line.text) : `${line.kind} ${line.count}`;
    });
  // Three lines stay around each change: of the ten before K seven are skipped, and of the eleven
  // between K and w five.
  expect(shown(mine, theirs)).toEqual([
    ...['skip 7', 'h', 'i', 'j', '> K', 'l', 'm', 'n'],
    ...['skip 5', 't', 'u', 'v', 'lacking 1', 'x'],
  ]);
  expect(shown(theirs, mine).filter((line) => line.startsWith('>'))).toEqual(['> k', '> w']);
});
