/*
 * Checks the edit history in two ways: random edits are undone in random order beside a plain
 * array that serves as the model, and one fixed case mixes in a foreign write and a failed
 * restore.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { createEditHistory } from './edit-history.ts';

/**
 * For example, `['--a', '2px']` gives `.a { p0: x(--a) y; p1: x(2px) y }`.
 */
const sheet = (values: string[]) => `.a { ${values.map((value, at) => `p${at}: x(${value}) y`).join('; ')} }`;
/**
 * `--a` and `--ab` share a beginning, which tests that differences are taken in whole words.
 */
const steps = fc.array(fc.tuple(fc.nat(3), fc.constantFrom('--a', '--ab', '--b', '1px', '--long-name')));

test('changes are taken back in any order, but of those to one value the newest first', async () => {
  await fc.assert(
    fc.asyncProperty(steps, fc.array(fc.nat(), { minLength: 40 }), async (made, picks) => {
      const history = createEditHistory();
      let values = ['--a', '--a', '--ab', '2px'];
      const open = made.flatMap(([place, name]) => {
        const before = values;
        values = values.with(place, name);
        const was = before[place] as string;
        return was === name ? [] : [{ place, was, change: history.note(sheet(before), sheet(values)) }];
      });
      for (const pick of picks) {
        // Once `open` is empty the index is NaN, so `edit` is undefined and the run ends.
        const edit = open[pick % open.length];
        if (!edit) return;
        const isNewest = open.findLast(({ place }) => place === edit.place) === edit;
        const written: string[] = [];
        const restore = async (...texts: string[]) => void written.push(...texts);
        expect(await history.takeBack(edit.change, restore)).toBe(isNewest);
        if (!isNewest) continue;
        const without = values.with(edit.place, edit.was);
        expect(written).toEqual([sheet(values), sheet(without)]);
        values = without;
        open.splice(open.indexOf(edit), 1);
      }
    }),
    { seed: 1 },
  );
});

test('what others write in between stays, and a failed attempt can be made again', async () => {
  const history = createEditHistory();
  const first = history.note('a: --x; b: --x', 'a: --y; b: --x');
  // This `before` differs from the last `after`, so the inserted comment is recorded as a change
  // of its own.
  history.note('/* new */ a: --y; b: --x', '/* new */ a: --y; b: --z');
  const fail = () => Promise.reject(new Error('full'));
  await expect(history.takeBack(first, fail)).rejects.toThrow('full');
  let file = '';
  const restore = async (_: string, content: string) => {
    file = content;
  };
  // The rejected restore left the history as it was, so the same change still counts as open.
  expect(await history.takeBack(first, restore)).toBe(true);
  expect(file).toBe('/* new */ a: --x; b: --z');
});
