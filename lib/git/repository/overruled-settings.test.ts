/*
 * Takes a project through a day's work with git under settings that change what git prints, merges
 * or pushes. HABITS becomes config text that goes to behindRemote along with AUTHOR, and one long
 * test then pulls, commits, reads the history, pushes and switches branches. The steps build on
 * the files and commits left by those before, so their order matters.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { Project } from '../../../e2e/harness/project.ts';
import { AUTHOR, behindRemote, openProject, signCommits } from '../../../e2e/harness/repository.ts';
import { createGitBranch, switchGitBranch } from '../branches.ts';
import { commit } from '../commits.ts';
import { pull } from '../exchange.ts';
import { diff, log } from '../history.ts';
import { push } from '../push.ts';
import { status } from '../status.ts';

/** What people set for their terminal, by section. */
const HABITS = {
  color: ['ui = always', 'diff = always', 'status = always', 'branch = always'],
  column: ['ui = always'],
  commit: ['template = /nowhere/template', 'verbose = true', 'cleanup = strip'],
  core: ['quotePath = true', 'pager = less', 'fsmonitor = true', 'autocrlf = input', 'safecrlf = true'],
  diff: [
    'relative = true',
    'noprefix = true',
    'external = /nowhere/tool',
    'renames = copies',
    'orderFile = /nowhere/order',
  ],
  format: ['pretty = oneline'],
  log: ['date = relative', 'follow = true', 'decorate = full'],
  merge: ['autoStash = true', 'conflictStyle = zdiff3', 'ff = false'],
  pull: ['rebase = true'],
  push: ['default = nothing'],
  status: ['short = true', 'branch = true', 'relativePaths = true', 'showUntrackedFiles = no'],
  submodule: ['recurse = true'],
};

test('a day with git goes as for everybody, whatever a person has set', async () => {
  // The empty last entry ends a section with a line break, so that the join below can't run two
  // together.
  const habits = Object.entries(HABITS).map(([section, lines]) => [`[${section}]`, ...lines, ''].join('\n'));
  const first = { 'design/a.json': 'one\ntwo\nthree\n', 'design/größe.json': 'ä\n', 'app/b.ts': '' };
  const theirs = { 'design/a.json': 'ONE\ntwo\nthree\n', 'app/b.ts': 'theirs' };
  const top = await behindRemote(first, theirs, AUTHOR + habits.join(''));
  await signCommits(top);
  const { project, repository } = openProject(new Project(join(top.project.root, 'design')));
  const change = (text: string) => project.lay({ 'a.json': text });

  // Both sides have rewritten the first line, to "mine" here and to "ONE" in theirs, so the pull
  // must refuse and leave the file alone.
  await change('mine\ntwo\nthree\n');
  expect(await pull(repository)).toMatchObject({ ok: false });
  expect(await project.text('a.json')).toBe('mine\ntwo\nthree\n');
  // The first line is back and the own one follows "three", so both changes fit, though this one
  // still isn't committed.
  await change('one\ntwo\nthree\nmine\n');
  expect(await pull(repository)).toEqual({ ok: true });
  // With autocrlf = input and safecrlf = true, git by itself would refuse to add the line end in
  // new.json.
  await project.lay({ 'größe.json': 'ö\n', 'new.json': '\r\n' });
  const changedFiles = ['design/a.json', 'design/größe.json', 'design/new.json'];
  expect(await status(repository)).toMatchObject({ changedFiles, behind: 0 });
  // Under cleanup = strip, git would drop this title as a comment, because it begins with "#".
  expect(await commit(repository, '#1 Größe')).toMatchObject({ ok: true });
  const [newest] = (await log(repository)).commits;
  expect(newest).toMatchObject({ message: '#1 Größe', filesChanged: changedFiles });
  // noprefix would drop a/ and b/, relative would cut off design/, and quotePath would escape the
  // umlaut.
  expect((await diff(repository, newest?.sha ?? '')).diff).toContain(
    '--- a/design/größe.json\n+++ b/design/größe.json\n',
  );
  expect(await push(repository)).toEqual({ ok: true });

  expect(await createGitBranch(repository, 'card')).toEqual({ ok: true });
  await change('card\n');
  expect(await commit(repository, 'Card')).toMatchObject({ ok: true });
  await change('card, unfinished\n');
  expect(await switchGitBranch(repository, 'main')).toMatchObject({ ok: false, dirty: true });
  expect(await switchGitBranch(repository, 'main', true)).toEqual({ ok: true, stashKept: true });
  expect(await status(repository)).toMatchObject({
    branch: 'main',
    changedFiles: [],
    ahead: 0,
    stashed: [{ files: 1 }],
  });
  expect(await switchGitBranch(repository, 'card')).toEqual({ ok: true, stashReturned: true });
  expect(await project.text('a.json')).toBe('card, unfinished\n');
});
