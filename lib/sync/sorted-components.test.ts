import { mkdir, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { SOURCES_UNIT } from '../../common/sync/unit-names.ts';
import { freshCloud, freshCopies, freshCopy } from '../../e2e/harness/cloud.ts';
import { addForEveryone, getLatest } from '../../e2e/harness/merging.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { branchOf, type CloudProject, readUnit, writeUnit } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { createBranch, switchBranch } from '../branches/branches.ts';
import { deleteComponent } from '../components/component-deletion.ts';
import { renameComponent } from '../components/component-renaming.ts';
import { moduleExports } from '../components/module-exports.ts';
import { openCopy } from './copy.ts';

const LIBRARY = 'platforms/react/ds-lib/src';
const BADGE = `${LIBRARY}/components/atoms/Badge`;
const BADGE_SPEC = 'specs/badge.spec.yaml';
/**
 * The stories file is what `stories` later finds a component by, so a component laid without this
 * helper, from a single source file, doesn't show up in those lists.
 */
const component = (folder: string, name: string) => ({
  [`${folder}/${name}.tsx`]: `export const ${name} = () => null;\n`,
  [`${folder}/${name}.stories.tsx`]: `export default { title: '${name}' };\n`,
  [`${folder}/index.ts`]: `export * from './${name}';\n`,
});
/**
 * Badge lies in the folder atoms and syncs as part of a unit of that name, whereas Button lies
 * directly under components and is a unit of its own. Many tests below depend on this difference,
 * which also decides the name that a conflict is reported under.
 */
const START = {
  ...component(BADGE, 'Badge'),
  ...component(`${LIBRARY}/components/Button`, 'Button'),
  [BADGE_SPEC]: 'name: Badge\nintent: Counts\n',
  'specs/button.spec.yaml': 'name: Button\n',
  'specs/recipes/checkout.recipe.yaml': 'name: Checkout\n',
};

type Copy = Awaited<ReturnType<typeof freshCopy>>;
let cloud: CloudServer;
let project: CloudProject;
// Each test gets its own cloud and project, so nothing that one has published reaches the next.
// The helpers read both variables when they are called, which is why they can't be called outside
// of a test.
beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui' });
});

const twoCopies = (files: Record<string, string> = START) => freshCopies(cloud, project, files);

/**
 * Several rounds are needed, since a copy hears of a change only at its own next sync, and may
 * then have something to send in turn. The order of the arguments is the order of syncing, so the
 * first one's changes reach the cloud first.
 */
async function settle(...copies: Copy[]): Promise<void> {
  for (let round = 0; round < 4; round += 1) for (const copy of copies) await copy.sync();
  // One more sync of each has to find nothing to do. Copies that kept sending the same change back
  // and forth would fail here, as would a conflict that nobody has answered.
  for (const copy of copies) expect(await copy.sync()).toMatchObject({ pushed: [], pulled: [], conflicts: [] });
}

test('the spec of a component in a folder is everybody’s, and what two have changed in it is joined', async () => {
  const [mira, noor] = await twoCopies();
  // The spec of Button is missing from these names because it travels with Button's own unit.
  // Badge has no unit to itself, so its spec needs one, and so does a recipe, which belongs to no
  // component.
  expect(
    [...branchOf(project, 'main').units.values()]
      .flatMap((units) => [...units.keys()])
      .filter((name) => /spec/.test(name)),
  ).toEqual(['project:spec:badge', 'project:spec:recipe:checkout']);
  expect(await noor.folder.text(BADGE_SPEC)).toBe(START[BADGE_SPEC]);
  // One changes the line of the intent, the other adds a line below it, so both changes can be
  // kept without asking anybody.
  await mira.folder.lay({ [BADGE_SPEC]: 'name: Badge\nintent: Counts what is new\n' });
  await noor.folder.lay({ [BADGE_SPEC]: 'name: Badge\nintent: Counts\nstatus: stable\n' });
  await settle(mira, noor);
  for (const { folder } of [mira, noor]) {
    expect(await folder.text(BADGE_SPEC)).toBe('name: Badge\nintent: Counts what is new\nstatus: stable\n');
  }

  // Now both change the same line. Noor syncs second and gets the conflict, but it holds up the
  // spec alone: her edit of the source, in the unit atoms, reaches the cloud all the same.
  await mira.folder.lay({ [BADGE_SPEC]: 'name: Badge\nintent: Mira\n' });
  await noor.folder.lay({ [BADGE_SPEC]: 'name: Badge\nintent: Noor\n', [`${BADGE}/Badge.tsx`]: 'noor' });
  await mira.sync();
  const { conflicts } = await noor.sync();
  expect(conflicts).toMatchObject([{ name: 'project:spec:badge', contested: ['badge.spec.yaml'] }]);
  expect(readUnit(project, 'atoms')?.['Badge/Badge.tsx']).toBe('noor');
  if (conflicts[0]) await noor.resolve(conflicts[0], 'mine');
  await settle(noor, mira);
  expect(await mira.folder.text(BADGE_SPEC)).toContain('Noor');
});

