import { readFile, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { onPlatform } from '../../e2e/harness/on-platform.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import {
  type CloudProject,
  readUnit,
  recreateProject,
  unitOf,
  writeUnit,
} from '../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, cutAfter, cutBefore, refuse } from '../../stand-ins/cloud/cloud-server.ts';
import type { Answer } from '../../stand-ins/stand-in-server.ts';
import { openCopy } from './copy.ts';
import { noteUnits } from './state/sync-notes.ts';
import { syncComponents } from './sync-pass.ts';
import { indexPath, SyncIndex } from './sync-state.ts';
import { undertake } from './undertaking.ts';

const LIBRARY = 'platforms/react/ds-lib';
const COMPONENTS = `${LIBRARY}/src/components`;
/**
 * Written and read as bytes, because the text helpers of the folder would not show whether it
 * arrived unaltered.
 */
const PICTURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0xff, 0x00]);
const BUTTON = `${COMPONENTS}/Button`;
const SPEC = 'name: Button\n';

let cloud: CloudServer;
let project: CloudProject;
beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui' });
});
/**
 * A copy without files starts empty and is filled by its first pass.
 */
const copyWith = (files?: Record<string, string | object>) => freshCopy(cloud, project, files);
const names = (units: { name: string }[] | undefined) => units?.map(({ name }) => name) ?? [];

test('what one copy changes arrives at the other, and then both are at rest', async () => {
  const mira = await copyWith({
    [`${BUTTON}/Button.tsx`]: 'one',
    [`${BUTTON}/icons/add.ts`]: 'add',
    [`${LIBRARY}/src/recipes/Checkout/Checkout.tsx`]: 'pay',
    [`${LIBRARY}/package.json`]: '{}',
    'specs/button.spec.yaml': SPEC,
    'CLAUDE.md': 'notes',
    'platforms/react/platform.yml': 'name: React\n',
  });
  const noor = await copyWith();
  const all = ['library:@platform.yml', 'Button', 'recipe:Checkout', 'library:package.json', 'project:CLAUDE.md'];
  expect(names((await mira.sync()).pushed)).toEqual(all);
  expect(names((await noor.sync()).pulled)).toEqual(all);
  // Takes away what both copies remember, so that the next pass has to recognise the files by
  // their content alone.
  await rm(mira.folder.at('.corvalen'), { recursive: true });
  await rm(noor.folder.at('.corvalen'), { recursive: true });
  expect(await noor.folder.files()).toEqual(await mira.folder.files());

  // As after a clone: everything is known again.
  const quiet = { pushed: [], pulled: [], conflicts: [], unchanged: all, platforms: ['react'] };
  // The passes run one after the other. Noor's second one shows that recognising the files has
  // left nothing to send later.
  expect([await mira.sync(), await noor.sync(), await noor.sync()]).toEqual([quiet, quiet, quiet]);

  await noor.folder.lay({ 'specs/button.spec.yaml': `${SPEC}intent: Acts\n` });
  // Kept from before the push, to show that version 2 carries the new spec while the list of the
  // component's files is unaltered.
  const files = unitOf(project.branches.get('main') as never, '', 'Button')?.head?.manifest;
  expect((await noor.sync()).pushed).toMatchObject([{ name: 'Button', version: 2, platform: 'react' }]);
  expect(unitOf(project.branches.get('main') as never, '', 'Button')?.head?.manifest).toEqual(files);
  await mira.sync();
  expect(await mira.folder.text('specs/button.spec.yaml')).toContain('Acts');
});

