import type { GitCommit } from '../../common/project/git.ts';
import { git, gitFields, gitLines, isOption, otherwise, type Repository } from './git-command.ts';

const DEPTH = '20';
/** A project's own programs would run. */
const PLAIN = ['--no-ext-diff', '--no-textconv'];

export async function log(repository: Repository): Promise<{ commits: GitCommit[] }> {
  const lines = await gitLines(repository, ['log', '--format=%H|%s|%aI', '-n', DEPTH]).catch(otherwise([]));
  return { commits: await Promise.all(lines.map((line) => parseCommit(repository, line))) };
}

/** Against its first parent, as a patch; empty when there is no such commit. */
export async function diff(repository: Repository, sha: string): Promise<{ diff: string }> {
  if (isOption(sha)) return { diff: '' };
  const patch = await git(repository, ['diff', ...PLAIN, `${sha}^..${sha}`, '--']).catch(() =>
    // The first commit has none.
    git(repository, ['show', '--format=', ...PLAIN, sha, '--']).catch(otherwise('')),
  );
  return { diff: patch };
}

/** A subject may hold "|" too. */
async function parseCommit(repository: Repository, line: string): Promise<GitCommit> {
  const sha = line.slice(0, line.indexOf('|'));
  const changed = ['diff-tree', '--no-commit-id', '--name-only', '-r', '-z', sha];
  return {
    sha,
    message: line.slice(sha.length + 1, line.lastIndexOf('|')),
    date: line.slice(line.lastIndexOf('|') + 1),
    filesChanged: await gitFields(repository, changed).catch(otherwise([])),
  };
}