test('what a copy of one’s own says in such a spec stays there', async () => {
  const [mira] = await twoCopies();
  const open = () => openCopy(mira.folder.root, mira.config);
  await createBranch(await open(), 'work');
  await mira.folder.lay({ [BADGE_SPEC]: 'name: Badge\nintent: Tried\n', 'specs/new.spec.yaml': 'name: New\n' });
  await switchBranch(await open(), 'main');
  expect(await mira.folder.text(BADGE_SPEC)).toBe(START[BADGE_SPEC]);
  // The switch has to take away the spec that was added on the branch, besides restoring the one
  // that was changed there.
  expect(await mira.folder.files('specs')).toEqual([
    'badge.spec.yaml',
    'button.spec.yaml',
    'recipes/checkout.recipe.yaml',
  ]);
  // What the switch itself wrote and removed must not look like an edit of Mira's, or the sync
  // would carry it to everybody on main.
  expect(await mira.sync()).toMatchObject({ pushed: [] });
  await switchBranch(await open(), 'work');
  expect(await mira.folder.text(BADGE_SPEC)).toContain('Tried');
  expect(await mira.folder.files('specs')).toContain('new.spec.yaml');
});

test('a spec goes along with its component as soon as that has versions of its own', async () => {
  // Toast begins as a spec without a component. Once Noor adds the source, the spec has to pass
  // from a unit of its own to that of the component.
  const [mira, noor] = await twoCopies({ ...START, 'specs/toast.spec.yaml': 'name: Toast\n' });
  await noor.folder.lay({
    ...component(`${LIBRARY}/components/Toast`, 'Toast'),
    'specs/toast.spec.yaml': 'name: Toast\nintent: Tells\n',
  });
  await settle(noor, mira);
  await mira.folder.lay({ 'specs/toast.spec.yaml': 'name: Toast\nintent: Says\n' });
  // The single name shows that the change of the spec was sent as a version of Toast, and not a
  // second time under a name of the spec's own.
  expect((await mira.sync()).pushed.map(({ name }) => name)).toEqual(['Toast']);
  await noor.sync();
  expect(await noor.folder.text('specs/toast.spec.yaml')).toContain('Says');
  // Whoever has deleted it here leaves its spec to it.
  await rm(mira.folder.at(`${LIBRARY}/components/Toast`), { recursive: true });
  // Her spec file still lies there without its component. It must not be sent as a spec of its own
  // again, nor may the component's deletion in this folder reach the others.
  expect((await mira.sync()).pushed).toEqual([]);
});

const BARREL = `${LIBRARY}/index.ts`;
/**
 * The target is cleared first because a component leaves forwarding files in its former place, and
 * a folder can't be renamed onto one that isn't empty. The parent has to exist for the rename,
 * too.
 */
const move = async ({ folder }: Copy, from: string, to: string) => {
  await mkdir(dirname(folder.at(to)), { recursive: true });
  await rm(folder.at(to), { recursive: true, force: true });
  await rename(folder.at(from), folder.at(to));
};
/**
 * Lists the places where components really lie: the files that stay behind in a former place
 * include no stories. The plain sort puts capitals before small letters, so "Button" comes before
 * "atoms".
 */
const stories = async ({ folder }: Copy) =>
  (await folder.files(`${LIBRARY}/components`)).filter((path) => path.includes('.stories.')).sort();

test('a component that is moved from folder to folder, and out again, is moved for everybody', async () => {
  const exported = "export * from './components/Button';\n";
  // Card has a source but no stories, so it gives the third move a folder that belongs to another
  // component without adding to the expected lists.
  const [mira, noor] = await twoCopies({ ...START, [BARREL]: exported, [`${LIBRARY}/components/Card/Card.tsx`]: '' });
  for (const [from, to] of [
    ['Button', 'atoms/Button'],
    ['atoms/Button', 'molecules/Button'],
    ['molecules/Button', 'Card/Button'],
    ['Card/Button', 'Button'],
  ]) {
    // Each move starts where the one before ended. The last one leads back to the first place,
    // where forwarding files from the first move may still lie.
    await move(mira, `${LIBRARY}/components/${from}`, `${LIBRARY}/components/${to}`);
    await settle(mira, noor);
    for (const copy of [mira, noor]) {
      expect(await stories(copy)).toEqual(['atoms/Badge/Badge.stories.tsx', `${to}/Button.stories.tsx`].sort());
      // Nobody edits the list of exports in this test, so its line can only have followed the
      // folder through the sync.
      expect(await copy.folder.text(BARREL)).toBe(`export * from './components/${to}';\n`);
      // As in "../Button/Button" of a file that was written meanwhile.
      const imported = copy.folder.at(`${LIBRARY}/components/${from}/Button.ts`);
      // The former place has to go on exporting Button, or an import that names the old path would
      // break with the move.
      expect((await moduleExports(imported)).has('Button')).toBe(true);
    }
  }
});

