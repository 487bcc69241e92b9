/*
 * Runs SyncIndex against project folders on disk and checks both the flat state it loads and the
 * JSON it leaves behind. The tests seed or save a state file, change it through indexes scoped to
 * a branch or platform, then load it again or compare the file itself. Indexes share nothing but
 * that file and read it at every call, so a write through one shows in the next call of another.
 * Order within a test matters: forks, checkouts and adoptions build on the saves before them.
 */
import { stat } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { freshHome, freshProject, type Project } from '../../e2e/harness/project.ts';
import { noteOnCopy, noteUnits, unitNotes } from './state/sync-notes.ts';
import { emptyState, indexPath, openSyncIndex, SyncIndex, type SyncScope } from './sync-state.ts';

const FILE = '.corvalen/sync.json';
const hlc = { millis: 5, counter: 1, node: 'one' };
const op = (path: string) => ({ brand: 'default', layer: 'primitive', op: { path, hlc, value: null } });
const base = (baseVersion: number) => ({ baseVersion, files: { 'Button.tsx': 'a'.repeat(64) } });
/**
 * A fixed id in place of a random one: "fresh" in a result means a node id was newly made, "one"
 * that the stored one was kept.
 */
const newNode = () => 'fresh';

/**
 * Without a scope the index follows whichever branch the file names at that moment. No home is
 * passed, so the check for a copied folder is off here and needs `openSyncIndex`.
 */
const at = ({ root }: Project, scope?: SyncScope) => new SyncIndex(indexPath(root), scope);

test('without a file everything is new, and only a save makes one', async () => {
  const project = await freshProject();
  const index = at(project);
  expect(index.load(newNode)).toEqual(emptyState('fresh'));
  // These calls must neither throw nor write: they return once no file is found, which the empty
  // file list below confirms.
  index.setTextVersion('config', 4);
  index.setTextVersion('guidance', 4);
  index.adoptPlatform('react');
  index.dropRendering('react');
  expect([index.adoptProject('7'), index.textVersion('config'), index.currentBranch()]).toEqual([false, 0, 'main']);
  expect(() => index.beginCheckout('draft')).toThrow('Cannot switch branches before the first sync has');
  expect(() => index.forkBranch('draft', 'main')).toThrow('Cannot fork a branch before the first sync has');
  expect(await project.files()).toEqual([]);

  // With no file to name a current branch, the first save writes the index's own, so the unscoped
  // index answers "draft" instead of the default.
  at(project, { branch: 'draft' }).save({ ...emptyState('one'), hlc });
  expect(index.currentBranch()).toBe('draft');
  expect((await stat(project.at(FILE))).mode & 0o777).toBe(0o600);
  expect(await project.text(FILE)).toBe(JSON.stringify(await project.json(FILE)));
});

test.each([
  ['null'],
  ['[]'],
  ['{"schemaVersion":3,'],
  ['{"schemaVersion":3,"nodeId":""}'],
  ['{"schemaVersion":4,"nodeId":"one"}'],
  ['{"nodeId":"one"}'],
])('%s is no state, and is replaced by the next save', async (content) => {
  const project = await freshProject({ [FILE]: content });
  expect(at(project).load(newNode).nodeId).toBe('fresh');
  at(project).save(emptyState('two'));
  expect(await project.json(FILE)).toMatchObject({ schemaVersion: 3, nodeId: 'two', branch: 'main' });
});

/** A branch that never heard of groups' own tokens asks for everything again, once. */
const none = (cursor = '') => ({ cursor, ops: [], outbox: [], renderings: {} });

test('a state from before platforms had names keeps every base, and from before branches all of its tokens', async () => {
  const slice = { cursor: 'c1', ops: [op('a')], outbox: [op('b')] };
  const older = { schemaVersion: 2, nodeId: 'one', hlc, projectId: '7', configVersion: 3 };
  const branches = { main: { ...slice, components: { Button: base(2) }, platform: 'react' }, draft: slice };
  const project = await freshProject({ [FILE]: { ...older, branches } });
  const index = at(project);
  const state = index.load(newNode);
  // `projectId` and `configVersion` belong to the file and are absent from the loaded state, yet
  // the save below must carry them over.
  expect(state).toEqual({
    ...slice,
    cursor: '',
    nodeId: 'one',
    hlc,
    components: { Button: base(2) },
    platform: 'react',
  });
  index.save(state);
  expect(await project.json(FILE)).toEqual({
    ...older,
    schemaVersion: 3,
    branch: 'main',
    branches: {
      main: { ...slice, cursor: '', renderings: { '': { Button: base(2) } }, platform: 'react' },
      draft: { ...slice, cursor: '', renderings: { '': {} } },
    },
    passedOver: { main: none(), draft: none() },
  });

  // Version 1 has no branches: its slice lies at the top level, and has to turn up as that of
  // "main".
  const oldest = await freshProject({ [FILE]: { schemaVersion: 1, nodeId: 'one', hlc, ...slice } });
  expect(at(oldest).load(newNode)).toMatchObject({ ...slice, cursor: '', nodeId: 'one', components: {} });
});

