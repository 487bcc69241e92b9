import { rename } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome, type Project } from '../../e2e/harness/project.ts';
import { type CloudProject, readUnit, writeUnit } from '../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, cutAfter } from '../../stand-ins/cloud/cloud-server.ts';

const folderOf = (platform: string) => `platforms/${platform}/ds-lib/src/components/Button`;
/**
 * Lists both platforms with react as the active one, but has no react component. A test that needs
 * one lays it beforehand or writes it to the cloud.
 */
const VUE = {
  'platforms/platforms.json': { active: 'react', platforms: ['react', 'vue'] },
  'platforms/vue/ds-lib/package.json': {},
  'platforms/vue/ds-lib/.storybook/main.ts': '',
  [`${folderOf('vue')}/Button.tsx`]: 'vue',
};

let cloud: CloudServer;
let project: CloudProject;
beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui' });
});
const adoptions = () => cloud.plane.received.filter(({ path }) => path.endsWith('/platforms/adopt')).length;
/**
 * A missing file reads as empty text, so a declaration that was never written fails the comparison
 * instead of throwing.
 */
const declared = (folder: Project) => folder.text('corvalen.yml').catch(() => '');

test.each([false, true])('a second library names the history of the first (answer lost: %s)', async (isLost) => {
  const mira = await freshCopy(cloud, project, { [`${folderOf('react')}/Button.tsx`]: 'react' });
  const noor = await freshCopy(cloud, project);
  await mira.sync();
  await noor.sync();
  await mira.folder.lay(VUE);
  if (isLost) {
    // Hindered once only, so that the next pass gets its answer.
    cloud.hinder('POST /platforms/adopt', cutAfter, { times: 1 });
    await expect(mira.sync()).rejects.toThrow('could not be reached');
  }
  const result = await mira.sync();
  expect(result).toMatchObject({ conflicts: [], platforms: ['react', 'vue'] });
  // `every` also holds for an empty list. This line rules out a second push of react; that vue has
  // arrived is shown by Noor's file further down.
  expect(result.pushed.every(({ platform }) => platform === 'vue')).toBe(true);
  expect([adoptions(), await declared(mira.folder)]).toEqual([1, 'platforms:\n  default: react\n']);

  // Noor edits before her copy has heard of a second library. Her edit must still continue react's
  // history, as version 2.
  await noor.folder.lay({ [`${folderOf('react')}/Button.tsx`]: 'edited' });
  expect(await noor.sync()).toMatchObject({
    pushed: [{ name: 'Button', version: 2, platform: 'react' }],
    conflicts: [],
  });
  expect(await noor.folder.text(`${folderOf('vue')}/Button.tsx`)).toBe('vue');
  expect(adoptions()).toBe(1);
});

test('each library is listed once in a pass', async () => {
  const mira = await freshCopy(cloud, project, VUE);
  await mira.sync();
  // Marks where the first pass ends, so that only the second one's requests are counted.
  const before = cloud.plane.received.length;
  await mira.sync();
  const asked = cloud.plane.received.slice(before).map(({ path }) => path);
  // Two libraries, react and vue, make two listings. A third would mean that one was asked for
  // twice.
  expect(asked.filter((path) => path.endsWith('/components'))).toHaveLength(2);
});

test('a spec that came with one platform is no edit of the others', async () => {
  project.defaultPlatform = 'react';
  for (const platform of ['react', 'vue']) {
    writeUnit(project, 'Button', { 'Button.tsx': platform }, { platform, spec: 'name: Button\n' });
  }
  const mira = await freshCopy(cloud, project, VUE);
  await mira.sync();
  // Only react moves on to version 2. The one spec file in the folder then differs from what vue's
  // version 1 has.
  writeUnit(project, 'Button', { 'Button.tsx': 'react' }, { platform: 'react', spec: 'name: Button\nintent: Acts\n' });
  expect(await mira.sync()).toMatchObject({ pulled: [{ name: 'Button', version: 2 }], pushed: [], conflicts: [] });
  expect(await mira.sync()).toMatchObject({ pulled: [], pushed: [], conflicts: [] });
  // An edit goes to both.
  await mira.folder.lay({ 'specs/button.spec.yaml': 'name: Button\nintent: Ours\n' });
  const { pushed } = await mira.sync();
  // Each platform counts for itself: react goes from 2 to 3, vue from 1 to 2.
  expect(pushed.map(({ platform, version }) => [platform, version])).toEqual([
    ['react', 3],
    ['vue', 2],
  ]);
});

test('a platform that only teammates have lands where its own file says', async () => {
  project.defaultPlatform = 'react';
  const place = { platform: 'lit' };
  writeUnit(project, 'Button', { 'Button.tsx': 'lit' }, place);
  writeUnit(project, 'library:@platform.yml', { 'platform.yml': 'paths: { componentsDir: src/elements }\n' }, place);
  const mira = await freshCopy(cloud, project);
  expect(await mira.sync()).toMatchObject({ platforms: ['react', 'lit'], conflicts: [] });
  // The folder `src/elements` comes from the platform's own file, which arrives in the same pass
  // as the component.
  expect(await mira.folder.text('platforms/lit/ds-lib/src/elements/Button/Button.tsx')).toBe('lit');
});

test('where a teammate has moved the components, those of other copies follow', async () => {
  const settings = (folder: string) => ({ 'platforms/react/platform.yml': `paths: { componentsDir: ${folder} }\n` });
  const mira = await freshCopy(cloud, project, {
    ...settings('src/components'),
    [`${folderOf('react')}/Button.tsx`]: 'react',
  });
  const noor = await freshCopy(cloud, project);
  await mira.sync();
  await noor.sync();
  // Settings and files move together before Mira's next pass, which would otherwise find them at
  // odds.
  await mira.folder.lay(settings('src/ui'));
  await rename(
    mira.folder.at('platforms/react/ds-lib/src/components'),
    mira.folder.at('platforms/react/ds-lib/src/ui'),
  );
  await mira.sync();
  await noor.sync();
  const files = ['ds-lib/src/ui/Button/Button.tsx', 'platform.yml'];
  // The lists are complete, so a Button left behind in `src/components` would fail here.
  expect([await mira.folder.files('platforms/react'), await noor.folder.files('platforms/react')]).toEqual([
    files,
    files,
  ]);
  // Following Mira's move mustn't look like an edit of Noor's own.
  expect((await noor.sync()).pushed).toEqual([]);
});

test('a platform whose own file is half typed sits the pass out', async () => {
  // The brace is never closed, so the YAML can't be parsed.
  const mira = await freshCopy(cloud, project, {
    [`${folderOf('react')}/Button.tsx`]: 'react',
    'platforms/react/platform.yml': 'paths: {',
  });
  const { leftOut, pushed } = await mira.sync();
  expect(pushed).toEqual([]);
  expect(leftOut).toMatchObject([
    { platform: 'react', message: expect.stringContaining('platform.yml has a mistake') },
  ]);
  expect(readUnit(project, 'library:src')).toBe(null);
});