test('a component that has got other capital letters on its way into a folder is moved for everybody, too', async () => {
  const [mira, noor] = await twoCopies({ ...START, [BARREL]: "export * from './components/Button';\n" });
  // Only the folder is spelled differently, while the files in it keep their capital letter, as
  // the expected paths show.
  await move(mira, `${LIBRARY}/components/Button`, `${LIBRARY}/components/atoms/button`);
  await settle(mira, noor);
  for (const copy of [mira, noor]) {
    expect(await stories(copy)).toEqual(['atoms/Badge/Badge.stories.tsx', 'atoms/button/Button.stories.tsx']);
    expect(await copy.folder.text(BARREL)).toBe("export * from './components/atoms/button';\n");
  }
});

test('a component that is moved twice before anybody has heard of it is where it went last', async () => {
  const [mira] = await twoCopies();
  // With main protected like this a sync sends nothing, so the second move happens while the first
  // is known to nobody else.
  Object.assign(branchOf(project, 'main'), { isProtected: true, requiresReview: true });
  for (const [from, to] of [
    ['Button', 'molecules/Button'],
    ['molecules/Button', 'atoms/Button'],
  ]) {
    await move(mira, `${LIBRARY}/components/${from}`, `${LIBRARY}/components/${to}`);
    expect(await mira.sync()).toMatchObject({ pushed: [] });
  }
  // The first place has to point straight to the last one. Here "Button" leads to "atoms/Button"
  // and not to "molecules/Button", which the component has left again.
  expect(await mira.folder.text(`${LIBRARY}/components/Button/index.ts`)).toContain("'../atoms/Button'");
});

test('a component that is put elsewhere only some time after it was cut out is moved for everybody, too', async () => {
  const [mira, noor] = await twoCopies({ ...START, [BARREL]: "export * from './components/Button';\n" });
  // Between cutting and putting back, the component lies outside the library, so the syncs in that
  // time find it gone from Mira's folder.
  await move(mira, `${LIBRARY}/components/atoms/Badge`, 'cut');
  // Another change in atoms gives the syncs something to bring into that folder while Badge is
  // missing from it. Tag is laid without stories and so isn't in the lists below.
  await noor.folder.lay({ [`${LIBRARY}/components/atoms/Tag/Tag.tsx`]: '' });
  await settle(noor, mira);
  await move(mira, 'cut', `${LIBRARY}/components/molecules/forms/Badge`);
  await settle(mira, noor);
  for (const copy of [mira, noor]) {
    expect(await stories(copy)).toEqual(['Button/Button.stories.tsx', 'molecules/forms/Badge/Badge.stories.tsx']);
  }
});

test('a moved component that the team’s list of exports names in both of its places is named once', async () => {
  const barrel = "export * from './components/Button';\nexport * from './components/atoms/Badge';\n";
  const [mira] = await twoCopies({ ...START, [BARREL]: barrel });
  // Written straight to the cloud, so Mira's copy meets a list that she didn't make. The added
  // line names Badge directly under components, where no folder of it lies, and only the line for
  // atoms may remain.
  const sources = {
    ...readUnit(project, SOURCES_UNIT),
    'src/index.ts': `${barrel}export * from './components/Badge';\n`,
  };
  writeUnit(project, SOURCES_UNIT, sources);
  await settle(mira);
  expect(await mira.folder.text(BARREL)).toBe(barrel);
});

test('a component that is renamed in capital letters only keeps its name, but is renamed for everybody where a folder sorts it', async () => {
  const [mira, noor] = await twoCopies();
  await move(mira, BUTTON, `${LIBRARY}/components/button`);
  await move(mira, BADGE, `${LIBRARY}/components/atoms/badge`);
  // Button is a unit, and the other spelling clashes with the name that the team has for it. For
  // Badge the folder is only part of a path inside the unit atoms, so that the same kind of
  // renaming is sent.
  const message = 'button isn’t sent: your team has it as "Button". Give its folder that name again.';
  expect(await mira.sync()).toMatchObject({ pushed: [{ name: 'atoms' }], leftOut: [{ name: 'button', message }] });
  await move(mira, `${LIBRARY}/components/button`, BUTTON);
  await settle(mira, noor);
  for (const copy of [mira, noor]) {
    expect(await stories(copy)).toEqual(['Button/Button.stories.tsx', 'atoms/badge/Badge.stories.tsx']);
  }
  // The message has to go away once the folder has its old name again.
  expect((await mira.sync()).leftOut).toBeUndefined();
});

