import { DEFAULT_GIT_STATE, type GitStatus } from '../../common/project/git.ts';
import { interruptedChange } from './folder-change.ts';
import { git, otherwise, type Repository, succeeds, tipOf } from './git-command.ts';
import { waitingChanges } from './replacing/stash.ts';
import { mainRemote } from './repository/remotes.ts';
import { projectPrefix } from './repository/staging.ts';
import { rebasedBranch } from './repository/unfinished-work.ts';
import { currentGitBranch, readWorkTree, type WorkTree } from './repository/work-tree.ts';

/** Asks nothing over the network, and starts few processes, since it runs every 30 seconds. */
export async function status(repository: Repository): Promise<GitStatus> {
  // First, since it may put files back.
  const interrupted = await interruptedChange(repository);
  const [version, tree, isOutside, remote, base, unshared, stashed] = await Promise.all([
    git(repository, ['--version']).catch(otherwise(null)),
    readWorkTree(repository).catch(() => unreadWorkTree(repository)),
    isLeftOut(repository),
    mainRemote(repository),
    defaultGitBranch(repository),
    countUnshared(repository),
    waitingChanges(repository),
  ]);
  if (version === null) return DEFAULT_GIT_STATE;
  const known = { ...DEFAULT_GIT_STATE, available: true, version: version.replace(/^git version\s+/, '') };
  if (!tree || isOutside) return known;
  const { branch, upstream, ahead, behind, changes } = tree;
  return {
    ...known,
    initialized: true,
    branch: branch === 'HEAD' ? (rebasedBranch(repository) ?? branch) : branch,
    dirty: changes.length > 0,
    changedFiles: changes.map(({ path }) => path),
    defaultBranch: base,
    upstream,
    ahead: upstream === null ? unshared : ahead,
    behind,
    remote,
    ...(stashed.length > 0 && { stashed }),
    ...(interrupted !== null && { interrupted }),
  };
}

/** The remote's own choice, else the first one here. */
export async function defaultGitBranch(repository: Repository): Promise<string | null> {
  const chosen = ['for-each-ref', '--format=%(symref:lstrip=3)', 'refs/remotes/origin/HEAD'];
  return (await git(repository, chosen).catch(otherwise(''))) || firstGitBranch(repository);
}

/** The usual name that there is a branch of, else the one that this person's git gives. */
export async function firstGitBranch(repository: Repository): Promise<string | null> {
  const usual = ['for-each-ref', '--count=1', '--format=%(refname:lstrip=2)', 'refs/heads/main', 'refs/heads/master'];
  const found = await git(repository, usual).catch(otherwise(''));
  if (found !== '') return found;
  const name = await git(repository, ['config', '--get', 'init.defaultBranch']).catch(otherwise(''));
  return name !== '' && (await tipOf(repository, `refs/heads/${name}`)) !== '' ? name : null;
}

/** Commits of this branch that no remote holds. */
export async function countUnshared(repository: Repository): Promise<number> {
  const count = ['rev-list', '--count', 'HEAD', '--not', '--remotes'];
  return Number(await git(repository, count).catch(otherwise('0')));
}

/** What can be said of a work tree whose changes git couldn't list; null where there is none. */
async function unreadWorkTree(repository: Repository): Promise<WorkTree | null> {
  if (!(await isInWorkTree(repository))) return null;
  return { branch: await currentGitBranch(repository), upstream: null, ahead: 0, behind: 0, changes: [] };
}

/**
 * A larger repository ignores the project, as one does that keeps a home folder's settings: the work tree would always be
 * clean, and no commit hold anything. The project can have a repository of its own.
 */
async function isLeftOut(repository: Repository): Promise<boolean> {
  if (!(await succeeds(git(repository, ['check-ignore', '--quiet', '.'])))) return false;
  const [prefix, tracked] = await Promise.all([projectPrefix(repository), git(repository, ['ls-files', '--', '.'])]);
  return prefix !== '' && tracked === '';
}

export async function isInWorkTree(repository: Repository): Promise<boolean> {
  return (await git(repository, ['rev-parse', '--is-inside-work-tree']).catch(otherwise(''))) === 'true';
}

/** Each changed or new file by its path in the project; null outside a work tree. */
export async function changedFiles(repository: Repository): Promise<string[] | null> {
  try {
    const [{ changes }, prefix] = await Promise.all([readWorkTree(repository, 'all'), projectPrefix(repository)]);
    return changes.map(({ path }) => path.slice(prefix.length));
  } catch {
    return null;
  }
}
