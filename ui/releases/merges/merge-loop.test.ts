/*
 * Tests `runMergeLoop` with made-up steps, without a cloud or an agent. The helper `merge` plays a
 * list of failing attempts and records each merge, combine and push in `steps`, so the tests can
 * check the order as well as the result. An option that a test passes replaces the default one,
 * and then leaves no record of its own.
 */
import { expect, test, vi } from 'vitest';
import type { MergeConflict } from '../../../common/sync/branches.ts';
import { type MergeLoopOptions, runMergeLoop } from './merge-loop.ts';

/**
 * An empty platform leaves the prefix out of the result: 'recipe:Card' instead of 'react/Button'.
 */
const conflict = (name: string, platform = 'react'): MergeConflict => {
  return { name, platform, sourceVersion: 3, targetVersion: 7, targetManifest: {}, targetSpecSha: null };
};

/**
 * `null` means that the file is the same on both sides, which spares the unit the agent.
 */
const bothVersions =
  (changedBy: 'both' | null = 'both') =>
  async () => {
    return { files: [{ name: 'Button.tsx', theirs: '1', mine: '2', changedBy }], before: {} };
  };

/** The attempts conflict as listed, and go through after that. */
async function merge(attempts: MergeConflict[][], more: Partial<MergeLoopOptions> = {}) {
  const steps: string[] = [];
  // A copy, since `shift` empties it. Once it is empty, `attemptMerge` answers that the merge went
  // through.
  const left = [...attempts];
  const result = await runMergeLoop({
    attemptMerge: async () => {
      const conflicts = left.shift();
      steps.push('merge');
      return conflicts ? { ok: false, conflicts } : { ok: true };
    },
    isAgentFree: () => true,
    openBoth: bothVersions(),
    combine: async ({ name }) => {
      steps.push(`combine ${name}`);
      return { how: 'finished' };
    },
    async push({ name }) {
      steps.push(`push ${name}`);
      // Only this unit reports a file that both have changed, to show that `kept` reaches the
      // result.
      return { kept: name === 'library:src' ? ['src/format.ts'] : [] };
    },
    ...more,
  });
  return { ...result, steps };
}

test('a library’s own files are joined on the way, components are combined, and then the merge goes through', async () => {
  const onProgress = vi.fn();
  const lock = conflict('library:package-lock.json', '');
  // `isLoose` alone is enough to be joined by `push` without the agent, though the name isn't one
  // of a library.
  const shared = { ...conflict('shared', ''), isLoose: true };
  // The lock file comes before `package.json` here on purpose: the expected steps have them the
  // other way round, and the rest in the order given.
  const files = [lock, conflict('library:src', ''), shared, conflict('library:package.json', '')];
  const conflicts = [conflict('Button'), ...files, conflict('recipe:Card', '')];
  expect(await merge([conflicts], { onProgress })).toEqual({
    merged: true,
    rebased: [
      'Packages (package.json)',
      'Packages (package-lock.json)',
      'Shared code (src)',
      'shared',
      'react/Button',
      'recipe:Card',
    ],
    kept: ['src/format.ts'],
    taken: [],
    steps: [
      'merge',
      'push library:package.json',
      'push library:package-lock.json',
      'push library:src',
      'push shared',
      'combine Button',
      'push Button',
      'combine recipe:Card',
      'push recipe:Card',
      'merge',
    ],
  });
  // The count covers only what the agent combines: two of the six conflicts, as the other four are
  // joined before.
  expect(onProgress).toHaveBeenCalledWith("You both changed 'Card' (2 of 2). Fetching their version…");
});

// The last column lists the steps after the first 'merge'. A refusal comes before anything is
// sent; the other reasons come up only after 'library:src' was pushed. An obstacle to Button
// doesn't hold up recipe:Card, which is combined and sent before the loop stops.
test.each<[string, Partial<MergeLoopOptions>, string, string[]]>([
  [
    'the agent is busy',
    { isAgentFree: () => false },
    'Components changed on both branches (Button, recipe:Card) and agent-rebase is unavailable.',
    ['push library:src'],
  ],
  ['this copy has no say in it', { refusalOf: () => 'Switch first.' }, 'Switch first.', []],
  [
    'the agent writes nothing',
    { combine: async () => ({ how: 'wrote nothing' }), unfinishedNote: 'your copy keeps its own version' },
    "The agent didn't finish combining 'Button', so nothing was pushed — your copy keeps its own version.",
    ['push library:src'],
  ],
  [
    'no picture is chosen',
    { choosePictures: async () => null },
    'No picture was chosen, so nothing was combined — the change request stays open.',
    ['push library:src'],
  ],
  [
    'a unit belongs to another platform',
    { obstacleTo: ({ name }) => (name === 'Button' ? 'Switch to Vue.' : null) },
    'Switch to Vue.',
    ['push library:src', 'combine recipe:Card', 'push recipe:Card'],
  ],
])('it stops with a reason when %s', async (_, options, reason, sent) => {
  const end = await merge([[conflict('Button'), conflict('library:src'), conflict('recipe:Card')]], options);
  expect(end).toMatchObject({ merged: false, reason, steps: ['merge', ...sent] });
});

test.each([
  ['mine', { kept: ['react/Button'], taken: [] }],
  ['theirs', { kept: [], taken: ['react/Button'] }],
] as const)('without a working agent, "%s" settles it as well', async (side, notes) => {
  // The side that is chosen decides only where the unit is noted, in `kept` or `taken`. It is
  // pushed either way, and `rebased` stays empty because nothing was combined.
  const settle = vi.fn(async () => side);
  const combine = async () => ({ how: 'failed' as const, reason: 'The key is wrong' });
  expect(await merge([[conflict('Button')]], { combine, settle })).toEqual({
    ...{ merged: true, rebased: [], ...notes },
    steps: ['merge', 'push Button', 'merge'],
  });
  // The reason went in without a full stop. `combineUnit` adds one, since more sentences may
  // follow.
  expect(settle).toHaveBeenCalledWith(conflict('Button'), 'The key is wrong.');
});

test('versions that are the same already need no agent', async () => {
  // The push is still needed, so that the next attempt finds a version made from both. The unit
  // isn't listed as combined, though.
  const { rebased, steps } = await merge([[conflict('Button')]], { openBoth: bothVersions(null) });
  expect([rebased, steps]).toEqual([[], ['merge', 'push Button', 'merge']]);
});
