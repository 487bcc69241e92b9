import { expect, test } from 'vitest';
import { branchesNow } from '../../branches/branches.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { sync } from '../../cloud/background-sync.ts';
import { project } from '../../workspace/project.ts';
import { settings } from '../../workspace/settings.ts';
import { syncForRelease } from './sync-for-release.ts';

const components = { pushed: [], pulled: [], conflicts: [] };
const reasons = [{ kind: 'not-sent', message: 'The settings are in two versions.' }];

test('the form hears how the open copy stands after its last change', async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  let saved = 'old';
  const sent: string[] = [];
  let answer = () => ({ pushed: 0, pulled: 0, texts: [], written: [], reasons });
  standInDesktop({
    syncTokens: () => answer(),
    syncComponents: async () => {
      sent.push(saved);
      await promise;
      return components;
    },
  });
  settings.set({ corvalenSignedIn: true });
  project.set({ root: '/northwind' });
  branchesNow();
  const running = sync();
  await expect.poll(() => sent).toEqual(['old']);
  saved = 'new';
  // Asked while the first run hangs. That run has already taken 'old', so a second one has to
  // follow before the answer can speak for 'new'.
  const outcome = syncForRelease();
  resolve();
  await running;
  expect(await outcome).toEqual({ branch: 'main', reasons });
  expect(sent).toEqual(['old', 'new']);

  answer = () => {
    throw new Error('Offline');
  };
  // The failure comes first, and the reasons from the sync before it are still listed after it.
  expect(await syncForRelease()).toMatchObject({ reasons: [{ kind: 'failed', message: 'Offline' }, ...reasons] });
});
