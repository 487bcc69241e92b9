import { beforeEach, expect, test, vi } from 'vitest';
import { openCloudProject } from '../e2e/harness/cloud.ts';
import { putUnderGit } from '../e2e/harness/repository.ts';
import { writeSettings } from '../lib/settings/settings-store.ts';
import { cutBefore, refuse } from '../stand-ins/cloud/cloud-server.ts';
import { registerComponentSyncHandlers } from './sync.ts';

const services = new Map(registerComponentSyncHandlers().map(({ operation, handler }) => [operation.name, handler]));
const ask = async (name: string) => services.get(name)?.();
/**
 * Turns both outcomes into a value to compare: a sync that rejects with code 'paused' gives
 * 'paused', one that resolves gives 'synced'.
 */
const codeOf = (name: string) =>
  ask(name).then(
    () => 'synced',
    ({ code }) => code,
  );

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

test('an ended session is used again only when the user asks, or another page', async () => {
  const { cloud } = await openCloudProject();
  await writeSettings({ corvalenSessionToken: 'ended' });
  expect(await codeOf('syncTokens')).toBe('session-ended');
  // From here on the refusal is remembered. It is kept for the session and project, not for the
  // operation, so `syncComponents` is refused without a request although only `syncTokens` has
  // failed.
  const { length } = cloud.plane.received;
  for (const name of ['syncTokens', 'syncComponents']) expect(await codeOf(name)).toBe('session-ended');
  expect(cloud.plane.received).toHaveLength(length);
  await ask('resumeSync');
  for (const name of ['syncTokens', 'syncComponents']) expect(await codeOf(name)).toBe('session-ended');
  expect(cloud.plane.received.length).toBeGreaterThan(length);
  // Another token means another access, for which no refusal is remembered. That is why no
  // `resumeSync` is needed before the next sync.
  await writeSettings({ corvalenSessionToken: cloud.openStudio('Mira Okafor') });
  expect(await codeOf('syncTokens')).toBe('synced');
});

test('a project that the team doesn’t have is asked for again after a while, or when the user wants it', async () => {
  const { cloud, project } = await openCloudProject();
  project.team = 'harbour-labs';
  expect(await codeOf('syncTokens')).toBe('no-project');
  const { length } = cloud.plane.received;
  expect(await codeOf('syncTokens')).toBe('no-project');
  expect(cloud.plane.received).toHaveLength(length);
  // The team has the project again, but the refusal would still hold for five minutes if
  // `resumeSync` didn't drop it.
  project.team = 'northwind';
  await ask('resumeSync');
  expect(await codeOf('syncTokens')).toBe('synced');
});

test('a folder without a project is no failure of the network', async () => {
  const { cloud, folder } = await openCloudProject();
  const mend = cloud.hinder('*', cutBefore);
  expect(await codeOf('syncTokens')).toBe('unreachable');
  // The next sync is a real try without `resumeSync`, since a cloud that didn't answer isn't
  // remembered as a refusal.
  mend();
  // Merge markers make the file unreadable, which is told apart from the empty file below: that
  // one can be read but names no cloud project.
  await folder.lay({ 'corvalen.yml': '<<<<<<< HEAD\ncloud: {}\n=======\n>>>>>>> theirs\n' });
  expect(await codeOf('syncTokens')).toBe('broken-settings');
  await folder.lay({ 'corvalen.yml': '' });
  expect(await codeOf('syncTokens')).toBe('not-in-cloud');
  await ask('resumeSync');
  // A 404 becomes 'no-project' only for a folder that is linked to a project; this one isn't.
  cloud.hinder('GET /api/projects', refuse(404));
  expect(await codeOf('syncTokens')).toBe('not-in-cloud');
});

test('files that git has put back give way once the user wants a sync', async () => {
  const place = (name: string) => `platforms/react/ds-lib/src/components/${name}/${name}.tsx`;
  const files = { '.gitignore': '.corvalen/\n', [place('Button')]: 'one\n', [place('Card')]: 'one\n' };
  const { folder } = await openCloudProject(files);
  const { run } = await putUnderGit(folder);
  await folder.lay({ [place('Button')]: 'two\n', [place('Card')]: 'two\n' });
  await ask('syncTokens');
  await ask('syncComponents');
  // Git puts both files back to 'one' after 'two' has been synced. The pass stops at that instead
  // of taking the old text for a new edit.
  await run('checkout', '--', '.');
  expect(await codeOf('syncComponents')).toBe('paused');
  await ask('resumeSync');
  expect([await codeOf('syncTokens'), await codeOf('syncComponents')]).toEqual(['synced', 'synced']);
  expect(await folder.text(place('Button'))).toBe('two\n');
});
