/**
 * What the studio itself has written into a project's files since its sync last looked at them. Nothing else tells a change
 * that brings back older values from files that git has put there.
 */
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { jsonRecord } from '../../common/text/json-text.ts';
import { mergeChange } from '../../common/values/merge-change.ts';
import { passOver } from './expected-failure.ts';
import { isBelow, portableRelative } from './portable-path.ts';

export interface OwnSave {
  /** In the project. */
  path: string;
  /** What the file held before the studio's changes, and what others have put into it meanwhile; null without a file. */
  from: string | null;
  to: string;
}

/** The nearest folder, from this one upwards, that holds something of the name. */
export function folderWith(name: string, folder: string): string | null {
  if (existsSync(join(folder, name))) return folder;
  const above = dirname(folder);
  return above === folder ? null : folderWith(name, above);
}

/** Belongs before the write, in the file's turn: a crash in between leaves a note that fits no file. */
export async function noteOwnSave(file: string, to: string | Uint8Array): Promise<void> {
  if (typeof to !== 'string') return;
  const path = resolve(file);
  const projectRoot = folderWith(join('.corvalen', 'sync.json'), dirname(path));
  if (projectRoot === null || isBelow(join(projectRoot, '.corvalen'), path)) return;
  if (folderWith('.git', projectRoot) === null) return;
  const now = (await readFile(path, 'utf8').catch(passOver('ENOENT'))) ?? null;
  if (now === to) return;
  const inProject = portableRelative(projectRoot, path);
  const note = noteOf(projectRoot, inProject);
  const before = readSave(note);
  const save: OwnSave = { path: inProject, from: before ? withOthers(before, now) : now, to };
  await mkdir(dirname(note), { recursive: true });
  await writeFile(note, JSON.stringify(save), { mode: 0o600 });
}

export async function ownSaves(projectRoot: string): Promise<OwnSave[]> {
  const folder = savesFolder(projectRoot);
  const names = (await readdir(folder).catch(passOver('ENOENT'))) ?? [];
  return names.flatMap((name) => readSave(join(folder, name)) ?? []);
}

/** For notes that a look has read and needs no more. What was saved again since then stays. */
export function forgetOwnSaves(projectRoot: string, saves: readonly OwnSave[]): void {
  for (const { path, to } of saves) {
    const note = noteOf(projectRoot, path);
    if (readSave(note)?.to !== to) continue;
    try {
      rmSync(note);
    } catch {
      // On Windows, while another program reads it. The next look forgets it.
    }
  }
}

const savesFolder = (projectRoot: string) => join(projectRoot, '.corvalen', 'saves');

const noteOf = (projectRoot: string, path: string) =>
  join(savesFolder(projectRoot), `${createHash('sha256').update(path).digest('hex').slice(0, 24)}.json`);

function readSave(note: string): OwnSave | null {
  try {
    const { path, from, to } = jsonRecord(readFileSync(note, 'utf8')) ?? {};
    const isSave = typeof path === 'string' && (from === null || typeof from === 'string') && typeof to === 'string';
    return isSave ? { path, from, to } : null;
  } catch {
    return null;
  }
}

/** What lay there before the studio's changes, with the changes that others have made after them. */
function withOthers({ from, to }: OwnSave, now: string | null): string | null {
  if (now === to) return from;
  if (now === null || from === null) return now;
  const [before, own, all] = [from, to, now].map(jsonRecord);
  // Of any other text, nobody can say whose part is whose.
  return before && own && all ? JSON.stringify(mergeChange(own, all, before)) : now;
}
