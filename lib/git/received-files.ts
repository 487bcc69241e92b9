/**
 * What has come into a project's files past git, as a teammate's work does with the sync. Until somebody commits it, git
 * has an older state, and would bring that back as if all that came since had been made here.
 */
import { createHash } from 'node:crypto';
import { appendFile, mkdir, readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { jsonRecord } from '../../common/text/json-text.ts';
import type { Content } from '../files/content.ts';
import { passOver } from '../files/expected-failure.ts';
import { rm } from '../files/held-files.ts';
import { portableRelative } from '../files/portable-path.ts';
import { checkedOut, isInRepository, listMoves, nameOfContent, readCheckedOut } from './committed-files.ts';
import { gitFields, openRepository, otherwise, type Repository } from './git-command.ts';

/** What a file becomes. Null for one that goes. */
interface ReceivedFile {
  path: string;
  content: Content | null;
}

/** What a token of a document becomes. Null for one that goes. */
export interface ReceivedToken {
  path: string;
  token: string;
  value: unknown;
  /** What gives way. */
  was?: unknown;
}

/** Their paths are in the project. */
export interface Received {
  files: ReadonlySet<string>;
  tokens: readonly ReceivedToken[];
  /** Whether a file held this before, and no longer does. */
  isFormer(content: Content): boolean;
  /** Whether a text was made of what is committed, and not of what has come: there is no trace of that. */
  isMadeWithout(path: string, text: string, committed: string): boolean;
}

const KEPT_MS = 30 * 24 * 60 * 60_000;
/** Longer texts are made by programs. */
const MOST_LINES = 2000;

/** Belongs before the write. The paths are absolute. */
export async function noteReceived(
  projectRoot: string,
  changes: readonly (ReceivedFile | ReceivedToken)[],
): Promise<void> {
  if (changes.length === 0 || !isInRepository(projectRoot)) return;
  const commit = readCheckedOut(projectRoot) ?? (await checkedOut(openRepository(projectRoot))).head;
  // The first commit is going to hold all that is here.
  if (commit === '') return;
  const folder = notesFolder(projectRoot);
  const nameOf = (content: Content | null) => content && nameOfContent(content, commit.length);
  const lines = changes.map(async (change) => {
    const path = portableRelative(projectRoot, change.path);
    if ('token' in change) return JSON.stringify({ ...change, path });
    const before = await readFile(change.path).catch(passOver('ENOENT', 'ENOTDIR'));
    const lines = typeof change.content === 'string' ? [...linesOf(change.content)] : [];
    return JSON.stringify({
      path,
      name: nameOf(change.content),
      was: before && nameOf(before),
      ...(lines.length <= MOST_LINES && { lines }),
    });
  });
  const notes = join(folder, commit);
  const isNew = (await stat(notes).catch(passOver('ENOENT'))) === undefined;
  if (isNew) await mkdir(folder, { recursive: true });
  await appendFile(notes, `${(await Promise.all(lines)).join('\n')}\n`, { mode: 0o600 });
  if (isNew) await forgetOld(folder);
}

/** What has come since the history of a commit. */
export async function receivedSince(repository: Repository, commit: string): Promise<Received> {
  const folder = notesFolder(repository.folder);
  const names = (await readdir(folder).catch(passOver('ENOENT'))) ?? [];
  const ages = new Map(
    await Promise.all(names.map(async (name) => [name, (await stat(join(folder, name))).mtimeMs] as const)),
  );
  const commits = names.toSorted((one, other) => (ages.get(one) ?? 0) - (ages.get(other) ?? 0));
  const received = commits.map(async (before) => {
    const [notes, steps] = await Promise.all([
      readFile(join(folder, before), 'utf8'),
      committedSince(repository, before, commit),
    ]);
    // A power cut may have left half a line.
    return notes.split('\n').flatMap((line) => {
      const note = jsonRecord(line) ?? {};
      const isRecorded = steps.some(
        ({ path, name, isMadeHere }) => path === note.path && (isMadeHere || name === note.name),
      );
      return isRecorded ? [] : [note];
    });
  });
  const notes = (await Promise.all(received)).flat();
  const contents = new Set(notes.flatMap(({ name, was }) => [name, was]));
  const latest = new Map(notes.map(({ path, lines }) => [path, Array.isArray(lines) ? new Set(lines) : null]));
  return {
    files: new Set(notes.flatMap(({ path, token }) => (typeof path === 'string' && token === undefined ? [path] : []))),
    tokens: notes.flatMap(({ path, token, value, was }) =>
      typeof path === 'string' && typeof token === 'string' ? [{ path, token, value, was }] : [],
    ),
    isFormer: (content) => contents.has(nameOfContent(content, commit.length)),
    isMadeWithout(path, text, committed) {
      const come = latest.get(path);
      if (!come) return false;
      const [now, before] = [linesOf(text), linesOf(committed)];
      const added = [...come].filter((line) => !before.has(line));
      const gone = [...before].filter((line) => !come.has(line));
      return (
        added.length + gone.length > 0 && !added.some((line) => now.has(line)) && gone.every((line) => now.has(line))
      );
    },
  };
}

interface CommittedFile {
  path: string;
  /** As git names its content; null for one that was removed. */
  name: string | null;
  /** The commit has taken the file as it lay here, with all that had come by then. */
  isMadeHere: boolean;
}

async function committedSince(repository: Repository, before: string, commit: string): Promise<CommittedFile[]> {
  // Merges count with all that they bring to their branch.
  const changes = ['--raw', '--no-abbrev', '--no-renames', '--relative', '--first-parent', '-m', '-z'];
  const list = ['log', '--format=%H', ...changes, `${before}..${commit}`, '--'];
  const fields = await gitFields(repository, list).catch(otherwise([]));
  if (fields.length === 0) return [];
  const moves = await listMoves(repository);
  const made = new Set(
    moves.flatMap((move) =>
      /^\S+ (checkout|reset|clone|.*Fast-forward)/i.test(move) ? [] : (move.split(' ')[0] ?? []),
    ),
  );
  const files: CommittedFile[] = [];
  let isMadeHere = false;
  for (let index = 0; index < fields.length; index += 1) {
    // "\n:100644 100644 <before> <after> M", then the path.
    const [, name] = /^\n?:\d+ \d+ \S+ (\S+) /.exec(fields[index] as string) ?? [];
    if (name === undefined) isMadeHere = made.has(fields[index] as string);
    else files.push({ path: fields[++index] as string, name: /^0+$/.test(name) ? null : name, isMadeHere });
  }
  return files;
}

const linesOf = (text: string): Set<string> =>
  new Set(text.split(/\r?\n/).map((line) => createHash('sha1').update(line).digest('base64').slice(0, 8)));

const notesFolder = (projectRoot: string) => join(projectRoot, '.corvalen', 'received');

async function forgetOld(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    const notes = join(folder, name);
    const found = await stat(notes).catch(passOver('ENOENT'));
    if (found && Date.now() - found.mtimeMs > KEPT_MS) await rm(notes, { force: true });
  }
}
