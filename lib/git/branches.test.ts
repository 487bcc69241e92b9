import { chmod } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { commitAll, freshRepository, type TestRepository } from '../../e2e/harness/repository.ts';
import { createGitBranch, gitBranches, switchGitBranch } from './branches.ts';
import { commit } from './commits.ts';
import { finishMerged } from './github.ts';
import { readProjectMode, writeProjectMode } from './project-mode.ts';
import { status } from './status.ts';

const changes = ({ run }: TestRepository) => run('status', '--porcelain', '--branch');

/** On "main"; "side" has other contents for `a.json` and a file `new.json`. */
async function twoBranches(): Promise<TestRepository> {
  const here = await freshRepository({ 'a.json': 'one\ntwo\nthree\nfour\n', 'b.json': '' });
  await here.run('checkout', '-b', 'side');
  await here.project.lay({ 'a.json': 'ONE\ntwo\nthree\nfour\n', 'new.json': 'theirs' });
  await commitAll(here, 'Side');
  await here.run('checkout', 'main');
  return here;
}

test('a switch is refused where changes are in the way, and with the stash they move along', async () => {
  const here = await twoBranches();
  await here.project.lay({ 'a.json': 'one\ntwo\nthree\nFOUR\n', 'b.json': 'mine', 'mine/c.json': 'mine' });
  await here.run('add', 'b.json');
  const before = await changes(here);
  expect(await switchGitBranch(here.repository, 'side')).toMatchObject({ ok: false, dirty: true });
  expect(await changes(here)).toBe(before);

  expect(await switchGitBranch(here.repository, 'side', true)).toEqual({ ok: true });
  expect(await here.project.text('a.json')).toBe('ONE\ntwo\nthree\nFOUR\n');
  expect(await changes(here)).toBe('## side\n M a.json\nM  b.json\n?? mine/');
  expect(await here.run('stash', 'list')).toBe('');
  expect(await switchGitBranch(here.repository, 'nowhere', true)).toMatchObject({ ok: false, dirty: false });
  expect(await changes(here)).toBe('## side\n M a.json\nM  b.json\n?? mine/');
});

test('changes that the other branch holds too are in nobody’s way', async () => {
  const here = await twoBranches();
  const theirs = { 'a.json': 'ONE\ntwo\nthree\nfour\n', 'new.json': 'theirs' };
  await here.project.lay({ ...theirs, 'b.json': 'mine' });
  expect(await switchGitBranch(here.repository, 'side')).toEqual({ ok: true });
  expect(await changes(here)).toBe('## side\n M b.json');
  await here.run('stash');

  await here.run('checkout', 'main');
  await here.project.lay({ ...theirs, 'a.json': 'one\ntwo\nthree\nFOUR\n' });
  const before = await changes(here);
  expect(await switchGitBranch(here.repository, 'side')).toMatchObject({ ok: false, dirty: true });
  expect(await changes(here)).toBe(before);
  expect(await switchGitBranch(here.repository, 'side', true)).toEqual({ ok: true });
  expect(await changes(here)).toBe('## side\n M a.json');
});

test.each(['de', 'en'])('git may say in %s that changes are in the way', async (language) => {
  const here = await twoBranches();
  const repository = { ...here.repository, env: { ...here.repository.env, LANGUAGE: language, LC_ALL: 'C.UTF-8' } };
  await here.project.lay({ 'new.json': 'mine' });
  expect(await switchGitBranch(repository, 'side')).toMatchObject({ ok: false, dirty: true });
  expect(await switchGitBranch(repository, 'nowhere')).toMatchObject({ ok: false, dirty: false });
});

