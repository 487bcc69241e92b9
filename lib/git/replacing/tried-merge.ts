import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inTemporaryFolder } from '../../files/folders.ts';
import type { ProcessFailure } from '../../process/run-process.ts';
import { git, gitBytes, gitFields, otherwise, type Repository } from '../git-command.ts';
import { openOwnWriting, type Versions } from '../own-writing.ts';

export interface TriedMerge {
  tree: string;
  /** Files, by their paths in the repository, in which git alone would find a conflict. */
  joined: string[];
}

interface MergedCommits {
  /** What both began from; there may be several. */
  bases: string[];
  target: string;
  own: string;
  /** Of a file that git can't merge, the own one stays. */
  prefersOwn?: boolean;
}

/**
 * What a commit becomes with the changes of another one; null where both have changed the same. It is tried elsewhere: in
 * the project's own files, git would leave conflict markers.
 */
export function tryMerge(
  repository: Repository,
  { bases, target, own, prefersOwn = false }: MergedCommits,
): Promise<TriedMerge | null> {
  return inTemporaryFolder('corvalen-git-', async (workspace) => {
    const folder = join(workspace, 'files');
    await mkdir(folder);
    const GIT_DIR = await git(repository, ['rev-parse', '--absolute-git-dir']);
    // Nobody needs the large files themselves, which Git LFS would fetch.
    const place = {
      GIT_DIR,
      GIT_WORK_TREE: folder,
      GIT_INDEX_FILE: join(workspace, 'index'),
      GIT_LFS_SKIP_SMUDGE: '1',
    };
    const elsewhere = { folder, env: { ...repository.env, ...place } };
    await git(elsewhere, ['read-tree', target]);
    const isPlain = await isAccepted(git(elsewhere, ['merge-recursive', ...bases, '--', target, own]));
    const joined = isPlain ? [] : await joinConflicts(repository, elsewhere, prefersOwn);
    return joined && { tree: await git(elsewhere, ['write-tree']), joined };
  });
}

/** False where git finds two changes in one place, or a file in the way. Any other failure goes on. */
export function isAccepted(command: Promise<unknown>): Promise<boolean> {
  return command.then(
    () => true,
    (failure: ProcessFailure) => {
      if (failure.code !== 1) throw failure;
      return false;
    },
  );
}

/** Answers the joined files; null where something is still in conflict. */
async function joinConflicts(
  repository: Repository,
  elsewhere: Repository,
  prefersOwn: boolean,
): Promise<string[] | null> {
  const writing = await openOwnWriting(repository);
  const conflicts = await unmergedFiles(elsewhere);
  for (const [path, { mode, sides }] of conflicts) {
    // A submodule has none.
    const versions = await textsOf(elsewhere, sides).catch(otherwise(null));
    if (versions === null) return null;
    const joined = writing.join(path, versions);
    const merged = joined === null || typeof joined === 'string' ? joined : await mergeTexts(elsewhere, joined);
    const text = merged ?? (prefersOwn ? versions.own : null);
    if (text === null) return null;
    if (text === REMOVED) {
      await git(elsewhere, ['update-index', '--force-remove', '--', path]);
      continue;
    }
    const file = join(elsewhere.folder, 'joined');
    await writeFile(file, text, 'latin1');
    const blob = await git(elsewhere, ['hash-object', '-w', '--no-filters', '--', file]);
    await git(elsewhere, ['update-index', '--cacheinfo', `${mode},${blob},${path}`]);
  }
  return conflicts.size > 0 ? [...conflicts.keys()] : null;
}

async function textsOf(elsewhere: Repository, sides: Map<string, string>): Promise<Versions> {
  const read = async (side: string) => {
    const blob = sides.get(side);
    return blob === undefined ? null : (await gitBytes(elsewhere, ['cat-file', 'blob', blob])).toString('latin1');
  };
  return { base: await read('1'), target: await read('2'), own: await read('3') };
}

async function unmergedFiles(
  elsewhere: Repository,
): Promise<Map<string, { mode: string; sides: Map<string, string> }>> {
  const files = new Map<string, { mode: string; sides: Map<string, string> }>();
  for (const line of await gitFields(elsewhere, ['ls-files', '--unmerged', '--full-name', '-z'])) {
    // "100644 <hash> 2", a tab, then the path. The sides are 1 for the base, 2 for the target and 3 for the own one.
    const [about = '', path = ''] = line.split(/\t(.*)/s);
    const [mode = '', blob = '', side = ''] = about.split(' ');
    const sides = files.get(path)?.sides ?? new Map<string, string>();
    files.set(path, { mode, sides: sides.set(side, blob) });
  }
  return files;
}

const REMOVED = Symbol('removed');

/** Null where both sides have changed the same. */
async function mergeTexts(
  elsewhere: Repository,
  { base, target, own, keepsBoth = false }: Versions,
): Promise<string | typeof REMOVED | null> {
  if (own === base || own === target) return target ?? REMOVED;
  if (target === base) return own ?? REMOVED;
  if (own === null || target === null) return null;
  const files = await Promise.all(
    [target, base ?? '', own].map(async (text, index) => {
      const file = join(elsewhere.folder, `side-${index}`);
      await writeFile(file, text, 'latin1');
      return file;
    }),
  );
  // It fails with the number of conflicts.
  const merge = ['merge-file', '--stdout', ...(keepsBoth ? ['--union'] : []), ...files];
  const merged = await gitBytes(elsewhere, merge).catch(otherwise(null));
  return merged?.toString('latin1') ?? null;
}
