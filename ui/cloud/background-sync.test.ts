import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { RealtimeEvent } from '../../common/sync/realtime.ts';
import { agentRun } from '../agent/run.ts';
import { branches } from '../branches/branches.ts';
import { type Answers, standInDesktop } from '../bridge/stand-in-desktop.ts';
import { exchanges, keptCopies, replacedFiles } from '../workspace/library-files.ts';
import { notice } from '../workspace/notice.ts';
import { project } from '../workspace/project.ts';
import { settings } from '../workspace/settings.ts';
import { backgroundSync, checkNow, followCloud, type SyncSteps, sync } from './background-sync.ts';
import { cloudSync, reportConflicts } from './cloud-sync.ts';
import { reasonsOf } from './reasons.ts';

const NO_TOKENS = { pushed: 0, pulled: 0, written: [], unrepresentable: [], texts: [] };
const NO_COMPONENTS = { pushed: [], pulled: [], conflicts: [], unchanged: [] };
const conflict = (name: string, platform = 'react', currentVersion = 2) => ({
  name,
  platform,
  base: 1,
  conflict: { currentVersion, currentManifest: {}, currentSpecSha: null },
});

const calls: string[] = [];
/**
 * A pass asks for the tokens once and before anything else, so these calls count the passes,
 * failed ones included.
 */
const passes = () => calls.filter((name) => name === 'syncTokens').length;
let answers: Answers;
let tell: (event: RealtimeEvent) => void;

beforeEach(() => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  calls.length = 0;
  answers = {
    syncTokens: () => NO_TOKENS,
    syncComponents: () => NO_COMPONENTS,
    listBranches: () => ({ current: 'feature', branches: [] }),
    startRealtime: () => ({ enabled: true }),
  };
  const invoke = async (name: string) => {
    // Noted before the answer is looked up, so that a command that fails is in the list too.
    calls.push(name);
    return answers[name]?.(undefined as never);
  };
  const onStream = (_: string, listener: typeof tell) => {
    tell = listener;
    return () => {};
  };
  standInDesktop({}, { invoke, onStream });
  settings.set({ corvalenSignedIn: true });
  project.set({ root: '/northwind' });
  agentRun.set({ isRunning: false });
  cloudSync.set({ conflicts: [], isDialogOpen: false });
  backgroundSync.set({ error: null, obstacle: null, lastSummary: null, lastSyncedAt: null });
});

/**
 * Until the end is called, the interval and the subscriptions would go on into the next test.
 */
function follow(steps?: SyncSteps): void {
  const end = followCloud(steps);
  onTestFinished(end);
}

/**
 * Lets promises that are already due run on, without bringing the 8-second interval any nearer.
 */
const answered = () => vi.advanceTimersByTimeAsync(0);

test('a pass comes at once and then every 8 seconds, and none while the agent works', async () => {
  follow();
  await vi.advanceTimersByTimeAsync(7999);
  expect(passes()).toBe(1);
  expect(branches.get().current).toBe('feature');
  await vi.advanceTimersByTimeAsync(1);
  expect(passes()).toBe(2);
  agentRun.set({ isRunning: true });
  tell({ type: 'nudge', payload: {} });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(passes()).toBe(2);
  // The end of the agent's run brings the third pass at once and starts the 8 seconds anew, so
  // 7999 ms later there is still no fourth.
  agentRun.set({ isRunning: false });
  await vi.advanceTimersByTimeAsync(7999);
  expect(passes()).toBe(3);
  settings.set({ corvalenSignedIn: false });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(passes()).toBe(3);
  expect(calls.at(-1)).toBe('stopRealtime');
});

test('while the window is minimised, a pass comes each minute', async () => {
  let isMinimized = true;
  answers.isWindowMinimized = () => ({ isMinimized });
  follow();
  await vi.advanceTimersByTimeAsync(59_000);
  expect(passes()).toBe(1);
  // Checks still come every 8 seconds. The one at 56 finds less than a minute gone and the one at
  // 64 finds more, so the second pass falls between 59 and 67 seconds.
  await vi.advanceTimersByTimeAsync(8000);
  expect(passes()).toBe(2);
  isMinimized = false;
  await vi.advanceTimersByTimeAsync(8000);
  expect(passes()).toBe(3);
});

test('whoever asks for a sync joins the pass that runs, and nudges start none beside it', async () => {
  const { promise, resolve } = Promise.withResolvers<typeof NO_TOKENS>();
  // Left open, this keeps the first pass under way while the others ask.
  answers.syncTokens = () => promise;
  follow();
  const asked = sync();
  for (let times = 0; times < 3; times += 1) tell({ type: 'nudge', payload: {} });
  await answered();
  // The status comes from the caller who waits; a pass in the background alone leaves it idle.
  expect(backgroundSync.get().status).toBe('syncing');
  resolve(NO_TOKENS);
  expect(await asked).toEqual({ tokens: NO_TOKENS, components: NO_COMPONENTS });
  expect(backgroundSync.get().status).toBe('idle');
  expect(passes()).toBe(1);
  tell({ type: 'nudge', payload: {} });
  expect(passes()).toBe(2);
});