test('what a power cut has emptied comes from the cloud again, and goes to nobody', async () => {
  const [source, styles, spec] = [`${BUTTON}/Button.tsx`, `${BUTTON}/Button.css`, 'specs/button.spec.yaml'];
  const mira = await copyWith({ [source]: 'one', [styles]: 'red', [spec]: SPEC });
  await mira.sync();
  for (const path of [source, styles, spec]) {
    // Laying a file gives it the present time, so the old time has to be set afterwards.
    await mira.folder.lay({ [path]: '' });
    // Before this computer was started.
    await utimes(mira.folder.at(path), 1, 1);
  }
  // The cloud has moved on in the meantime. The emptied source must come back as `two`, the newest
  // text, not as the `one` that was here before the cut.
  writeUnit(project, 'Button', { 'Button.tsx': 'two', 'Button.css': 'red' }, { spec: SPEC });
  const copy = await openCopy(mira.folder.root, mira.config);
  // Run without the copy's own `sync`, since this test looks at the list of refilled files.
  expect(await undertake(copy, () => syncComponents(copy))).toMatchObject({
    pushed: [],
    conflicts: [],
    refilled: [styles, source, spec],
  });
  expect(await Promise.all([source, styles, spec].map((path) => mira.folder.text(path)))).toEqual(['two', 'red', SPEC]);

  // The same empty file, but with a fresh time: now it counts as an edit and is pushed.
  await mira.folder.lay({ [styles]: '' });
  expect((await mira.sync()).pushed, 'as somebody has just emptied it').toMatchObject([{ name: 'Button' }]);
});

test('a clone whose files are an older version is only behind, whatever its line ends', async () => {
  writeUnit(project, 'Button', { 'Button.tsx': 'one\ntwo\n' }, { spec: SPEC });
  writeUnit(project, 'Button', { 'Button.tsx': 'one\ntwo\nthree\n' }, { spec: SPEC });
  // Apart from its line ends this is version 1. It has to be recognised as such, or the copy would
  // seem to have edits of its own and meet version 2 in a conflict.
  const mira = await copyWith({ [`${BUTTON}/Button.tsx`]: 'one\r\ntwo\r\n', 'specs/button.spec.yaml': SPEC });
  expect(await mira.sync()).toMatchObject({ pulled: [{ name: 'Button', version: 2 }], pushed: [], conflicts: [] });
  // The new line takes on the line ends that the file has here, so git sees one added line and not
  // a file changed throughout.
  expect(await mira.folder.text(`${BUTTON}/Button.tsx`)).toBe('one\r\ntwo\r\nthree\r\n');
  expect(await mira.sync()).toMatchObject({ unchanged: ['Button'], pushed: [] });
});

test('what can not be taken over is left out and named, and the rest goes on', async () => {
  const mira = await copyWith({ [`${BUTTON}/Button.tsx`]: 'one', [`${COMPONENTS}/Broken`]: 'a file in the way' });
  await mira.sync();
  const before = await mira.folder.files(LIBRARY);
  // One bad path holds back the whole unit: Button.tsx stays at `one`, although its own new text
  // would have been fine.
  writeUnit(project, 'Button', { 'Button.tsx': 'two', '../x': 'out' });
  // Differs from the existing Button by case alone. On a disk that ignores case, both would share
  // one folder.
  writeUnit(project, 'button', { 'button.tsx': 'other' });
  writeUnit(project, '../Card', { 'Card.tsx': 'out' });
  writeUnit(project, 'library:@platform.yml', { 'platform.yml': 'paths: {' });
  // The name is also that of an accessor which plain objects inherit, so a careless lookup would
  // find a unit that nobody has noted. Of its files, the settings file and the installed module
  // are not written.
  writeUnit(project, '__proto__', { '__proto__.tsx': 'kept', '.npmrc': 'token', 'node_modules/x.js': 'x' });
  expect(await mira.sync()).toMatchObject({
    pulled: [{ name: '__proto__' }],
    leftOut: [
      { name: 'library:@platform.yml', platform: 'react', message: expect.stringContaining('mistake') },
      { name: '../Card', message: 'Invalid component name: "../Card"' },
      { name: 'Button', message: 'Refusing component file outside its directory: Button/../x' },
      { name: 'button', message: expect.stringContaining('already has "Button"') },
    ],
  });
  const added = `src/components/__proto__/__proto__.tsx`;
  expect(await mira.folder.files(LIBRARY)).toEqual([...before, added].sort());
  expect(await mira.folder.text(`${BUTTON}/Button.tsx`)).toBe('one');
  // What was left out is not sent back as a change, and the unit that arrived without some of its
  // files is not pulled again.
  expect(await mira.sync()).toMatchObject({ pushed: [], pulled: [] });

  // A fault of this disk is the pass's in the end.
  writeUnit(project, 'Broken', { 'Broken.tsx': 'new' });
  // Broken can't be written, because a file stands where its folder should be. Card has to arrive
  // all the same.
  writeUnit(project, 'Card', { 'Card.tsx': 'new' });
  expect(names((await mira.sync()).leftOut)).toContain('Broken');
  expect(await mira.folder.text(`${COMPONENTS}/Card/Card.tsx`)).toBe('new');
});

