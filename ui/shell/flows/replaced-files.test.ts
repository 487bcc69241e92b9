/*
 * Checks that the studio catches up when files change behind its back, by a pull that is announced
 * or by git while the window was away. `followReplacedFiles` listens for focus on `window`, so a
 * bare `EventTarget` stands in for it.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { openInPage } from '../../../e2e/harness/page-services.ts';
import { artifact } from '../../workspace/artifact.ts';
import { tellReplacedFiles } from '../../workspace/library-files.ts';
import { loadPlatforms, platforms } from '../../workspace/platforms.ts';
import { selectArtifact } from './documents.ts';
import { changeSpec, dropSpecEdits } from './open-spec.ts';
import { followReplacedFiles } from './replaced-files.ts';

test('an edit that could not be saved is still shown after a pull', async () => {
  vi.stubGlobal('window', new EventTarget());
  // These callbacks run in reverse order, so the global goes last: ending `followReplacedFiles`
  // still needs `window`.
  onTestFinished(() => void vi.unstubAllGlobals());
  const project = await openInPage({
    'platforms/react/ds-lib/src/components/Tabs/Tabs.tsx': 'code',
    'specs/tabs.spec.yaml': 'name: Tabs\n',
  });
  onTestFinished(() => dropSpecEdits('Tabs'));
  onTestFinished(followReplacedFiles());
  await selectArtifact({ name: 'Tabs', kind: 'component', view: 'spec' });
  await project.lay({ 'specs/tabs.spec.yaml': 'name: Theirs\n' });
  // The file says "Theirs" while the edit started from "Tabs", so "Mine" can't be saved and stays
  // pending. The pull must then add its note without replacing that name.
  await changeSpec('Tabs', 'name: Mine\n', 'name: Tabs\n');
  await project.lay({ 'specs/tabs.spec.yaml': 'name: Theirs\nnote: pulled\n' });
  tellReplacedFiles();
  await vi.waitFor(() => expect(artifact.get().spec).toBe('name: Mine\nnote: pulled\n'));
});

test('a platform that git made the active one is the one that the studio shows when the user comes back', async () => {
  const window = new EventTarget();
  vi.stubGlobal('window', window);
  onTestFinished(() => void vi.unstubAllGlobals());
  const project = await openInPage({ 'platforms/vue/platform.yml': 'name: Vue\n' });
  onTestFinished(followReplacedFiles());
  await loadPlatforms();
  await project.lay({ 'platforms/platforms.json': { active: 'vue', platforms: ['react', 'vue'] } });
  // Nothing announces the changed file; coming back to the window is what makes the platforms load
  // again.
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(platforms.get().active).toBe('vue'));
});
