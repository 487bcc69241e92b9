import { git, gitBytes, gitLines, otherwise, type Repository } from '../git-command.ts';
import { projectPrefix } from '../repository/staging.ts';
import { readWorkTree } from '../repository/work-tree.ts';
import { differingFiles, type FileVersions } from './differing-files.ts';
import { takeBack } from './interrupted-change.ts';

/** What one command has room for. Where more files changed alike, somebody has copied a branch by hand. */
const MOST = 100;

/**
 * Does what git refuses while changes are in the way, also where `target` holds the very same ones: the studio makes a
 * few files in every project that lacks them, whatever the branch and on every colleague's machine. The files that have
 * `overtaken` those of the target, by their paths in the project, stay as they are.
 */
export async function pastSharedChanges(
  repository: Repository,
  target: string,
  work: () => Promise<unknown>,
  overtaken: readonly string[] = [],
): Promise<void> {
  try {
    await work();
  } catch (failure) {
    // Git may have failed half-way. What it has written by then would pass for changes that both have made.
    if ((await takeBack(repository)) !== null) throw failure;
    const shared = await stageTheirs(repository, target, overtaken).catch(otherwise<string[]>([]));
    if (shared.length === 0) throw failure;
    try {
      await work();
    } catch (other) {
      await git(repository, ['--literal-pathspecs', 'reset', '--quiet', '--', ...shared]);
      await takeBack(repository);
      throw other;
    }
  }
}

/** Git minds none of these changes once the target's version is staged. Answers their paths in the project. */
async function stageTheirs(repository: Repository, target: string, overtaken: readonly string[]): Promise<string[]> {
  const passed = (await changedOnBothSides(repository, target)).filter(
    ({ path, ours, theirs: { there } }) => there && (ours === there || overtaken.includes(path)),
  );
  const versions = passed.map(({ pathFromTop, theirs: { mode, there } }) => `${mode},${there},${pathFromTop}`);
  const update = ['update-index', '--add', ...versions.flatMap((version) => ['--cacheinfo', version])];
  if (passed.length > 0) await git(repository, update);
  return passed.map(({ path }) => path);
}

export interface CommittedText {
  /** What the current commit has; null for a new file. */
  before: string | null;
  text: string;
}

/** What `target` has in place of changes that were made here, by the paths in the project. */
export async function textsInTheWay(repository: Repository, target: string): Promise<Map<string, CommittedText>> {
  const texts = new Map<string, CommittedText>();
  for (const { path, pathFromTop, ours, theirs } of await changedOnBothSides(repository, target)) {
    if (theirs.there === null || theirs.there === ours) continue;
    const show = async (blob: string) =>
      (await gitBytes(repository, ['cat-file', '--filters', `--path=${pathFromTop}`, blob])).toString();
    texts.set(path, { before: theirs.here && (await show(theirs.here)), text: await show(theirs.there) });
  }
  return texts;
}

interface SharedChange {
  /** In the project. */
  path: string;
  pathFromTop: string;
  /** As git names the contents. */
  ours: string | undefined;
  theirs: FileVersions;
}

async function changedOnBothSides(repository: Repository, target: string): Promise<SharedChange[]> {
  const { changes } = await readWorkTree(repository, 'all');
  // What is staged already may differ from the file.
  const loose = changes.filter(({ state }) => state === ' M' || state === '??');
  const theirs = loose.length > 0 ? await differingFiles(repository, 'HEAD', target) : new Map<string, FileVersions>();
  const both = loose.flatMap(({ path }) => {
    const versions = theirs.get(path);
    return versions ? [{ pathFromTop: path, theirs: versions }] : [];
  });
  if (both.length === 0 || both.length > MOST) return [];
  const prefix = await projectPrefix(repository);
  const paths = both.map(({ pathFromTop }) => pathFromTop.slice(prefix.length));
  const ours = await gitLines(repository, ['hash-object', '--', ...paths]);
  return both.map((change, index) => ({ ...change, path: paths[index] as string, ours: ours[index] }));
}
