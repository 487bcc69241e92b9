import { chmod } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { Project } from '../../e2e/harness/project.ts';
import { commitAll, freshRepository, openProject, type TestRepository } from '../../e2e/harness/repository.ts';
import { setAuthor } from './author.ts';
import { commit, init, revert } from './commits.ts';
import { diff, log } from './history.ts';

const NOTHING = { ok: true, sha: '', message: 'nothing to commit' };
const lastFiles = ({ run }: TestRepository) => run('show', '--format=', '--name-only', '--no-renames', 'HEAD');

test('a new repository begins with a commit of all but output, secrets and what belongs to this machine', async () => {
  const here = await freshRepository();
  await here.project.lay({
    '.gitignore': 'dist/\r\n*.log',
    'a.json': '',
    // As a save leaves it for a moment.
    'a.json.corvalen.tmp': '',
    'x.log': '',
    '.env.local': '',
    'dist/a.js': '',
    '.corvalen/git.json': '',
  });
  expect(await init(here.repository)).toEqual({ ok: true });
  expect(await lastFiles(here)).toBe('.gitignore\na.json');
  expect(await here.project.text('.gitignore')).toBe(
    'dist/\r\n*.log\n.corvalen/\ntokens/.build/\nnode_modules/\nstorybook-static/\n.env*\n',
  );
});

test('without a name for the author a commit waits for one, which this repository alone gets', async () => {
  const here = await freshRepository({}, '[user]\nuseConfigOnly = true\n');
  await here.project.lay({ 'a.json': '' });
  const sentence = { ok: false, needsAuthor: true, error: expect.stringContaining('git config --global user.email') };
  expect(await init(here.repository)).toEqual(sentence);
  expect(await commit(here.repository, 'Again')).toEqual(sentence);
  expect(await setAuthor(here.repository, { name: ' Ada ', email: 'ada@example.org' })).toEqual({ ok: true });
  expect(await commit(here.repository, 'Again')).toMatchObject({ ok: true, message: 'Again' });
  expect(await here.run('log', '--format=%an <%ae>')).toBe('Ada <ada@example.org>');
  expect(await here.run('config', '--show-scope', 'user.name')).toBe('local\tAda');
});

test('a new file that may hold a secret is asked about, also in a new folder, and known ones are not', async () => {
  const here = await freshRepository({ '.env.example': 'KEY=' });
  await here.project.lay({ '.env.example': 'KEY=x', 'api/.env': 'KEY=1', 'api/a.ts': '', '.npmrc': '' });
  await here.project.lay({ 'api/key.pem': '-----BEGIN PRIVATE KEY-----', 'api/a.ts': '-----BEGIN CERTIFICATE-----' });
  expect(await commit(here.repository, 'All')).toMatchObject({
    ok: false,
    secrets: ['.npmrc', 'api/.env', 'api/key.pem'],
  });
  expect(await commit(here.repository, 'Rest', [], 'leave out')).toMatchObject({ ok: true });
  expect(await lastFiles(here)).toBe('.env.example\napi/a.ts');
  expect(await commit(here.repository, 'Nothing', [], 'leave out')).toEqual(NOTHING);
  expect(await commit(here.repository, 'Secrets', [], 'commit')).toMatchObject({ ok: true });
  expect(await lastFiles(here)).toBe('.npmrc\napi/.env\napi/key.pem');
});

test('a commit takes the whole project, and nothing around it', async () => {
  const here = await freshRepository({ 'design/old.json': '', 'app/b.ts': '' });
  const design = openProject(new Project(here.project.at('design')));
  expect(await commit(design.repository, 'Nothing')).toEqual(NOTHING);
  await here.run('rm', 'design/old.json');
  await here.project.lay({ 'design/größe/[id].json': '', 'app/b.ts': '1', 'app/c.ts': '' });
  const done = await commit(design.repository, '-m "Größe"');
  expect(done).toEqual({ ok: true, sha: await here.run('rev-parse', '--short', 'HEAD'), message: '-m "Größe"' });
  expect(
    await here.run('-c', 'core.quotePath=false', 'show', '--format=%s', '--name-only', '--no-renames', 'HEAD'),
  ).toBe('-m "Größe"\n\ndesign/größe/[id].json\ndesign/old.json');
  expect(await commit(design.repository, 'Nothing')).toEqual(NOTHING);
});