test('a save changes one branch and the bases of one platform, and leaves what it does not know', async () => {
  const vue = { Card: base(9) };
  const main = {
    cursor: 'm',
    ops: [],
    outbox: [],
    renderings: { '': { Old: base(1) }, vue },
    platform: 'react',
    configVersion: 8,
  };
  const file = { schemaVersion: 3, nodeId: 'one', hlc, projectId: '7', configVersion: 5, ours: [1], branch: 'main' };
  const branches = { main, draft: { ...main, cursor: 'd' } };
  const passedOver = { main: none('m'), draft: none('d') };
  const project = await freshProject({ [FILE]: { ...file, branches, passedOver } });
  const react = at(project, { branch: 'draft', platform: 'react' });
  const state = react.load(newNode);
  // Saved meanwhile by another.
  at(project, { branch: 'draft', platform: 'vue' }).save({ ...state, components: { Card: base(10) } });
  // The state was loaded before the vue save, yet Card stays at 10, because save reads the file
  // again and replaces the bases of its own platform only. "svelte" is ignored, as an index with a
  // platform keeps the stored owner. `JSON.parse` makes `__proto__` an ordinary member, where an
  // object literal would set the prototype.
  react.save({ ...state, cursor: 'd2', platform: 'svelte', components: JSON.parse('{"__proto__":{"baseVersion":1}}') });
  expect(await project.json(FILE)).toEqual({
    ...file,
    branches: {
      main,
      draft: {
        ...main,
        cursor: 'd2',
        renderings: {
          ...main.renderings,
          vue: { Card: base(10) },
          react: JSON.parse('{"__proto__":{"baseVersion":1}}'),
        },
      },
    },
    passedOver: { ...passedOver, draft: none('d2') },
  });
  // From an index without a platform it is the owner that goes.
  at(project).save({ ...at(project).load(newNode), platform: undefined });
  expect((await project.json(FILE)).branches.main).not.toHaveProperty('platform');
});

test('a branch agrees with the documents of "main" until it has some of its own, and keeps them', async () => {
  const project = await freshProject();
  const draft = at(project, { branch: 'draft' });
  at(project).save({ ...emptyState('one'), cursor: 'm', components: { Button: base(2) } });
  expect(draft.textVersion('config')).toBe(0);
  // On "main" the version goes to the top level of the file, where a branch without its own looks.
  // The 9 of "draft" goes into its slice, so "main" still reads 3.
  at(project).setTextVersion('config', 3);
  expect([draft.textVersion('config'), draft.textVersion('guidance')]).toEqual([3, 0]);
  draft.setTextVersion('config', 9);
  // The state carries no text versions, so save has to start from the stored slice or the 9 would
  // be lost.
  draft.save(draft.load(newNode));
  expect([draft.textVersion('config'), at(project).textVersion('config')]).toEqual([9, 3]);

  at(project).beginCheckout('draft');
  expect(at(project).load(newNode).cursor).toBe('');
  at(project).forkBranch('work', 'main');
  // Replaces the "work" made just before. The 9 of "draft" does not come along, since a fork takes
  // its versions from the top level of the file.
  at(project).forkBranch('work', 'draft');
  expect([at(project).currentBranch(), at(project).textVersion('config'), at(project).load(newNode).cursor]).toEqual([
    'work',
    3,
    '',
  ]);
});

