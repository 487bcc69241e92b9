/*
 * Checks how the files on disk follow the cloud's branches: switching, cutting new work, carrying
 * edits along, and holding them back on a teammate's branch. A test lays files with `open`, which
 * syncs them once, then edits the disk through `folder` or the test cloud through `project`, and
 * compares both sides after the call. The copy is opened again for each call while `config` stays
 * the one from the start, so the branch in effect is the one the files are on by then. `cloud` and
 * `project` are replaced before each test.
 */
import { chmod, rm, stat } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import type { CopyProgress } from '../../common/sync/branches.ts';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import {
  branchOf,
  type CloudProject,
  cutBranch,
  readUnit,
  unitOf,
  writeUnit,
} from '../../stand-ins/cloud/cloud-project.ts';
import { type CloudServer, refuse } from '../../stand-ins/cloud/cloud-server.ts';
import { compareTexts } from '../sync/branch-texts.ts';
import { openCopy } from '../sync/copy.ts';
import { syncComponents } from '../sync/sync-pass.ts';
import { syncTokens } from '../sync/token-sync.ts';
import { createBranch, getBranchUpdateStatus, joinBranch, listBranches, switchBranch } from './branches.ts';

const COMPONENTS = 'platforms/react/ds-lib/src/components';
const PRIMITIVE = 'tokens/default/primitive.tokens.json';
const CARD = {
  [`${COMPONENTS}/Card/Card.tsx`]: 'card',
  'specs/card.spec.yaml': 'name: Card\n',
};

let cloud: CloudServer;
let project: CloudProject;

beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui', defaultPlatform: 'react' });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

/**
 * `files` is spread last, so a test may replace the button, the token or the package file as well
 * as add to them.
 */
async function open(files: Record<string, string | object> = {}) {
  const copy = await freshCopy(cloud, project, {
    [`${COMPONENTS}/Button/Button.tsx`]: 'button',
    [PRIMITIVE]: { red: { $value: 'red' } },
    'platforms/react/ds-lib/package.json': '{}',
    ...files,
  });
  const { root } = copy.folder;
  const sync = async () => {
    const tokens = await syncTokens(await openCopy(root, copy.config));
    return { tokens, components: await syncComponents(await openCopy(root, copy.config)) };
  };
  await sync();
  return { ...copy, root, sync };
}

/**
 * A running total of the requests that aren't GET, so a test has to subtract the count it took
 * before its own steps.
 */
const sent = () => cloud.plane.received.filter(({ method }) => method !== 'GET').length;

test('a branch without a component takes it off the disk, and back on "main" everything returns', async () => {
  const script = `${COMPONENTS}/Card/draw.sh`;
  const { root, config, folder, sync } = await open({ ...CARD, [script]: '#!/bin/sh\n' });
  // Mode 755 sets the execute bits, which the text of a file doesn't carry; they must outlast
  // being taken off the disk and put back.
  await chmod(folder.at(script), 0o755);
  const draft = cutBranch(project, 'draft');
  draft.units.get('react')?.delete('Card');
  const before = await folder.files('.');
  const asked = sent();

  expect(await switchBranch(await openCopy(root, config), 'draft')).toMatchObject({ ok: true });
  expect(await folder.files('.')).toEqual(before.filter((path) => !/card/i.test(path)));
  // From here the cloud refuses file contents, so what left the disk has to come back from what
  // this computer kept.
  const stop = cloud.hinder('GET /blobs/:sha', refuse(404));
  expect(await switchBranch(await openCopy(root, config), 'main')).toMatchObject({ ok: true });
  stop();
  expect(await folder.files('.')).toEqual(before);
  expect((await stat(folder.at(script))).mode & 0o111).toBe(0o111);
  // A file that went and came back must not look like a deletion or an edit: over both switches
  // and this pass, nothing but GET requests may go out.
  const { components, tokens } = await sync();
  expect([components.pushed, tokens.pushed, sent() - asked]).toEqual([[], 0, 0]);
});

test('where one copy has a file, another may have a folder of that name, there and back again', async () => {
  const notes = `${COMPONENTS}/Button/notes`;
  const { root, config, folder, sync } = await open({ [notes]: 'a file' });
  await createBranch(await openCopy(root, config), 'draft');
  // The file has to go first, since a folder can't be made where a file of that name lies.
  await rm(folder.at(notes));
  await folder.lay({ [`${notes}/inner.md`]: 'in a folder' });
  await sync();
  // The copy is on “draft” at this point, so the steps go from folder to file, to folder, and to
  // file again. The slice below leaves “notes” or “notes/inner.md”.
  for (const [branch, file] of [
    ['main', notes],
    ['draft', `${notes}/inner.md`],
    ['main', notes],
  ] as const) {
    expect(await switchBranch(await openCopy(root, config), branch)).toMatchObject({ ok: true });
    expect(await folder.files(`${COMPONENTS}/Button`)).toEqual(
      ['Button.tsx', file.slice(`${COMPONENTS}/Button/`.length)].sort(),
    );
  }
});

