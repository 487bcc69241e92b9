/*
 * Runs `push` against real repositories on disk, most of them with a remote whose history began
 * apart from the project's. `withNewRemote` builds such a remote and returns a runner for git
 * inside it, so a test can compare both sides. The cases go from a refusal to a join, then to a
 * squash merge that the local side follows, and last to pushes that must leave the remote's
 * commits alone.
 */
import { expect, test } from 'vitest';
import { freshProject } from '../../e2e/harness/project.ts';
import {
  commitAll,
  freshRepository,
  openProject,
  type TestRepository,
  withRemote,
} from '../../e2e/harness/repository.ts';
import { finishMerged } from './github.ts';
import { push } from './push.ts';
import { status } from './status.ts';

/** A repository that was made on a host's page, with these files on "main". */
async function withNewRemote(here: TestRepository, files: Record<string, string>): Promise<TestRepository['run']> {
  const host = openProject(await freshProject(files));
  await host.run('init', '--quiet');
  await commitAll(host, 'Initial commit');
  const remote = await freshProject();
  // Bare, since git by default refuses a push to a branch that is checked out.
  await host.run('clone', '--quiet', '--bare', '.', remote.root);
  // Added but not fetched: the project has none of the remote's commits yet.
  await here.run('remote', 'add', 'origin', remote.root);
  return (...args) => here.run('--git-dir', remote.root, ...args);
}

test('a project is joined with a remote that has only a README, and both keep their files', async () => {
  const here = await freshRepository({ 'README.md': 'Mine', '.gitignore': 'dist/\n', 'a.json': '' });
  await here.run('branch', '-m', 'master');
  const files = { 'README.md': 'design', LICENSE: 'MIT', '.gitignore': 'node_modules/\ndist/\n' };
  const remote = await withNewRemote(here, files);
  // Left uncommitted, so the join has to carry both edits along; the status below still shows them
  // as modified.
  await here.project.lay({ '.gitignore': 'dist/\n.corvalen/\n', 'a.json': 'mine' });
  const refusal = await push(here.repository);
  expect(refusal).toMatchObject({ ok: false, isNewRemote: true, error: expect.stringContaining('LICENSE') });

  expect(await push(here.repository, true)).toEqual({ ok: true, tookIn: 'main' });
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## main...origin/main\n M .gitignore\n M a.json');
  // The remote's `node_modules/`, the shared `dist/` and the uncommitted `.corvalen/` each appear
  // once.
  expect(await here.project.text('.gitignore')).toBe('node_modules/\ndist/\n.corvalen/\n');
  expect((await remote('ls-tree', '--name-only', 'main')).split('\n')).toEqual([
    '.gitignore',
    'LICENSE',
    'README.md',
    'a.json',
  ]);
  // Both sides have this file, and the project's content wins over "design".
  expect(await remote('show', 'main:README.md')).toBe('Mine');
});

test('a remote that is joined from another branch gets the project’s main one too, which can follow what is merged there', async () => {
  const here = await freshRepository({ 'a.json': 'a' });
  const remote = await withNewRemote(here, { 'README.md': 'design' });
  await here.run('branch', '-m', 'master');
  await here.run('checkout', '-b', 'component/card');
  await here.project.lay({ 'a.json': 'b', 'card.json': 'card' });
  await commitAll(here, 'Card');
  expect(await push(here.repository, true)).toEqual({ ok: true, tookIn: 'main' });
  // Three dots compare with the common commit. README.md is absent from the list because "main" on
  // the remote already holds the joined history.
  expect(await remote('diff', '--name-only', 'main...component/card')).toBe('a.json\ncard.json');
  // One new commit with the branch's files and "main" as its only parent, as a squash merge leaves
  // it; git sees no merge of the branch in it.
  const squashed = await remote('commit-tree', '-m', 'Card', '-p', 'main', 'component/card^{tree}');
  await remote('update-ref', 'refs/heads/main', squashed);
  await remote('branch', '-D', 'component/card');
  await here.run('fetch', '--prune');
  expect(await finishMerged(here.repository, 'component/card')).toEqual({ ok: true });
  expect(await here.run('status', '--porcelain', '--branch')).toBe('## main...origin/main');
  expect(await here.run('rev-parse', 'main')).toBe(squashed);
});

test('a remote with somebody’s work is joined with nothing', async () => {
  const here = await freshRepository({ 'a.json': '' });
  const remote = await withNewRemote(here, { 'README.md': '', 'src/app.ts': '' });
  expect(await push(here.repository, true)).toEqual({ ok: false, error: expect.stringContaining('other work') });
  // Even with `join`, the remote keeps its single commit.
  expect(await remote('log', '--format=%s', 'main')).toBe('Initial commit');
});

test('a branch whose name a colleague has taken can be pulled after the push that was refused', async () => {
  const here = await freshRepository({ 'a.json': '' });
  await withRemote(here);
  await here.run('commit', '--allow-empty', '-m', 'Theirs');
  await here.run('push', 'origin', 'HEAD:card');
  // The push above also recorded the remote's branch here. Without that record, the name looks
  // free until the push is refused.
  await here.run('update-ref', '-d', 'refs/remotes/origin/card');
  // Starts one commit back, so "Mine" and "Theirs" are siblings: one ahead, one behind.
  await here.run('checkout', '-b', 'card', 'HEAD^');
  await here.run('commit', '--allow-empty', '-m', 'Mine');
  expect(await push(here.repository)).toMatchObject({ ok: false, error: expect.stringContaining('rejected') });
  // An upstream exists only because `pushFirst` fetches and sets it after the refusal.
  expect(await status(here.repository)).toMatchObject({ upstream: 'origin/card', ahead: 1, behind: 1 });
});
