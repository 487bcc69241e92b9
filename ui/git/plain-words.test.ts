/*
 * Checks that failures reach the user with their meaning first. One table provokes real failures
 * in test repositories, through the same functions that commit, push, pull and create branches, so
 * a message that git words differently than the patterns expect shows up here. The other passes in
 * fixed messages about `index.lock`, which are much alike and differ in the cause they name.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { GitAnswer } from '../../common/project/git.ts';
import {
  behindRemote,
  commitAll,
  freshRepository,
  onSmallDisk,
  type TestRepository,
  withRemote,
} from '../../e2e/harness/repository.ts';
import { createGitBranch } from '../../lib/git/branches.ts';
import { commit } from '../../lib/git/commits.ts';
import { pull } from '../../lib/git/exchange.ts';
import { push } from '../../lib/git/push.ts';
import { runProcess } from '../../lib/process/run-process.ts';
import { inPlainWords } from './plain-words.ts';

/** The texts are English whatever the system speaks. */
beforeEach(() => {
  // `LANGUAGE` asks for German, while the patterns in `MEANINGS` are English.
  vi.stubEnv('LC_ALL', 'C.UTF-8').stubEnv('LANGUAGE', 'de');
  // Vitest runs a function that `beforeEach` returns after each test, so the variables don't leak
  // into the next one.
  return () => void vi.unstubAllEnvs();
});

/** A colleague's commit is on the remote, and another one here. */
async function divergedFromRemote(): Promise<TestRepository> {
  const here = await freshRepository({ 'a.json': '' });
  await withRemote(here);
  await here.run('commit', '--allow-empty', '-m', 'Theirs');
  await here.run('push');
  // Takes the commit back here while the remote keeps it. "Ours" then stands beside "Theirs"
  // instead of on top of it, and each side has one commit that the other lacks.
  await here.run('reset', '--hard', 'HEAD^');
  await here.project.lay({ 'a.json': 'mine' });
  await commitAll(here, 'Ours');
  return here;
}