test('excluded files stay out, whatever their folder and the state of the others', async () => {
  const here = await freshRepository({ 'design/gone.json': '', 'design/kept.json': '', 'design/moved.json': 'x' });
  const design = openProject(new Project(here.project.at('design')));
  await here.run('rm', 'design/gone.json');
  await here.run('mv', 'design/moved.json', 'design/there.json');
  await here.project.lay({ 'design/new/a.json': '', 'design/new/a.png': '', 'design/new/[a].json': '' });
  await here.project.lay({ 'design/drafts/b.json': '', 'design/kept.json': '1', 'app/b.ts': '' });
  expect(await commit(design.repository, 'Part', ['drafts/', '\\.png$', '^design', 'new/\\['])).toMatchObject({
    ok: true,
  });
  expect(await lastFiles(here)).toBe(
    'design/gone.json\ndesign/kept.json\ndesign/moved.json\ndesign/new/a.json\ndesign/there.json',
  );
  expect(await commit(design.repository, 'Rest', ['.'])).toEqual(NOTHING);
  expect(await commit(design.repository, 'Rest', ['*.png'])).toEqual({
    ok: false,
    error: expect.stringContaining('Invalid regular expression'),
  });
});

test('a repository within the project keeps its files, and no commit pretends to hold them', async () => {
  const here = await freshRepository();
  await here.project.lay({ 'a.json': '', 'assets/icons/a.svg': '', 'assets/b.svg': '' });
  await here.run('init', 'assets/icons');
  expect(await init(here.repository)).toEqual({ ok: true });
  expect(await lastFiles(here)).toBe('.gitignore\na.json\nassets/b.svg');
  expect(await commit(here.repository, 'Icons')).toEqual({
    ok: false,
    error: expect.stringMatching(/^assets\/icons\/ is a git repository of its own/),
  });
});

test('more files can be named than fit into one command', async () => {
  const here = await freshRepository({ 'a.json': '' });
  const names = Array.from({ length: 1_500 }, (_, index) => `${'long/'.repeat(300)}${index}.svg`);
  await here.project.lay(Object.fromEntries(names.map((name) => [name, ''])));
  expect(await commit(here.repository, 'Icons', ['drafts/'])).toMatchObject({ ok: true });
  expect(await here.run('status', '--porcelain')).toBe('');
});

test('what a hook refuses is told in its words, and stays uncommitted', async () => {
  const here = await freshRepository({ 'a.json': '' });
  await here.project.lay({
    '.git/hooks/pre-commit': '#!/bin/sh\necho "a.json isn\'t formatted"; exit 1',
    'a.json': '1',
  });
  await chmod(here.project.at('.git/hooks/pre-commit'), 0o755);
  expect(await commit(here.repository, 'Change')).toEqual({ ok: false, error: "a.json isn't formatted" });
  expect(await here.run('status', '--porcelain')).toBe('M  a.json');
});

test('a merge that has conflicts is never committed as it lies there', async () => {
  const here = await conflictingBranches();
  await expect(here.run('merge', 'side')).rejects.toThrow('CONFLICT');
  const refusal = { ok: false, error: expect.stringContaining('a.json') };
  expect(await commit(here.repository, 'Change')).toEqual(refusal);
  expect(await commit(here.repository, 'Change', ['drafts/'])).toEqual(refusal);
  expect(await revert(here.repository)).toEqual({ ok: false, error: expect.stringContaining('A merge is still') });
  expect(await here.run('status', '--porcelain')).toBe('UU a.json');
});