test('a push whose answer was lost is no conflict, even after another edit', async () => {
  const mira = await copyWith({ [`${BUTTON}/Button.tsx`]: 'one' });
  // The cloud takes the version in, but its answer is cut off. The copy therefore doesn't know
  // that version 1 exists, and has to recognise it as its own before it sends `two` as version 2.
  cloud.hinder('POST /components/:name/versions', cutAfter, { times: 1 });
  await expect(mira.sync()).rejects.toThrow('could not be reached');
  await mira.folder.lay({ [`${BUTTON}/Button.tsx`]: 'two' });
  expect(await mira.sync()).toMatchObject({ pushed: [{ name: 'Button', version: 2 }], conflicts: [] });
});

test('a cloud that wants to be left alone isn’t asked for the next unit', async () => {
  const mira = await copyWith({ [`${BUTTON}/Button.tsx`]: 'one', [`${COMPONENTS}/Card/Card.tsx`]: 'one' });
  cloud.hinder('POST /components/:name/versions', refuse(429));
  await expect(mira.sync()).rejects.toMatchObject({ status: 429 });
  // Two units were waiting to be pushed, and one request was made: the refusal ends the pass
  // before the second.
  expect(cloud.plane.received.filter(({ path }) => path.endsWith('/versions'))).toHaveLength(1);
});

test('of two lost pushes in a row, the first one is still known as ours', async () => {
  const mira = await copyWith({ [`${BUTTON}/Button.tsx`]: 'one' });
  // The first push arrives without an answer, the second doesn't arrive at all. Version 1 in the
  // cloud is thus `one`, while the latest attempt was `two`. If the later attempt replaced the
  // memory of the earlier, `one` would look like a teammate's.
  for (const [text, cut] of [
    ['one', cutAfter],
    ['two', cutBefore],
  ] as const) {
    await mira.folder.lay({ [`${BUTTON}/Button.tsx`]: text });
    cloud.hinder('POST /components/:name/versions', cut, { times: 1 });
    await expect(mira.sync()).rejects.toThrow('could not be reached');
  }
  await mira.folder.lay({ [`${BUTTON}/Button.tsx`]: 'three' });
  expect(await mira.sync()).toMatchObject({ pushed: [{ name: 'Button', version: 2 }], conflicts: [] });
});

test('a push that never arrived does not stand in the way of a teammate’s version', async () => {
  const mira = await copyWith({ [`${BUTTON}/Button.tsx`]: 'one' });
  await mira.sync();
  await mira.folder.lay({ [`${BUTTON}/Button.tsx`]: 'two' });
  cloud.hinder('POST /components/:name/versions', cutBefore, { times: 1 });
  await expect(mira.sync()).rejects.toThrow('could not be reached');
  // Back to the text of version 1, so there is no edit here any more. The failed attempt with
  // `two` must not count as one, and their version is simply pulled.
  await mira.folder.lay({ [`${BUTTON}/Button.tsx`]: 'one' });
  writeUnit(project, 'Button', { 'Button.tsx': 'theirs' });
  expect(await mira.sync()).toMatchObject({ pulled: [{ name: 'Button', version: 2 }], conflicts: [] });
});

