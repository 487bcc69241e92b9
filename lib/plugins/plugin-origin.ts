import { copyFile, link, lstat, mkdir, readdir, readlink, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { readTextFile } from '../files/atomic-file.ts';
import { passOver } from '../files/expected-failure.ts';
import { rm } from '../files/held-files.ts';
import { portableRelative } from '../files/portable-path.ts';

/** Lies in the folder of a plugin that came in an archive. */
const NOTE = '.installed.json';
/** What npm made for the earlier version gives way to what the new one brings. */
const OF_NPM = ['node_modules', 'package-lock.json'];

/** An entry of a catalogue, by the catalogue's address. */
export interface CatalogueOffer {
  catalogue: string;
  id: string;
}

export interface PluginOrigin {
  /** Null for an archive from the disk. */
  offer: CatalogueOffer | null;
  /** What the archive brought. All else in the folder is the plugin's own work, its packages, or its user's. */
  files: string[];
}

/** Null for a plugin that was put there by hand, or before origins were noted. */
export async function readOrigin(folder: string): Promise<PluginOrigin | null> {
  try {
    const noted: unknown = JSON.parse((await readTextFile(join(folder, NOTE))) ?? 'null');
    if (!isRecord(noted) || !Array.isArray(noted.files)) return null;
    const { catalogue, id } = fieldsOf(noted.offer);
    return {
      offer: catalogue ? { catalogue: String(catalogue), id: String(id) } : null,
      files: noted.files.map(String),
    };
  } catch {
    return null;
  }
}

/** Has to come before anything else is put beside the archive's files. */
export async function noteOrigin(folder: string, offer: CatalogueOffer | null, kept: readonly string[]): Promise<void> {
  const path = join(folder, NOTE);
  // An archive's own would speak for itself.
  await rm(path, { recursive: true, force: true });
  const files = (await filesIn(folder)).filter((file) => !kept.includes(file));
  await writeFile(path, JSON.stringify({ offer, files } satisfies PluginOrigin));
}

/** What an update leaves as it is: all that the earlier archive didn't bring, or, when nobody knows, what is new to the next. */
export async function keptFiles(earlier: string, arriving: string): Promise<string[]> {
  // A linked folder is somebody's workshop, which stays where it is.
  if (!(await lstat(earlier).catch(passOver('ENOENT')))?.isDirectory()) return [];
  const origin = await readOrigin(earlier);
  const arrived = new Set(await filesIn(arriving));
  const folders = new Set([...arrived].flatMap(foldersOf));
  const brought = new Set([NOTE, ...(origin?.files ?? arrived)]);
  const renewed = OF_NPM.filter((name) => arrived.has(name) || folders.has(name));
  return (await filesIn(earlier)).filter((file) => {
    const around = foldersOf(file);
    // A file and a folder can't have one name.
    if (brought.has(file) || folders.has(file) || around.some((folder) => arrived.has(folder))) return false;
    return !renewed.includes(around[0] ?? file);
  });
}

/** From the outermost in. */
function foldersOf(file: string): string[] {
  return [...file.matchAll(/\//g)].map(({ index }) => file.slice(0, index));
}

/** The earlier folder keeps its files too, until the new one is in its place. */
export async function takeAlong(files: readonly string[], earlier: string, arriving: string): Promise<void> {
  const folders = new Set<string>();
  for (const file of files) {
    const [from, to] = [join(earlier, file), join(arriving, file)];
    const folder = dirname(to);
    if (!folders.has(folder)) await mkdir(folder, { recursive: true });
    folders.add(folder);
    await rm(to, { force: true });
    const target = await readlink(from).catch(() => null);
    if (target !== null) await symlink(target, to);
    // Costs no time and no space. Some disks know no second name for a file.
    else await link(from, to).catch(() => copyFile(from, to));
  }
}

/** With "/" in their paths; links are files, and an empty folder is nothing. */
export async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile() || entry.isSymbolicLink())
    .map((entry) => portableRelative(folder, join(entry.parentPath, entry.name)));
}
