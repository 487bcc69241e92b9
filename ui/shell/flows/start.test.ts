import { expect, test } from 'vitest';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { page, setPage } from '../../workspace/page.ts';
import { firstRun } from './first-run.ts';
import { startStudio } from './start.ts';

test.each([
  ['begins with its tokens', true, 'tokens'],
  ['has nothing to theme', false, 'components'],
])('a new project %s', async (_, hasBrandsJson, shown) => {
  const inspiration = { prompt: 'Calm', images: [] };
  let left: object | null = inspiration;
  standInDesktop({
    getSettings: () => ({ hasApiKey: true, projectRoot: '/project' }),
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
  expect([page.get().id, firstRun.get().inspiration, left]).toEqual(
    hasBrandsJson ? [shown, inspiration, null] : [shown, null, inspiration],
  );
});