test('a version that a crash left half written is written to its end, around what was edited since', async () => {
  const old = { 'Button.tsx': 'one', 'Button.css': 'one', 'notes.md': 'one' };
  const mira = await copyWith(
    Object.fromEntries(Object.entries(old).map(([file, text]) => [`${BUTTON}/${file}`, text])),
  );
  await mira.sync();
  const index = new SyncIndex(indexPath(mira.folder.root));
  // What the copy had before the version began to land. For each file this tells whether it still
  // has the old text, has the new one, or was edited.
  const from = { files: index.load(String).components.Button?.files ?? {}, specSha: null };
  // Puts a version into the cloud and notes it as begun, the state in which a crash during the
  // writing would leave the copy.
  const landing = async (text: string) => {
    const { version, manifest: files } = writeUnit(project, 'Button', {
      ...old,
      'Button.tsx': text,
      'Button.css': text,
    });
    noteUnits(index, { Button: { landing: { version, files, specSha: null, from } } });
  };
  await landing('two');
  // One file was written before the crash, Button.css wasn't, and the notes were edited
  // afterwards.
  await mira.folder.lay({ [`${BUTTON}/Button.tsx`]: 'two', [`${BUTTON}/notes.md`]: 'edited' });
  // The stylesheet is brought to `two`, which finishes version 2. The edited notes are then an
  // ordinary change on top of it and become version 3.
  expect(await mira.sync()).toMatchObject({ conflicts: [], pushed: [{ name: 'Button', version: 3 }] });
  expect(readUnit(project, 'Button')).toEqual({ 'Button.tsx': 'two', 'Button.css': 'two', 'notes.md': 'edited' });

  // Nobody knows on top of which text this edit was made.
  from.files = index.load(String).components.Button?.files ?? {};
  // `from` is shared with the notes made here, so it has to be brought up to date before this
  // call.
  await landing('three');
  await mira.folder.lay({ [`${BUTTON}/Button.css`]: 'mine' });
  // `mine` is neither the `two` from before nor the `three` of version 4. The conflict is
  // therefore reported on base 3, the last version that this copy had completely.
  expect(await mira.sync()).toMatchObject({ conflicts: [{ name: 'Button', base: 3 }], pushed: [] });
});

test('a save during the download of a version stays, and meets it in the next pass', async () => {
  const mira = await copyWith({ [`${BUTTON}/Button.tsx`]: 'one' });
  await mira.sync();
  writeUnit(project, 'Button', { 'Button.tsx': 'theirs' });
  // Saves a file while the pass waits for the download, after it has already looked at the folder.
  const saveMine = async (answer: () => Promise<Answer>) => {
    await mira.folder.lay({ [`${BUTTON}/Button.tsx`]: 'mine' });
    return answer();
  };
  cloud.hinder('GET /blobs/:sha', saveMine, { times: 1 });
  // The version isn't written over the fresh save, nor is it reported yet. The next pass finds an
  // edit on base 1 and a newer version, which is a conflict.
  expect(await mira.sync()).toMatchObject({ pulled: [], conflicts: [] });
  expect(await mira.folder.text(`${BUTTON}/Button.tsx`)).toBe('mine');
  expect(await mira.sync()).toMatchObject({ conflicts: [{ name: 'Button', base: 1, platform: 'react' }] });
});

test('a project that was created anew under the same key gets everything again', async () => {
  const mira = await copyWith({ [`${BUTTON}/Button.tsx`]: 'one' });
  await mira.sync();
  await mira.sync();
  recreateProject(project);
  // Version 1 again, because the new project has no history. One call is enough to notice the
  // change and send everything.
  expect(await mira.sync()).toMatchObject({ pushed: [{ name: 'Button', version: 1 }] });

  const recreate = async (answer: () => Promise<Answer>) => {
    recreateProject(project);
    return answer();
  };
  // Recreated at two requests in a row, so that starting over meets yet another project. The pass
  // then gives up with an error instead of starting over for ever.
  cloud.hinder('GET /components', recreate, { times: 2 });
  await expect(mira.sync()).rejects.toThrow(
    'The cloud project was re-created — local sync state was reset, so this pass must re-run.',
  );
});