test('the files of a branch are fetched side by side', async () => {
  const names = Array.from({ length: 12 }, (_, index) => `Part${index}`);
  const { root, config } = await open();
  cutBranch(project, 'draft');
  // The text differs from part to part because blobs are asked for by their sha: equal texts would
  // share one, and the count might not reach twelve.
  for (const name of names) writeUnit(project, name, { [`${name}.tsx`]: name }, { branch: 'draft' });
  const { promise: allAsked, resolve: answerAll } = Promise.withResolvers<void>();
  let asked = 0;
  // No blob is answered before the twelfth is asked for. Fetching one after another would wait on
  // the first forever, and the test would run out of time.
  cloud.hinder('GET /blobs/:sha', async (answer) => {
    asked += 1;
    if (asked === names.length) answerAll();
    await allAsked;
    return answer();
  });
  const told: CopyProgress[] = [];
  const onProgress = (progress: CopyProgress) => void told.push(progress);
  expect(await switchBranch({ ...(await openCopy(root, config)), onProgress }, 'draft')).toMatchObject({ ok: true });
  expect(told.slice(-2)).toEqual([{ step: 'fetching', done: 12, total: 12 }, { step: 'placing' }]);
});

test('a protected branch keeps its edits, and a new one takes them along', async () => {
  const { root, config, folder } = await open(CARD);
  cutBranch(project, 'other');
  Object.assign(branchOf(project, 'main'), { isProtected: true, requiresReview: true });
  const edits = { [`${COMPONENTS}/Card/Card.tsx`]: 'edited', [PRIMITIVE]: { red: { $value: 'crimson' } } };
  await folder.lay(edits);
  expect(await switchBranch(await openCopy(root, config), 'other')).toEqual({
    ok: false,
    reason: '“main” only takes changes that were reviewed. “Start new work” takes yours along.',
  });
  const before = await folder.text(PRIMITIVE);
  expect(await createBranch(await openCopy(root, config), 'add-card')).toMatchObject({
    ok: true,
    branch: { name: 'add-card' },
  });
  expect((await listBranches(await openCopy(root, config))).current).toBe('add-card');
  expect(readUnit(project, 'Card', { branch: 'add-card' })).toEqual({ 'Card.tsx': 'edited' });
  expect(readUnit(project, 'Card')).toEqual({ 'Card.tsx': 'card' });
  expect([await folder.text(PRIMITIVE), await folder.text(`${COMPONENTS}/Card/Card.tsx`)]).toEqual([before, 'edited']);

  expect(await switchBranch(await openCopy(root, config), 'main')).toMatchObject({ ok: true });
  expect((await folder.json(PRIMITIVE)).red.$value).toBe('red');
  // The red that came back is what “main” holds, so the token pass must not take it for an edit to
  // send.
  expect((await syncTokens(await openCopy(root, config))).pushed).toBe(0);
});

test('new work takes along what a closed branch says in its specs and its guidance', async () => {
  const { root, config, folder } = await open({ ...CARD, 'system-guidance.yaml': 'intent: Calm\n' });
  const draft = cutBranch(project, 'draft');
  writeUnit(project, 'Card', { 'Card.tsx': 'card' }, { branch: 'draft', spec: 'name: Calmer\n' });
  await switchBranch(await openCopy(root, config), 'draft');
  // No change request shows this branch as one's own, so it counts as visited; without joining,
  // the guidance edit below would be held back.
  joinBranch(await openCopy(root));
  await folder.lay({ 'system-guidance.yaml': 'intent: Calmer\n' });
  await syncTokens(await openCopy(root, config));
  draft.status = 'closed';
  const guidance = { yaml: 'intent: Calm\nconventions: { naming: nouns }\n', version: 5, about: null };
  branchOf(project, 'main').guidance = guidance;
  expect(await createBranch(await openCopy(root, config), 'again')).toMatchObject({ ok: true });
  expect(await folder.text('specs/card.spec.yaml')).toBe('name: Calmer\n');
  // From “Calm” the closed branch went to “Calmer” while “main” added the naming rule, so the join
  // has both. It is written anew, which turns the braces into an indented block.
  const joined = 'intent: Calmer\nconventions:\n  naming: nouns\n';
  expect([await folder.text('system-guidance.yaml'), branchOf(project, 'again').guidance.yaml]).toEqual([
    joined,
    joined,
  ]);
  const specSha = unitOf(branchOf(project, 'again'), 'react', 'Card')?.head?.specSha;
  expect(String(project.blobs.get(String(specSha)))).toBe('name: Calmer\n');
});

