import { chmod } from 'node:fs/promises';
import { beforeEach, expect, test } from 'vitest';
import { freshCloud, freshCopy } from '../../e2e/harness/cloud.ts';
import { onPlatform } from '../../e2e/harness/on-platform.ts';
import { freshHome, freshProject } from '../../e2e/harness/project.ts';
import type { CloudProject } from '../../stand-ins/cloud/cloud-project.ts';
import type { CloudServer } from '../../stand-ins/cloud/cloud-server.ts';
import { openCopy } from './copy.ts';
import { publishScanned, readyForPublication, scanProjectSnapshot } from './project-snapshot.ts';

let cloud: CloudServer;
let project: CloudProject;

beforeEach(async () => {
  await freshHome();
  cloud = await freshCloud();
  project = cloud.addProject({ slug: 'northwind-ui' });
});

async function publish({ folder, config }: Awaited<ReturnType<typeof freshCopy>>) {
  const ready = await readyForPublication(await openCopy(folder.root));
  return 'published' in ready ? ready : publishScanned(await openCopy(folder.root, config), ready);
}

const IGNORED = '.corvalen/\ntokens/.build/\ncustomers.json\n/notes/*\n!/notes/read-me.md\n';

test('publishes what belongs to the project, once', async () => {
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
  cloud.plane.received.length = 0;
  expect(await publish(copy)).toEqual({ published: false, reason: 'unchanged', files: 7 });
  expect(cloud.plane.received).toEqual([]);
});

test('a copy on Windows takes neither a script its right to run nor a Mac its file', async () => {
  const onMac = await freshCopy(cloud, project, {
    'build.sh': 'echo',
    'old.sh': '',
    'docs/What is a token?.md': 'one',
  });
  await chmod(onMac.folder.at('build.sh'), 0o755);
  await publish(onMac);
  const { 'docs/What is a token?.md': question } = project.snapshot ?? {};

  const onWindows = await freshCopy(cloud, project, { 'build.sh': 'echo two', 'new.sh': '' });
  expect(await onPlatform('win32', () => publish(onWindows))).toMatchObject({ published: true });
  expect(project.snapshot).toMatchObject({
    'build.sh': { size: 8, executable: true },
    'new.sh': { executable: false },
    'docs/What is a token?.md': question,
  });
  expect(project.snapshot).not.toHaveProperty(['old.sh']);
});

test('what “main” has refused is not published either', async () => {
  const button = 'platforms/react/ds-lib/src/components/Button/Button.tsx';
  const copy = await freshCopy(cloud, project, { '.gitignore': IGNORED, [button]: 'one' });
  await copy.sync();
  expect(await publish(copy)).toMatchObject({ published: true });
  const main = project.branches.get('main');
  if (main) main.isProtected = true;
  await copy.folder.lay({ [button]: 'not looked at yet', 'vite.config.ts': '' });
  await copy.sync();
  expect(await publish(copy)).toEqual({ published: false, reason: 'unsettled' });
  await copy.folder.lay({ [button]: 'one' });
  expect(await publish(copy)).toMatchObject({ published: true });
});

test('a file that changes between the look at it and its upload leaves the last publication as it is', async () => {
  const copy = await freshCopy(cloud, project, { 'vite.config.ts': 'one' });
  const ready = await readyForPublication(await openCopy(copy.folder.root));
  await copy.folder.lay({ 'vite.config.ts': 'two' });
  if ('published' in ready) throw new Error(ready.reason);
  expect(await publishScanned(await openCopy(copy.folder.root, copy.config), ready)).toEqual({
    published: false,
    reason: 'unsettled',
  });
  expect(project.snapshot).toBeNull();
  expect(await publish(copy)).toMatchObject({ published: true });
});

test('5,000 files are the most', async () => {
  const paths = Array.from({ length: 4999 }, (_, index) => `src/${index % 50}/${index}.ts`);
  const folder = await freshProject(Object.fromEntries(paths.map((path) => [path, path])));
  expect(Object.keys((await scanProjectSnapshot(folder.root)).manifest)).toHaveLength(5000);
  await folder.lay({ 'one-more.ts': '' });
  await expect(scanProjectSnapshot(folder.root)).rejects.toThrow(
    'The project exceeds the 5,000-file cloud checkout limit.',
  );
});

const MEGABYTE = 1024 * 1024;
const large = (count: number) =>
  Object.fromEntries(
    Array.from({ length: count }, (_, index) => [`${index}.bin`, String(index).repeat(10 * MEGABYTE)]),
  );

test.each<[what: string, files: Record<string, string>, refusal: string | null]>([
  ['10 MiB', large(1), null],
  [
    'a byte more',
    { 'pictures/hero.png': 'a'.repeat(10 * MEGABYTE + 1) },
    'pictures/hero.png exceeds the 10 MB cloud checkout file limit.',
  ],
  ['more than 100 MiB', large(10), 'The project exceeds the 100 MB cloud checkout source limit.'],
  ['nothing of its own', { '.env': 'KEY=1', 'dist/index.js': '' }, 'The project has no source files to publish.'],
])('a project with %s', async (_, files, refusal) => {
  const folder = await freshProject(files);
  const scan = scanProjectSnapshot(folder.root);
  if (refusal === null) await scan;
  else await expect(scan).rejects.toThrow(refusal);
});
