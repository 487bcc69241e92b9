/** What git has put into a project's folder, for whoever has to tell that from edits. */
import { createHash } from 'node:crypto';
import { type Content, contentFrom } from '../files/content.ts';
import { folderWith } from '../files/own-saves.ts';
import { git, gitBytes, gitFields, otherwise, type Repository, tipOf } from './git-command.ts';
import { readCheckedOut, readMoves } from './repository/head-file.ts';
import { changedFiles } from './status.ts';

export { readIndexStamp } from './repository/index-file.ts';
export { unfinishedWork } from './repository/unfinished-work.ts';
export { readCheckedOut };

/** Without asking git, so that a project without it pays nothing. */
export const isInRepository = (folder: string): boolean => folderWith('.git', folder) !== null;

/** Of one answer of git's, and of one command. */
const MOST_BYTES = 8 * 1024 * 1024;
const MOST_NAMES = 300;

/**
 * The commit that is checked out; empty before the first one. Some applications bring a git of their own, so that there is
 * none to ask, and another refuses folders that aren't their user's: then it is silent, and its files tell.
 */
export async function checkedOut(repository: Repository): Promise<{ head: string; isSilent: boolean }> {
  const head = await tipOf(repository, 'HEAD');
  return { head: head || (readCheckedOut(repository.folder) ?? ''), isSilent: head === '' };
}

/**
 * Whether the way from one commit to the one that is checked out has led away from it: by a switch or a reset, and not by
 * commits, which only record what was on the disk.
 */
export async function hasLeft(repository: Repository, commit: string): Promise<boolean> {
  const missing = await gitFields(repository, ['rev-list', '-n', '1', commit, '^HEAD', '--']).catch(otherwise(['?']));
  if (missing.length === 0) return false;
  const moves = await listMoves(repository);
  const since = moves.findIndex((move) => move.startsWith(commit));
  return moves.slice(0, since === -1 ? undefined : since).some((move) => /^\S+ (checkout|reset):/.test(move));
}

/** Where the checked out commit has moved, the newest first: "<hash> checkout: moving from main to card". */
function listMoves(repository: Repository): Promise<string[]> {
  const list = ['reflog', 'show', '-z', '--format=%H %gs', 'HEAD'];
  return gitFields(repository, list).catch(() => readMoves(repository.folder));
}

/**
 * The project's files that lie here as they were before what a commit has changed in them: a switch or a reset has put them
 * back since then.
 */
export async function filesPutBack(repository: Repository, commit: string): Promise<string[]> {
  if (!(await hasLeft(repository, commit))) return [];
  const changesOf = (ends: string) =>
    gitFields(repository, ['diff', '--name-only', '--no-renames', '--relative', '-z', ends, '--']).catch(otherwise([]));
  const [there, ...newer] = await Promise.all([
    changesOf(`HEAD...${commit}`),
    changesOf(`${commit}...HEAD`),
    changedFiles(repository),
  ]);
  const isNewer = new Set(newer.flatMap((paths) => paths ?? []));
  return there.filter((path) => !isNewer.has(path));
}

/** The project's files of which two versions wait to be joined, as after a stash that didn't fit. They hold both. */
export const unmergedFiles = (repository: Repository): Promise<string[]> =>
  gitFields(repository, ['diff', '--name-only', '--diff-filter=U', '--relative', '-z']).catch(otherwise([]));

/** Whether any branch, here or on a remote, still leads to a commit. */
export async function isOnBranch(repository: Repository, commit: string): Promise<boolean> {
  const list = ['for-each-ref', '--count=1', '--contains', commit, 'refs/heads', 'refs/remotes'];
  return (await git(repository, list).catch(otherwise(''))) !== '';
}

/** As the file would lie on the disk; null for one that the commit lacks. The path is the project's. */
export async function committedText(repository: Repository, path: string, commit = 'HEAD'): Promise<string | null> {
  const bytes = await gitBytes(repository, ['cat-file', '--filters', `${commit}:./${path}`]).catch(otherwise(null));
  return bytes?.toString('utf8') ?? null;
}

/** What git itself holds of some of the project's files, by their paths, for a thousand as fast as for one. */
export async function readCommitted(
  repository: Repository,
  commit: string,
  paths: ReadonlySet<string>,
): Promise<Map<string, Content>> {
  const entries = await gitFields(repository, ['ls-tree', '-r', '-l', '-z', commit, '--', '.']).catch(otherwise([]));
  const sizes = new Map<string, number>();
  const names = new Map<string, string>();
  for (const entry of entries) {
    const [, name = '', size = '', path = ''] = /^\d+ blob (\S+) +(\d+)\t(.*)$/s.exec(entry) ?? [];
    if (!paths.has(path) || Number(size) > MOST_BYTES) continue;
    sizes.set(name, Number(size));
    names.set(path, name);
  }
  const contents = new Map<string, Content>();
  let batch: string[] = [];
  let length = 0;
  const readBatch = async () => {
    const bytes = await gitBytes(repository, ['show', '--no-textconv', ...batch]).catch(otherwise(null));
    let start = 0;
    for (const name of bytes ? batch : []) {
      const end = start + (sizes.get(name) ?? 0);
      contents.set(name, contentFrom((bytes as Buffer).subarray(start, end)));
      start = end;
    }
    [batch, length] = [[], 0];
  };
  for (const [name, size] of sizes) {
    if (batch.length === MOST_NAMES || length + size > MOST_BYTES) await readBatch();
    batch.push(name);
    length += size;
  }
  if (batch.length > 0) await readBatch();
  return new Map(
    [...names].flatMap(([path, name]) => (contents.has(name) ? [[path, contents.get(name) as Content]] : [])),
  );
}

/** Tells of a content whether some file of the project was committed with it. */
export async function committedContents(repository: Repository): Promise<(content: Content) => boolean> {
  const entries = await gitFields(repository, ['ls-tree', '-r', '-z', 'HEAD', '--', '.']).catch(otherwise([]));
  const objects = new Set(entries.map((entry) => entry.split(/\s/, 3)[2]));
  const length = entries[0]?.split(/\s/, 3)[2]?.length ?? 0;
  const isThere = (content: Content) => objects.has(nameOfContent(content, length));
  // Texts come with bare line feeds, whatever the file has.
  return (content) => isThere(content) || (typeof content === 'string' && isThere(content.replaceAll('\n', '\r\n')));
}

/** What git calls a content. Its names are of one length in each repository. */
function nameOfContent(content: Content, length: number): string {
  const bytes = Buffer.from(content);
  return createHash(length > 40 ? 'sha256' : 'sha1')
    .update(`blob ${bytes.length}\0`)
    .update(bytes)
    .digest('hex');
}