test.for<[string, Answers, boolean]>([
  ['a clean pass', {}, true],
  ['a conflict', { syncComponents: () => ({ ...NO_COMPONENTS, conflicts: [conflict('Button')] }) }, false],
  ['an invalid spec', { syncComponents: () => ({ ...NO_COMPONENTS, invalidSpecs: [{ name: 'Card' }] }) }, false],
  [
    'unsent tokens',
    { syncTokens: () => ({ ...NO_TOKENS, reasons: [{ kind: 'held-back', message: 'This branch is protected.' }] }) },
    false,
  ],
])('after %s the snapshot follows only if all is settled', async ([, special, isPublished]) => {
  Object.assign(answers, special);
  // Its failure doesn't fail the pass: the error stays null, and the message goes into the summary
  // as snapshotFailure.
  const publishSnapshot = vi.fn().mockRejectedValue(new Error('Too large.'));
  follow({ publishSnapshot });
  await answered();
  expect(publishSnapshot).toHaveBeenCalledTimes(isPublished ? 1 : 0);
  const { error, lastSummary } = backgroundSync.get();
  expect([error, lastSummary?.snapshotFailure]).toEqual([null, isPublished ? 'Too large.' : undefined]);
});

test('a failure keeps the last summary, and the screens hear of what was written before it', async () => {
  follow();
  await answered();
  const { version } = replacedFiles.get();
  const { count } = exchanges.get();
  await sync();
  expect(exchanges.get().count).toBe(count);
  answers.syncComponents = () => ({ ...NO_COMPONENTS, pushed: [{ name: 'Button', version: 2 }] });
  const { components } = (await sync()) ?? {};
  expect(exchanges.get().count).toBe(count + 1);
  expect(replacedFiles.get().version).toBe(version);
  answers.syncTokens = () => {
    throw Object.assign(new Error('No connection.'), { code: 'unreachable' });
  };
  expect(await sync()).toBe(null);
  expect(backgroundSync.get()).toMatchObject({
    error: 'No connection.',
    obstacle: 'unreachable',
    lastSummary: { components },
  });
  // The first pass and the two syncs after it make three; the one whose tokens failed ended before
  // the components.
  expect(calls.filter((name) => name === 'syncComponents')).toHaveLength(3);
  expect(replacedFiles.get().version).toBe(version);

  answers.syncTokens = () => NO_TOKENS;
  answers.syncComponents = () => {
    throw Object.assign(new Error('The disk is full.'), { code: 'ENOSPC' });
  };
  // An obstacle is set, so this asks to resume before it syncs. The failure differs from the last
  // error, which raises the version by one although no written file was reported.
  await checkNow();
  // The system's own codes are none that the screens have words for.
  expect(reasonsOf(backgroundSync.get())).toMatchObject([{ kind: 'failed', message: 'The disk is full.' }]);
  expect(calls).toContain('resumeSync');
  // The same failure again raises nothing, or the preview would load anew with each failing pass.
  await sync();
  expect(replacedFiles.get().version).toBe(version + 1);
  answers.syncTokens = () => ({ ...NO_TOKENS, texts: ['corvalen.yml'] });
  await sync();
  expect(replacedFiles.get().version).toBe(version + 2);
});

test('a whole pass says which conflicts there are', async () => {
  reportConflicts([conflict('Button'), conflict('Button', 'vue'), conflict('Card')]);
  await answered();
  expect(cloudSync.get().isDialogOpen).toBe(true);
  cloudSync.set({ isDialogOpen: false });
  // A conflict is told by name and platform: the vue Button takes version 3 and stays ahead of
  // Table, while those not reported again are gone.
  reportConflicts([conflict('Table'), conflict('Button', 'vue', 3)]);
  await answered();
  expect(cloudSync.get()).toMatchObject({
    conflicts: [conflict('Button', 'vue', 3), conflict('Table')],
    isDialogOpen: false,
  });
});

test('files that a power cut had emptied are named', async () => {
  answers.syncTokens = () => ({ ...NO_TOKENS, refilled: ['color.json'] });
  // With color.json that makes eight names, of which six are listed and two only counted.
  answers.syncComponents = () => ({ ...NO_COMPONENTS, refilled: [...'abcdefg'].map((name) => `${name}.tsx`) });
  await sync();
  expect(notice.get().text).toContain('again: color.json, a.tsx, b.tsx, c.tsx, d.tsx, e.tsx, 2 more.');
});

test('where the copies of replaced files lie is known after a pass that fails, and after the next one', async () => {
  const replacedIn = '.corvalen/replaced/monday';
  answers.syncTokens = () => ({ ...NO_TOKENS, texts: ['corvalen.yml'], replacedIn });
  answers.syncComponents = () => Promise.reject(new Error('Offline'));
  await sync();
  answers.syncTokens = () => NO_TOKENS;
  // The folder was already noted before the components failed, and being told of it again adds no
  // second entry.
  answers.syncComponents = () => ({ ...NO_COMPONENTS, replacedIn });
  await sync();
  expect(keptCopies.get().folders).toEqual([replacedIn]);
});
