import { readFile, rm, symlink, truncate, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { freshCloud, freshCopies, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { branchOf, type CloudProject, readUnit, writeUnit } from '../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, cutBefore, refuse } from '../../stand-ins/cloud/cloud-server.ts';

const LIBRARY = 'platforms/react/ds-lib';
const COMPONENTS = `${LIBRARY}/src/components`;
const BARREL = `${LIBRARY}/src/index.ts`;
const exported = (...names: string[]) => names.map((name) => `export * from './components/${name}';\n`).join('');
const source = (name: string) => `${COMPONENTS}/${name}/${name}.tsx`;
const manifest = (dependencies: object, more = {}) => JSON.stringify({ name: 'ui', dependencies, ...more }, null, 2);
const names = (units: { name: string }[] | undefined) => units?.map(({ name }) => name) ?? [];

type Copy = Awaited<ReturnType<typeof freshCopy>>;
let cloud: CloudServer;
let project: CloudProject;
beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui' });
});

/**
 * Reads `cloud` and `project` when it is called, since both are assigned only before each test.
 */
const twoCopies = (files: Record<string, string | object>) => freshCopies(cloud, project, files);

/** Until nothing moves any more. */
async function settle(...copies: Copy[]): Promise<void> {
  // Two copies make eight passes, one after the other, in the order given. The number is fixed;
  // nothing here checks that the last round was a quiet one.
  for (let round = 0; round < 4; round += 1) for (const copy of copies) await copy.sync();
}

test('what two designers add at the same time is there whole, for both', async () => {
  const [mira, noor] = await twoCopies({
    [source('Button')]: '',
    [BARREL]: exported('Button'),
    [`${LIBRARY}/src/old.css`]: '',
    [`${LIBRARY}/package.json`]: manifest({ react: '^19.0.0', left: '1.0.0' }),
  });
  await mira.folder.lay({
    [source('Card')]: '',
    [BARREL]: exported('Button', 'Card'),
    [`${LIBRARY}/src/utils/format.ts`]: 'format',
    [`${LIBRARY}/package.json`]: manifest({ react: '^19.1.0', left: '1.0.0', 'date-fns': '^4.0.0' }),
  });
  // Takes `left` out and leaves react as it was, so that each dependency has changed on one side
  // at most.
  await noor.folder.lay({
    [source('Input')]: '',
    [BARREL]: exported('Button', 'Input'),
    [`${LIBRARY}/src/hooks/use-id.ts`]: 'use',
    [`${LIBRARY}/package.json`]: manifest({ react: '^19.0.0', clsx: '^2.0.0' }),
  });
  await rm(noor.folder.at(`${LIBRARY}/src/old.css`));
  await mira.sync();
  const joined = await noor.sync();
  expect(joined).toMatchObject({ conflicts: [] });
  // Nothing of theirs has given way.
  expect(joined).not.toHaveProperty('replacedIn');
  await settle(mira, noor);
  for (const { folder } of [mira, noor]) {
    expect(await folder.files(`${LIBRARY}/src`)).toEqual([
      ...['Button', 'Card', 'Input'].map((name) => `components/${name}/${name}.tsx`),
      'hooks/use-id.ts',
      'index.ts',
      'utils/format.ts',
    ]);
    // Sorted, because the order in which the two added exports end up is left open.
    expect((await folder.text(BARREL)).split('\n').sort()).toEqual(
      exported('Button', 'Card', 'Input').split('\n').sort(),
    );
    // Every change counts from its one side: react and date-fns from mira, clsx and the missing
    // `left` from noor.
    expect(await folder.json(`${LIBRARY}/package.json`)).toEqual({
      name: 'ui',
      dependencies: { react: '^19.1.0', 'date-fns': '^4.0.0', clsx: '^2.0.0' },
    });
  }
});

