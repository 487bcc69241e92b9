import { beforeEach, expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { branchOf, type CloudProject, newBranch, unitOf, writeUnit } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { pushRebasedComponent } from './conflicts.ts';
import { openCopy } from './copy.ts';
import { syncComponents } from './sync-pass.ts';

const BUTTON = 'platforms/vue/ds-lib/src/components/Button';
const SPEC = 'specs/button.spec.yaml';
const SHARED = { 'Button.tsx': 'shared' };

let cloud: CloudServer;
let project: CloudProject;
beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
});

/** A copy that has changed Button for Vue, as a teammate has: to v7, with a new spec. */
async function inConflict() {
  // Each write makes a version even though the content stays the same, so Button stands at 6 here.
  // Theirs then becomes 7, and what is sent on top of it 8.
  for (let version = 1; version <= 6; version++) {
    writeUnit(project, 'Button', SHARED, { platform: 'vue', spec: 'name: Button\n' });
  }
  const copy = await freshCopy(cloud, project);
  await copy.sync();
  // Laid after the first sync, so that version 6 is the common base and both files count as
  // changes made here.
  await copy.folder.lay({ [`${BUTTON}/Button.tsx`]: 'mine', [`${BUTTON}/notes.txt`]: 'only here' });
  writeUnit(project, 'Button', { 'Button.tsx': 'theirs' }, { platform: 'vue', spec: 'name: Button\nintent: Acts\n' });
  const { conflicts } = await copy.sync();
  expect(conflicts).toMatchObject([{ name: 'Button', platform: 'vue', base: 6, conflict: { currentVersion: 7 } }]);
  const [conflict] = conflicts;
  return { copy, conflict: conflict as NonNullable<typeof conflict> };
}

test('"mine" goes on top of theirs, with the spec that only they have changed', async () => {
  const { copy, conflict } = await inConflict();
  expect(await copy.resolve(conflict, 'mine')).toEqual({ replacedIn: null });
  expect((await copy.sync()).pushed).toEqual([{ name: 'Button', version: 8, bump: 'minor', platform: 'vue' }]);
  const head = unitOf(branchOf(project, 'main'), 'vue', 'Button')?.head;
  // The parent is 7, the version that was decided over, and not the base 6 that the files here
  // were made from.
  expect(head?.parents[0]?.version).toBe(7);
  expect(String(project.blobs.get(head?.specSha as string))).toContain('Acts');
  expect(await copy.folder.text(SPEC)).toContain('Acts');
  expect(await copy.sync()).toMatchObject({ conflicts: [], pushed: [] });
});

test('"theirs" takes the place of what nobody else has, of which a copy stays', async () => {
  const { copy, conflict } = await inConflict();
  // The spec is changed here too, so taking theirs has to replace it and keep a copy, as with the
  // two files.
  await copy.folder.lay({ [SPEC]: 'name: Mine\n' });
  const { replacedIn } = await copy.resolve(conflict, 'theirs');
  expect(await copy.folder.text(`${BUTTON}/Button.tsx`)).toBe('theirs');
  expect(await copy.folder.text(SPEC)).toContain('Acts');
  expect(await copy.folder.text(`${replacedIn}/${BUTTON}/Button.tsx`)).toBe('mine');
  expect(await copy.folder.text(`${replacedIn}/${BUTTON}/notes.txt`)).toBe('only here');
  expect(await copy.folder.text(`${replacedIn}/${SPEC}`)).toBe('name: Mine\n');
  expect(await copy.sync()).toMatchObject({ conflicts: [], pushed: [], pulled: [] });
});

test('a unit that was merged with another branch goes up as made from both', async () => {
  writeUnit(project, 'Button', SHARED, { platform: 'vue' });
  const units = new Map([['vue', new Map(branchOf(project, 'main').units.get('vue'))]]);
  // The new maps would still hold the same unit objects as main. Spreading each one gives the
  // draft its own, so that a new head set on one branch doesn't show on the other.
  for (const [name, unit] of units.get('vue') ?? []) units.get('vue')?.set(name, { ...unit });
  project.branches.set('draft', { ...newBranch('draft', 'main'), units });
  const copy = await freshCopy(cloud, project);
  const config = { ...copy.config, branch: 'draft' };
  await syncComponents(await openCopy(copy.folder.root, config));
  const theirs = writeUnit(project, 'Button', { 'Button.tsx': 'theirs' }, { platform: 'vue' });
  await copy.folder.lay({ [`${BUTTON}/Button.tsx`]: 'both' });

  // Main has reached version 2 by now while the draft is still at 1. The push is therefore version
  // 2 of the draft, with main's version 2 as a further parent.
  const merged = { name: 'Button', platform: 'vue', lineageParent: theirs.version };
  expect(await pushRebasedComponent(await openCopy(copy.folder.root, config), merged)).toEqual({
    ok: true,
    version: 2,
    bump: 'patch',
  });
  // `toContain` compares by identity, so this must be the very version that main holds, not one
  // with the same number.
  expect(unitOf(branchOf(project, 'draft'), 'vue', 'Button')?.head?.parents).toContain(theirs);
  expect(await syncComponents(await openCopy(copy.folder.root, config))).toMatchObject({ unchanged: ['Button'] });
  // A unit without files here fails before it can go up as an empty version.
  await expect(
    pushRebasedComponent(await openCopy(copy.folder.root, config), { ...merged, name: 'Card' }),
  ).rejects.toThrow('Component Card has no local files to push.');
});
