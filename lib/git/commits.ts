import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { GitAnswer, GitCommitted } from '../../common/git.ts';
import { updateFile } from '../files/atomic-file.ts';
import { ensureCorvalenIgnored } from '../layout/ignored-folders.ts';
import { attempt, failureText, git, gitFields, otherwise, type Repository, refused } from './git-command.ts';
import { unfinishedWork } from './unfinished-work.ts';
import { type Change, isUnmerged, readWorkTree } from './work-tree.ts';

const NEVER_COMMITTED = ['node_modules/', 'dist/', 'storybook-static/', '.env*'];
const NOTHING: GitCommitted = { ok: true, sha: '', message: 'nothing to commit' };

/** Makes the project a repository, with all its files in a first commit. */
export function init(repository: Repository): Promise<GitAnswer> {
  return attempt(async () => {
    await git(repository, ['init']);
    await ensureCorvalenIgnored(repository.folder);
    await ignoreOutputAndSecrets(repository.folder);
    await git(repository, ['add', '-A']);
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
    const { changes } = await readWorkTree(repository, excluded.length > 0 ? 'all' : 'normal');
    if (changes.length === 0) return NOTHING;
    const unmerged = changes.find(isUnmerged);
    // Staging would call it settled, conflict markers and all.
    if (unmerged) return refused(`A merge isn't finished: settle the two versions of ${unmerged.path} first.`);
    if (excluded.length > 0) await stageAllBut(repository, changes, excluded);
    else await git(repository, ['add', '-A', '--', '.']);
    if ((await git(repository, ['diff', '--cached', '--name-only'])) === '') return NOTHING;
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
    await git(repository, ['revert', 'HEAD', '--no-edit']);
    return { ok: true };
  } catch (failure) {
    await git(repository, ['revert', '--abort']).catch(otherwise(''));
    return refused(`Revert failed: ${failureText(failure)}`);
  }
}

async function ignoreOutputAndSecrets(folder: string): Promise<void> {
  await updateFile(join(folder, '.gitignore'), (text) => {
    const present = (text ?? '').split('\n').map((line) => line.trim());
    const missing = NEVER_COMMITTED.filter((line) => !present.includes(line));
    if (missing.length === 0) return null;
    const gap = !text || text.endsWith('\n') ? '' : '\n';
    return `${text ?? ''}${gap}${missing.join('\n')}\n`;
  });
}

async function stageAllBut(repository: Repository, changes: Change[], excluded: string[]): Promise<void> {
  const patterns = excluded.map((text) => ({ text, expression: new RegExp(text) }));
  const prefix = await projectPrefix(repository);
  const paths = changes
    // A deletion that is staged already: git no longer knows the path.
    .filter(({ state }) => state !== 'D ')
    .map(({ path }) => path.slice(prefix.length))
    .filter((path) => !patterns.some(({ text, expression }) => path.startsWith(text) || expression.test(path)));
  if (paths.length > 0) await stage(repository, paths);
}

/** The project's folder within the repository, with a "/" at its end; empty for the top folder. */
function projectPrefix(repository: Repository): Promise<string> {
  return git(repository, ['rev-parse', '--show-prefix']);
}

/** By a file that lists them: thousands don't fit into a command. */
async function stage(repository: Repository, paths: string[]): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'corvalen-git-'));
  try {
    const list = join(folder, 'paths');
    await writeFile(list, paths.join('\0'));
    await git(repository, ['--literal-pathspecs', 'add', `--pathspec-from-file=${list}`, '--pathspec-file-nul']);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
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
