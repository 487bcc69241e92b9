/** What a push needs so that the host can merge the branch: a common history, and no conflict in what the studio writes. */
import type { GitAnswer } from '../../../common/project/git.ts';
import { attemptCommit } from '../author.ts';
import { noted, replacingFiles } from '../folder-change.ts';
import { attempt, git, gitFields, NETWORK_TIMEOUT, otherwise, type Repository, tipOf } from '../git-command.ts';
import { noteJoined, openOwnWriting } from '../own-writing.ts';
import { commitTree } from '../repository/loose-commit.ts';
import { upstreamOf } from '../repository/remotes.ts';
import { stage } from '../repository/staging.ts';
import { unfinishedWork } from '../repository/unfinished-work.ts';
import { fromTop, readWorkTree } from '../repository/work-tree.ts';
import { writeOut } from '../repository/written-out.ts';
import { defaultGitBranch, firstGitBranch } from '../status.ts';
import { advance, advancingWithChanges } from './advance.ts';
import { commonCommits } from './held-commits.ts';
import { isClean } from './stash.ts';
import { tryMerge } from './tried-merge.ts';

/** What hosts put into a repository that is made on their page. */
const FIRST_FILES = /^((readme|licen[cs]e|unlicense|copying)(\.\w+)*|\.gitignore|\.gitattributes)$/i;

interface UnrelatedRepository {
  /** Its first branch, and the ref under which it is known here. */
  branch: string;
  ref: string;
  files: string[];
  /** It holds nothing but what its host has put there. */
  isNew: boolean;
}

/** Answers null for a remote that is empty or shares commits with the current branch. */
export async function findUnrelated(repository: Repository, remote: string): Promise<UnrelatedRepository | null> {
  const isKnown = (await commonCommits(repository, `refs/remotes/${remote}/HEAD`)).length > 0;
  if (isKnown) return null;
  const told = await git(repository, ['ls-remote', '--symref', remote, 'HEAD'], NETWORK_TIMEOUT);
  const [, branch] = /^ref: refs\/heads\/(\S+)\s+HEAD$/m.exec(told) ?? [];
  if (branch === undefined) return null;
  await git(repository, ['fetch', remote], NETWORK_TIMEOUT);
  const ref = `refs/remotes/${remote}/${branch}`;
  if ((await tipOf(repository, ref)) === '' || (await commonCommits(repository, ref)).length > 0) return null;
  const files = await gitFields(repository, ['ls-tree', '-r', '--full-tree', '--name-only', '-z', ref]);
  return { branch, ref, files, isNew: files.every((file) => FIRST_FILES.test(file)) };
}

/**
 * Of a file that both have, the own one stays; what git ignores is ignored on both sides. The project's first branch becomes
 * the remote's, also while another one is checked out: a pull request would hold the whole project, and once that was merged
 * as one new commit, the first branch would share no history with it. Answers that one as `main`, to be pushed as well.
 */
export async function joinNewRepository(
  repository: Repository,
  { branch, ref }: UnrelatedRepository,
  current: string,
): Promise<GitAnswer<{ main?: string }>> {
  const first = await firstGitBranch(repository);
  // All that it holds is pushed with the current one anyway.
  const isWithin = first !== null && (await commonCommits(repository, first)).includes(await tipOf(repository, first));
  const message = `Join the history of ${branch}`;
  const joined = await attemptCommit(repository, async () => {
    const nothing = await git(repository, ['hash-object', '-t', 'tree', '--stdin']);
    const joinWith = async (own: string) => {
      const merged = await tryMerge(repository, { bases: [nothing], target: ref, own, prefersOwn: true });
      if (!merged) throw new Error('The two histories could not be joined.');
      return merged.tree;
    };
    if (!isWithin || first === current) return moveToMerge(repository, await joinWith('HEAD'), ref, message);
    const start = await commitTree(repository, await joinWith(first), [first, ref], message);
    const moved = await moveToMerge(repository, await joinWith('HEAD'), start, `Merge ${branch} into ${current}`);
    if (moved.ok) await git(repository, ['update-ref', `refs/heads/${first}`, start]);
    return moved;
  });
  if (!joined.ok || !isWithin) return joined;
  // Else the host would go on showing its own branch as the main one.
  const isFree = (await tipOf(repository, `refs/heads/${branch}`)) === '';
  if (isFree) await git(repository, ['branch', '-m', first, branch]);
  return first === current ? joined : { ok: true, main: isFree ? branch : first };
}

/**
 * Takes in what the main branch has got meanwhile, where only that conflicts with the own commits which the studio writes
 * itself: nobody could settle it on the host's page. Answers the main branch's name, or null when there was no need or when
 * uncommitted changes don't fit.
 */
export async function takeBaseIn(repository: Repository, remote: string, branch: string): Promise<string | null> {
  const base = await defaultGitBranch(repository);
  if (base === null || base === branch || unfinishedWork(repository) !== null) return null;
  const usual = { remote, ref: `refs/remotes/${remote}/${base}` };
  const { ref, remote: owner } = (await upstreamOf(repository, base)) ?? usual;
  if ((await tipOf(repository, ref)) === '') return null;
  // Where it is out of reach, the push says so.
  await git(repository, ['fetch', owner], NETWORK_TIMEOUT).catch(otherwise(''));
  const followed = await upstreamOf(repository, branch);
  // The push will be refused, and a pull comes first.
  if (followed?.ref !== ref && (await readWorkTree(repository)).behind > 0) return null;
  const bases = await commonCommits(repository, ref);
  if (bases.length === 0 || bases.includes(await tipOf(repository, ref))) return null;
  const merged = await tryMerge(repository, { bases, target: ref, own: 'HEAD' });
  if (!merged?.joined.length) return null;
  const wasClean = await isClean(repository);
  const moved = await attempt(() =>
    moveToMerge(repository, merged.tree, ref, `Merge ${base} into ${branch}`, () =>
      noteJoined(repository.folder, merged.joined),
    ),
  );
  if (!moved.ok) return null;
  if (wasClean) await commitOwnWriting(repository).catch(otherwise(undefined));
  return base;
}

async function moveToMerge(
  repository: Repository,
  tree: string,
  other: string,
  message: string,
  onMoved = () => {},
): Promise<GitAnswer> {
  const commit = await commitTree(repository, tree, ['HEAD', other], message);
  return replacingFiles(repository, async () => {
    const moved = await noted(repository, { target: 'the joined history', commits: [commit] }, () =>
      advancingWithChanges(repository, commit, () => advance(repository, commit)),
    );
    if (moved.ok) onMoved();
    return moved;
  });
}

/** Adds to the merge what the studio has written anew since. */
async function commitOwnWriting(repository: Repository): Promise<void> {
  const [writing, top] = await Promise.all([openOwnWriting(repository), fromTop(repository)]);
  const { changes } = await readWorkTree(top, 'all');
  const paths = changes.map(({ path }) => path);
  const isOwn = await Promise.all(paths.map(writing.isAllOf));
  const written = paths.filter((_, index) => isOwn[index]);
  if (written.length === 0) return;
  await stage(top, written);
  await git(repository, ['commit', '--amend', '--no-edit']);
  await writeOut(repository.folder);
}