test.each<[string, Record<string, string>]>([
  ['a changed file', { 'a.json': 'mine\ntwo\nthree\nfour\n', 'mine/c.json': 'mine' }],
  ['a new file', { 'new.json': 'mine', 'b.json': 'mine', 'mine/c.json': 'mine' }],
])('where %s does not fit onto the branch, all changes wait for the way back', async (_, files) => {
  const here = await twoBranches();
  await here.project.lay(files);
  const before = await changes(here);
  expect(await switchGitBranch(here.repository, 'side', true)).toEqual({ ok: true, stashKept: true });
  expect(await changes(here)).toBe('## side');
  expect(await here.project.files('mine')).toEqual([]);
  expect((await here.run('stash', 'list')).split('\n')).toEqual([
    'stash@{0}: On main: corvalen: auto-stash before switching to side',
  ]);

  await here.project.lay({ 'elsewhere.json': 'new' });
  expect(await switchGitBranch(here.repository, 'main')).toEqual({ ok: true, stashReturned: true });
  expect(await here.project.text('elsewhere.json')).toBe('new');
  await here.run('clean', '--force', 'elsewhere.json');
  expect(await changes(here)).toBe(before);
  for (const [path, text] of Object.entries(files)) expect(await here.project.text(path)).toBe(text);
  expect(await here.run('stash', 'list')).toBe('');
});

test('a new file that was made again meanwhile is in nobody’s way back', async () => {
  const here = await twoBranches();
  const made = { 'platforms/platforms.json': '{}' };
  await here.project.lay({ 'a.json': 'mine', ...made });
  expect(await switchGitBranch(here.repository, 'side', true)).toMatchObject({ stashKept: true });
  await here.project.lay(made);
  expect(await switchGitBranch(here.repository, 'main')).toEqual({ ok: true, stashReturned: true });
  expect(await changes(here)).toBe('## main\n M a.json\n?? platforms/');
});

test('a new file that the branch has as well stays on it where other changes don’t fit', async () => {
  const here = await twoBranches();
  const theirs = await here.run('show', 'side:new.json');
  await here.project.lay({ 'a.json': 'mine', 'new.json': theirs });
  expect(await switchGitBranch(here.repository, 'side', true)).toEqual({ ok: true, stashKept: true });
  expect(await changes(here)).toBe('## side');
  expect(await switchGitBranch(here.repository, 'main')).toEqual({ ok: true, stashReturned: true });
  expect(await here.project.text('new.json')).toBe(theirs);
});

test('changes find their way back also where an older git noted only the last part of their branch', async () => {
  const here = await twoBranches();
  await here.run('checkout', '-b', 'component/card');
  await here.project.lay({ 'a.json': 'mine' });
  expect(await switchGitBranch(here.repository, 'side', true)).toMatchObject({ stashKept: true });
  const entry = await here.run('rev-parse', 'stash');
  await here.run('stash', 'drop');
  await here.run('stash', 'store', '-m', 'On card: corvalen: auto-stash before switching to side', entry);
  await here.run('branch', 'card');
  expect(await switchGitBranch(here.repository, 'component/card'), 'they may be of "card"').toEqual({ ok: true });
  await here.run('branch', '-D', 'card');
  await here.run('checkout', 'main');
  expect(await switchGitBranch(here.repository, 'component/card')).toEqual({ ok: true, stashReturned: true });
});

test('a branch from before the studio leaves its own files and installed packages alone', async () => {
  const here = await freshRepository({ 'a.json': '' });
  await here.run('branch', 'old');
  expect(await writeProjectMode(here.repository, 'enabled')).toEqual({ ok: true });
  await here.project.lay({ 'lib/.gitignore': 'node_modules', 'lib/node_modules/react/index.js': '' });
  await commit(here.repository, 'Use git');
  await switchGitBranch(here.repository, 'old');
  await here.project.lay({ 'a.json': '1' });
  await commit(here.repository, 'Change');
  await switchGitBranch(here.repository, 'main');
  expect(await readProjectMode(here.project.root)).toBe('enabled');
  expect(await here.project.files('lib')).toContain('node_modules/react/index.js');
});

test('a file that git ignores here is not replaced by that of another branch', async () => {
  const here = await twoBranches();
  await here.project.lay({ '.gitignore': 'new.json' });
  await commitAll(here, 'Ignore');
  await here.project.lay({ 'new.json': 'my key' });
  const refusal = { ok: false, dirty: false, error: expect.stringContaining('new.json') };
  expect(await switchGitBranch(here.repository, 'side')).toEqual(refusal);
  expect(await switchGitBranch(here.repository, 'side', true)).toEqual(refusal);
  expect(await here.project.text('new.json')).toBe('my key');
});