test('a teammate’s branch is sent nothing that is tried there, until one says so', async () => {
  const { root, config, folder, sync } = await open(CARD);
  const theirs = cutBranch(project, 'theirs');
  const before = theirs.tokenOps.length;
  const go = async (name: string, options = {}) => switchBranch(await openCopy(root, config), name, options);
  await go('theirs');
  expect((await listBranches(await openCopy(root, config))).standings).toEqual({ theirs: 'visited' });
  const tried = { [`${COMPONENTS}/Card/Card.tsx`]: 'tried', [PRIMITIVE]: { red: { $value: 'crimson' } } };
  await folder.lay(tried);
  expect(await sync()).toMatchObject({ tokens: { reasons: [{ kind: 'held-back' }] }, components: { heldBack: [{}] } });
  // Leaving would put other files over these edits, so the switch stops and names what the cloud
  // lacks, the token first and then the component.
  expect(await go('main')).toMatchObject({ ok: false, unsent: ['red', 'Card'] });
  // Once leaving them is agreed to, the edited files are set aside in a folder of their own, with
  // their paths kept.
  const left = await go('main', { leavesUnsent: true });
  const copies = (left.ok && left.replacedIn) || '';
  expect((await folder.files(copies)).sort()).toEqual(Object.keys(tried).sort());
  await sync();
  await go('theirs');
  await sync();
  expect([theirs.tokenOps.length, readUnit(project, 'Card', { branch: 'theirs' })]).toEqual([
    before,
    { 'Card.tsx': 'card' },
  ]);

  // The same edits as before, so joining is the one difference. One changed token makes one
  // operation, hence the count before plus one.
  joinBranch(await openCopy(root));
  await folder.lay(tried);
  await sync();
  expect(theirs.tokenOps.length).toBe(before + 1);
  expect(readUnit(project, 'Card', { branch: 'theirs' })).toEqual({ 'Card.tsx': 'tried' });
});

// “кнопка button” becomes “-button” once the foreign letters and the space turn into a hyphen, and
// then “button”. “кнопка” leaves nothing, so a free name is proposed: with “new-work” taken,
// counting starts at 2.
test.each([
  ['für', 'fur'],
  ['кнопка button', 'button'],
  ['кнопка', null],
])('new work called “%s” gets a name that the cloud takes', async (name, taken) => {
  const { root, config } = await open();
  cutBranch(project, 'new-work');
  const outcome = await createBranch(await openCopy(root, config), name);
  expect(outcome).toMatchObject(taken ? { ok: true, branch: { name: taken } } : { ok: false, proposal: 'new-work-2' });
});

test('guidance that only one branch has stays on it', async () => {
  const { root, config, folder } = await open();
  await createBranch(await openCopy(root, config), 'work');
  await folder.lay({ 'system-guidance.yaml': 'intent: Calm\n' });
  expect(await switchBranch(await openCopy(root, config), 'main')).toMatchObject({ ok: true });
  expect(await folder.files('.')).not.toContain('system-guidance.yaml');
  // A missing file on “main” is no deletion to report, since that branch never had one.
  expect(await syncTokens(await openCopy(root, config))).not.toHaveProperty('reasons');
  expect(await switchBranch(await openCopy(root, config), 'work')).toMatchObject({ ok: true });
  expect(await folder.text('system-guidance.yaml')).toBe('intent: Calm\n');
});

test('guidance that was changed on a teammate’s branch alone clashes with nothing', async () => {
  const { root, config, folder } = await open({ 'system-guidance.yaml': 'intent: Calm\n' });
  cutBranch(project, 'theirs');
  await switchBranch(await openCopy(root, config), 'theirs');
  await folder.lay({ 'system-guidance.yaml': 'intent: Brisk\n' });
  // The edit was never sent to “theirs”, which is only visited, so it goes along. “main” still
  // says “Calm”, where both began, so the guidance differs without a clash.
  await createBranch(await openCopy(root, config), 'work');
  expect(await compareTexts(await openCopy(root, config), 'work')).toMatchObject([{ kind: 'guidance', clashes: [] }]);
});

test('new work that brings the first guidance hears of what “main” gets meanwhile', async () => {
  const { root, config } = await open();
  const guidance = (yaml: string) => ({ yaml, version: 1, about: null });
  cutBranch(project, 'theirs').guidance = guidance('intent: Calm\n');
  await switchBranch(await openCopy(root, config), 'theirs');
  await createBranch(await openCopy(root, config), 'work');
  const news = async () => (await getBranchUpdateStatus(await openCopy(root, config))).texts;
  expect(await news()).toEqual([]);
  // The two sides have no earlier text in common, so “Calm” and “Brisk” contest the same place.
  branchOf(project, 'main').guidance = guidance('intent: Brisk\n');
  expect(await news()).toEqual([{ kind: 'guidance', isContested: true }]);
});
