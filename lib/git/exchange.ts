import type { GitAnswer } from '../../common/project/git.ts';
import { ProcessFailure } from '../process/run-process.ts';
import { attempt, git, NETWORK_TIMEOUT, type Repository, refused, tipOf } from './git-command.ts';
import { mainRemote } from './remotes.ts';
import { pastSharedChanges } from './shared-changes.ts';
import { countUnshared, currentGitBranch } from './status.ts';
import { withSubmodules } from './submodules.ts';
import { readWorkTree } from './work-tree.ts';

const NO_REMOTE = 'This repository has no remote.';

export function fetch(repository: Repository): Promise<GitAnswer> {
  return attempt(async () => {
    const remote = await mainRemote(repository);
    if (!remote) return refused(NO_REMOTE);
    await git(repository, ['fetch', remote.name], NETWORK_TIMEOUT);
    return { ok: true };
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
    if (branch === '' || branch === 'HEAD') return refused('Cannot push without a current branch.');
    // The whole name, since a tag may have the short one too.
    await git(repository, ['push', '-u', remote.name, `refs/heads/${branch}`], NETWORK_TIMEOUT);
    return { ok: true };
  });
}

/** Only forward: a branch with commits that nobody else has stays as it is. */
export function pull(repository: Repository): Promise<GitAnswer> {
  return attempt(async () => {
    if (!(await hasUpstream(repository))) return refused('This branch has no upstream to pull from.');
    await git(repository, ['fetch'], NETWORK_TIMEOUT);
    // What is left takes as long as the files do, and the hooks that install packages after a merge.
    await withSubmodules(repository, () => pastSharedChanges(repository, '@{upstream}', () => catchUp(repository)));
    return { ok: true };
  });
}

/**
 * Work that was begun here and went to the remote on another branch is merged there as a new commit, which no pull could
 * join with the old ones. A remote holds all of them, so the branch can follow its own.
 */
async function catchUp(repository: Repository): Promise<void> {
  const { ahead, behind } = await readWorkTree(repository);
  const isKeptElsewhere = ahead > 0 && behind > 0 && (await countUnshared(repository)) === 0;
  await git(repository, isKeptElsewhere ? ['reset', '--keep', '@{upstream}'] : ['pull', '--ff-only']);
}

/** As one does that was made in a terminal from "origin/main": git then doesn't know which of the two to push to. */
async function followsAnother(repository: Repository, branch: string): Promise<boolean> {
  const upstream = await git(repository, ['rev-parse', '--symbolic-full-name', '@{upstream}']);
  return !upstream.endsWith(`/${branch}`);
}

async function hasUpstream(repository: Repository): Promise<boolean> {
  return (await tipOf(repository, '@{upstream}')) !== '';
}