test('a clean tree has nothing to stash, and a stash of the user stays theirs', async () => {
  const here = await twoBranches();
  await here.project.lay({ 'b.json': 'mine' });
  await here.run('stash');
  const stash = await here.run('stash', 'list');
  expect(await switchGitBranch(here.repository, 'side', true)).toEqual({ ok: true });
  expect(await switchGitBranch(here.repository, 'main')).toEqual({ ok: true });
  expect(await here.run('stash', 'list')).toBe(stash);
  expect(await changes(here)).toBe('## main');
});

test('a name that only a file has switches nothing and discards nothing', async () => {
  const here = await twoBranches();
  await here.project.lay({ 'b.json': 'mine' });
  expect(await switchGitBranch(here.repository, 'b.json')).toMatchObject({ ok: false });
  expect(await switchGitBranch(here.repository, '--force')).toMatchObject({
    ok: false,
    error: expect.stringContaining('"-"'),
  });
  expect(await createGitBranch(here.repository, '--orphan')).toMatchObject({ ok: false });
  expect(await here.project.text('b.json')).toBe('mine');
});

test('a hook that fails after the switch does not undo it', async () => {
  const here = await twoBranches();
  await here.project.lay({ '.git/hooks/post-checkout': '#!/bin/sh\nexit 2', 'b.json': 'mine' });
  await chmod(here.project.at('.git/hooks/post-checkout'), 0o755);
  expect(await switchGitBranch(here.repository, 'side', true)).toEqual({ ok: true });
  expect(await createGitBranch(here.repository, 'größe/尺寸')).toEqual({ ok: true });
  expect(await changes(here)).toBe('## größe/尺寸\n M b.json');
  expect(await createGitBranch(here.repository, 'side')).toMatchObject({ ok: false });
});

test('what was written during a switch survives changes that don’t fit beside it', async () => {
  const here = await twoBranches();
  await here.project.lay({ '.git/hooks/post-checkout': '#!/bin/sh\necho hook > b.json', 'b.json': 'mine' });
  await chmod(here.project.at('.git/hooks/post-checkout'), 0o755);
  expect(await switchGitBranch(here.repository, 'side', true)).toEqual({ ok: true, stashKept: true });
  expect(await here.project.text('b.json')).toBe('hook\n');
});

test('a merge or rebase under way is kept from being forgotten', async () => {
  const here = await twoBranches();
  await here.run('commit', '--allow-empty', '-m', 'Main');
  await here.run('merge', '--no-commit', 'side');
  const refusal = (work: string) => ({ ok: false, error: expect.stringContaining(`A ${work} is still under way`) });
  expect(await switchGitBranch(here.repository, 'side')).toEqual(refusal('merge'));
  expect(await createGitBranch(here.repository, 'new')).toEqual(refusal('merge'));
  expect(await finishMerged(here.repository, 'side', true)).toEqual(refusal('merge'));
  await here.run('commit', '-m', 'Merged');
  await here.run('-c', 'sequence.editor=sed -i.bak s/^pick/edit/', 'rebase', '-i', 'HEAD~1');
  expect(await switchGitBranch(here.repository, 'side', true)).toEqual(refusal('rebase'));
  expect(await status(here.repository)).toMatchObject({ branch: 'main' });
  await here.project.lay({ 'b.json': 'mine' });
  expect(await commit(here.repository, 'Lost with the rebase')).toEqual(refusal('rebase'));
});

test('commits without a branch hold the switch until they have one', async () => {
  const here = await twoBranches();
  await here.run('checkout', '--detach');
  expect(await gitBranches(here.repository)).toEqual({ branches: ['main', 'side'], current: '' });
  await here.run('commit', '--allow-empty', '-m', 'Loose');
  expect(await switchGitBranch(here.repository, 'main')).toMatchObject({
    ok: false,
    error: expect.stringContaining('no branch'),
  });
  expect(await createGitBranch(here.repository, 'found')).toEqual({ ok: true });
  expect(await switchGitBranch(here.repository, 'main')).toEqual({ ok: true });
  expect(await gitBranches(here.repository)).toEqual({ branches: ['found', 'main', 'side'], current: 'main' });
});
