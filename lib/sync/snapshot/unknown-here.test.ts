/*
 * Checks that a Windows copy keeps the list's right to run and the names it can't store, while a
 * Mac's manifest stays as it is.
 */
import { expect, test } from 'vitest';
import { withUnknownHere } from './unknown-here.ts';

test('a copy on Windows takes neither a script its right to run nor a Mac its file', () => {
  const file = (sha: string, executable = false) => ({ sha, size: 1, executable });
  const published = {
    'build.sh': file('a', true),
    'docs/What is a token?.md': file('b'),
    'deleted here.md': file('c'),
  };
  // "deleted here.md" fits on Windows, so its absence counts as a deletion.
  const here = { 'build.sh': file('edited'), 'new.sh': file('d') };
  expect(withUnknownHere(here, published, 'win32')).toEqual({
    'build.sh': file('edited', true),
    'new.sh': file('d'),
    'docs/What is a token?.md': file('b'),
  });
  expect(withUnknownHere(here, published, 'darwin')).toEqual(here);
});
