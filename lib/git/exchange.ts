import type { GitAnswer } from '../../common/project/git.ts';
import { ProcessFailure } from '../process/run-process.ts';
import { noted, replacingFiles } from './folder-change.ts';
import {
  attempt,
  failureText,
  git,
  NETWORK_TIMEOUT,
  otherwise,
  type Repository,
  refused,
  tipOf,
} from './git-command.ts';
import { carryingChanges } from './replacing/branch-change.ts';
import { readNote } from './replacing/change-note.ts';
import { replacedWhole } from './replacing/interrupted-change.ts';
import { type CommittedText, pastSharedChanges, textsInTheWay } from './replacing/shared-changes.ts';
import { changesFitOnto } from './replacing/stash.ts';
import { mainRemote } from './repository/remotes.ts';
import { unfinishedRebase } from './repository/unfinished-work.ts';
import { currentGitBranch, readWorkTree } from './repository/work-tree.ts';
import { countUnshared } from './status.ts';

const UPSTREAM = '@{upstream}';
const NO_REMOTE = 'This repository has no remote.';

export function fetch(repository: Repository): Promise<GitAnswer> {
  return attempt(async () => {
    const remote = await mainRemote(repository);
    if (!remote) return refused(NO_REMOTE);
    // The main branch of a fork follows the repository that it was made from.
    const followed = await followedRemote(repository, await currentGitBranch(repository));
    const fetched = await Promise.all(
      [...new Set([remote.name, followed || remote.name])].map((name) =>
        attempt(async () => {
          await git(repository, ['fetch', name], NETWORK_TIMEOUT);
          return { ok: true as const };
        }),
      ),
    );
    return fetched.find(({ ok }) => !ok) ?? { ok: true };
  });
}

export function push(repository: Repository): Promise<GitAnswer> {
  return attempt(async () => {
    const remote = await mainRemote(repository);
    if (!remote) return refused(NO_REMOTE);
    const branch = await currentGitBranch(repository);
    if (await hasUpstream(repository)) {
      try {
        await git(repository, ['push'], NETWORK_TIMEOUT);
        return { ok: true };
      } catch (failure) {
        const isUnsure = failure instanceof ProcessFailure && failure.code === 128;
        if (!isUnsure || !(await followsAnother(repository, branch))) throw failure;
      }
    }
    if (branch === '' || branch === 'HEAD')
      return refused(unfinishedRebase(repository) ?? (await branchNeeded(repository)));
    // The whole name, since a tag may have the short one too.
    await git(repository, ['push', '-u', remote.name, `refs/heads/${branch}`], NETWORK_TIMEOUT);
    return { ok: true };
  });
}

export type CommittedTexts = ReadonlyMap<string, CommittedText>;

/** Of the remote's texts, by their paths in the project, finds those on which the changed files here build already. */
export type FindOvertaken = (theirs: CommittedTexts) => Promise<string[]>;

/**
 * Only forward: a branch with commits that nobody else has stays as it is. Changes may have come here past git, with all
 * that the remote's commits say. They stay as changes on top of those.
 */
export function pull(repository: Repository, findOvertaken: FindOvertaken = async () => []): Promise<GitAnswer> {
  return attempt(async () => {
    const fetched = await fetchUpstream(repository);
    if (!fetched.ok) return fetched;
    const theirs = await textsInTheWay(repository, UPSTREAM).catch(otherwise(new Map<string, CommittedText>()));
    const overtaken = theirs.size > 0 ? await findOvertaken(theirs) : [];
    return replacingFiles(repository, () =>
      noted(repository, { target: 'the remote', commits: [UPSTREAM] }, () => catchUpWithChanges(repository, overtaken)),
    );
  });
}

/** Fetches the upstream of the current branch, or of the one that is named. */
export async function fetchUpstream(repository: Repository, branch = ''): Promise<GitAnswer> {
  if ((await tipOf(repository, branch + UPSTREAM)) === '') return refused('This branch has no upstream to pull from.');
  const remote = await followedRemote(repository, branch || (await currentGitBranch(repository)));
  await git(repository, ['fetch', ...(remote ? [remote] : [])], NETWORK_TIMEOUT);
  return { ok: true };
}

async function branchNeeded(repository: Repository): Promise<string> {
  const next =
    (await tipOf(repository, 'HEAD')) === ''
      ? 'Commit something first, then push.'
      : 'Create a new branch for these commits first, then push.';
  return `Cannot push without a current branch. ${next}`;
}

/** Empty for a branch that follows none. */
async function followedRemote(repository: Repository, branch: string): Promise<string> {
  return branch === ''
    ? ''
    : git(repository, ['for-each-ref', '--format=%(upstream:remotename)', `refs/heads/${branch}`]);
}

/** Git refuses where a file was changed on both sides, as while somebody goes on typing. What fits moves along. */
async function catchUpWithChanges(repository: Repository, overtaken: string[]): Promise<GitAnswer> {
  const caughtUp = await attempt(() => catchUp(repository, overtaken));
  if (caughtUp.ok) return caughtUp;
  const [{ ahead }, note] = await Promise.all([readWorkTree(repository), readNote(repository)]);
  const areInTheWay = ahead === 0 && note !== null && note.own.length > 0;
  if (!areInTheWay || !(await changesFitOnto(repository, UPSTREAM))) return caughtUp;
  return carryingChanges(repository, UPSTREAM, () => attempt(() => catchUp(repository)));
}

/**
 * Takes the files to where the upstream is known to be. Work that was begun here and went to the remote on another
 * branch is merged there as a new commit, which no pull could join with the old ones. A remote holds all of them, so
 * the branch can follow its own.
 */
export async function catchUp(repository: Repository, overtaken: string[] = []): Promise<GitAnswer> {
  const { ahead, behind, branch } = await readWorkTree(repository);
  const isKeptElsewhere = ahead > 0 && behind > 0 && (await countUnshared(repository)) === 0;
  // What is left takes as long as the files do, and the hooks that install packages after a merge. A file that git
  // ignores here, such as a key, may be in a colleague's commit.
  const follow = isKeptElsewhere ? ['checkout', '-B', branch, UPSTREAM] : ['merge', '--ff-only', UPSTREAM];
  const [command = '', ...args] = follow;
  const replace = () => git(repository, [command, '--no-overwrite-ignore', ...args]);
  try {
    await pastSharedChanges(repository, UPSTREAM, () => replacedWhole(repository, replace), overtaken);
  } catch (failure) {
    const said = failureText(failure);
    const ignored = (await readNote(repository))?.ignored.filter((path) => said.includes(path)) ?? [];
    if (ignored.length === 0) throw failure;
    return refused(
      `Git ignores ${ignored.join(', ')} here, but somebody has committed it on the remote. Yours would be lost: move or rename it, then pull again.`,
    );
  }
  return { ok: true };
}

/** As one does that was made in a terminal from "origin/main": git then doesn't know which of the two to push to. */
async function followsAnother(repository: Repository, branch: string): Promise<boolean> {
  const upstream = await git(repository, ['rev-parse', '--symbolic-full-name', '@{upstream}']);
  return !upstream.endsWith(`/${branch}`);
}

async function hasUpstream(repository: Repository): Promise<boolean> {
  return (await tipOf(repository, UPSTREAM)) !== '';
}