test.each<[string, () => Promise<GitAnswer>, string]>([
  [
    'a commit without a name for its author',
    async () => {
      // `useConfigOnly` keeps git from making up an identity out of the user and host name, which
      // would let the commit pass on some computers.
      const { repository, project } = await freshRepository({}, '[user]\nuseConfigOnly = true\n');
      await project.lay({ 'a.json': '' });
      return commit(repository, 'First');
    },
    'Git signs every commit with a name',
  ],
  [
    'a push over newer commits',
    async () => push((await divergedFromRemote()).repository),
    'The remote has new commits on this branch.',
  ],
  [
    'a pull onto commits of one’s own',
    async () => pull((await divergedFromRemote()).repository),
    'You and the remote each have new commits',
  ],
  [
    'a pull onto changes in the same file, past commits that were merged',
    async () => {
      const here = await divergedFromRemote();
      // Puts "Ours" on a second branch of the remote. The commit is then no longer only here,
      // though the remote's `main` still lacks it, and another meaning is expected than in the
      // case before.
      await here.run('push', 'origin', 'main:merged');
      await here.project.lay({ 'a.json': 'mine again' });
      return pull(here.repository);
    },
    'The remote has changed the same files as you. Start a new branch',
  ],
  [
    'a pull onto changes in the same file',
    async () => {
      const here = await behindRemote({ 'a.json': '' }, { 'a.json': 'theirs' });
      await here.project.lay({ 'a.json': 'mine' });
      return pull(here.repository);
    },
    'The remote has changed the same files as you',
  ],
  [
    'a pull of a file that git ignores here',
    async () => {
      // The pattern `.env*` covers `.env.local`, so git doesn't list the local copy among the
      // untracked files. No entry of `MEANINGS` starts with the expected words: they come from
      // `pull` and have to pass through `inPlainWords` as they are.
      const here = await behindRemote({ '.gitignore': '.env*' }, { '.env.local': 'theirs' });
      await here.project.lay({ '.env.local': 'mine' });
      return pull(here.repository);
    },
    'Git ignores .env.local here',
  ],
  [
    'a pull onto a full disk',
    async () => {
      const here = await behindRemote({ 'a.json': '' }, { 'a.json': 'x'.repeat(4000) });
      // Starts as a success, so the test fails if the callback never sets an answer.
      let answer: GitAnswer = { ok: true };
      await onSmallDisk(here, async () => {
        answer = await pull(here.repository);
      });
      return answer;
    },
    'The disk is full',
  ],
  [
    'a branch called like the folder of others',
    async () => {
      const { repository, run } = await freshRepository({ 'a.json': '' });
      // A name can't be both a branch and the folder of another one: next to `component/card`
      // there is no room for `component`.
      await run('branch', 'component/card');
      return createGitBranch(repository, 'component');
    },
    'Another branch is in the way of that name',
  ],
  [
    'a branch called like a sentence',
    async () => createGitBranch((await freshRepository({ 'a.json': '' })).repository, 'my new card'),
    'That can’t be the name of a branch',
  ],
  [
    'large files without the program that keeps them',
    async () => {
      const { repository, project, run } = await freshRepository({ 'a.json': '' });
      await run('config', 'filter.lfs.process', 'git-lfs-that-is-missing');
      // Without `required`, git would pass over the missing filter, add the file as it is, and the
      // commit would succeed.
      await run('config', 'filter.lfs.required', 'true');
      await project.lay({ '.gitattributes': '*.png filter=lfs', 'logo.png': 'x' });
      return commit(repository, 'Logo');
    },
    'This project keeps its large files with Git LFS',
  ],
  [
    'a commit that is signed with a key that has a password',
    async () => {
      const { repository, project, run } = await freshRepository({ 'a.json': '' });
      // Inside `.git`, where a commit doesn't pick the key up as a file of the project.
      const key = project.at('.git/key');
      // `-N` sets the password. A key without one would sign silently and nothing would fail.
      await runProcess('ssh-keygen', ['-q', '-t', 'ed25519', '-N', 'password', '-f', key]);
      await run('config', 'gpg.format', 'ssh');
      await run('config', 'user.signingKey', key);
      await run('config', 'commit.gpgSign', 'true');
      await project.lay({ 'a.json': 'signed' });
      return commit(repository, 'Signed');
    },
    'This repository signs its commits',
  ],
  [
    'a remote that asks for a password',
    async () => {
      const here = await freshRepository({ 'a.json': '' });
      await withRemote(here);
      // Git runs this in place of ssh. It prints a refusal and ends with 255, the code ssh itself
      // uses for its errors, so no server is needed.
      await here.run('config', 'core.sshCommand', 'echo "ada@host: Permission denied (publickey)." >&2; exit 255;');
      await here.run('remote', 'set-url', 'origin', 'ssh://host/design.git');
      return push(here.repository);
    },
    'The remote didn’t let you in',
  ],
])('%s fails with its meaning before the words of git', async (_, action, meaning) => {
  const answer = await action();
  // A success turns into an empty text, which fits none of the meanings and so fails the test.
  const words = answer.ok ? '' : inPlainWords(answer.error);
  expect(words).toMatch(new RegExp(`^${meaning}`));
  expect(words).not.toMatch(/^hint:/m);
});

test.each([
  ["fatal: sha1 file '/x/.git/index.lock' write error. Out of diskspace", 'The disk is full'],
  ["fatal: Unable to create '/x/.git/index.lock': Read-only file system", 'This project lies on a disk that can only'],
  ["fatal: Unable to create '/x/.git/index.lock': Permission denied", 'Some of git’s own files in this project belong'],
  ["fatal: Unable to create '/x/.git/index.lock': File exists.", 'Another program is using this repository'],
])('"%s" has a cause of its own', (said, meaning) => {
  expect(inPlainWords(said)).toMatch(new RegExp(`^${meaning}`));
});
