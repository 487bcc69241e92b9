import { git, gitFields, otherwise, type Repository } from '../git-command.ts';

export interface WorkTree {
  /** "HEAD" while no branch is checked out; empty before the first commit. */
  branch: string;
  upstream: string | null;
  /** Counts the commits that the upstream lacks; `behind`, those that it has and this branch lacks. */
  ahead: number;
  behind: number;
  /** In the project. */
  changes: Change[];
}

export interface Change {
  /** Two letters: what is staged, and what isn't. */
  state: string;
  /** Relative to the repository's top folder. */
  path: string;
}

/**
 * A new folder is one change whose path ends with "/", unless every file is asked for. Work inside a submodule is none:
 * only a commit there can record it. Fails outside a work tree.
 */
export async function readWorkTree(repository: Repository, untracked: 'normal' | 'all' = 'normal'): Promise<WorkTree> {
  const [header = '', ...entries] = await gitFields(repository, [
    // Else it holds a lock that makes the user's own git commands fail meanwhile.
    '--no-optional-locks',
    'status',
    '--porcelain',
    '--branch',
    '-z',
    `--untracked-files=${untracked}`,
    '--ignore-submodules=dirty',
    '--',
    '.',
  ]);
  return { ...parseHeader(header), changes: parseChanges(entries) };
}

/** "## main...origin/main [ahead 1, behind 2]", "## HEAD (no branch)" or "## No commits yet on main". */
function parseHeader(header: string): Omit<WorkTree, 'changes'> {
  const isUnborn = header.startsWith('## No commits yet on ');
  const [, branch = '', upstream = null, distance = ''] =
    /^## (.+?)(?:\.\.\.(\S+))?(?: [[(](.*)[\])])?$/.exec(isUnborn ? '' : header) ?? [];
  const count = (direction: string) => Number(new RegExp(`${direction} (\\d+)`).exec(distance)?.[1] ?? 0);
  return {
    branch,
    upstream: distance === 'gone' ? null : upstream,
    ahead: count('ahead'),
    behind: count('behind'),
  };
}

function parseChanges(entries: string[]): Change[] {
  const changes: Change[] = [];
  for (let index = 0; index < entries.length; index++) {
    const entry = entries[index] as string;
    const state = entry.slice(0, 2);
    changes.push({ state, path: entry.slice(3) });
    // Where it was renamed or copied from comes next.
    if (/[RC]/.test(state)) index++;
  }
  return changes;
}

/** Git couldn't merge it: the file holds both versions, or one side deleted it. */
export function isUnmerged({ state }: Change): boolean {
  return state.includes('U') || state === 'AA' || state === 'DD';
}

/** The repository from its top folder: git names files from there. */
export async function fromTop(repository: Repository): Promise<Repository> {
  return { ...repository, folder: await git(repository, ['rev-parse', '--show-toplevel']) };
}

/** "HEAD" while no branch is checked out; empty before the first commit. */
export async function currentGitBranch(repository: Repository): Promise<string> {
  // The whole name, since git lengthens the short one where a tag has it too.
  const name = await git(repository, ['rev-parse', '--symbolic-full-name', 'HEAD']).catch(otherwise(''));
  return name.replace(/^refs\/heads\//, '');
}