test('a component that is deleted in a folder comes back with a change of it, and of no other', async () => {
  const exported = (...names: string[]) =>
    names.map((name) => `export * from './components/atoms/${name}';\n`).join('');
  const tag = `${LIBRARY}/components/atoms/Tag`;
  const [mira, noor] = await twoCopies({ ...START, ...component(tag, 'Tag'), [BARREL]: exported('Badge', 'Tag') });
  await rm(mira.folder.at(BADGE), { recursive: true });
  await rm(mira.folder.at(BADGE_SPEC));
  // The change of Tag makes sure that the unit atoms is sent along with the deletion. Noor must
  // then get the new file without losing Badge.
  await mira.folder.lay({ [BARREL]: exported('Tag'), [`${tag}/mira.ts`]: '' });
  await settle(mira, noor);
  await noor.folder.lay({ [`${tag}/Tag.tsx`]: 'noor' });
  await settle(noor, mira);
  expect(await stories(mira)).toEqual(['Button/Button.stories.tsx', 'atoms/Tag/Tag.stories.tsx']);
  expect(await mira.folder.files('specs')).not.toContain('badge.spec.yaml');
  // Three files of Badge, three of Tag and the added "mira.ts" make seven, so nothing of Badge was
  // deleted at Noor's.
  expect(await noor.folder.files(`${LIBRARY}/components/atoms`)).toHaveLength(7);
  // The lists of exports differ on purpose: each names what lies in its own folder, although the
  // copies have settled.
  expect([await mira.folder.text(BARREL), await noor.folder.text(BARREL)]).toEqual([
    exported('Tag'),
    exported('Badge', 'Tag'),
  ]);

  // Only a change of Badge itself brings it back to Mira, and then as a whole: the files that Noor
  // didn't touch, the line among the exports and the spec return with it.
  await noor.folder.lay({ [`${BADGE}/Badge.tsx`]: 'noor' });
  await settle(noor, mira);
  for (const { folder } of [mira, noor]) {
    expect(await folder.files(BADGE)).toEqual(['Badge.stories.tsx', 'Badge.tsx', 'index.ts']);
    expect(await folder.text(BARREL)).toBe(exported('Badge', 'Tag'));
    expect(await folder.text(BADGE_SPEC)).toBe(START[BADGE_SPEC]);
  }
});

/**
 * A test further up uses this constant, too. That works because the bodies of the tests run only
 * after the whole module has been evaluated.
 */
const BUTTON = `${LIBRARY}/components/Button`;
const MOVED = `${LIBRARY}/components/atoms/Button`;
/**
 * The import and the label stand on lines of their own with an empty one between, so that one copy
 * can change the way to Icon and the other the label, and both changes can be joined.
 */
const source = (label: string, way = '..') =>
  `import { Icon } from '${way}/Icon';\n\nexport const Button = '${label}';\n`;

// With true, Noor's edit is in the cloud before the move arrives. With false, the move is sent
// first and her edit is of a file that has its place elsewhere by then. Both orders have to end
// alike.
test.each([
  ['first', true],
  ['last', false],
])('what a teammate has changed of a component meanwhile goes along with it (sent %s)', async (_, isFirst) => {
  const [mira, noor] = await twoCopies({ ...START, [`${BUTTON}/Button.tsx`]: source('one') });
  await move(mira, BUTTON, MOVED);
  await mira.folder.lay({ [`${MOVED}/Button.tsx`]: source('one', '../../atoms') });
  await noor.folder.lay({ [`${BUTTON}/Button.tsx`]: source('two'), [`${BUTTON}/noor.css`]: 'noor' });
  if (isFirst) await noor.sync();
  expect(await mira.sync()).toMatchObject({ conflicts: [] });
  expect(await noor.sync()).toMatchObject({ conflicts: [] });
  await settle(mira, noor);
  for (const copy of [mira, noor]) {
    expect(await stories(copy)).toEqual(['atoms/Badge/Badge.stories.tsx', 'atoms/Button/Button.stories.tsx']);
    expect(await copy.folder.text(`${MOVED}/Button.tsx`)).toBe(source('two', '../../atoms'));
    // Only the two forwarding files are left in the old place. The stylesheet that Noor added
    // there has gone along, although Mira's move knew nothing of it.
    expect([await copy.folder.files(BUTTON), await copy.folder.text(`${MOVED}/noor.css`)]).toEqual([
      ['Button.ts', 'index.ts'],
      'noor',
    ]);
    expect(await copy.folder.files('.corvalen/replaced')).toEqual([]);
  }
});

test.each([
  ['mine', 'three'],
  ['theirs', 'two'],
] as const)('where a teammate has changed it first, "%s" counts in its new place as well', async (choice, label) => {
  const [mira, noor] = await twoCopies({ ...START, [`${BUTTON}/Button.tsx`]: source('one') });
  await noor.folder.lay({ [`${BUTTON}/Button.tsx`]: source('two') });
  await noor.sync();
  await move(mira, BUTTON, MOVED);
  await mira.folder.lay({ [`${MOVED}/Button.tsx`]: source('three') });
  const { conflicts } = await mira.sync();
  // The conflict goes by the name of the former place's unit, Button, since Noor's version of that
  // was in the cloud first. Mira decides, so "mine" is her "three" and "theirs" is Noor's "two".
  expect(conflicts).toMatchObject([{ name: 'Button', contested: ['Button.tsx'] }]);
  // As long as Mira hasn't decided, Noor gets nothing, neither the new text nor the move.
  expect(await noor.sync()).toMatchObject({ pulled: [] });
  if (conflicts[0]) await mira.resolve(conflicts[0], choice);
  await settle(mira, noor);
  for (const copy of [mira, noor]) {
    expect(await stories(copy)).toEqual(['atoms/Badge/Badge.stories.tsx', 'atoms/Button/Button.stories.tsx']);
    expect(await copy.folder.text(`${MOVED}/Button.tsx`)).toBe(source(label));
  }
});

