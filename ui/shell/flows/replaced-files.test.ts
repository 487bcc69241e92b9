import { expect, onTestFinished, test, vi } from 'vitest';
import { openInPage } from '../../../e2e/harness/page-services.ts';
import { documents } from '../../workspace/documents.ts';
import { loadPlatforms, platforms } from '../../workspace/platforms.ts';
import { selectArtifact } from './documents.ts';
import { followReplacedFiles } from './replaced-files.ts';

test('a platform that git made the active one is the one that the studio shows when the user comes back', async () => {
  const window = new EventTarget();
  vi.stubGlobal('window', window);
  onTestFinished(() => void vi.unstubAllGlobals());
  const project = await openInPage({
    'platforms/vue/platform.yml': 'name: Vue\n',
    'platforms/react/ds-lib/src/components/Card/Card.tsx': 'code',
  });
  onTestFinished(followReplacedFiles());
  await loadPlatforms();
  await selectArtifact({ name: 'Card', kind: 'component', view: 'spec' });
  expect(documents.get().current?.name).toBe('Card');

  await project.lay({ 'platforms/platforms.json': { active: 'vue', platforms: ['react', 'vue'] } });
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect([platforms.get().active, documents.get().current]).toEqual(['vue', null]));
});
