import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { RealtimeEvent } from '../../common/sync/realtime.ts';
import { freshCloud } from '../../e2e/harness/cloud.ts';
import { freshHome, freshProject, type Project } from '../../e2e/harness/project.ts';
import { type CloudProject, cutBranch } from '../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, refuse } from '../../stand-ins/cloud/cloud-server.ts';
import { writeSettings } from '../settings/settings-store.ts';
import { openNudges } from './nudges.ts';
import { indexPath, SyncIndex } from './sync-state.ts';

let cloud: CloudServer;
let project: CloudProject;
let folder: Project;
const events: RealtimeEvent[] = [];
const nudges = openNudges((event) => events.push(event));
beforeEach(async () => {
  events.length = 0;
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui' });
  folder = await freshProject({ 'corvalen.yml': `cloud: { project: ${project.uuid} }` });
  await writeSettings({ controlPlaneUrl: cloud.address, projectRoot: folder.root });
  // The instance outlives the test, and so would its connection.
  onTestFinished(nudges.stop);
});

const signIn = () => writeSettings({ corvalenSessionToken: cloud.openStudio('Mira Okafor') });
/**
 * `start` returns before the connection stands, so its status has to be waited for.
 */
const isLive = () => vi.waitFor(() => expect(events.at(-1)).toEqual({ type: 'status', status: 'connected' }));

test('only changes of the branch that is open are told', async () => {
  await signIn();
  expect(await nudges.start()).toEqual({ enabled: true });
  await isLive();
  const main = project.branches.get('main') as Parameters<CloudServer['onChange']>[1];
  const feature = cutBranch(project, 'feature');
  const told = () => events.flatMap((event) => (event.type === 'nudge' ? [event.payload] : []));
  cloud.onChange(project, feature);
  // Sent after the feature's change: once main's nudge is there as the only one, the other was
  // dropped and isn't just late.
  cloud.onChange(project, main);
  await vi.waitFor(() => expect(told()).toMatchObject([{ hint: { branch: 'main' } }]));

  // The switch is written to the state on disk. The open connection notices it because the branch
  // is read anew for each nudge.
  const index = new SyncIndex(indexPath(folder.root));
  index.save(index.load(() => 'node'));
  index.beginCheckout('feature');
  cloud.onChange(project, main);
  cloud.onChange(project, feature);
  await vi.waitFor(() => expect(told()).toMatchObject([{}, { hint: { branch: 'feature' } }]));
});

test('only the last start keeps a connection, and a stop none', async () => {
  await signIn();
  // The second start raises `newest` to 2 while the first still waits with 1, so the first returns
  // without opening a connection.
  await Promise.all([nudges.start(), nudges.start()]);
  await isLive();
  const open = () => events.filter((event) => event.type === 'status' && event.status === 'connecting').length;
  expect(open()).toBe(1);
  const late = nudges.start();
  // Runs while `late` is still waiting for its settings, which makes that start outdated: the
  // count stays at 1.
  nudges.stop();
  await late;
  expect(open()).toBe(1);
});

test('without a connection it is said why', async () => {
  expect(await nudges.start()).toEqual({ enabled: false, reason: 'signed-out' });
  await signIn();
  for (const [hindrance, reason] of [
    [refuse(404), 'config-404'],
    [() => ({ status: 0 }), 'unreachable'],
    [() => ({ body: '<html>' }), 'unreachable'],
    [() => ({ body: { enabled: true, channel: 'project.1' } }), 'server-disabled'],
  ] as const) {
    // The last of these answers says `enabled` but gives little more than a channel, and still
    // counts as disabled.
    cloud.hinder('GET /realtime', hindrance);
    expect(await nudges.start()).toEqual({ enabled: false, reason });
  }
  // None of these starts got as far as a client, so not even a status was told.
  expect(events).toEqual([]);
});
