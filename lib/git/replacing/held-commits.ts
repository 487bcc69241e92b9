import { gitLines, otherwise, type Repository, tipOf } from '../git-command.ts';
import { differingFiles, listChanges } from './differing-files.ts';
import { tryMerge } from './tried-merge.ts';

/** Each try takes a moment. Who has been away for longer is asked. */
const MOST_TRIES = 50;
/** What the command line has room for. */
const MOST_PATHS = 500;

/**
 * Whether one of the commits that only `other` has holds all that the ones here change: a colleague has merged them as one
 * new commit, or rebased them, so that git doesn't recognise any.
 */
export async function areHeldBy(repository: Repository, other: string): Promise<boolean> {
  const [base] = await commonCommits(repository, other);
  if (base === undefined || (await takeSomethingBack(repository, other))) return false;
  const changed = [...(await differingFiles(repository, base, 'HEAD')).keys()];
  const places = changed.length > MOST_PATHS ? [] : changed.map((path) => `:(top,literal)${path}`);
  const list = ['rev-list', `--max-count=${MOST_TRIES}`, `HEAD..${other}`, '--', ...places];
  for (const commit of await gitLines(repository, list)) {
    const theirs = await differingFiles(repository, base, commit);
    if (changed.every((path) => theirs.has(path)) && (await holdsAll(repository, commit))) return true;
  }
  return false;
}

export function commonCommits(repository: Repository, other: string): Promise<string[]> {
  return gitLines(repository, ['merge-base', '--all', 'HEAD', other]).catch(otherwise([]));
}

async function holdsAll(repository: Repository, commit: string): Promise<boolean> {
  const bases = await commonCommits(repository, commit);
  const merged = await tryMerge(repository, { bases, target: commit, own: 'HEAD' });
  return merged?.tree === (await tipOf(repository, `${commit}^{tree}`));
}

/** Some file was changed and is as it was before: anything would hold that, and nobody else may have what was between. */
async function takeSomethingBack(repository: Repository, other: string): Promise<boolean> {
  const seen = new Map<string, Set<string | null>>();
  const own = await listChanges(repository, ['log', '--reverse', '--topo-order', `${other}..HEAD`, '--']);
  return own.some(([path, { here, there }]) => {
    const versions = seen.get(path) ?? new Set([here]);
    // They are the same where only the file’s mode was changed.
    const isBack = here !== there && versions.has(there);
    seen.set(path, versions.add(there));
    return isBack;
  });
}
