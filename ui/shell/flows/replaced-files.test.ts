import { expect, onTestFinished, test, vi } from 'vitest';
import { openInPage } from '../../../e2e/harness/page-services.ts';
import { loadPlatforms, platforms } from '../../workspace/platforms.ts';
import { followReplacedFiles } from './replaced-files.ts';

test('a platform that git made the active one is the one that the studio shows when the user comes back', async () => {
  const window = new EventTarget();
  vi.stubGlobal('window', window);
  onTestFinished(() => void vi.unstubAllGlobals());
  const project = await openInPage({ 'platforms/vue/platform.yml': 'name: Vue\n' });
  onTestFinished(followReplacedFiles());
  await loadPlatforms();
  await project.lay({ 'platforms/platforms.json': { active: 'vue', platforms: ['react', 'vue'] } });
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(platforms.get().active).toBe('vue'));
});
