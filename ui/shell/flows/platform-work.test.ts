import { beforeEach, expect, test, vi } from 'vitest';
import { agentRun, reset } from '../../agent/run.ts';
// Otherwise loaded by the first run, which the test would see further along or not, depending on the machine.
import '../../agent/session/studio-conductor.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { artifact } from '../../workspace/artifact.ts';
import { documents } from '../../workspace/documents.ts';
import { notice } from '../../workspace/notice.ts';
import { changePlatform, loadPlatforms } from '../../workspace/platforms.ts';
import { portComponent, recordSynced, reviewConformance } from './conformance.ts';
import { selectArtifact } from './documents.ts';
import { resumeWorkOrder } from './resume-work-order.ts';

let active: string;
let answers: Record<string, (argument: Record<string, string>) => unknown>;

const files = (name: string) => ({ name, tsx: 'x', css: '', stories: '', spec: '', componentId: 'button' });

beforeEach(async () => {
  vi.useFakeTimers();
  active = 'react';
  answers = {
    listPlatforms: () => ({ active, platforms: [] }),
    getPlatformConventions: () => ({ id: active, yaml: '' }),
    switchPlatform: ({ id = '' }) => {
      active = id;
    },
    readComponent: ({ name = '' }) => files(name),
    readComponentFrom: ({ name = '' }) => files(name),
    // A run that has begun stays at its beginning.
    listPluginTools: () => new Promise(() => {}),
  };
  standInDesktop(answers);
  await loadPlatforms();
  await vi.runAllTimersAsync();
  notice.set({ text: null });
  // Vitest runs the returned function after the test. It ends the run that `listPluginTools` left
  // hanging.
  return () => {
    reset();
    vi.useRealTimers();
  };
});

/**
 * Like the port and the review, the order belongs to vue while react is active, so none of the
 * flows can begin without a switch.
 */
const order = { id: 'one', title: 'Calmer', componentName: 'Card', platformId: 'vue', messages: [] };
const flows = {
  port: () =>
    portComponent({
      componentName: 'Button',
      sourcePlatformId: 'react',
      targetPlatformId: 'vue',
      targetFramework: 'vue',
    }),
  review: () => reviewConformance({ componentName: 'Button', platformId: 'vue' }),
  resume: () => resumeWorkOrder(order, () => {}),
};

test.each([
  ['port', { componentName: '', isRunning: true }],
  ['review', { componentName: 'Button', isRunning: true }],
  ['resume', { componentName: 'Card', isRunning: false }],
] as const)('a %s begins on its platform, with nothing of the one before', async (name, begun) => {
  await selectArtifact({ name: 'Chip', kind: 'component', view: 'preview' });
  flows[name]();
  // Half of the 100 ms wait: vue is already active and the documents of react are closed, but the
  // work has not begun. Running the remaining timers then starts it. Resuming only opens the
  // component, so no agent run follows there.
  await vi.advanceTimersByTimeAsync(50);
  expect([active, documents.get().open, agentRun.get().isRunning]).toEqual(['vue', [], false]);
  await vi.runAllTimersAsync();
  expect({ ...artifact.get(), ...agentRun.get() }).toMatchObject(begun);
});

test('nothing of a library stays open when the platform uses another one', async () => {
  const use = async (libraryRoot: string) => {
    answers.getPlatformConventions = () => ({ id: active, yaml: `paths: { libraryRoot: ${libraryRoot} }` });
    await loadPlatforms();
  };
  await use('packages/ui');
  await selectArtifact({ name: 'Chip', kind: 'component', view: 'preview' });
  // The same library loaded again must not close anything; only the change to `packages/icons`
  // does, although the platform stays the same.
  await use('packages/ui');
  expect(documents.get().open).toHaveLength(1);
  await use('packages/icons');
  expect([documents.get().open, artifact.get().componentName]).toEqual([[], '']);
});

test('only a component with a spec is recorded as one that follows it', async () => {
  answers.recordComponentConformance = vi.fn();
  // The spec from `files` is empty, so the first attempt is refused before anything reaches the
  // desktop.
  const record = () => recordSynced({ componentName: 'Button', platformId: 'vue' });
  await expect(record()).rejects.toThrow('"Button" has no spec yet');
  expect(answers.recordComponentConformance).not.toHaveBeenCalled();
  answers.readComponentFrom = ({ name = '' }) => ({ ...files(name), spec: 'name: Button' });
  await record();
  expect(answers.recordComponentConformance).toHaveBeenCalledOnce();
});

test.each([
  ['port', 'Unable to port "Button": No such platform'],
  ['review', 'Unable to review "Button": No such platform'],
  ['resume', 'Unable to resume this work order: No such platform'],
] as const)('a %s whose platform can’t be had never begins by itself', async (name, text) => {
  const switchTo = answers.switchPlatform;
  answers.switchPlatform = () => {
    throw new Error('No such platform');
  };
  flows[name]();
  await vi.runAllTimersAsync();
  expect(notice.get().text).toBe(text);
  // With the switch mended, vue does become active. Work still waiting for it would start now, so
  // this shows that the failed switch also cleared what was waiting.
  answers.switchPlatform = switchTo as typeof answers.switchPlatform;
  await changePlatform('vue');
  await vi.runAllTimersAsync();
  expect({ ...artifact.get(), ...agentRun.get() }).toMatchObject({ componentName: '', isRunning: false });
});

test('a platform chosen in the meantime takes the place of the work', async () => {
  flows.review();
  // The review's timer is pending at this moment. Choosing lit clears it and drops the work, so
  // going back to vue doesn't revive it.
  await vi.advanceTimersByTimeAsync(50);
  await changePlatform('lit');
  await vi.runAllTimersAsync();
  await changePlatform('vue');
  await vi.runAllTimersAsync();
  expect({ ...artifact.get(), ...agentRun.get() }).toMatchObject({ componentName: '', isRunning: false });
});

test('a component without sources isn’t ported', async () => {
  // With `tsx` empty too, no source text is left. The port gives up before it switches, which is
  // why react stays active.
  answers.readComponentFrom = () => ({ ...files('Button'), tsx: '' });
  flows.port();
  await vi.runAllTimersAsync();
  expect(notice.get().text).toMatch(/^Could not read any source files for "Button"/);
  expect(active).toBe('react');
});
