import { expect, test } from 'vitest';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { page, setPage } from '../../workspace/page.ts';
import { mirrorSettings } from '../../workspace/settings.ts';
import { firstRun } from './first-run.ts';
import { startStudio } from './start.ts';

test.each([
  ['begins with its tokens', true, { hasApiKey: true }, 'tokens'],
  // A plugin needs no key here.
  ['begins with its tokens', true, { provider: 'plugin:lab:own', hasApiKey: false, aiSetupCompleted: true }, 'tokens'],
  ['has nothing to theme', false, { hasApiKey: true }, 'components'],
])('a new project %s', async (_, hasBrandsJson, ai, shown) => {
  const inspiration = { prompt: 'Calm', images: [] };
  // Taking empties it, so the final check can tell an inspiration that was handed over from one
  // still waiting.
  let left: object | null = inspiration;
  standInDesktop({
    getSettings: () => ({ ...ai, model: 'a-model', projectRoot: '/project' }),
    validateProjectDirectory: () => ({ exists: true, hasBrandsJson, tokenLayers: null }),
    listPlatforms: () => ({ active: 'react', platforms: [] }),
    takePendingInspiration: () => {
      const taken = left;
      left = null;
      return taken;
    },
  });
  setPage('components');
  firstRun.set({ inspiration: null });
  await startStudio();
  // Without brands JSON the first run isn't begun: the page stays at 'components' and the
  // inspiration is left untaken.
  expect([page.get().id, firstRun.get().inspiration, left]).toEqual(
    hasBrandsJson ? [shown, inspiration, null] : [shown, null, inspiration],
  );
});

test('the look of a new project waits for a model that can match it', async () => {
  const inspiration = { prompt: 'Calm', images: [] };
  standInDesktop({
    getSettings: () => ({
      provider: 'openai',
      hasApiKey: false,
      aiSetupCompleted: true,
      model: '',
      projectRoot: '/project',
    }),
    validateProjectDirectory: () => ({ exists: true, hasBrandsJson: true, tokenLayers: null }),
    listPlatforms: () => ({ active: 'react', platforms: [] }),
    takePendingInspiration: () => inspiration,
  });
  firstRun.set({ inspiration: null });
  await startStudio();
  expect([page.get(), firstRun.get().inspiration]).toEqual([{ id: 'settings', settingsSection: 'provider' }, null]);
  mirrorSettings({ hasApiKey: true });
  // The key alone wasn't enough while the model was ''. This second change lets the subscription
  // that startStudio left behind begin the first run.
  mirrorSettings({ model: 'a-model' });
  // Polled, because the subscription doesn't wait for the first run it begins.
  await expect.poll(() => firstRun.get().inspiration).toEqual(inspiration);
  expect(page.get().id).toBe('tokens');
});