test('a state from before platforms had names is taken over, and nothing is sent as new', async () => {
  const { version, manifest } = writeUnit(project, 'Button', { 'Button.tsx': 'one' });
  // The older shape keeps the components directly in the branch. They have to move under
  // `renderings` with the empty platform name, and with their base versions, or Button would seem
  // to be new and be pushed.
  const slice = {
    cursor: 'c1',
    ops: [],
    outbox: [],
    components: { Button: { baseVersion: version, files: manifest } },
  };
  const mira = await copyWith({
    [`${BUTTON}/Button.tsx`]: 'one',
    '.corvalen/sync.json': {
      schemaVersion: 2,
      nodeId: 'n',
      branches: { main: slice, draft: { ...slice, cursor: 'c2' } },
    },
  });
  expect(await mira.sync()).toMatchObject({ unchanged: ['Button'], pushed: [], conflicts: [] });
  // Both branches are rewritten, also the one that isn't being synced.
  expect(await mira.folder.json('.corvalen/sync.json')).toMatchObject({
    schemaVersion: 3,
    branches: {
      main: { platform: 'react', renderings: { '': { Button: { baseVersion: 1 } } } },
      draft: { renderings: { '': { Button: { baseVersion: 1 } } } },
    },
  });
  // The mask leaves the permission bits alone: the owner may read and write, and nobody else may
  // do either.
  expect((await stat(mira.folder.at('.corvalen/sync.json'))).mode & 0o777).toBe(0o600);
});

test('two designers who add a component each keep both in the package', async () => {
  const barrel = `${LIBRARY}/src/index.ts`;
  const line = (name: string) => `export * from './components/${name}';\n`;
  // Each copy has a barrel with one line for its own component, so both have written the same file
  // without a common earlier version.
  const withComponent = (name: string) => ({ [`${COMPONENTS}/${name}/${name}.tsx`]: name, [barrel]: line(name) });
  const mira = await copyWith(withComponent('Button'));
  const noor = await copyWith(withComponent('Card'));
  await mira.sync();
  expect(await noor.sync()).toMatchObject({ conflicts: [] });
  await mira.sync();
  for (const { folder } of [mira, noor]) expect(await folder.text(barrel)).toBe(line('Button') + line('Card'));
  // The merged barrel must be the same on both sides, or the copies would send it back and forth.
  expect((await noor.sync()).pushed).toEqual([]);
});

test('a component that is deleted in one copy stays in the package of all others', async () => {
  const barrel = `${LIBRARY}/src/index.ts`;
  const lines = (...names: string[]) => names.map((name) => `export * from './components/${name}';\n`).join('');
  const file = (name: string) => `${COMPONENTS}/${name}/${name}.tsx`;
  const mira = await copyWith({
    ...Object.fromEntries(['Button', 'Card', 'Input'].map((name) => [file(name), name])),
    [barrel]: lines('Button', 'Card', 'Input'),
  });
  const noor = await copyWith({});
  await mira.sync();
  await noor.sync();

  await rm(dirname(mira.folder.at(file('Card'))), { recursive: true });
  await mira.folder.lay({ [barrel]: lines('Button', 'Input') });
  // Neither the missing folder nor the missing line is sent. A deletion stays a matter of this
  // copy.
  expect(await mira.sync()).toMatchObject({ pushed: [], conflicts: [] });
  await noor.folder.lay({ [file('Select')]: 'Select', [barrel]: lines('Button', 'Card', 'Input', 'Select') });
  await noor.sync();
  await mira.sync();
  // Noor's barrel still lists Card, but mira has no such component, and the line would point to
  // nothing. Of the two lines that differ, only Select's is taken over.
  expect(await mira.folder.text(barrel)).toBe(lines('Button', 'Input', 'Select'));
  await mira.folder.lay({ [file('Tag')]: 'Tag', [barrel]: lines('Button', 'Input', 'Select', 'Tag') });
  await mira.sync();
  await noor.sync();
  // The reverse case: mira's barrel came without Card, and that must not take the line from noor,
  // who still has the component.
  expect(await noor.folder.text(barrel)).toBe(lines('Button', 'Card', 'Input', 'Select', 'Tag'));

  await noor.folder.lay({ [file('Card')]: 'Card, again' });
  await noor.sync();
  await mira.sync();
  // The edited Card comes back to mira, and its line returns to its old place between Button and
  // Input.
  expect(await mira.folder.text(barrel)).toBe(lines('Button', 'Card', 'Input', 'Select', 'Tag'));
  for (const copy of [mira, noor, mira]) expect(await copy.sync()).toMatchObject({ pushed: [], pulled: [] });
});

