/*
 * Creates a project's repository, commits its changes and takes its last commit back. The first
 * two run their steps through one wrapper that holds the git turn inside `attemptCommit`, while
 * undoing works inside `replacingFiles`, since it changes files on the disk. Expected obstacles
 * are returned as refusals before anything is staged or undone. What git should leave alone is
 * settled before the work tree is read, because that reading decides what gets staged.
 */
import type { GitAnswer, GitCommitted, GitReverted, SecretFilesChoice } from '../../common/project/git.ts';
import { ensureCorvalenIgnored, ignoreOutputAndSecrets } from '../layout/ignored-folders.ts';
import { attemptCommit } from './author.ts';
import { inGitTurn, noted, replacingFiles, settleInTurn } from './folder-change.ts';
import { attempt, git, gitFields, otherwise, type Repository, refused, tipOf } from './git-command.ts';
import { replacedWhole } from './replacing/interrupted-change.ts';
import { submodulesLeftBehind } from './replacing/submodules.ts';
import { newSecrets } from './repository/new-secrets.ts';
import { keepOwnFilesOut } from './repository/own-files.ts';
import { isRepository, projectPrefix, stageChanges } from './repository/staging.ts';
import { unfinishedRebase, unfinishedWork } from './repository/unfinished-work.ts';
import { isUnmerged, readWorkTree } from './repository/work-tree.ts';
import { writeOut } from './repository/written-out.ts';
import { buildIntoLast, type StayingWork, undoneBut } from './undone-commit.ts';

/**
 * Still `ok`, so a caller tells it from a real commit by the empty `sha`.
 */
const NOTHING: GitCommitted = { ok: true, sha: '', message: 'nothing to commit' };

/** Makes the project a repository, with all its files in a first commit. */
export function init(repository: Repository): Promise<GitAnswer> {
  return committing(repository, async () => {
    await git(repository, ['init']);
    await ensureCorvalenIgnored(repository.folder);
    await ignoreOutputAndSecrets(repository.folder);
    await keepOwnFilesOut(repository);
    const { changes } = await readWorkTree(repository, 'all');
    // Unlike `commit`, this doesn't stop to ask about possible secrets: they are handed over as
    // paths to leave out, and the first commit goes ahead without them.
    await stageChanges(repository, changes, [], await newSecrets(repository, changes));
    await git(repository, ['commit', '-m', 'Initial commit']);
    await writeOut(repository.folder);
    return { ok: true };
  });
}

/**
 * Commits what has changed in the project, and whatever was staged before. A changed file stays out when its path in the
 * project begins with one of the patterns, or matches it as a regular expression.
 */
export function commit(
  repository: Repository,
  message: string,
  excluded: string[] = [],
  secretFiles?: SecretFilesChoice,
): Promise<GitCommitted> {
  return committing(repository, async (): Promise<GitCommitted> => {
    // With a rebase under way, `??` skips the settling, so nothing is touched in the middle of it.
    const obstacle = unfinishedRebase(repository) ?? (await settleInTurn(repository));
    if (obstacle) return refused(obstacle);
    await keepOwnFilesOut(repository);
    const { changes } = await readWorkTree(repository, 'all');
    if (changes.length === 0) return NOTHING;
    const unmerged = changes.find(isUnmerged);
    // Staging would call it settled, conflict markers and all.
    if (unmerged) {
      const { path } = unmerged;
      return refused(`A merge isn't finished: settle the two versions of ${path}, then mark it with "git add".`);
    }
    // Three cases: with 'commit' nobody looks for secrets; without a choice, a find such as ".env"
    // ends here and is listed in `secrets`, so that the caller can ask; with another choice the
    // commit goes on and leaves them out.
    const secrets = secretFiles === 'commit' ? [] : await newSecrets(repository, changes);
    if (secrets.length > 0 && !secretFiles) {
      return { ...refused(`${secrets.join(', ')} may hold passwords or keys. Nothing was committed.`), secrets };
    }
    await stageChanges(repository, changes, excluded, [...secrets, ...(await submodulesLeftBehind(repository))]);
    // Asks the index and not `changes`: each change may have been left out, and `git commit` fails
    // when nothing is staged. Work that was staged earlier counts here too.
    if ((await git(repository, ['diff', '--cached', '--name-only'])) === '') {
      const other = changes.find(isRepository);
      return other ? refused(`${other.path} is a git repository of its own: its files are committed there.`) : NOTHING;
    }
    await git(repository, ['commit', '-m', message]);
    await writeOut(repository.folder);
    return { ok: true, sha: await git(repository, ['rev-parse', '--short', 'HEAD']), message };
  });
}

