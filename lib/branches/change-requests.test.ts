/*
 * Checks the path of a change request from shared work to “main”: opening it, the need for
 * approval, clashes and how they are combined, and the way back when a branch takes what “main”
 * has got. Most tests begin on the branch “work”, edit the disk and let the calls under test send
 * that. A teammate's doings, such as approvals and new versions on “main”, are written into the
 * test cloud directly. A refused merge returns what clashes; the test answers with
 * `pushMergedUnit` for units or a choice for guidance, and then tries again.
 */
import { rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { TextChoice } from '../../common/contract/change-requests.ts';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { addForEveryone, getLatest } from '../../e2e/harness/merging.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { branchOf, type CloudProject, readUnit, writeUnit } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { openBothVersions } from '../sync/conflicts.ts';
import { openCopy } from '../sync/copy.ts';
import { syncComponents } from '../sync/sync-pass.ts';
import { syncTokens } from '../sync/token-sync.ts';
import { createBranch, getBranchUpdateStatus, listBranches, switchBranch, updateBranchFromBase } from './branches.ts';
import {
  attemptMerge,
  createChangeRequest,
  getDifference,
  listChangeRequests,
  pushMergedUnit,
} from './change-requests.ts';

const LIBRARY = 'platforms/react/ds-lib/src';
const BUTTON = `${LIBRARY}/components/Button/Button.tsx`;
const exported = (...names: string[]) => names.map((name) => `export * from './components/${name}';\n`).join('');

let cloud: CloudServer;
let project: CloudProject;

beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

/**
 * Cutting from “main” leaves both branches with the same files, so “work” starts without a change
 * of its own; the first test relies on that.
 */
async function openOnBranch() {
  const copy = await freshCopy(cloud, project, {
    [BUTTON]: 'button',
    [`${LIBRARY}/index.ts`]: exported('Button'),
    'corvalen.yml': '# one\n',
  });
  const { root } = copy.folder;
  await createBranch(await openCopy(root, copy.config), 'work');
  return { ...copy, root };
}

test('work is shared, approved and added', async () => {
  const { root, config, folder } = await openOnBranch();
  const request = { title: 'Calmer' };
  expect(await createChangeRequest(await openCopy(root, config), request)).toEqual({
    ok: false,
    error: 'no_changes',
    message: '“work” has no changes that “main” lacks.',
    unflushed: [],
  });
  // Its only change.
  await folder.lay({ 'corvalen.yml': '# two\n' });
  const opened = await createChangeRequest(await openCopy(root, config), request);
  expect(opened).toMatchObject({ ok: true, changeRequest: { source: 'work', target: 'main', status: 'open' } });
  expect(await listChangeRequests(await openCopy(root, config))).toMatchObject({
    changeRequests: [{ id: 1 }],
    currentBranch: 'work',
  });
  await expect(attemptMerge(await openCopy(root, config), 1)).rejects.toThrow(
    'A teammate has to approve this change request first.',
  );

  Object.assign(project.changeRequests[0] as object, { status: 'approved' });
  // The open bracket makes the spec unreadable as YAML, so these last edits can't be sent. The
  // merge goes ahead with what the branch holds and names the platform that stayed behind.
  await folder.lay({ 'specs/button.spec.yaml': 'name: [', [BUTTON]: 'unsound' });
  expect(await attemptMerge(await openCopy(root, config), 1)).toEqual({ ok: true, unflushed: ['react'] });
  expect(branchOf(project, 'main').config.yaml).toMatch('# two');
  expect((await listBranches(await openCopy(root, config))).branches.find(({ name }) => name === 'work')?.status).toBe(
    'merged',
  );
  // The unsent button isn't lost with its merged branch: moving to “main” sets it aside in the
  // folder that `replacedIn` names.
  const back = await switchBranch(await openCopy(root, config), 'main');
  const copies = back.ok && back.replacedIn;
  expect(await folder.text(`${copies}/${BUTTON}`)).toBe('unsound');
});

test('a teammate’s work is added from its branch without what somebody tries there', async () => {
  const { root, config, folder } = await openOnBranch();
  await folder.lay({ 'system-guidance.yaml': 'intent: Calm\n' });
  await createChangeRequest(await openCopy(root, config), { title: 'Calmer' });
  Object.assign(project.changeRequests[0] as object, { status: 'approved' });

  // A second copy of the same project under another name. The open request has a different author,
  // so “work” counts as visited and the edits tried there are held back.
  const visitor = await freshCopy(cloud, project, {}, 'Jo Park');
  const open = () => openCopy(visitor.folder.root, visitor.config);
  expect(await switchBranch(await open(), 'work')).toMatchObject({ ok: true, standing: 'visited' });
  await visitor.folder.lay({ [BUTTON]: 'tried', 'system-guidance.yaml': 'intent: Tried\n' });
  expect(await attemptMerge(await open(), 1)).toMatchObject({ ok: true });
  // Checked on both branches, since a merge that sent the visitor's files would have changed
  // “work” first and “main” with it.
  for (const branch of ['work', 'main']) {
    expect(readUnit(project, 'Button', { branch })).toEqual({ 'Button.tsx': 'button' });
    expect(branchOf(project, branch).guidance.yaml?.trim()).toBe('intent: Calm');
  }
});

test('what both branches have changed is named, and goes through once it is merged', async () => {
  const { root, config, folder } = await openOnBranch();
  await folder.lay({
    [BUTTON]: 'mine',
    [`${LIBRARY}/index.ts`]: exported('Button', 'Mine'),
    [`${LIBRARY}/components/Mine/Mine.tsx`]: '',
    [`${LIBRARY}/format.ts`]: 'mine',
    [`${LIBRARY}/components/shared/mine.ts`]: 'mine',
  });
  await createChangeRequest(await openCopy(root, config), { title: 'Mine' });
  Object.assign(project.changeRequests[0] as object, { status: 'approved' });
  // “main” moves on while the request is open. Button, shared and library:src now differ on both
  // sides; Mine and Theirs exist on one side each, so they don't clash.
  writeUnit(project, 'Button', { 'Button.tsx': 'theirs' });
  writeUnit(project, 'Theirs', { 'Theirs.tsx': '' });
  writeUnit(project, 'shared', { 'theirs.ts': 'theirs' });
  writeUnit(project, 'library:src', { 'src/index.ts': exported('Button', 'Theirs'), 'src/format.ts': 'theirs' });

  const attempt = await attemptMerge(await openCopy(root, config), 1);
  if (attempt.ok) throw new Error('It went through.');
  const named = attempt.conflicts.map(({ name, isLoose }) => [name, isLoose]).sort();
  expect(named).toEqual([
    ['Button', false],
    ['library:src', true],
    ['shared', true],
  ]);
  const { conflicts } = attempt;
  const [button] = conflicts;
  const push = { name: 'Button', platform: 'react', lineageParent: button?.targetVersion as number };
  // A push names the branch it is meant for, and is refused when this copy has the files of
  // another.
  await expect(pushMergedUnit(await openCopy(root, config), { ...push, branch: 'other' })).rejects.toThrow(
    'Switch to “other” to combine Button — this copy is on “work”.',
  );
  for (const { name, platform, targetVersion: lineageParent, targetManifest } of conflicts) {
    const unit = { name, platform, lineageParent, targetManifest, branch: 'work' };
    const { kept } = await pushMergedUnit(await openCopy(root, config), unit);
    // In the library unit both sides wrote two files. `src/format.ts` can't be joined, so this
    // copy's text is kept and reported; the exports can, so `src/index.ts` isn't listed.
    expect(kept).toEqual(name === 'library:src' ? ['src/format.ts'] : []);
  }
  // The file on disk doesn't export Theirs, as that component isn't on this branch and the export
  // would point at nothing.
  expect(await folder.text(`${LIBRARY}/index.ts`)).toBe(exported('Button', 'Mine'));
  expect(await attemptMerge(await openCopy(root, config), 1)).toEqual({ ok: true, unflushed: [] });
  expect(readUnit(project, 'Button')).toEqual({ 'Button.tsx': 'mine' });
  expect(readUnit(project, 'shared')).toEqual({ 'mine.ts': 'mine', 'theirs.ts': 'theirs' });
  const barrel = readUnit(project, 'library:src')?.['src/index.ts']?.split('\n').sort();
  expect(barrel).toEqual(exported('Button', 'Mine', 'Theirs').split('\n').sort());
});

test('what “main” has changed since a branch got its latest stays when that is added', async () => {
  const { root, config, folder } = await openOnBranch();
  const open = () => openCopy(root, config);
  // Handed to the helpers for the case that a unit needs combining by hand. Here none should, so
  // being called at all fails the test.
  const refuse = async (name: string) => Promise.reject(new Error(`Somebody has to combine ${name}`));
  const writeTheirs = (text: string) =>
    writeUnit(project, 'library:src', { 'src/index.ts': exported('Button'), 'src/theirs.ts': text });
  await folder.lay({ [`${LIBRARY}/mine.ts`]: 'one' });
  writeTheirs('one');
  await getLatest(open, refuse);
  await folder.lay({ [`${LIBRARY}/mine.ts`]: 'two' });
  // This comes after the branch took “one”, so the branch still holds the older text. Adding its
  // work must not put that back: `src/theirs.ts` stays at “two” while `src/mine.ts` arrives.
  writeTheirs('two');
  await addForEveryone(open, project, 'Mine', refuse);
  expect(readUnit(project, 'library:src')).toMatchObject({ 'src/mine.ts': 'two', 'src/theirs.ts': 'two' });
});

test('a spec that goes along with its component by now holds up no merge', async () => {
  const { root, config } = await openOnBranch();
  const spec = 'name: New\n';
  // The spec first lies on both branches as a unit of its own, then “work” has the same text with
  // its component. The two places must not count as a clash.
  for (const branch of ['work', 'main']) writeUnit(project, 'project:spec:new', { 'new.spec.yaml': spec }, { branch });
  writeUnit(project, 'New', { 'New.tsx': '' }, { branch: 'work', spec });
  const refuse = async (name: string) => Promise.reject(new Error(`Somebody has to combine ${name}`));
  await addForEveryone(() => openCopy(root, config), project, 'New', refuse);
  expect(readUnit(project, 'New')).toEqual({ 'New.tsx': '' });
});

test('a component that was deleted on this disk alone is merged as its branch has it', async () => {
  const { root, config, folder } = await openOnBranch();
  await folder.lay({ [`${dirname(BUTTON)}/mine.svg`]: 'mine' });
  await createChangeRequest(await openCopy(root, config), { title: 'Mine' });
  Object.assign(project.changeRequests[0] as object, { status: 'approved' });
  // Done only after the request has sent the component, so the branch in the cloud has it while
  // the disk doesn't.
  await rm(dirname(folder.at(BUTTON)), { recursive: true });
  await folder.lay({ [`${LIBRARY}/index.ts`]: '' });
  writeUnit(project, 'Button', { 'Button.tsx': 'button', 'theirs.svg': 'theirs' });

  const attempt = await attemptMerge(await openCopy(root, config), 1);
  const [button] = attempt.ok ? [] : attempt.conflicts;
  if (!button) throw new Error('It went through.');
  const { targetVersion: version, targetManifest: manifest } = button;
  const unit = { name: 'Button', platform: 'react' };
  // Both versions are opened before the push, since the disk has no files of the component that
  // could be combined.
  await openBothVersions(await openCopy(root, config), { ...unit, version, manifest, isMerge: true });
  await pushMergedUnit(await openCopy(root, config), { ...unit, lineageParent: version });
  expect(await attemptMerge(await openCopy(root, config), 1)).toMatchObject({ ok: true });
  await switchBranch(await openCopy(root, config), 'main');
  // A pass on “main” would send a deletion if the removed folder were still taken for one. Instead
  // the unit keeps the files of both sides and its export is back.
  await syncComponents(await openCopy(root, config));
  const whole = { 'Button.tsx': 'button', 'mine.svg': 'mine', 'theirs.svg': 'theirs' };
  expect(readUnit(project, 'Button')).toEqual(whole);
  expect(await folder.text(`${LIBRARY}/index.ts`)).toBe(exported('Button'));
});

test('a branch gets what "main" has got since', async () => {
  const { root, config, folder } = await openOnBranch();
  writeUnit(project, 'Card', { 'Card.tsx': 'card' });
  writeUnit(project, 'Button', { 'Button.tsx': 'theirs' });
  // Not sent yet when the status is asked for, so the cloud sees no clash and lists Card and
  // Button both as news.
  await folder.lay({ [BUTTON]: 'mine' });
  const news = { base: 'main', components: [{ name: 'Card', platform: 'react' }] };
  expect(await getBranchUpdateStatus(await openCopy(root, config))).toMatchObject({
    ...news,
    components: [{}, {}],
    conflicts: [],
  });
  // The update sends this copy's work first. Button has then changed on both sides, so it moves
  // from the news to the conflicts and its file stays as it was.
  const updated = await updateBranchFromBase(await openCopy(root, config));
  expect(updated).toMatchObject({ ok: true, ...news, conflicts: [{ name: 'Button', sourceVersion: 2 }] });
  expect(await folder.text(`${LIBRARY}/components/Card/Card.tsx`)).toBe('card');
  expect(await folder.text(BUTTON)).toBe('mine');
});

test.each([['untouched'], ['changed elsewhere'], ['changed in the same place']])(
  'settings of a branch that has got the latest are shared and added (the guidance %s)',
  async (guidance) => {
    const { root, config, folder } = await openOnBranch();
    await folder.lay({ 'corvalen.yml': 'tokens: { cssPrefix: nw }\n' });
    if (guidance !== 'untouched') await folder.lay({ 'system-guidance.yaml': 'intent: Calm\n' });
    await syncTokens(await openCopy(root, config));
    // The last case has no entry and falls back to “Brisk”, which meets “Calm” in the same place;
    // `conventions` touches another place. For “untouched” the text isn't used.
    const theirs = { untouched: null, 'changed elsewhere': 'conventions: {}\n' }[guidance] ?? 'intent: Brisk\n';
    if (guidance !== 'untouched') branchOf(project, 'main').guidance = { yaml: theirs, version: 1, about: null };
    expect(await updateBranchFromBase(await openCopy(root, config))).toMatchObject({ ok: true });
    const opened = await createChangeRequest(await openCopy(root, config), { title: 'Prefix' });
    expect(opened).toMatchObject({ ok: true });
    Object.assign(project.changeRequests[0] as object, { status: 'approved' });
    const first = await attemptMerge(await openCopy(root, config), 1);
    const seen = (!first.ok && first.texts?.[0]?.seen) || '';
    // Where the guidance still holds the merge up, a second attempt picks this branch's words and
    // hands back the `seen` value that the refusal gave.
    if (!first.ok) await attemptMerge(await openCopy(root, config), 1, [{ seen, side: 'source' }]);
    expect(branchOf(project, 'main').config.yaml).toBe('tokens: { cssPrefix: nw }\n');
  },
);

test('guidance that two copies have changed has the words of both, or those that were chosen', async () => {
  const GUIDANCE = 'system-guidance.yaml';
  const { root, config, folder } = await openOnBranch();
  await switchBranch(await openCopy(root, config), 'main');
  // Unprotected just while the first guidance is sent straight to “main”, so that the three
  // branches below are cut from the same “Calm”.
  Object.assign(branchOf(project, 'main'), { isProtected: false });
  await folder.lay({ [GUIDANCE]: 'intent: Calm\n' });
  await syncTokens(await openCopy(root, config));
  Object.assign(branchOf(project, 'main'), { isProtected: true });
  const texts = {
    one: 'intent: Calm\nconventions: { naming: nouns }\n',
    two: 'intent: Clear\n',
    // Nothing is left to be joined once it is chosen.
    three: 'intent: Bold\nconventions:\n  naming: nouns\n',
  };
  // All three are cut and shared before one of them is merged, so each starts from “Calm” and not
  // from another's words.
  for (const [name, text] of Object.entries(texts)) {
    await switchBranch(await openCopy(root, config), 'main');
    await createBranch(await openCopy(root, config), name);
    await folder.lay({ [GUIDANCE]: text });
    await createChangeRequest(await openCopy(root, config), { title: name });
  }
  for (const request of project.changeRequests) request.status = 'approved';
  const merge = async (id: number, choices?: TextChoice[]) => attemptMerge(await openCopy(root, config), id, choices);

  // The first adds the naming rule and the second only changes the intent, so they join to “Clear”
  // with the naming rule.
  expect(await merge(1)).toMatchObject({ ok: true });
  expect(await merge(2)).toMatchObject({ ok: true });
  const joined = 'intent: Clear\nconventions:\n  naming: nouns\n';
  expect(branchOf(project, 'main').guidance.yaml).toBe(joined);

  // By now “main” says “Clear” where the third says “Bold”, and both left “Calm”. The naming rule
  // is the same on both sides and isn't listed.
  const clash = { kind: 'guidance', clashes: [{ place: 'intent', source: 'Bold', target: 'Clear' }] };
  expect(await getDifference(await openCopy(root, config), 3)).toMatchObject({ texts: [clash] });
  const refused = await merge(3);
  expect(refused).toMatchObject({ ok: false, conflicts: [], texts: [clash] });
  expect(branchOf(project, 'main').guidance.yaml).toBe(joined);
  const seen = (!refused.ok && refused.texts?.[0]?.seen) || '';
  const added = await merge(3, [{ seen, side: 'source' }]);
  expect(branchOf(project, 'main').guidance.yaml).toBe(joined.replace('Clear', 'Bold'));
  // The wording that gave way is kept in the `replacedIn` folder, while the file in its place has
  // the chosen one.
  expect(await folder.text(`${added.replacedIn}/${GUIDANCE}`)).toBe(joined);
  expect(await folder.text(GUIDANCE)).toBe(joined.replace('Clear', 'Bold'));
});

test('components are named by themselves, and not by the folder that sorts them', async () => {
  const files = (name: string, text: string) => ({
    [`${LIBRARY}/components/atoms/${name}/${name}.tsx`]: text,
    [`${LIBRARY}/components/atoms/${name}/${name}.stories.tsx`]: '',
  });
  const { folder, config } = await freshCopy(cloud, project, {
    [BUTTON]: 'button',
    ...files('Badge', 'a'),
    ...files('Chip', 'a'),
  });
  const open = () => openCopy(folder.root, config);
  await syncComponents(await open());
  // Cut before the work begins, so it lacks what is merged later.
  await createBranch(await open(), 'older');
  await createBranch(await open(), 'work');
  await folder.lay({ [BUTTON]: 'wider', ...files('Badge', 'rounder'), ...files('Tag', 'a') });
  await createChangeRequest(await open(), { title: 'Rounder' });
  const [request] = (await listChangeRequests(await open())).changeRequests;
  const { components } = await getDifference(await open(), request?.id ?? '');
  // Badge and Tag lie in the atoms folder and have no version of their own here, hence 0. Button
  // was sent as “button” and then as “wider”, which makes 2. Chip is unchanged and left out.
  expect(components.map(({ name, kind, sourceVersion }) => [name, kind, sourceVersion])).toEqual([
    ['Button', 'changed', 2],
    ['Badge', 'changed', 0],
    ['Tag', 'added', 0],
  ]);

  // Once they are there, a branch from before gets them as news.
  Object.assign(project.changeRequests[0] as object, { status: 'approved' });
  await attemptMerge(await open(), request?.id ?? '');
  await switchBranch(await open(), 'older');
  const names = (update: { components: { name: string }[] }) => update.components.map(({ name }) => name).sort();
  expect(names(await getBranchUpdateStatus(await open()))).toEqual(['Badge', 'Button', 'Tag']);
  const update = await updateBranchFromBase(await open());
  expect(update.ok && names(update)).toEqual(['Badge', 'Button', 'Tag']);
});
