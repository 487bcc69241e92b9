import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ComponentSyncResult } from '../common/sync/components.ts';
import { openCloudProject } from '../e2e/harness/cloud.ts';
import type { Project } from '../e2e/harness/project.ts';
import { askUserWith } from '../lib/permissions/permission.ts';
import { SyncIndex } from '../lib/sync/sync-state.ts';
import { type CloudBranch, type CloudProject, writeUnit } from '../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../stand-ins/cloud/cloud-server.ts';
import { registerComponentSyncHandlers } from './sync.ts';

const services = new Map(registerComponentSyncHandlers().map(({ operation, handler }) => [operation.name, handler]));
const ask = async (name: string, argument?: unknown) => services.get(name)?.(argument);

let cloud: CloudServer;
let project: CloudProject;
let folder: Project;
beforeEach(async () => {
  ({ cloud, project, folder } = await openCloudProject({
    'platforms/react/ds-lib/src/components/Button/Button.tsx': 'mine',
  }));
});

test('a decision waits for the pass under way', async () => {
  const { version, manifest } = writeUnit(project, 'Button', { 'Button.tsx': 'theirs' });
  let release = () => {};
  // Keeps back the cloud's answer until `release` is called, and with it the pass that waits for
  // this answer.
  const held = new Promise<void>((resolve) => {
    release = resolve;
  });
  // Resolves when the pass has sent its request, so the decision below is surely made while that
  // pass is under way.
  const reached = new Promise<void>((resolve) => {
    cloud.hinder('GET /components', async (answer) => {
      resolve();
      await held;
      return answer();
    });
  });
  const pass = ask('syncComponents');
  await reached;
  const before = cloud.plane.received.length;
  const resolution = { name: 'Button', version, manifest, resolution: 'theirs', platform: 'react' };
  const decision = ask('resolveComponentConflict', resolution);
  // Gives a decision that didn't wait its turn the time to send a request, which the count would
  // show.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(cloud.plane.received.length).toBe(before);
  release();
  // Both sides have a Button, but they never shared a version, hence the conflict with base 0.
  expect(await pass).toMatchObject({ conflicts: [{ name: 'Button', base: 0 }] });
  expect(await decision).toEqual({ ok: true, replacedIn: expect.stringMatching(/^\.corvalen\/replaced\//) });
  expect(await folder.text('platforms/react/ds-lib/src/components/Button/Button.tsx')).toBe('theirs');
});

test('a pass in the background rests until something changes, here or in the cloud', async () => {
  const file = (name: string, part = `${name}.tsx`) => `platforms/react/ds-lib/src/components/${name}/${part}`;
  const pass = () => ask('syncComponents', { isBackground: true });
  // Each row holds a change and the names that the next pass has to push and to pull. The rows
  // build on each other: the third edits the Card that the second has made, and the fifth edits a
  // part that the fourth has added.
  for (const [change, pushed, pulled] of [
    [() => folder.lay({ [file('Button')]: 'other' }), ['Button'], []],
    [() => folder.lay({ [file('Card')]: 'new' }), ['Card'], []],
    [() => folder.lay({ [file('Card')]: 'newer' }), ['Card'], []],
    [() => folder.lay({ [file('Card', 'parts/Head.tsx')]: 'new' }), ['Card'], []],
    [() => folder.lay({ [file('Card', 'parts/Head.tsx')]: 'newer' }), ['Card'], []],
    [() => writeUnit(project, 'Table', { 'Table.tsx': 'theirs' }), [], ['Table']],
  ] as const) {
    // The first of these passes may still move something, which doesn't count as settled; the
    // repeats bring the copy to rest.
    for (let times = 0; times < 3; times += 1) await pass();
    // `toBe` compares identity. A resting pass hands back the very result it gave before, whereas
    // equal results of two real passes would be different objects.
    expect(await pass()).toBe(await pass());
    await change();
    const names = (units: { name: string }[]) => units.map(({ name }) => name);
    const result = (await pass()) as ComponentSyncResult;
    expect([names(result.pushed), names(result.pulled)]).toEqual([pushed, pulled]);
  }
});

test('a teammate’s token build runs once the user has seen it, and holds up no pass', async () => {
  // The question stays open until `allow` is called, so both syncs below have to end while the
  // user hasn't answered.
  const { promise: answer, resolve: allow } = Promise.withResolvers<boolean>();
  const asked: string[] = [];
  askUserWith((_, permits) => {
    asked.push(...permits.map(({ approval }) => JSON.stringify(approval)));
    return answer;
  });
  // Leaves a refusal in place of this test's answer, so that no later question is met by a promise
  // made here.
  onTestFinished(() => askUserWith(async () => false));
  const yaml = 'tokens: { build: { command: touch, args: [built] } }\n';
  const main = project.branches.get('main') as CloudBranch;
  main.config = { yaml, version: 1, about: null };
  expect(await ask('syncTokens')).toMatchObject({ texts: ['corvalen.yml'] });
  await vi.waitFor(() => expect(asked.join()).toMatch('touch built'));
  expect(await ask('syncTokens')).toMatchObject({ texts: [] });
  // `built` is the file that the command would create, so its absence shows that nothing has run
  // before the answer.
  expect(await folder.files()).not.toContain('built');
  allow(true);
  await vi.waitFor(async () => expect(await folder.files()).toContain('built'));
});

test('the versions of a unit can be looked at and brought back', async () => {
  const history = (name: string) => ask('fetchComponentHistory', { name });
  // The Button is only in the folder so far. That reads as version 0 with an empty history, not as
  // a failure.
  expect(await history('Button')).toEqual({ name: 'Button', version: 0, manifest: {}, specSha: null, history: [] });
  for (const text of ['one', 'two']) writeUnit(project, 'Button', { 'Button.tsx': text });
  expect(await history('Button')).toMatchObject({ version: 2, history: [{ version: 2 }, { version: 1 }] });
  expect(await ask('fetchComponentVersionFiles', { name: 'Button', version: 1 })).toMatchObject({
    version: 1,
    headVersion: 2,
    files: { 'Button.tsx': 'one' },
  });
  // Bringing back version 1 while the head is 2 adds version 3 and keeps the others. The same
  // request once more still expects head 2, meets 3 and is answered with a conflict instead of
  // being carried out.
  const revert = { name: 'Button', version: 1, expectedHead: 2 };
  expect(await ask('revertComponentVersion', revert)).toEqual({ ok: true, version: 3, revertedFrom: 1 });
  expect(await ask('revertComponentVersion', revert)).toMatchObject({ ok: false, conflict: { currentVersion: 3 } });
});

test('a library that is taken off the cloud is forgotten here, too', async () => {
  // A capital letter or an empty id is refused before anything is sent, as the empty list of
  // requests shows.
  for (const id of ['Vue', '']) await expect(ask('retirePlatform', { id })).rejects.toThrow('Invalid platform id');
  expect(cloud.plane.received).toEqual([]);
  project.defaultPlatform = 'react';
  writeUnit(project, 'Button', { 'Button.tsx': 'vue' }, { platform: 'vue' });
  await ask('syncComponents');
  expect(await ask('listRemotePlatforms')).toMatchObject({ platforms: ['vue', 'react'], defaultPlatform: 'react' });
  expect(await ask('retirePlatform', { id: 'vue' })).toEqual({ removed: 1 });
  // Reads the index from the disk, which shows that the removal was also saved and not just made
  // in memory.
  const renderings = new SyncIndex(folder.at('.corvalen/sync.json')).readFile()?.branches.main?.renderings ?? {};
  expect(Object.keys(renderings)).toEqual(['react']);
});
