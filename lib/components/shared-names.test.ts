/*
 * Lays out a Svelte library on disk in which two components export Drawer, then rewrites the
 * library's own index twice and asks for the clashes after each step. The steps build on each
 * other, since they share one project.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import { sharedNames } from './shared-names.ts';

test('components are named that export one name, until one is renamed or the library chooses', async () => {
  const library = 'platforms/svelte/ds-lib/src';
  // The folder and the files are called Drawer each time, so only the name in the index can tell
  // web/Drawer apart.
  const component = (path: string, name = 'Drawer') => ({
    [`${library}/components/${path}/Drawer.svelte`]: '<b>1</b>',
    [`${library}/components/${path}/Drawer.stories.ts`]: '',
    [`${library}/components/${path}/index.ts`]: `export { default as ${name} } from './Drawer.svelte';\n`,
  });
  const project = await freshProject({
    'platforms/platforms.json': { active: 'svelte', platforms: ['svelte'] },
    'platforms/svelte/platform.yml': 'framework: svelte\noutput:\n  filePattern: "{ComponentName}.svelte"\n',
    ...component('layout/Drawer'),
    ...component('overlays/Drawer'),
    ...component('web/Drawer', 'WebDrawer'),
  });
  const sentence = 'layout/Drawer and overlays/Drawer have the same name. Rename or delete one of them.';
  expect(await sharedNames(project.root)).toEqual([sentence]);
  // Two star exports of one name leave it ambiguous, so neither counts as a choice.
  const both = "export * from './components/layout/Drawer';\nexport * from './components/overlays/Drawer';\n";
  await project.lay({ [`${library}/index.ts`]: both });
  expect(await sharedNames(project.root)).toEqual([sentence]);
  // A named export takes precedence over the stars, which settles the clash.
  await project.lay({ [`${library}/index.ts`]: `${both}export { Drawer } from './components/layout/Drawer';\n` });
  expect(await sharedNames(project.root)).toEqual([]);
});
