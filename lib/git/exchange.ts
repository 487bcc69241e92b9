import type { GitAnswer, GitPulled } from '../../common/project/git.ts';
import { noted, replacingFiles } from './folder-change.ts';
import { attempt, git, NETWORK_TIMEOUT, otherwise, type Repository, refused, tipOf } from './git-command.ts';
import { NO_REMOTE } from './push.ts';
import { freeName } from './put-aside.ts';
import { advance, advancingWithChanges } from './replacing/advance.ts';
import { areHeldBy } from './replacing/held-commits.ts';
import { type CommittedText, textsInTheWay } from './replacing/shared-changes.ts';
import { mainRemote, upstreamOf } from './repository/remotes.ts';
import { unfinishedWork } from './repository/unfinished-work.ts';
import { currentGitBranch, readWorkTree } from './repository/work-tree.ts';
import { writeOut } from './repository/written-out.ts';
import { countUnshared } from './status.ts';

const UPSTREAM = '@{upstream}';
const PARTED =
  'You and the remote each have new commits on this branch. In the git panel, “Pull” offers to keep yours on a branch of their own.';

export function fetch(repository: Repository): Promise<GitAnswer> {
  return attempt(async () => {
    const remote = await mainRemote(repository);
    if (!remote) return refused(NO_REMOTE);
    // The main branch of a fork follows the repository that it was made from.
    const followed = await upstreamOf(repository, await currentGitBranch(repository));
    const names = [...new Set([remote.name, followed?.remote ?? remote.name])];
    const fetchOne = (name: string) => attempt(() => git(repository, ['fetch', name], NETWORK_TIMEOUT));
    const said = await Promise.all(names.map(fetchOne));
    return said.find((answer) => typeof answer === 'object') ?? { ok: true };
  });
}

export type CommittedTexts = ReadonlyMap<string, CommittedText>;

/** Of the remote's texts, by their paths in the project, finds those on which the changed files here build already. */
export type FindOvertaken = (theirs: CommittedTexts) => Promise<string[]>;

/**
 * Only forward: a branch with commits that nobody else has stays as it is, unless they are `putAside` on a branch of their
 * own. Changes may have come here past git, with all that the remote's commits say. They stay as changes on top of those.
 */
export function pull(
  repository: Repository,
  findOvertaken: FindOvertaken = async () => [],
  putAside = false,
): Promise<GitPulled> {
  return attempt(async () => {
    const fetched = await fetchUpstream(repository);
    if (!fetched.ok) return fetched;
    const theirs = await textsInTheWay(repository, UPSTREAM).catch(otherwise(new Map<string, CommittedText>()));
    const overtaken = theirs.size > 0 ? await findOvertaken(theirs) : [];
    return replacingFiles(repository, async () => {
      const aside = putAside && (await way(repository)) === null ? await keepCommits(repository) : null;
      const pulled = await noted(repository, { target: 'the remote', commits: [UPSTREAM] }, () =>
        advancingWithChanges(repository, UPSTREAM, () => catchUp(repository, overtaken, aside !== null)),
      );
      if (aside === null) return pulled;
      if (pulled.ok) return { ok: true, putAside: aside };
      // Git keeps it where this branch no longer has the commits.
      await git(repository, ['branch', '-d', aside]).catch(otherwise(''));
      return pulled;
    });
  });
}

/** Keeps the current commits on a branch of their own, and answers its name. */
async function keepCommits(repository: Repository): Promise<string> {
  const branch = await freeName(repository, await currentGitBranch(repository));
  await git(repository, ['branch', '--no-track', branch]);
  await writeOut(repository.folder);
  return branch;
}

/** Fetches the upstream of the current branch, or of the one that is named. */
export async function fetchUpstream(repository: Repository, branch = ''): Promise<GitAnswer> {
  if ((await tipOf(repository, branch + UPSTREAM)) === '') return refused('This branch has no upstream to pull from.');
  const upstream = await upstreamOf(repository, branch || (await currentGitBranch(repository)));
  await git(repository, ['fetch', ...(upstream ? [upstream.remote] : [])], NETWORK_TIMEOUT);
  return { ok: true };
}

/** Takes the files to where the upstream is known to be. `isKept`: another branch has the commits that only this one has. */
export async function catchUp(repository: Repository, overtaken: string[] = [], isKept = false): Promise<GitAnswer> {
  const follow = await way(repository, isKept);
  if (follow === null) return { ...refused(PARTED), hasParted: true };
  if (follow === 'forward') return advance(repository, UPSTREAM, undefined, overtaken);
  const obstacle = unfinishedWork(repository);
  if (obstacle) return refused(obstacle);
  return advance(repository, UPSTREAM, ['checkout', '-B', await currentGitBranch(repository), UPSTREAM], overtaken);
}

/**
 * How the branch can follow its upstream; null where both have new commits that the other lacks. Work that was begun here may
 * have gone to the remote on another branch, and be merged there as a new commit, which no pull could join with the old ones.
 */
async function way(repository: Repository, isKept = false): Promise<'forward' | 'past own commits' | null> {
  const { ahead, behind } = await readWorkTree(repository);
  if (ahead === 0 || behind === 0) return 'forward';
  const areShared = isKept || (await countUnshared(repository)) === 0 || (await areHeldBy(repository, UPSTREAM));
  return areShared ? 'past own commits' : null;
}