// The choice is made in noor's copy, so `mine` keeps the text 'noor' and `theirs` the text 'mira',
// in both folders.
test.each(['mine', 'theirs'] as const)(
  'a decision for %s is about the file that both have changed, and no other',
  async (choice) => {
    const [mira, noor] = await twoCopies({
      [`${LIBRARY}/src/reset.css`]: 'one',
      [BARREL]: exported('Button'),
      [source('Button')]: '',
    });
    await mira.folder.lay({ [`${LIBRARY}/src/reset.css`]: 'mira', [`${LIBRARY}/src/a.ts`]: '' });
    await noor.folder.lay({ [`${LIBRARY}/src/reset.css`]: 'noor', [`${LIBRARY}/src/b.ts`]: '' });
    await mira.sync();
    const { conflicts } = await noor.sync();
    // The conflict is reported for the src unit, though just one file is contested: a.ts and b.ts
    // exist on one side each and need no decision.
    expect(conflicts).toMatchObject([{ name: 'library:src', contested: ['src/reset.css'] }]);
    if (conflicts[0]) await noor.resolve(conflicts[0], choice);
    await settle(noor, mira);
    for (const { folder } of [mira, noor]) {
      expect(await folder.files(`${LIBRARY}/src`)).toEqual([
        'a.ts',
        'b.ts',
        'components/Button/Button.tsx',
        'index.ts',
        'reset.css',
      ]);
      expect(await folder.text(`${LIBRARY}/src/reset.css`)).toBe(choice === 'mine' ? 'noor' : 'mira');
    }
  },
);

