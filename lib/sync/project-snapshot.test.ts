import { chmod, rm } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { onPlatform } from '../../e2e/harness/on-platform.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { type CloudProject, writeUnit } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { openCopy } from './copy.ts';
import { isListDue, publishFolder, readyForPublication } from './project-snapshot.ts';
import { releaseBrand } from './released-brand.ts';
import { requireRoom, snapshotLimits } from './snapshot/snapshot-rules.ts';

let cloud: CloudServer;
let project: CloudProject;

beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui' });
});

/**
 * Looks at the folder and uploads what was found, opening the copy anew for each step; only the
 * second gets the access to the cloud. The look answers with `published` only if there is nothing
 * to do, and that answer is passed on. With `isAfresh` the list is read even if the folder is
 * unchanged and no reading is due.
 */
async function publish(
  { folder, config }: Pick<Awaited<ReturnType<typeof freshCopy>>, 'folder' | 'config'>,
  options?: { isAfresh: boolean },
) {
  const ready = await readyForPublication(await openCopy(folder.root), options);
  return 'published' in ready ? ready : publishFolder(await openCopy(folder.root, config), ready);
}

const IGNORED = '.corvalen/\ntokens/.build/\ncustomers.json\n/notes/*\n!/notes/read-me.md\n';

test('publishes what belongs to the project, once', async () => {
  // Several names only resemble what is left out: `.environment` isn't an `.env` file, and
  // `packages/dist` is a file, not a build folder. `.git` is a file here, as in a worktree. The
  // brackets around `__proto__` make it a property of its own; without them it would set the
  // prototype and no file would be laid.
  const copy = await freshCopy(cloud, project, {
    '.gitignore': IGNORED,
    'build.sh': 'echo',
    'customers.json': 'private',
    '.env.local': 'KEY=1',
    '.npmrc': '//registry/:_authToken=1',
    '.git': 'gitdir: /home/mira/acme/.git/worktrees/acme',
    '.environment': '',
    'notes/draft.md': '',
    'notes/read-me.md': 'Notes',
    'packages/dist': 'a file',
    'packages/ui/dist/index.js': '',
    'packages/ui/node_modules/react/index.js': '',
    ['__proto__']: 'a name like any other',
  });
  // The owner's right to run is enough for `executable`.
  await chmod(copy.folder.at('build.sh'), 0o744);
  expect(await publish(copy)).toEqual({ published: true, files: 7, updatedAt: project.publishedAt });
  const snapshot = project.snapshot ?? {};
  expect(Object.keys(snapshot).sort()).toEqual([
    '.environment',
    '.gitignore',
    '__proto__',
    'build.sh',
    'notes/read-me.md',
    'packages/dist',
    'platforms/platforms.json',
  ]);
  expect(Object.keys(snapshot).filter((path) => snapshot[path]?.executable)).toEqual(['build.sh']);
  // Emptied so that the check below sees the second publication alone. With the same fingerprint
  // and no reading due, it mustn't send a single request.
  cloud.plane.received.length = 0;
  expect(await publish(copy)).toEqual({ published: false, reason: 'unchanged', files: 7 });
  expect(cloud.plane.received).toEqual([]);
});

test('a copy on Windows takes neither a script its right to run nor a Mac its file', async () => {
  // Windows allows no question mark in a file name, so the Windows copy can't have this file, and
  // its absence there mustn't count as a deletion.
  const onMac = await freshCopy(cloud, project, { 'build.sh': 'echo', 'docs/What is a token?.md': 'one' });
  await chmod(onMac.folder.at('build.sh'), 0o755);
  await publish(onMac);
  const { 'docs/What is a token?.md': question } = project.snapshot ?? {};

  const onWindows = await freshCopy(cloud, project, { 'build.sh': 'echo', 'new.sh': '' });
  await onPlatform('win32', () => publish(onWindows));
  await onWindows.folder.lay({ 'build.sh': 'echo two' });
  expect(await onPlatform('win32', () => publish(onWindows))).toMatchObject({ published: true });
  // “echo two” has eight bytes, so the new content has arrived, while the right to run is still
  // the one from the list. Nobody has ever given `new.sh` that right, so it stays false.
  expect(project.snapshot).toMatchObject({
    'build.sh': { size: 8, executable: true },
    'new.sh': { executable: false },
    'docs/What is a token?.md': question,
  });
});