test('a new branch takes along what was changed, and the one before keeps none of it', async () => {
  const project = await freshProject();
  const op = (path: string) => ({
    brand: 'default',
    layer: 'primitive',
    op: { path, hlc: emptyState('one').hlc, value: {} },
  });
  const state = { ...emptyState('one'), cursor: 'm', ops: [op('red')], outbox: [op('blue')] };
  at(project).save({ ...state, components: { Button: base(2) } });
  at(project).forkBranch('first', 'main');
  const { branches } = await project.json(FILE);
  expect(branches.first).toMatchObject({ cursor: 'm', ops: state.ops, outbox: state.outbox });
  expect(branches.main).toMatchObject({ cursor: '', ops: [], outbox: [], renderings: { '': { Button: base(2) } } });

  // It was cut from "main" all the same: what only "first" has is new to it.
  at(project).save({ ...state, components: { Button: base(3), Card: base(1) } });
  at(project).forkBranch('second', 'first');
  // Red, already known to the cloud on "first", joins blue in the outbox, known ops first. The
  // bases come from "main", so Button is back at 2 and Card has none.
  expect(at(project).load(newNode)).toMatchObject({
    cursor: '',
    ops: [],
    outbox: [...state.ops, ...state.outbox],
    components: { Button: base(2) },
  });
});

test('another project under the same key empties the branches, and nothing else', async () => {
  const project = await freshProject();
  const index = at(project);
  index.save({ ...emptyState('one'), hlc, cursor: 'm' });
  index.setTextVersion('config', 3);
  noteUnits(index, {
    Button: { landing: { version: 2, files: {}, specSha: null, from: { files: {}, specSha: null } } },
  });
  // A file with no project id yet is not another project's: 7 is noted and the cursor stays.
  expect(index.adoptProject('7')).toBe(false);
  expect(index.load(newNode).cursor).toBe('m');
  expect([index.adoptProject('8'), index.adoptProject('8')]).toEqual([true, false]);
  expect(index.load(newNode)).toEqual({ ...emptyState('one'), hlc });
  expect([index.textVersion('config'), unitNotes(index)]).toEqual([3, {}]);
});

test('the history without a platform becomes that of the one that adopts it, unless that has one', async () => {
  const project = await freshProject();
  const own = at(project);
  own.save({ ...emptyState('one'), components: { Button: base(2) }, platform: 'react' });
  noteUnits(own, { Button: { pushed: { files: {}, specSha: null } } });
  const draft = own.scopedTo({ branch: 'draft' });
  draft.save({ ...emptyState('one'), components: { Button: base(1) }, platform: 'react' });
  // Now "draft" has Button at 1 without a platform and at 7 for react. Adoption lets the named
  // history win, so the 1 is dropped, while the 2 of "main" moves over.
  draft.scopedTo({ platform: 'react' }).save({ ...emptyState('one'), components: { Button: base(7) } });
  own.adoptPlatform('react');
  const { branches } = await project.json(FILE);
  expect(branches.main.renderings).toEqual({ react: { Button: base(2) } });
  expect(branches.draft.renderings).toEqual({ react: { Button: base(7) } });
  expect([branches.main.platform, branches.draft.platform]).toEqual([undefined, undefined]);
  // Notes on units are keyed by platform like the bases and must move with them, or react would
  // not find its own.
  expect(unitNotes(own.scopedTo({ platform: 'react' }))).toHaveProperty('Button');
  own.dropRendering('react');
  expect(own.scopedTo({ platform: 'react' }).load(newNode).components).toEqual({});
});

test('a folder that was copied with its state gets a node id of its own, and its clock keeps its time', async () => {
  await freshHome();
  const project = await freshProject();
  const index = await openSyncIndex(project.root);
  index.save({ ...emptyState('one'), hlc });
  noteOnCopy(index, { gitHead: 'abc' });
  expect((await openSyncIndex(project.root)).load(newNode)).toMatchObject({ nodeId: 'one', hlc });

  const copy = await freshProject({ [FILE]: await project.text(FILE) });
  // The home is a hash of installation and path, so another folder counts as a copy. Only the
  // clock's node changes; millis 5 and counter 1 stay.
  const copied = await openSyncIndex(copy.root);
  const state = copied.load(newNode);
  expect(state).toMatchObject({ nodeId: 'fresh', hlc: { ...hlc, node: 'fresh' } });
  // This stores the copy's own home, so the next load keeps the id and never asks for a new one.
  copied.save(state);
  expect(copied.load(() => 'never').nodeId).toBe('fresh');
  await freshHome();
  expect((await openSyncIndex(project.root)).load(newNode).nodeId).toBe('fresh');
});