// Each row gives a function that puts a hindrance in place and returns the one that lifts it. It
// is called within the test, because `project` and `cloud` exist only then.
test.each([
  ['a pass that ends well', () => () => {}],
  [
    'a pass that may send nothing',
    () => {
      const main = branchOf(project, 'main');
      main.isProtected = true;
      return () => Object.assign(main, { isProtected: false });
    },
  ],
  [
    'a pass that ends right after it',
    () => {
      // The first blob is answered and `left` falls to 0; every later request for one is cut until
      // the hindrance is lifted.
      let left = 1;
      // Only what the component holds is fetched.
      return cloud.hinder('GET /blobs/:sha', (answer, request) => (left-- > 0 ? answer() : cutBefore(answer, request)));
    },
  ],
])('a component that was deleted here brings its export along when it comes back with %s', async (_, hinder) => {
  const [mira, noor] = await twoCopies({
    [source('Button')]: 'one',
    [source('Card')]: '',
    [source('Tag')]: '',
    [BARREL]: exported('Button', 'Card', 'Tag'),
  });
  // Button has an edit waiting in the cloud by the time this copy syncs, Tag has none. So the
  // deletion of Button gives way and that of Tag stands.
  for (const name of ['Button', 'Tag']) await rm(dirname(mira.folder.at(source(name))), { recursive: true });
  await mira.folder.lay({ [BARREL]: exported('Card', 'New'), [source('New')]: '' });
  await noor.folder.lay({ [source('Button')]: 'two' });
  await noor.sync();
  const mend = hinder();
  // A cut pass may reject. What matters is what the later ones make of the state it leaves.
  await mira.sync().catch(() => {});
  mend();
  await settle(mira, noor);
  const named = async ({ folder }: Copy) => (await folder.text(BARREL)).match(/\w+(?=';)/g)?.sort();
  // Button is exported again although mira's index had dropped it, and New, added in the same
  // edit, is still there.
  expect(await named(mira)).toEqual(['Button', 'Card', 'New']);
  // Tag was deleted in the other copy only; this one goes on exporting it.
  expect(await named(noor)).toEqual(['Button', 'Card', 'New', 'Tag']);
});

test.each([
  ['that both have created', true],
  ['that both have edited', false],
])('a component %s, and that is then deleted here, is exported again with theirs', async (_, isNew) => {
  const both = isNew ? exported('Card') : exported('Card', 'Toast');
  const start = { [source('Card')]: '', [BARREL]: both, ...(!isNew && { [source('Toast')]: 'toast' }) };
  const [mira, noor] = await twoCopies(start);
  for (const [copy, text] of [
    [mira, 'mira'],
    [noor, 'noor'],
  ] as const) {
    // Both lay the same index, so Toast's own file is all they disagree on.
    await copy.folder.lay({ [source('Toast')]: text, [BARREL]: exported('Card', 'Toast') });
  }
  await mira.sync();
  const { conflicts } = await noor.sync();
  expect(names(conflicts)).toEqual(['Toast']);
  await rm(dirname(noor.folder.at(source('Toast'))), { recursive: true });
  await noor.folder.lay({ [BARREL]: exported('Card') });
  // Only the edited one gets a decision. For the created one, the passes in `settle` have to bring
  // theirs back by themselves.
  if (!isNew && conflicts[0]) await noor.resolve(conflicts[0], 'theirs');
  await settle(noor, mira);
  for (const { folder } of [mira, noor]) {
    expect([await folder.text(source('Toast')), await folder.text(BARREL)]).toEqual([
      'mira',
      exported('Card', 'Toast'),
    ]);
  }
});

test('files among the components that belong to none arrive with them', async () => {
  const files = {
    [`${COMPONENTS}/helpers.ts`]: 'help',
    [`${COMPONENTS}/old.ts`]: 'old',
    [`${COMPONENTS}/shared/use-focus.ts`]: 'focus',
    [source('Button')]: '',
  };
  const [mira, noor] = await twoCopies(files);
  expect(await noor.folder.files(COMPONENTS)).toEqual([
    'Button/Button.tsx',
    'helpers.ts',
    'old.ts',
    'shared/use-focus.ts',
  ]);
  await noor.folder.lay({ [`${COMPONENTS}/shared/use-focus.ts`]: 'better' });
  await rm(noor.folder.at(`${COMPONENTS}/old.ts`));
  await settle(noor, mira);
  expect(await mira.folder.files(COMPONENTS)).toEqual(['Button/Button.tsx', 'helpers.ts', 'shared/use-focus.ts']);
  expect(await mira.folder.text(`${COMPONENTS}/shared/use-focus.ts`)).toBe('better');
});

test('only a file that is gone is a deleted one', async () => {
  const keys = ['latin.css', 'grown.json', 'linked.ts', 'ignored.md'];
  // 123 characters, but 243 bytes in UTF-8, since each ü takes two: 2 × 120 + 3.
  const long = `${'ü'.repeat(120)}.ts`;
  const [mira, noor] = await twoCopies(
    Object.fromEntries([...keys.map((key) => [`${COMPONENTS}/Button/${key}`, key]), [source('Button'), '']]),
  );
  const at = (key: string) => mira.folder.at(`${COMPONENTS}/Button/${key}`);
  // In Latin-1 the ü is the single byte 0xFC, which isn't valid UTF-8. The file only arrives
  // intact if its bytes don't pass through a UTF-8 text on the way.
  const latin = Buffer.from('/* für */', 'latin1');
  await writeFile(at('latin.css'), latin);
  // Lengthens the file to 10,485,761 bytes, one more than 10 MiB.
  await truncate(at('grown.json'), 10 * 1024 * 1024 + 1);
  await rm(at('linked.ts'));
  await symlink('/etc/hostname', at('linked.ts'));
  await mira.folder.lay({
    '.gitignore': 'ignored.md\n',
    [source('Button')]: 'edited',
    [`${COMPONENTS}/Button/${long}`]: '',
  });
  const { leftBehind = [] } = await mira.sync();
  // A message begins with the name of its file. latin.css isn't listed because it can be sent, and
  // the name with ü sorts last since that character comes after the ASCII ones.
  expect(leftBehind.map(({ message }) => message.split(' ')[0]).sort()).toEqual([
    'grown.json',
    'ignored.md',
    'linked.ts',
    long,
  ]);
  // Text studios would never get over it.
  expect(Object.keys(readUnit(project, 'Button') ?? {})).not.toContain(long);
  await noor.sync();
  expect(await noor.folder.text(source('Button'))).toBe('edited');
  expect(await readFile(noor.folder.at(`${COMPONENTS}/Button/latin.css`))).toEqual(latin);
  // Without latin.css, which was edited. The other three couldn't be sent as they are now, and
  // must not be taken for deleted either: noor keeps their old text.
  for (const key of keys.slice(1)) expect(await noor.folder.text(`${COMPONENTS}/Button/${key}`)).toBe(key);
  expect(await mira.sync()).toMatchObject({ pushed: [], pulled: [] });
});

test('a file that was never here outlasts the edits made here', async () => {
  const mira = await freshCopy(cloud, project, { [source('Button')]: '', [`${COMPONENTS}/Button/notes.md`]: 'hers' });
  await mira.sync();
  // The file is ignored here from the start, so it is not written to this folder.
  const noor = await freshCopy(cloud, project, { '.gitignore': 'notes.md\n' }, 'Noor Haddad');
  await noor.sync();
  // The second edit builds on a version that noor sent, so the file has to be carried on in that
  // version too.
  for (const edit of ['one', 'two']) {
    await noor.folder.lay({ [source('Button')]: edit });
    await noor.sync();
  }
  await settle(noor, mira);
  expect(await mira.folder.text(source('Button'))).toBe('two');
  expect(await mira.folder.text(`${COMPONENTS}/Button/notes.md`)).toBe('hers');
  // Once it may come, it does, and is no edit.
  await rm(noor.folder.at('.gitignore'));
  await mira.folder.lay({ [source('Button')]: 'three' });
  await mira.sync();
  await noor.sync();
  expect(await noor.folder.text(`${COMPONENTS}/Button/notes.md`)).toBe('hers');
  expect(await noor.sync()).toMatchObject({ pushed: [], pulled: [] });
});

test('a brand’s fonts arrive with their files, and two lists of them are joined', async () => {
  const font = (family: string) => ({
    family,
    weight: '400',
    sources: [{ path: `fonts/${family}.woff2`, format: 'woff2' }],
  });
  const list = (...families: string[]) => ({ imports: [], faces: families.map(font) });
  const brands = { 'tokens/brands.json': { active: 'default', brands: ['default'] } };
  const mira = await freshCopy(cloud, project, {
    ...brands,
    'tokens/default/fonts.json': list('Inter'),
    'tokens/default/fonts/Inter.woff2': 'inter',
  });
  await mira.sync();
  const noor = await freshCopy(cloud, project, {
    ...brands,
    'tokens/default/fonts.json': list('Lora'),
    'tokens/default/fonts/Lora.woff2': 'lora',
  });
  // An empty list counts as having nothing of its own: this copy takes the fonts without a
  // conflict and pushes nothing.
  const third = await freshCopy(cloud, project, { ...brands, 'tokens/default/fonts.json': list() });
  expect(await noor.sync()).toMatchObject({ conflicts: [] });
  expect(await third.sync()).toMatchObject({ conflicts: [], pushed: [] });
  await settle(mira, noor, third);
  for (const { folder } of [mira, noor, third]) {
    expect(await folder.files('tokens/default')).toEqual(['fonts.json', 'fonts/Inter.woff2', 'fonts/Lora.woff2']);
    expect((await folder.json('tokens/default/fonts.json')).faces).toHaveLength(2);
  }
  // Removing the last one is an edit like any other.
  await mira.folder.lay({ 'tokens/default/fonts.json': list() });
  await settle(mira, noor);
  expect(await noor.folder.json('tokens/default/fonts.json')).toEqual(list());
});

test('one unit that can’t be read, written or taken holds up no other', async () => {
  const [mira, noor] = await twoCopies({ [source('Button')]: 'one', [source('Card')]: 'one', [source('Tag')]: 'one' });
  await rm(dirname(mira.folder.at(source('Button'))), { recursive: true });
  // Button's place is taken by a link to a folder above it, so a walk that followed it would go
  // round in circles.
  await symlink(mira.folder.at('platforms'), dirname(mira.folder.at(source('Button'))));
  await symlink(mira.folder.at('platforms'), mira.folder.at(`${COMPONENTS}/Linked`));
  // 251 bytes in UTF-8, 2 × 124 + 3, which leaves 4 of the 255 that Linux commonly allows for a
  // name.
  const long = `${'ü'.repeat(124)}.ts`;
  await noor.folder.lay({ [source('Button')]: 'two', [source('Card')]: 'two' });
  writeUnit(project, 'Tag', { 'Tag.tsx': 'one', [long]: '' });
  await noor.sync();
  const pass = await mira.sync();
  expect(names(pass.leftOut)).toEqual(['Button', 'Linked']);
  expect(names(pass.pulled)).toEqual(['Card', 'Tag']);
  expect(await mira.folder.files(`${COMPONENTS}/Tag`)).toEqual(['Tag.tsx', long]);

  await noor.folder.lay({ [source('Card')]: 'three', [source('Tag')]: 'three' });
  // Fails one request alone, the first version that is pushed. That is Card's, and Tag still goes
  // out in the same pass.
  cloud.hinder('POST /components/:name/versions', refuse(500), { times: 1 });
  const sent = await noor.sync();
  expect(names(sent.leftOut)).toEqual(['Card']);
  expect(names(sent.pushed)).toEqual(['Tag']);
  expect(readUnit(project, 'Tag')?.['Tag.tsx']).toBe('three');
});