test.each([
  ['mine', 'two'],
  ['theirs', 'three'],
] as const)('where both have changed it, "%s" counts in its new place', async (choice, label) => {
  const [mira, noor] = await twoCopies({ ...START, [`${BUTTON}/Button.tsx`]: source('one') });
  await move(mira, BUTTON, MOVED);
  await mira.folder.lay({ [`${MOVED}/Button.tsx`]: source('three') });
  await noor.folder.lay({ [`${BUTTON}/Button.tsx`]: source('two') });
  await mira.sync();
  const { conflicts } = await noor.sync();
  // This time the move was sent first, so the conflict belongs to the unit atoms and the path
  // within it names the component's folder. Noor decides here, which turns the answers round:
  // "mine" is "two".
  expect(conflicts).toMatchObject([{ name: 'atoms', contested: ['Button/Button.tsx'] }]);
  if (conflicts[0]) await noor.resolve(conflicts[0], choice);
  await settle(noor, mira);
  for (const copy of [mira, noor]) {
    expect(await stories(copy)).toEqual(['atoms/Badge/Badge.stories.tsx', 'atoms/Button/Button.stories.tsx']);
    expect(await copy.folder.text(`${MOVED}/Button.tsx`)).toBe(source(label));
  }
});

test('a component that is moved back while a teammate edits it in between is whole where it began', async () => {
  const [mira, noor] = await twoCopies({ ...START, [`${BUTTON}/Button.tsx`]: source('one') });
  await move(mira, BUTTON, MOVED);
  await settle(mira, noor);
  await noor.folder.lay({ [`${MOVED}/Button.tsx`]: source('two') });
  // Mira moves it back before she has heard of Noor's edit, which was made in the place that she
  // leaves. The edit has to follow to the first place.
  await move(mira, MOVED, BUTTON);
  await settle(mira, noor);
  for (const copy of [mira, noor]) {
    expect(await stories(copy)).toEqual(['Button/Button.stories.tsx', 'atoms/Badge/Badge.stories.tsx']);
    expect(await copy.folder.text(`${BUTTON}/Button.tsx`)).toBe(source('two'));
  }
});

test('a component is whole again when its files are put back among what had stayed in its former place', async () => {
  const [mira, noor] = await twoCopies();
  const before = await mira.folder.files(BUTTON);
  await move(mira, BUTTON, MOVED);
  await settle(mira, noor);
  // The files are put back one by one, into a folder that still has its forwarding files. The
  // "index.ts" there is overwritten, but "Button.ts" has no counterpart among them, so the sync
  // has to remove it for the folder to be as before.
  for (const file of before) await rename(mira.folder.at(`${MOVED}/${file}`), mira.folder.at(`${BUTTON}/${file}`));
  await settle(mira, noor);
  for (const { folder } of [mira, noor]) {
    expect(await folder.files(BUTTON)).toEqual(before);
    expect((await moduleExports(folder.at(`${MOVED}/Button.ts`))).has('Button')).toBe(true);
  }
});

test('a component that two have moved to different places lies in one of them', async () => {
  const [mira, noor] = await twoCopies({ ...START, [`${BUTTON}/Button.tsx`]: source('one') });
  await move(mira, BUTTON, MOVED);
  await move(noor, BUTTON, `${LIBRARY}/components/molecules/Button`);
  await noor.folder.lay({ [`${LIBRARY}/components/molecules/Button/Button.tsx`]: source('two') });
  // Mira syncs first, so her place counts for both. Noor loses only the place that she chose, not
  // the text that she wrote there.
  await settle(mira, noor);
  for (const copy of [mira, noor]) {
    expect(await stories(copy)).toEqual(['atoms/Badge/Badge.stories.tsx', 'atoms/Button/Button.stories.tsx']);
    expect(await copy.folder.text(`${MOVED}/Button.tsx`)).toBe(source('two'));
  }
});