test('what “main” has refused is not published either', async () => {
  const button = 'platforms/react/ds-lib/src/components/Button/Button.tsx';
  const copy = await freshCopy(cloud, project, { '.gitignore': IGNORED, [button]: 'one' });
  await copy.sync();
  expect(await publish(copy)).toMatchObject({ published: true });
  const main = project.branches.get('main');
  if (main) main.isProtected = true;
  // `vite.config.ts` is no component, and yet it has to wait too: one refused edit holds back the
  // whole folder.
  await copy.folder.lay({ [button]: 'not looked at yet', 'vite.config.ts': '' });
  await copy.sync();
  expect(await publish(copy)).toEqual({ published: false, reason: 'unsettled' });
  // With the button as “main” has it, nothing is unsent any more, and the waiting `vite.config.ts`
  // can go up.
  await copy.folder.lay({ [button]: 'one' });
  expect(await publish(copy)).toMatchObject({ published: true });
});

test('a file that changes between the look at it and its upload leaves the last publication as it is', async () => {
  const copy = await freshCopy(cloud, project, { 'vite.config.ts': 'one' });
  // The two steps are called apart here, to let the file change between them.
  const ready = await readyForPublication(await openCopy(copy.folder.root));
  await copy.folder.lay({ 'vite.config.ts': 'two' });
  if ('published' in ready) throw new Error(ready.reason);
  // The bytes no longer match the hash from the look, so the upload stops before a new list is
  // sent.
  expect(await publishFolder(await openCopy(copy.folder.root, copy.config), ready)).toEqual({
    published: false,
    reason: 'unsettled',
  });
  expect(project.snapshot).toBeNull();
  expect(await publish(copy)).toMatchObject({ published: true });
});

test('each copy adds its own changes to what the others have published', async () => {
  const mira = await freshCopy(cloud, project, { 'docs/a.md': 'one', 'docs/old.md': '', 'logo.svg': 'mira' });
  const noor = await freshCopy(cloud, project, { 'docs/a.md': 'older', 'fonts/brand.woff2': 'font' }, 'Noor Haddad');
  await publish(mira);
  await publish(noor);
  // An empty file reads as '' and a path that isn't in the list as “none”, which tells
  // `docs/old.md` being empty from its being deleted.
  const textOf = (path: string) => String(project.blobs.get(project.snapshot?.[path]?.sha ?? '') ?? 'none');
  // Nobody knows yet what was changed in which folder.
  expect(['docs/a.md', 'docs/old.md', 'fonts/brand.woff2'].map(textOf)).toEqual(['one', '', 'font']);

  await mira.folder.lay({ 'docs/a.md': 'two' });
  await rm(mira.folder.at('docs/old.md'));
  await publish(mira);
  await noor.folder.lay({ 'docs/new.md': 'new' });
  await publish(noor);
  // Noor's folder still has “older” in `docs/a.md`, but she hasn't touched it since her own
  // publication, so Mira's “two” stays. By now Mira's deletion counts as well, because her last
  // publication is there to compare with.
  expect(['docs/a.md', 'docs/old.md', 'docs/new.md', 'logo.svg'].map(textOf)).toEqual(['two', 'none', 'new', 'mira']);
});

test('the list is read again soon after a change, and rarely otherwise', async () => {
  const { folder, config } = await freshCopy(cloud, project, { 'docs/a.md': 'one' });
  // A clock that only the test moves. `isDueAfter` adds to it, so the steps below add up.
  let minutes = 0;
  const isDueAfter = async (more: number) => {
    minutes += more;
    return isListDue(await openCopy(folder.root, { ...config, now: () => minutes * 60_000 }));
  };
  const look = async () => {
    const copy = await openCopy(folder.root, { ...config, now: () => minutes * 60_000 });
    const ready = await readyForPublication(copy);
    if (!('published' in ready)) await publishFolder(copy, ready);
  };
  await look();
  // The first publication was a change, so the list is due after 30 seconds: not at 24, but at 36.
  // The calls in the array run one after the other, as the second needs the time of the first.
  expect([await isDueAfter(0.4), await isDueAfter(0.2)]).toEqual([false, true]);
  await look();
  // The second look found the same folder, so the wait is now five minutes: 4.9 aren't enough, 5.1
  // are.
  expect([await isDueAfter(4.9), await isDueAfter(0.2)]).toEqual([false, true]);
});

