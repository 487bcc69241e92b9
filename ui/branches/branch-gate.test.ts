import { beforeEach, expect, test, vi } from 'vitest';
import type { BranchRecord } from '../../common/sync/branches.ts';
import { type Answers, standInDesktop } from '../bridge/stand-in-desktop.ts';
import { project } from '../workspace/project.ts';
import { settings } from '../workspace/settings.ts';
import { branchOff, branchQuestion, continueHere, dismissQuestion, guardBranches } from './branch-gate.ts';
import { branchesNow, loadBranches, moveToBranch } from './branches.ts';
import { requestWork } from './work-gate.ts';

const branch = (name: string, more: Partial<BranchRecord> = {}): BranchRecord => {
  const open = { status: 'open', protected: false, requiresReview: false, acceptsDirectPushes: true } as const;
  return { name, ...open, base: null, createdAt: '', ...more };
};
/**
 * Of these fields the gate itself reads only `requiresReview`; a plain `branch(…)` passes unasked.
 */
const PROTECTED = branch('main', { protected: true, requiresReview: true, acceptsDirectPushes: false });

let answers: Answers;
let done: string[];
/**
 * The gate's set of places to continue in outlives a test, so each one needs a root of its own.
 */
let folders = 0;
const work = (name: string) =>
  requestWork(
    { kind: 'new', name },
    () => void done.push(name),
    () => void done.push(`not ${name}`),
  );

beforeEach(() => {
  done = [];
  answers = { listBranches: vi.fn(() => ({ branches: [PROTECTED], current: 'main', standings: {} })) };
  standInDesktop(answers);
  settings.set({ corvalenSignedIn: true });
  // What was answered for another folder doesn't count here.
  project.set({ root: `/northwind-${++folders}` });
  // Vitest calls the returned function after the test, which lifts the guard and drops whatever
  // still waits.
  return guardBranches();
});

test('one question stands for all work that comes meanwhile, and is asked once a branch', async () => {
  work('IconButton');
  work('Card');
  // The suggestion comes from IconButton, which opened the question; Card only joined its queue.
  await vi.waitFor(() => expect(branchQuestion.get().asked).toMatchObject({ suggested: 'add-icon-button' }));
  dismissQuestion();
  expect(done.splice(0)).toEqual(['not IconButton', 'not Card']);

  // By now the list is known, and nobody waits for the cloud.
  work('IconButton');
  work('Card');
  // Checked without waiting, since a known list lets the gate decide within the call to `work`.
  expect(branchQuestion.get().asked).not.toBeNull();
  continueHere();
  work('Badge');
  expect(done).toEqual(['IconButton', 'Card', 'Badge']);
  project.set({ root: '/another' });
  // The choice to continue is kept per root and branch, so `main` under another root is asked
  // about again.
  await loadBranches();
  work('Tag');
  expect(branchQuestion.get().asked).not.toBeNull();
});

test('what comes while another copy is being opened waits for it, and may be dropped', async () => {
  answers.listBranches = () => ({ branches: [branch('draft')], current: 'draft', standings: {} });
  const { promise, resolve } = Promise.withResolvers();
  answers.switchBranch = () => promise;
  const move = moveToBranch('draft');
  work('Card');
  expect([branchQuestion.get().isHeldUp, done]).toEqual([true, []]);
  dismissQuestion();
  expect(done.splice(0)).toEqual(['not Card']);
  // Tag starts a new queue. When the move ends, Card's callback finds that its own queue is gone
  // and does nothing, so Tag runs just once.
  work('Tag');
  resolve({ ok: true });
  await move;
  await vi.waitFor(() => expect(done).toEqual(['Tag']));
  expect(branchQuestion.get().isHeldUp).toBe(false);
});

test('signed out, nobody is asked', () => {
  settings.set({ corvalenSignedIn: false });
  work('Card');
  expect(done).toEqual(['Card']);
  expect(answers.listBranches).not.toHaveBeenCalled();
});

test('a cloud that fails or hangs holds up no work', async () => {
  answers.listBranches = () => Promise.reject(new Error('No way there.'));
  work('Card');
  await vi.waitFor(() => expect(done).toEqual(['Card']));

  vi.useFakeTimers();
  project.set({ root: '/hanging' });
  const { promise: late, resolve: answer } = Promise.withResolvers();
  answers.listBranches = () => late;
  work('Tag');
  await vi.advanceTimersByTimeAsync(3000);
  // Badge passes at once: the wait that Tag sat through isn't repeated.
  work('Badge');
  expect(done).toEqual(['Card', 'Tag', 'Badge']);
  vi.useRealTimers();
  answer({ branches: [PROTECTED], current: 'main', standings: {} });
  await vi.waitFor(() => expect(branchesNow().all).toEqual([PROTECTED]));
});

test('a branch that was cut, though the files stayed behind, is gone to at the next press', async () => {
  await loadBranches();
  work('Card');
  const added = branch('add-card', { base: 'main' });
  answers.createBranch = () => ({ ok: false, reason: 'Settle the conflicts first.', branch: added });
  answers.switchBranch = vi.fn(() => ({ ok: true }));
  // A refusal leaves the queue alone, so Card still waits and the second try can run it.
  expect(await branchOff('add-card')).toBe('Settle the conflicts first.');
  expect(done).toEqual([]);
  expect(await branchOff('add-card')).toBeNull();
  expect(answers.switchBranch).toHaveBeenCalledWith({ name: 'add-card' });
  expect([done, branchesNow().current]).toEqual([['Card'], 'add-card']);

  // What is to be settled can be settled there.
  project.set({ root: '/fork' });
  // The list read after the refusal already has `add-card` as current, so `branchOff` counts this
  // as success and Tag runs.
  answers.createBranch = () => {
    answers.listBranches = () => ({ branches: [PROTECTED, added], current: 'add-card', standings: {} });
    return { ok: false, reason: 'Settle the conflicts there.', branch: added };
  };
  await loadBranches();
  work('Tag');
  expect(await branchOff('add-card')).toBeNull();
  expect(done).toEqual(['Card', 'Tag']);
});
