/*
 * Answers the file dialogs' requests to list a folder, create one or check whether a path exists.
 * Listing, checking and the final choice share one rule for turning a folder and a typed name into
 * a path. Failures that a user can understand are reworded, since the message is what the dialog
 * gets back.
 */
import { mkdir, readdir, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import type { DeskRequest, EntryView, FolderView, Place } from './page-protocol.ts';

/**
 * Puts 'file2' before 'file10' and ignores case and accents.
 */
const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

/** What the file dialogs ask while they are open. */
export function serveFolders(home: string): (request: DeskRequest) => Promise<unknown> {
  // The keys are the request names that the page sends, so both sides have to change together.
  const serve = { list: listFolder, createFolder, exists };
  return ({ name, argument }) => serve[name](argument, home);
}

/** The place's path; a name may be anything that the user typed. */
export function pathOf({ folder, name }: Place, home: string): string {
  const typed = name.trim();
  // A tilde means the home only when it stands alone or before a slash: '~/notes' leads into the
  // home, '~notes' stays a name.
  const expanded = /^~(?=$|[/\\])/.test(typed) ? join(home, typed.slice(1)) : typed;
  // A typed absolute path wins over the folder, and an empty name gives the folder itself.
  return resolve(folder || home, expanded);
}

async function listFolder(place: Place, home: string): Promise<FolderView> {
  const target = pathOf(place, home);
  const found = await stat(target).catch((error) => {
    throw explain(error, target);
  });
  // For a file, its folder is listed and the file comes back as the selected entry.
  const path = found.isDirectory() ? target : dirname(target);
  const names = await readdir(path, { withFileTypes: true }).catch((error) => {
    throw explain(error, path);
  });
  const entries = await Promise.all(
    names.map(async (entry): Promise<EntryView> => {
      // Follows links; one that leads nowhere is still shown.
      const details = await stat(join(path, entry.name)).catch(() => null);
      const isFolder = details?.isDirectory() ?? false;
      return { name: entry.name, isFolder, size: isFolder ? 0 : (details?.size ?? 0), modified: details?.mtimeMs ?? 0 };
    }),
  );
  // Folders first, then by name.
  entries.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || byName.compare(a.name, b.name));
  return {
    path,
    parent: dirname(path) === path ? null : dirname(path),
    entries,
    selected: path === target ? null : basename(target),
  };
}

async function createFolder({ folder, name }: Place): Promise<void> {
  // Keeps the new folder directly inside the one shown. The name is joined as it stands, so a
  // tilde isn't expanded here.
  if (/[/\\]/.test(name) || name === '.' || name === '..') throw new Error('A folder’s name can’t hold a slash.');
  const path = join(folder, name);
  await mkdir(path).catch((error) => {
    throw explain(error, path);
  });
}

async function exists(place: Place, home: string): Promise<'folder' | 'file' | null> {
  // Whatever makes stat fail counts as not there, a missing permission too.
  const found = await stat(pathOf(place, home)).catch(() => null);
  if (!found) return null;
  return found.isDirectory() ? 'folder' : 'file';
}

function explain(error: NodeJS.ErrnoException, path: string): Error {
  // The root has an empty base name, so its whole path is shown instead.
  const name = `“${basename(path) || path}”`;
  if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return new Error(`There is no ${name}.`);
  if (error.code === 'EACCES' || error.code === 'EPERM') return new Error(`You may not open ${name}.`);
  if (error.code === 'EEXIST') return new Error(`${name} already exists.`);
  return error;
}