test('the cloud builds in the brand that was released, though teammates look at others and add some', async () => {
  const path = 'tokens/brands.json';
  // `active` is the brand that somebody looks at on their own machine, and it shouldn't decide
  // what the cloud builds.
  const looking = (active: string, ...more: string[]) => ({ [path]: { active, brands: ['acme', 'globex', ...more] } });
  const published = () => JSON.parse(String(project.blobs.get(project.snapshot?.[path]?.sha ?? '')));
  const mira = await freshCopy(cloud, project, looking('acme'));
  await publish(mira);
  const noor = await freshCopy(cloud, project, looking('acme'), 'Noor Haddad');
  await publish(noor);
  await releaseBrand(mira.folder.root, mira.config, 'globex');
  await noor.folder.lay(looking('dusk', 'dusk'));
  // Mira comes last on purpose: her file doesn't have “dusk”, and publishing it mustn't take
  // Noor's new brand away again.
  for (const copy of [noor, mira]) await publish(copy, { isAfresh: true });
  expect(published()).toEqual({ active: 'globex', brands: ['acme', 'globex', 'dusk'] });
  await releaseBrand(noor.folder.root, noor.config, 'dusk');
  expect(published().active).toBe('dusk');

  const config = 'tokens:\n  dir: tokens\n  brands: [acme, globex]\n';
  await mira.folder.lay({ 'corvalen.yml': config });
  await releaseBrand(mira.folder.root, mira.config, 'acme');
  await expect(releaseBrand(mira.folder.root, mira.config, 'globex')).rejects.toThrow(
    'The cloud builds this project in the brand “acme”',
  );
});

test('what another copy has written over at the same moment is published again', async () => {
  const mira = await freshCopy(cloud, project, { 'docs/a.md': 'one' });
  const before = project.snapshot;
  expect(await publish(mira)).toMatchObject({ published: true });
  // Puts the old list back, as if another copy that had read it earlier had written last.
  project.snapshot = before;
  // The folder is the same as before, so without `isAfresh` the look would end as unchanged and
  // never see the loss.
  await publish(mira, { isAfresh: true });
  expect(project.snapshot).toHaveProperty(['docs/a.md']);
});

test('what a studio publishes that doesn’t get the team’s picture gives way to it, whoever has changed the picture', async () => {
  const picture = 'platforms/react/ds-lib/src/components/Card/card.png';
  const mira = await freshCopy(cloud, project, { [picture]: '\0one' });
  const noor = await freshCopy(cloud, project, {}, 'Noor Haddad');
  const publishBoth = async () => {
    // Mira goes first, so that Noor's sync already finds her picture in the cloud.
    for (const copy of [mira, noor]) {
      await copy.sync();
      await publish(copy, { isAfresh: true });
    }
  };
  await publishBoth();
  const older = project.snapshot;
  await mira.folder.lay({ [picture]: '\0two' });
  await publishBoth();
  const { [picture]: newer } = project.snapshot ?? {};
  // Makes sure that the second picture has arrived. If both were the same, putting the older list
  // back would prove nothing.
  expect(newer).not.toEqual(older?.[picture]);
  project.snapshot = older;
  await publish(noor, { isAfresh: true });
  // Noor got the new picture by the sync and never changed it herself, yet her copy is the one
  // that restores it.
  expect(project.snapshot?.[picture]).toEqual(newer);

  // It leaves pictures out of the versions that it sends.
  writeUnit(project, 'Card', { 'Card.tsx': '' });
  await noor.sync();
  // With an empty list, only Noor's publication can bring the picture back, although the latest
  // version of the Card came without it.
  project.snapshot = {};
  await publish(noor, { isAfresh: true });
  expect(project.snapshot?.[picture]).toEqual(newer);
});