// Each side is a pair of the folder to move to and the label to write, with null for what it
// leaves alone. Noor works on the branch, Mira on main. One of the two writes "two", so every row
// can expect the same text.
test.each([
  ['edited here and moved there', { own: [null, 'two'], main: ['atoms', null] }],
  ['moved here and edited there', { own: ['atoms', null], main: [null, 'two'] }],
  ['moved to different places', { own: ['molecules', 'two'], main: ['atoms', null] }],
] as const)('a component that was %s lies in one place once two branches are merged', async (_, sides) => {
  // Once from directly under components, where Button is a unit of its own, and once from a folder
  // that sorts it. The length of the prefix keeps the projects apart: "northwind-0" and
  // "northwind-7".
  for (const from of ['', 'sorted/']) {
    const before = `${LIBRARY}/components/${from}Button`;
    const project = cloud.addProject({ slug: `northwind-${from.length}` });
    const text = { [`${before}/Button.tsx`]: source('one') };
    const mira = await freshCopy(cloud, project, { ...component(before, 'Button'), ...text });
    await mira.sync();
    const noor = await freshCopy(cloud, project, {}, 'Noor Haddad');
    await noor.sync();
    const open = () => openCopy(noor.folder.root, noor.config);
    await createBranch(await open(), 'trial');
    Object.assign(branchOf(project, 'main'), { isProtected: false, requiresReview: false });
    // The move comes before the edit, so the label is written in the new place where there is one.
    // Neither side may meet a conflict yet: the two only come together in the merge.
    const work = async (copy: Copy, [folder, label]: readonly [string | null, string | null]) => {
      const place = folder ? `${LIBRARY}/components/${folder}/Button` : before;
      if (folder) await move(copy, before, place);
      if (label) await copy.folder.lay({ [`${place}/Button.tsx`]: source(label) });
      expect(await copy.sync()).toMatchObject({ conflicts: [] });
    };
    await work(mira, sides.main);
    await work(noor, sides.own);
    // The callback is there for what needs a person to combine it. It throws, so the test fails
    // unless the merge manages by itself.
    await addForEveryone(open, project, 'Trial', async (name, files) => {
      throw new Error(`Somebody has to combine ${name}: ${JSON.stringify(files)}`);
    });
    await switchBranch(await open(), 'main');
    await settle(mira, noor);
    for (const copy of [mira, noor]) {
      expect(await stories(copy)).toEqual(['atoms/Button/Button.stories.tsx']);
      expect(await copy.folder.text(`${MOVED}/Button.tsx`)).toBe(source('two'));
    }
  }
});

test.each(['one branch', 'two branches'])(
  'an edit goes along into a folder in which more was changed (%s)',
  async (on) => {
    const [tag, moved] = [`${LIBRARY}/components/molecules/Tag`, `${LIBRARY}/components/molecules/Badge`];
    const [mira, noor] = await twoCopies({ ...START, ...component(tag, 'Tag') });
    const open = () => openCopy(noor.folder.root, noor.config);
    if (on === 'two branches') await createBranch(await open(), 'trial');
    Object.assign(branchOf(project, 'main'), { isProtected: false, requiresReview: false });
    await move(mira, BADGE, moved);
    await mira.sync();
    // Noor edits Badge in the place it has left, and also Tag in the folder it has gone to. The
    // edit of Badge thus has to be added to a unit in which she has changes already.
    await noor.folder.lay({ [`${BADGE}/Badge.tsx`]: 'noor', [`${tag}/Tag.tsx`]: 'noor' });
    if (on === 'one branch') expect(await noor.sync()).toMatchObject({ conflicts: [] });
    else await getLatest(open, async (name) => Promise.reject(new Error(`Somebody has to combine ${name}`)));
    expect(await noor.folder.files(BADGE)).toEqual(['Badge.ts', 'index.ts']);
    expect([await noor.folder.text(`${moved}/Badge.tsx`), await noor.folder.text(`${tag}/Tag.tsx`)]).toEqual([
      'noor',
      'noor',
    ]);
  },
);

test('a component that is moved back on one branch is still there once another one has joined', async () => {
  const [tag, between] = [`${LIBRARY}/components/atoms/Tag`, `${LIBRARY}/components/Badge`];
  const [mira, noor] = await twoCopies({ ...START, ...component(tag, 'Tag') });
  await move(mira, BADGE, between);
  await settle(mira, noor);
  const open = () => openCopy(noor.folder.root, noor.config);
  await createBranch(await open(), 'trial');
  Object.assign(branchOf(project, 'main'), { isProtected: false, requiresReview: false });
  // Both branches change atoms from here on, so the folder has to be merged. On Noor's branch
  // Badge isn't in it, and that must not count as a deletion when Mira has moved it back in.
  await noor.folder.lay({ [`${tag}/Tag.tsx`]: 'noor' });
  await move(mira, between, BADGE);
  await mira.folder.lay({ [`${tag}/mira.css`]: 'mira' });
  await mira.sync();
  await addForEveryone(open, project, 'Trial', async (name) =>
    Promise.reject(new Error(`Somebody has to combine ${name}`)),
  );
  await switchBranch(await open(), 'main');
  await settle(mira, noor);
  for (const copy of [mira, noor]) {
    expect(await copy.folder.files(between)).toEqual(['Badge.ts', 'index.ts']);
    expect(await copy.folder.files(BADGE)).toEqual(['Badge.stories.tsx', 'Badge.tsx', 'index.ts']);
  }
});

const TAG = `${LIBRARY}/components/atoms/Tag`;
const ROAD = `${LIBRARY}/components/molecules/forms/Road`;

