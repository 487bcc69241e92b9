import { join } from 'node:path';
import type { GitAnswer, GitCommitted } from '../../common/project/git.ts';
import { updateFile } from '../files/atomic-file.ts';
import { ensureCorvalenIgnored, withLines } from '../layout/ignored-folders.ts';
import { attempt, failureText, git, gitFields, otherwise, type Repository, refused } from './git-command.ts';
import { keepOwnFilesOut } from './own-files.ts';
import { isRepository, projectPrefix, stageChanges } from './staging.ts';
import { withSubmodules } from './submodules.ts';
import { unfinishedWork } from './unfinished-work.ts';
import { isUnmerged, readWorkTree } from './work-tree.ts';

const NEVER_COMMITTED = ['node_modules/', 'dist/', 'storybook-static/', '.env*'];
const NOTHING: GitCommitted = { ok: true, sha: '', message: 'nothing to commit' };

/** Makes the project a repository, with all its files in a first commit. */
export function init(repository: Repository): Promise<GitAnswer> {
  return attempt(async () => {
    await git(repository, ['init']);
    await ensureCorvalenIgnored(repository.folder);
    await ignoreOutputAndSecrets(repository.folder);
    await keepOwnFilesOut(repository);
    await stageChanges(repository, (await readWorkTree(repository, 'all')).changes);
    await git(repository, ['commit', '-m', 'Initial commit']);
    return { ok: true };
  });
}

/**
 * Commits what has changed in the project, and whatever was staged before. A changed file stays out when its path in the
 * project begins with one of the patterns, or matches it as a regular expression.
 */
export function commit(repository: Repository, message: string, excluded: string[] = []): Promise<GitCommitted> {
  return attempt(async () => {
    await keepOwnFilesOut(repository);
    const { changes } = await readWorkTree(repository, 'all');
    if (changes.length === 0) return NOTHING;
    const unmerged = changes.find(isUnmerged);
    // Staging would call it settled, conflict markers and all.
    if (unmerged) {
      const { path } = unmerged;
      return refused(`A merge isn't finished: settle the two versions of ${path}, then mark it with "git add".`);
    }
    await stageChanges(repository, changes, excluded);
    if ((await git(repository, ['diff', '--cached', '--name-only'])) === '') {
      const other = changes.find(isRepository);
      return other ? refused(`${other.path} is a git repository of its own: its files are committed there.`) : NOTHING;
    }
    await git(repository, ['commit', '-m', message]);
    return { ok: true, sha: await git(repository, ['rev-parse', '--short', 'HEAD']), message };
  });
}

/** Takes the last commit back with another one, so that both stay in the history. */
export async function revert(repository: Repository): Promise<GitAnswer> {
  const head = await git(repository, ['rev-parse', 'HEAD']).catch(otherwise(null));
  if (head === null) return refused('No commits to revert');
  const obstacle = (await unfinishedWork(repository)) ?? (await reasonToKeepLast(repository));
  if (obstacle) return refused(obstacle);
  try {
    await withSubmodules(repository, () => git(repository, ['revert', 'HEAD', '--no-edit']));
    return { ok: true };
  } catch (failure) {
    await git(repository, ['revert', '--abort']).catch(otherwise(''));
    return refused(`Revert failed: ${failureText(failure)}`);
  }
}

async function ignoreOutputAndSecrets(folder: string): Promise<void> {
  await updateFile(join(folder, '.gitignore'), (text) => {
    const present = (text ?? '').split('\n').map((line) => line.trim());
    return withLines(
      text,
      NEVER_COMMITTED.filter((line) => !present.includes(line)),
    );
  });
}

/** Why the last commit isn't what a designer means to undo, or null. */
async function reasonToKeepLast(repository: Repository): Promise<string | null> {
  const [, ...parents] = (await git(repository, ['rev-list', '--parents', '-n', '1', 'HEAD'])).split(' ');
  if (parents.length === 0) return "The first commit can't be undone: that would delete every file it holds.";
  if (parents.length > 1) return "The last commit brought in another branch and can't be undone here.";
  const prefix = await projectPrefix(repository);
  const changed = await gitFields(repository, ['diff-tree', '--no-commit-id', '--name-only', '-r', '-z', 'HEAD']);
  return changed.every((path) => path.startsWith(prefix))
    ? null
    : "The last commit also changed files outside this project and can't be undone here.";
}