test('what the team has comes back, and goes only when it is deleted for everybody', async () => {
  const button = 'platforms/react/ds-lib/src/components/Button/Button.tsx';
  const helper = 'platforms/react/ds-lib/src/format.ts';
  const mira = await freshCopy(cloud, project, { [button]: 'one', [helper]: '' });
  await mira.sync();
  await publish(mira);
  // Local deletions of components stay local; one of a library's own file is everybody's.
  await rm(mira.folder.at('platforms/react/ds-lib/src'), { recursive: true });
  await mira.folder.lay({ 'platforms/react/ds-lib/src/index.ts': '' });
  await mira.sync();
  await publish(mira);
  expect(project.snapshot).toHaveProperty([button]);
  expect(project.snapshot).not.toHaveProperty([helper]);

  const noor = await freshCopy(cloud, project, {}, 'Noor Haddad');
  await noor.sync();
  await publish(noor);
  // As a studio leaves it that publishes its own folder as it is.
  project.snapshot = {};
  // A new file changes the fingerprint, so the list is read without `isAfresh`, and the missing
  // button is noticed.
  await noor.folder.lay({ 'notes.md': '' });
  await publish(noor);
  expect(project.snapshot).toHaveProperty([button]);
});

test('a project that is too large hears where most of it lies', () => {
  // 3,000 icons and 2,001 others make 5,001 files, one too many. At one byte each, their size
  // plays no part.
  const icons = Array.from({ length: 3000 }, (_, file) => `assets/icons/${file}.svg`);
  const others = Array.from({ length: 2001 }, (_, file) => `src/${file}.ts`);
  const files = Object.fromEntries([...icons, ...others].map((path) => [path, { size: 1 }]));
  expect(() => requireRoom(files)).toThrow('5,000-file cloud checkout limit. Most of it lies in assets/icons. Name');
});

test('5,000 files are the most', () => {
  // The function keeps count from call to call, so all files have to go through the same one.
  const take = snapshotLimits();
  for (let file = 0; file < 5000; file += 1) take(`${file}.ts`, 1);
  expect(() => take('one-more.ts', 1)).toThrow('The project exceeds the 5,000-file cloud checkout limit.');
});

const MEGABYTE = 1024 * 1024;
/**
 * Makes files of 10 MiB, each filled with its own digit so that no two are alike. It works for up
 * to ten: the index 10 has two characters and would double the size.
 */
const large = (count: number) =>
  Object.fromEntries(
    Array.from({ length: count }, (_, index) => [`${index}.bin`, String(index).repeat(10 * MEGABYTE)]),
  );

test('a file that is too large is named, and the list keeps its last version', async () => {
  const copy = await freshCopy(cloud, project, large(1));
  expect(await publish(copy)).toMatchObject({ published: true });
  const { '0.bin': before } = project.snapshot ?? {};
  // One byte over the 10 MiB that were still accepted above. The small note shows that the rest of
  // the folder is published all the same.
  await copy.folder.lay({ '0.bin': 'a'.repeat(10 * MEGABYTE + 1), 'notes.md': '' });
  expect(await publish(copy)).toMatchObject({ published: true, tooLarge: ['0.bin'] });
  expect(project.snapshot).toMatchObject({ '0.bin': before, 'notes.md': {} });
});

test.each<[what: string, files: Record<string, string>, refusal: string]>([
  ['more than 100 MiB', large(10), 'The project exceeds the 100 MB cloud checkout source limit.'],
  ['nothing of its own', { '.env': 'KEY=1', 'dist/index.js': '' }, 'The project has no source files to publish.'],
])('a project with %s', async (_, files, refusal) => {
  const { folder, config } = await freshCopy(cloud, project, files);
  // Without this, the files of the platforms folder would count as the project's own, and the
  // second case would have something to publish.
  await rm(folder.at('platforms'), { recursive: true });
  await expect(publish({ folder, config })).rejects.toThrow(refusal);
});
