import { expect, test, vi } from 'vitest';
import type { MergeConflict } from '../../../common/sync/branches.ts';
import { type MergeLoopOptions, runMergeLoop } from './merge-loop.ts';

const conflict = (name: string, platform = 'react'): MergeConflict => {
  return { name, platform, sourceVersion: 3, targetVersion: 7, targetManifest: {}, targetSpecSha: null };
};

/** The attempts conflict as listed, and go through after that. */
async function merge(attempts: MergeConflict[][], more: Partial<MergeLoopOptions> = {}) {
  const steps: string[] = [];
  const left = [...attempts];
  const result = await runMergeLoop({
    attemptMerge: async () => {
      const conflicts = left.shift();
      steps.push('merge');
      return conflicts ? { ok: false, conflicts } : { ok: true };
    },
    isAgentFree: () => true,
    openBoth: async () => ({ theirs: { a: '1' }, mine: { a: '2' }, before: {} }),
    combine: async ({ name }) => {
      steps.push(`combine ${name}`);
      return { how: 'finished' };
    },
    push: async ({ name }, summary) => steps.push(`push ${name}: ${summary}`),
    ...more,
  });
  return { ...result, steps };
}

test('build files are kept, components are combined, and then the merge goes through', async () => {
  const onProgress = vi.fn();
  const conflicts = [conflict('Button'), conflict('library:src', ''), conflict('recipe:Card', '')];
  expect(await merge([conflicts], { onProgress })).toEqual({
    merged: true,
    rebased: ['react/Button', 'recipe:Card'],
    kept: ['src'],
    steps: [
      'merge',
      "push library:src: Kept this copy's version over target v7",
      'combine Button',
      'push Button: Rebased onto target v7',
      'combine recipe:Card',
      'push recipe:Card: Rebased onto target v7',
      'merge',
    ],
  });
  expect(onProgress).toHaveBeenCalledWith("You both changed 'Card' (2 of 2). Fetching their version…");
});

test.each<[string, Partial<MergeLoopOptions>, string, string[]]>([
  [
    'the agent is busy',
    { isAgentFree: () => false },
    'Components changed on both branches (Button, recipe:Card) and agent-rebase is unavailable.',
    ["push library:src: Kept this copy's version over target v7"],
  ],
  ['this copy has no say in it', { refusalOf: () => 'Switch first.' }, 'Switch first.', []],
  [
    'the agent writes nothing',
    { combine: async () => ({ how: 'wrote nothing' }), unfinishedNote: 'your copy keeps its own version' },
    "The agent didn't finish combining 'Button', so nothing was pushed — your copy keeps its own version.",
    ["push library:src: Kept this copy's version over target v7"],
  ],
  [
    'a unit belongs to another platform',
    { obstacleTo: ({ name }) => (name === 'Button' ? 'Switch to Vue.' : null) },
    'Switch to Vue.',
    [
      "push library:src: Kept this copy's version over target v7",
      'combine recipe:Card',
      'push recipe:Card: Rebased onto target v7',
    ],
  ],
])('it stops with a reason when %s', async (_, options, reason, sent) => {
  const end = await merge([[conflict('Button'), conflict('library:src'), conflict('recipe:Card')]], options);
  expect(end).toMatchObject({ merged: false, reason, steps: ['merge', ...sent] });
});

test('versions that are the same already need no agent', async () => {
  const openBoth = async () => ({ theirs: { a: '1' }, mine: { a: '1' }, before: {} });
  const { rebased, steps } = await merge([[conflict('Button')]], { openBoth });
  expect([rebased, steps]).toEqual([[], ['merge', 'push Button: Rebased onto target v7', 'merge']]);
});