/**
 * Takes the last commit back with another one, so that both stay in the history. What it holds of others' work may stay: the
 * answer names it.
 */
export function revert(
  repository: Repository,
  findStaying: () => Promise<StayingWork | null> = async () => null,
): Promise<GitReverted> {
  return attempt(() =>
    replacingFiles(repository, async (): Promise<GitReverted> => {
      // Has to come first, as the checks below ask git about HEAD, which names nothing before the
      // first commit.
      if ((await tipOf(repository, 'HEAD')) === '') return refused('No commits to revert');
      const obstacle = unfinishedWork(repository) ?? (await reasonToKeepLast(repository));
      if (obstacle) return refused(obstacle);
      const target = 'the commit before';
      const staying = await findStaying();
      // `HEAD^` exists here, because `reasonToKeepLast` has refused a commit without parents.
      if (!staying) return noted(repository, { target, commits: ['HEAD^'] }, () => revertLast(repository));
      // The commit is wrapped in an object because null is an answer of its own: nothing is left
      // to undo. The branch moves only with the merge below.
      const undone = await attemptCommit(repository, async () => ({ commit: await undoneBut(repository, staying) }));
      if ('error' in undone) return { ...undone, error: `Revert failed: ${undone.error}` };
      const { commit } = undone;
      if (commit === null) return refused('All that the last commit holds was sent by your team, so it stays.');
      // With `--ff-only` git moves the branch to the prepared commit or fails; it never makes a
      // merge commit.
      const follow = ['merge', '--ff-only', commit];
      const reverted = await noted(repository, { target, commits: [commit] }, () => revertLast(repository, follow));
      if (!reverted.ok) return reverted;
      if (staying.built) await buildIntoLast(repository, staying.built);
      return { ok: true, stays: staying.names };
    }),
  );
}

function committing<Answer>(repository: Repository, work: () => Promise<Answer>) {
  return attemptCommit(repository, () => inGitTurn(repository, work));
}

async function revertLast(repository: Repository, command = ['revert', 'HEAD', '--no-edit']): Promise<GitAnswer> {
  const reverted = await attemptCommit(repository, async () => {
    await replacedWhole(repository, command);
    return { ok: true } as const;
  });
  if (reverted.ok) return reverted;
  // A revert that stops at a conflict leaves its state behind, which would block later work. After
  // a failed `merge` there is no revert to abort; that error is swallowed, so that the first one
  // is reported.
  await git(repository, ['revert', '--abort']).catch(otherwise(''));
  return { ...reverted, error: `Revert failed: ${reverted.error}` };
}

/** Why the last commit isn't what a designer means to undo, or null. */
async function reasonToKeepLast(repository: Repository): Promise<string | null> {
  // Git prints the commit and then its parents: "c p" leaves one parent, "c" alone is a first
  // commit, and "c p q" is a merge.
  const [, ...parents] = (await git(repository, ['rev-list', '--parents', '-n', '1', 'HEAD'])).split(' ');
  if (parents.length === 0) return "The first commit can't be undone: that would delete every file it holds.";
  if (parents.length > 1) return "The last commit brought in another branch and can't be undone here.";
  const prefix = await projectPrefix(repository);
  const changed = await gitFields(repository, ['diff-tree', '--no-commit-id', '--name-only', '-r', '-z', 'HEAD']);
  // For a project in "app/", a commit of "app/a.json" and "lib/b.ts" is refused. An empty commit
  // passes, since `every` holds for an empty list.
  return changed.every((path) => path.startsWith(prefix))
    ? null
    : "The last commit also changed files outside this project and can't be undone here.";
}