test('what was decided about one component in two copies holds in both', async () => {
  const record = (reason: string, day: number) => ({
    component: 'Button',
    deviations: [{ reason, approved: true }],
    updatedAt: `2027-01-0${day}`,
  });
  const files = (reason: string, day: number) => ({
    [`${BUTTON}/Button.tsx`]: 'one',
    [`${BUTTON}/.corvalen.json`]: record(reason, day),
  });
  // The records differ while the source is the same, and neither copy has seen the other's. Noor's
  // is the older one, and it still must not be dropped.
  const [mira, noor] = [await copyWith(files('smaller', 2)), await copyWith(files('rounder', 1))];
  await mira.sync();
  // Noor's pass merges both records and sends the result as version 2, which mira takes over
  // without pushing again.
  expect(await noor.sync()).toMatchObject({ conflicts: [], pushed: [{ name: 'Button', version: 2 }] });
  expect(await mira.sync()).toMatchObject({ conflicts: [], pushed: [] });
  for (const { folder } of [mira, noor]) {
    const { deviations } = await folder.json(`${BUTTON}/.corvalen.json`);
    expect(deviations.map(({ reason }: { reason: string }) => reason)).toEqual(['smaller', 'rounder']);
  }
});

test('a unit that was deleted here comes back when somebody changes it, and a broken spec holds back only its own', async () => {
  const mira = await copyWith({ [`${BUTTON}/Button.tsx`]: 'one', [`${COMPONENTS}/Card/Card.tsx`]: 'card' });
  await mira.sync();
  await rm(mira.folder.at(BUTTON), { recursive: true });
  // The quotation mark is not closed, so the spec can't be read. Card waits, while Dialog, which
  // is new, is pushed in the same pass.
  await mira.folder.lay({ 'specs/card.spec.yaml': 'name: "Card', [`${COMPONENTS}/Dialog/Dialog.tsx`]: 'dialog' });
  // `pulled` is empty as well: Button is missing here, but the cloud has nothing newer than what
  // was deleted, so it isn't fetched again.
  expect(await mira.sync()).toMatchObject({
    pushed: [{ name: 'Dialog' }],
    pulled: [],
    invalidSpecs: [
      { name: 'Card', platform: 'react', message: expect.stringMatching(/^The spec for Card is not valid/) },
    ],
  });
  writeUnit(project, 'Button', { 'Button.tsx': 'two' });
  expect(await mira.sync()).toMatchObject({ pulled: [{ name: 'Button', version: 2 }] });
});

test('the section of AGENTS.md that each machine writes for itself is no change', async () => {
  // `notes` stand outside the marked section and `folder` inside it, so a test can change either
  // one by itself.
  const text = (folder: string, notes = '') =>
    `Ours.\n${notes}<!-- corvalen:consumer-guidance:start -->\n# Using ${folder}\n<!-- corvalen:consumer-guidance:end -->\n`;
  const mira = await copyWith({ 'AGENTS.md': text('acme') });
  const noor = await copyWith({ 'AGENTS.md': text('acme-copy') });
  await mira.sync();
  expect(await noor.sync()).toMatchObject({ unchanged: ['project:AGENTS.md'], pushed: [], conflicts: [] });
  await noor.folder.lay({ 'AGENTS.md': text('acme-copy', 'More.\n') });
  await noor.sync();
  expect(await mira.sync()).toMatchObject({ pulled: [{ name: 'project:AGENTS.md' }] });
  expect(await mira.folder.text('AGENTS.md')).toContain('More.\n');
  // Mira gets the shared line, but not the section that noor's machine has written.
  expect(await mira.folder.text('AGENTS.md')).not.toContain('acme-copy');
});

test('a picture travels with its component, and goes for everybody', async () => {
  const mira = await copyWith({ [`${BUTTON}/Button.tsx`]: 'one', [`${BUTTON}/.env.local`]: 'TOKEN=1' });
  const noor = await copyWith();
  await writeFile(mira.folder.at(`${BUTTON}/button.png`), PICTURE);
  await mira.sync();
  await noor.sync();
  expect(await readFile(noor.folder.at(`${BUTTON}/button.png`))).toEqual(PICTURE);
  // Unlike a whole component, a single file that is removed from one that remains is removed for
  // everybody.
  await rm(mira.folder.at(`${BUTTON}/button.png`));
  await mira.sync();
  await noor.sync();
  // The picture has gone, and the local environment file, which lay beside it in mira's folder
  // from the start, has not travelled either.
  expect(await noor.folder.files(BUTTON)).toEqual(['Button.tsx']);
});

