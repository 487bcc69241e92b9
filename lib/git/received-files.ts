/**
 * What has come into a project's files past git, as a teammate's work does with the sync. Until somebody commits it, git
 * has an older state, and would bring that back as if all that came since had been made here.
 */
import { createHash } from 'node:crypto';
import { appendFile, mkdir, readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { jsonRecord } from '../../common/text/json-text.ts';
import { withLineFeeds } from '../../common/text/line-ends.ts';
import { isRecord } from '../../common/values/records.ts';
import { type Content, contentFrom } from '../files/content.ts';
import { passOver } from '../files/expected-failure.ts';
import { rm } from '../files/held-files.ts';
import { takingPauses } from '../files/pauses.ts';
import { portableRelative } from '../files/portable-path.ts';
import { checkedOut, isInRepository, readCheckedOut } from './committed-files.ts';
import { openRepository } from './git-command.ts';

/** What a file becomes. Null for one that goes. */
interface ReceivedFile {
  path: string;
  content: Content | null;
}

/** What a token of a document becomes. Null for one that goes. */
interface ReceivedToken {
  path: string;
  token: string;
  value: unknown;
  /** What gives way. */
  was?: unknown;
}

/** A file as it was at one time, or a token. */
export interface State {
  /** Of a file a short name of its content. Null where there is none. */
  value: unknown;
  /** The names of a text's lines, one after the other. */
  lines?: string;
}

/** What a file or a token has become, and what gave way to that. Its path is in the project. */
export interface Received {
  path: string;
  token?: string;
  /** The one that was checked out. */
  commit: string;
  was?: State;
  is: State;
  /** Made here, of what had come. */
  isOwn?: true;
}

const KEPT_MS = 30 * 24 * 60 * 60_000;
/** Longer texts are made by programs. */
const MOST_LINES = 2000;
const NAME_LENGTH = 8;

/** Belongs before the write. The paths are absolute. */
export async function noteReceived(
  projectRoot: string,
  changes: readonly (ReceivedFile | ReceivedToken)[],
): Promise<void> {
  if (changes.length === 0 || !isInRepository(projectRoot)) return;
  const commit = readCheckedOut(projectRoot) ?? (await checkedOut(openRepository(projectRoot))).head;
  // The first commit is going to hold all that is here.
  if (commit === '') return;
  const notes = changes.map(async (change): Promise<Received> => {
    const path = portableRelative(projectRoot, change.path);
    if ('token' in change) {
      const { token, value, was = null } = change;
      return { path, token, commit, was: { value: was }, is: { value } };
    }
    const before = await readFile(change.path).catch(passOver('ENOENT', 'ENOTDIR'));
    return { path, commit, was: stateOf(before ? contentFrom(before) : null), is: stateOf(change.content) };
  });
  await keepReceived(projectRoot, await Promise.all(notes));
}

export async function keepReceived(projectRoot: string, received: readonly Received[]): Promise<void> {
  if (received.length === 0) return;
  const folder = notesFolder(projectRoot);
  const notes = join(folder, new Date().toISOString().slice(0, 10));
  const isNew = (await stat(notes).catch(passOver('ENOENT'))) === undefined;
  if (isNew) await mkdir(folder, { recursive: true });
  await appendFile(notes, received.map((one) => `${JSON.stringify(one)}\n`).join(''), { mode: 0o600 });
  if (isNew) await forgetOld(folder);
}

/** Of some files, the oldest first. */
export async function readReceived(projectRoot: string, paths: ReadonlySet<string>): Promise<Received[]> {
  if (paths.size === 0) return [];
  const folder = notesFolder(projectRoot);
  const days = (await readdir(folder).catch(passOver('ENOENT'))) ?? [];
  const received: Received[] = [];
  const pause = takingPauses();
  for (const day of days.sort()) {
    for (const line of (await readFile(join(folder, day), 'utf8')).split('\n')) {
      await pause();
      // Most are of other files, and long.
      const [, path] = /^\{"path":("(?:[^"\\]|\\.)*")/.exec(line) ?? [];
      if (path === undefined || !paths.has(JSON.parse(path))) continue;
      // A power cut may have left half a line.
      const note = jsonRecord(line);
      if (isRecord(note?.is)) received.push(note as unknown as Received);
    }
  }
  return received;
}

export function stateOf(content: Content | null): State {
  if (content === null) return { value: null };
  if (typeof content !== 'string') return { value: nameOf(content) };
  const text = withLineFeeds(content);
  const lines = new Set(text.split('\n'));
  return {
    value: nameOf(text),
    ...(lines.size <= MOST_LINES && { lines: [...lines].map(nameOf).join('') }),
  };
}

export const linesOf = ({ lines }: State): Set<string> | null =>
  lines === undefined ? null : new Set(lines.match(new RegExp(`.{${NAME_LENGTH}}`, 'g')));

const nameOf = (content: Content) => createHash('sha1').update(content).digest('base64').slice(0, NAME_LENGTH);

const notesFolder = (projectRoot: string) => join(projectRoot, '.corvalen', 'received');

async function forgetOld(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    const notes = join(folder, name);
    const found = await stat(notes).catch(passOver('ENOENT'));
    if (found && Date.now() - found.mtimeMs > KEPT_MS) await rm(notes, { force: true });
  }
}