test('undoing adds a commit, and one that git refuses leaves no trace', async () => {
  const here = await freshRepository({ 'a.json': '1' });
  await here.project.lay({ 'a.json': '2' });
  await commitAll(here, 'Two');
  expect(await revert(here.repository)).toEqual({ ok: true });
  expect(await here.project.text('a.json')).toBe('1');
  expect((await log(here.repository)).commits.map(({ message }) => message)).toEqual(['Revert "Two"', 'Two', 'First']);

  await here.project.lay({ 'a.json': 'mine', 'b.json': 'mine' });
  expect(await revert(here.repository)).toEqual({
    ok: false,
    error: expect.stringMatching(/^Revert failed: .*a\.json/s),
  });
  expect(await here.run('status', '--porcelain')).toBe('M a.json\n?? b.json');
  expect(await here.project.text('a.json')).toBe('mine');
});

test.each<[string, (here: TestRepository) => Promise<unknown>, string]>([
  ['no commit', (here) => here.run('checkout', '--orphan', 'new'), 'No commits to revert'],
  ['the first commit', async () => {}, "The first commit can't be undone"],
  [
    'a merge',
    async ({ run }) => {
      await run('checkout', '-b', 'side');
      await run('commit', '--allow-empty', '-m', 'Side');
      await run('checkout', 'main');
      await run('merge', '--no-ff', 'side');
    },
    'brought in another branch',
  ],
])('undoing %s is refused', async (_, prepare, sentence) => {
  const here = await freshRepository({ 'a.json': '' });
  await prepare(here);
  const before = await here.run('status', '--porcelain', '--branch');
  expect(await revert(here.repository)).toEqual({ ok: false, error: expect.stringContaining(sentence) });
  expect(await here.run('status', '--porcelain', '--branch')).toBe(before);
});

test('what a colleague changed outside the project is not undone from within it', async () => {
  const here = await freshRepository({ 'design/a.json': '', 'app/b.ts': '' });
  await here.project.lay({ 'app/b.ts': '1' });
  await commitAll(here, 'App');
  const design = openProject(new Project(here.project.at('design')));
  expect(await revert(design.repository)).toEqual({
    ok: false,
    error: expect.stringContaining('outside this project'),
  });
});

test('the history names its commits whole, whatever the user set for a terminal', async () => {
  const here = await freshRepository({ 'a.json': '' });
  await here.project.lay({ 'größe.json': 'neu' });
  await commitAll(here, 'a|b | c');
  await here.run('config', 'color.ui', 'always');
  await here.run('config', 'diff.external', 'false');
  const { commits } = await log(here.repository);
  expect(commits).toMatchObject([{ message: 'a|b | c', filesChanged: ['größe.json'] }, { message: 'First' }]);
  expect(Date.now() - Date.parse(commits[0]?.date ?? '')).toBeLessThan(60_000);
  const shown = await Promise.all(
    [commits[0]?.sha, commits[1]?.sha, 'nowhere', '--output=x'].map((sha) => diff(here.repository, sha ?? '')),
  );
  expect(shown.map(({ diff }) => diff.split('\n')[0])).toEqual([
    'diff --git a/größe.json b/größe.json',
    'diff --git a/a.json b/a.json',
    '',
    '',
  ]);
  expect(await here.project.files()).not.toContain('x');
});

/** "main" and "side" changed the same line of `a.json`; on "main". */
async function conflictingBranches(): Promise<TestRepository> {
  const here = await freshRepository({ 'a.json': '1' });
  await here.run('checkout', '-b', 'side');
  await here.project.lay({ 'a.json': 'theirs' });
  await commitAll(here, 'Theirs');
  await here.run('checkout', 'main');
  await here.project.lay({ 'a.json': 'ours' });
  await commitAll(here, 'Ours');
  return here;
}
