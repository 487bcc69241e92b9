import type { GitPushed } from '../../common/project/git.ts';
import { ProcessFailure } from '../process/run-process.ts';
import { attempt, git, NETWORK_TIMEOUT, otherwise, type Repository, refused, tipOf } from './git-command.ts';
import { findUnrelated, joinNewRepository, takeBaseIn } from './replacing/joined-histories.ts';
import { mainRemote } from './repository/remotes.ts';
import { unfinishedRebase } from './repository/unfinished-work.ts';
import { currentGitBranch } from './repository/work-tree.ts';

export const NO_REMOTE = 'This repository has no remote.';

/**
 * A remote that holds only what its host has put there shares no history with the project. With `join`, the two get a common
 * one first; without it, the answer says so.
 */
export function push(repository: Repository, join = false): Promise<GitPushed> {
  return attempt(async (): Promise<GitPushed> => {
    const remote = await mainRemote(repository);
    if (!remote) return refused(NO_REMOTE);
    const branch = await currentGitBranch(repository);
    const isNamed = branch !== '' && branch !== 'HEAD';
    const tookIn = isNamed ? await takeBaseIn(repository, remote.name, branch) : null;
    const done = { ok: true as const, ...(tookIn && { tookIn }) };
    if ((await tipOf(repository, '@{upstream}')) !== '') {
      try {
        await git(repository, ['push'], NETWORK_TIMEOUT);
        return done;
      } catch (failure) {
        const isUnsure = failure instanceof ProcessFailure && failure.code === 128;
        if (!isUnsure || !(await followsAnother(repository, branch))) throw failure;
      }
    }
    if (!isNamed) return refused(unfinishedRebase(repository) ?? (await branchNeeded(repository)));
    const other = await findUnrelated(repository, remote.name);
    if (other?.isNew) {
      if (!join) return { ...refused(newRemote(other.files)), isNewRemote: true };
      const joined = await joinNewRepository(repository, other, branch);
      if (!joined.ok) return joined;
      // Where it takes no commits directly, the pull request holds all.
      if (joined.main) await pushFirst(repository, remote.name, joined.main).catch(otherwise(undefined));
      await pushFirst(repository, remote.name, await currentGitBranch(repository));
      return { ok: true, tookIn: other.branch };
    }
    const isTaken = other !== null && (await tipOf(repository, `refs/remotes/${remote.name}/${branch}`)) !== '';
    if (isTaken) return refused(FOREIGN_WORK);
    await pushFirst(repository, remote.name, branch);
    return done;
  });
}

async function pushFirst(repository: Repository, remote: string, branch: string): Promise<void> {
  try {
    // The whole name, since a tag may have the short one too.
    await git(repository, ['push', '-u', remote, `refs/heads/${branch}`], NETWORK_TIMEOUT);
  } catch (failure) {
    // A colleague's branch may have the name. Only one that is followed can be pulled.
    await git(repository, ['fetch', remote], NETWORK_TIMEOUT).catch(otherwise(''));
    await git(repository, ['branch', `--set-upstream-to=${remote}/${branch}`, branch]).catch(otherwise(''));
    throw failure;
  }
}

const FOREIGN_WORK =
  'The remote holds other work, which shares no history with this project. Push to a new repository, or have somebody join the two with git itself.';

const newRemote = (files: string[]) =>
  `The remote is a new repository with a history of its own: it holds ${files.join(', ')}. In the git panel, “Push” offers to join the two.`;

async function branchNeeded(repository: Repository): Promise<string> {
  const next =
    (await tipOf(repository, 'HEAD')) === ''
      ? 'Commit something first, then push.'
      : 'Create a new branch for these commits first, then push.';
  return `Cannot push without a current branch. ${next}`;
}

/** As one does that was made in a terminal from "origin/main": git then doesn't know which of the two to push to. */
async function followsAnother(repository: Repository, branch: string): Promise<boolean> {
  const upstream = await git(repository, ['rev-parse', '--symbolic-full-name', '@{upstream}']);
  return !upstream.endsWith(`/${branch}`);
}