/** Two who have both changed the source of Tag. Mira has yet to decide about the folder that it lies in. */
async function inConflict(files: Record<string, string> = {}) {
  // The files given by the test come last and so replace those of the same path. Noor sends first,
  // which leaves the conflict to Mira.
  const [mira, noor] = await twoCopies({ ...START, ...component(TAG, 'Tag'), ...component(ROAD, 'Road'), ...files });
  await noor.folder.lay({ [`${TAG}/Tag.tsx`]: 'noor' });
  await noor.sync();
  await mira.folder.lay({ [`${TAG}/Tag.tsx`]: 'mira' });
  expect((await mira.sync()).conflicts).toMatchObject([{ name: 'atoms' }]);
  // Syncs again before answering, since the tests move components after the first conflict and the
  // answer has to fit what lies there by then.
  const decide = async () => {
    const { conflicts } = await mira.sync();
    for (const conflict of conflicts) await mira.resolve(conflict, 'mine');
  };
  return { mira, noor, decide };
}

test('what came into a folder after another copy was cut is back after a switch to that and back', async () => {
  const [mira] = await twoCopies();
  const open = () => openCopy(mira.folder.root, mira.config);
  await createBranch(await open(), 'work');
  await mira.folder.lay(component(TAG, 'Tag'));
  await move(mira, BADGE, `${LIBRARY}/components/molecules/Badge`);
  await mira.sync();
  const before = await mira.folder.files(`${LIBRARY}/components`);
  await switchBranch(await open(), 'main');
  expect(await stories(mira)).toEqual(['Button/Button.stories.tsx', 'atoms/Badge/Badge.stories.tsx']);
  await switchBranch(await open(), 'work');
  // Compares all files and not just the stories, so the forwarding files that Badge left in atoms
  // have to be back as well.
  expect(await mira.folder.files(`${LIBRARY}/components`)).toEqual(before);
});

test.each([
  ['into the folder', [['Button', 'atoms/Button']]],
  ['out of the folder', [['atoms/Badge', 'Badge']]],
  [
    'past each other',
    [
      ['atoms/Badge', 'molecules/forms/Badge'],
      ['molecules/forms/Road', 'atoms/Road'],
    ],
  ],
])('nobody lacks a component that is moved %s while its maker has to decide about it', async (_, moves) => {
  const { mira, noor, decide } = await inConflict();
  for (const [from, to] of moves) await move(mira, `${LIBRARY}/components/${from}`, `${LIBRARY}/components/${to}`);
  const before = await stories(noor);
  // These are plain rounds, because `settle` would fail on the conflict that is still open.
  // Meanwhile Noor must neither lose a component nor have one twice.
  for (let round = 0; round < 3; round += 1) for (const copy of [mira, noor]) await copy.sync();
  expect(await stories(noor)).toEqual(before);
  await decide();
  await settle(mira, noor);
  // Badge, Button, Tag and Road, each in one place.
  expect(await stories(mira)).toHaveLength(4);
  expect(await stories(noor)).toEqual(await stories(mira));
  for (const [, to] of moves) expect((await noor.folder.files(`${LIBRARY}/components/${to}`)).length).toBe(3);
});

test('a component that is moved back out of a folder about which its maker has to decide stays with everybody', async () => {
  const [mira, noor] = await twoCopies({ ...START, ...component(TAG, 'Tag') });
  await move(mira, BUTTON, MOVED);
  await settle(mira, noor);
  await noor.folder.lay({ [`${TAG}/Tag.tsx`]: 'noor' });
  await noor.sync();
  await mira.folder.lay({ [`${TAG}/Tag.tsx`]: 'mira' });
  await move(mira, MOVED, BUTTON);
  for (let round = 0; round < 3; round += 1) for (const copy of [mira, noor]) await copy.sync();
  // Whichever of the two places Noor has it in while Mira hasn't decided, it has to be exactly
  // one.
  expect((await stories(noor)).filter((path) => path.includes('Button'))).toHaveLength(1);
  const { conflicts } = await mira.sync();
  expect(conflicts).toMatchObject([{ name: 'atoms' }]);
  // Taking Noor's side of atoms is about Tag. It must not put Button back into that folder, where
  // Noor's version of it still lay.
  for (const conflict of conflicts) await mira.resolve(conflict, 'theirs');
  await settle(mira, noor);
  for (const copy of [mira, noor]) {
    expect(await stories(copy)).toEqual([
      'Button/Button.stories.tsx',
      'atoms/Badge/Badge.stories.tsx',
      'atoms/Tag/Tag.stories.tsx',
    ]);
  }
});