test('a picture that a text studio has left out of a library’s files stays, and reaches whoever comes next', async () => {
  const source = (label: string) => `import hero from './hero.png';\n${label}\n`;
  const mira = await copyWith({ [`${LIBRARY}/src/app.ts`]: source('one') });
  await writeFile(mira.folder.at(`${LIBRARY}/src/hero.png`), PICTURE);
  await mira.sync();
  // Leaves the picture out although the source still imports it, so its absence here can't be read
  // as a deletion.
  writeUnit(project, 'library:src', { 'src/app.ts': source('two') });
  // Noor starts empty and meets a newest version without the picture, so it has to come from an
  // earlier one.
  const noor = await copyWith();
  for (const copy of [mira, noor]) {
    expect(await copy.sync()).toMatchObject({ pulled: [{ name: 'library:src' }], pushed: [] });
    expect(await readFile(copy.folder.at(`${LIBRARY}/src/hero.png`))).toEqual(PICTURE);
    expect(await copy.sync()).toMatchObject({ pulled: [], pushed: [] });
  }
  // As somebody goes on from there who has never had the picture.
  writeUnit(project, 'library:src', { 'src/app.ts': source('two'), 'src/later.png': PICTURE });
  for (const copy of [mira, noor]) {
    await copy.sync();
    expect(await copy.folder.files(`${LIBRARY}/src`)).toEqual(['app.ts', 'hero.png', 'later.png']);
  }
  await mira.folder.lay({ [`${LIBRARY}/src/app.ts`]: source('three') });
  await mira.sync();
  const sent = Object.keys(readUnit(project, 'library:src') ?? {}).sort();
  // The first push from a copy puts the picture back into the cloud's version, beside the one that
  // was added there.
  expect(sent).toEqual(['src/app.ts', 'src/hero.png', 'src/later.png']);
  await noor.sync();

  // Now the version in the cloud does list the picture, so its absence after this push is a real
  // deletion and reaches noor.
  await rm(mira.folder.at(`${LIBRARY}/src/hero.png`));
  await mira.sync();
  await noor.sync();
  expect(await noor.folder.files(`${LIBRARY}/src`)).toEqual(['app.ts', 'later.png']);
});

test('a copy on Windows goes without the files that it can’t have, names them, and takes them from nobody', async () => {
  // Windows allows no question mark in a file name and reserves `aux` for a device, whatever the
  // platform of the copy that made them.
  const onMac = await copyWith({
    [`${BUTTON}/Button.tsx`]: 'one',
    [`${BUTTON}/What is it?.md`]: 'a button',
    [`${BUTTON}/aux/a.ts`]: 'a',
    [`${LIBRARY}/Why?.md`]: 'because',
  });
  await onMac.sync();
  const onWindows = await copyWith();
  const sync = () => onPlatform('win32', () => onWindows.sync());
  // Button is named because parts of it are missing, yet the part that can be written does arrive.
  expect(names((await sync()).leftOut)).toEqual(['Button', 'library:Why?.md']);
  expect(await onWindows.folder.files(BUTTON)).toEqual(['Button.tsx']);
  await onWindows.folder.lay({ [`${BUTTON}/Button.tsx`]: 'two' });
  expect(names((await sync()).pushed)).toEqual(['Button']);
  expect((await sync()).pushed).toEqual([]);

  await onMac.sync();
  // The push from Windows carried a new Button.tsx, and the files that could not be written there
  // are still in the version. Had they counted as deleted, they would be gone for everybody.
  expect(readUnit(project, 'Button')).toEqual({ 'Button.tsx': 'two', 'What is it?.md': 'a button', 'aux/a.ts': 'a' });
  expect(await onMac.folder.text(`${LIBRARY}/Why?.md`)).toBe('because');
});