const BUTTON_SPEC = 'specs/button.spec.yaml';
test.each([
  ['mine', true],
  ['theirs', true],
  ['mine', false],
  ['theirs', false],
] as const)(
  'either answer ends a conflict about the spec of a component that was moved (%s, sent first: %s)',
  async (choice, isFirst) => {
    const [mira, noor] = await twoCopies();
    await move(mira, BUTTON, MOVED);
    await mira.folder.lay({ [BUTTON_SPEC]: 'name: Button\nintent: Mira\n' });
    await noor.folder.lay({ [BUTTON_SPEC]: 'name: Button\nintent: Noor\n' });
    // Whoever syncs last gets the conflict and gives the answer, so "mine" means another person's
    // text in each order.
    const [first, last] = isFirst ? [mira, noor] : [noor, mira];
    await first.sync();
    const { conflicts } = await last.sync();
    expect(conflicts).toHaveLength(1);
    for (const conflict of conflicts) await last.resolve(conflict, choice);
    await settle(last, first);
    // Noor is last when Mira is first. Then "mine" keeps Noor's text and "theirs" Mira's, and it
    // is the other way round when Noor is first.
    const kept = (choice === 'mine') === isFirst ? 'Noor' : 'Mira';
    for (const copy of [mira, noor]) {
      expect(await stories(copy)).toEqual(['atoms/Badge/Badge.stories.tsx', 'atoms/Button/Button.stories.tsx']);
      expect(await copy.folder.text(BUTTON_SPEC)).toContain(kept);
    }
  },
);

test('one of two components with one name that is deleted here stays with everybody else', async () => {
  const [forms, nav] = ['forms', 'nav'].map((folder) => `${LIBRARY}/components/${folder}/Drawer`) as [string, string];
  // Exports another name than the Drawer in forms does, so the list of exports can name both
  // folders without a clash, and the check at the end can tell which one is still there.
  const source = 'export const NavDrawer = () => null;\n';
  const [mira, noor] = await twoCopies({
    ...component(forms, 'Drawer'),
    ...component(nav, 'Drawer'),
    [`${nav}/Drawer.tsx`]: source,
    // One began as a copy of the other.
    [`${forms}/Drawer.css`]: '.drawer {}\n',
    [`${nav}/Drawer.css`]: '.drawer {}\n',
    [BARREL]: "export * from './components/forms/Drawer';\nexport * from './components/nav/Drawer';\n",
  });
  // The name alone fits two components, so the folder has to say which one is meant.
  await deleteComponent(mira.folder.root, 'Drawer', { folder: 'nav/Drawer' });
  await settle(mira, noor);
  expect([await mira.folder.files(nav), await noor.folder.text(`${nav}/Drawer.tsx`)]).toEqual([[], source]);
  expect(await mira.folder.text(BARREL)).toBe("export * from './components/forms/Drawer';\n");
  expect((await moduleExports(noor.folder.at(BARREL))).has('NavDrawer')).toBe(true);
});

test.each([
  ['edits it', 'nav/Drawer', 'mira'],
  ['has edited it', 'nav/Drawer', 'noor'],
  ['moves it', 'Drawer', 'mira'],
])(
  'one of two components with one name gets another for everybody, though a teammate %s meanwhile',
  async (_, place, first) => {
    const [side, page] = [place, 'forms/Drawer'].map((folder) => `${LIBRARY}/components/${folder}`) as [string, string];
    const source = (name: string, label: string) =>
      `export const ${name} = () => '${label}';\nexport const depth = 2;\n`;
    const [mira, noor] = await twoCopies({
      ...component(side, 'Drawer'),
      ...component(page, 'Drawer'),
      [`${side}/Drawer.tsx`]: source('Drawer', 'one'),
      // One began as a copy of the other.
      [`${side}/Drawer.css`]: '.drawer {}\n',
      [`${page}/Drawer.css`]: '.drawer {}\n',
      [BARREL]: `export * from './components/${place}';\nexport * from './components/forms/Drawer';\n`,
    });
    await renameComponent(mira.folder.root, { folder: place, to: 'SideDrawer' });
    // Only in the last row does Noor move it as well, from directly under components to nav.
    // Otherwise it stays where it was and she edits it there.
    const now = place === 'Drawer' ? `${LIBRARY}/components/nav/Drawer` : side;
    if (now !== side) await move(noor, side, now);
    // Changes the label and adds an export that begins with the component's name. Renaming has to
    // reach that one, too: "DrawerFoot" becomes "SideDrawerFoot", although Mira had not seen it
    // when she renamed.
    const added = (name: string) => `${source(name, 'two')}export const ${name}Foot = 3;\n`;
    await noor.folder.lay({ [`${now}/Drawer.tsx`]: added('Drawer') });
    await settle(...(first === 'mira' ? [mira, noor] : [noor, mira]));
    // The new folder lies next to the old one, as Mira left it. Where Noor has moved the component
    // meanwhile, the renaming still decides the place.
    const renamed = `${dirname(side)}/SideDrawer`;
    for (const copy of [mira, noor]) {
      expect(await copy.folder.text(`${renamed}/SideDrawer.tsx`)).toBe(added('SideDrawer'));
      // Somebody may have imported it by now.
      expect((await moduleExports(copy.folder.at(`${side}/Drawer.ts`))).has('DrawerFoot')).toBe(true);
      expect(await stories(copy)).toHaveLength(2);
      // "Drawer" comes from the one in forms. "DrawerFoot" is missing because only the former
      // place still exports it, not the list for everybody.
      expect([...(await moduleExports(copy.folder.at(BARREL))).keys()].sort()).toEqual([
        'Drawer',
        'SideDrawer',
        'SideDrawerFoot',
        'depth',
      ]);
    }
  },
);
