import { lstat, mkdir, readdir } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { inTurn } from '../files/atomic-file.ts';
import { passOver } from '../files/expected-failure.ts';
import { flushFolders, flushTree } from '../files/flush.ts';
import { inTemporaryFolder, isFolder, moveFolder } from '../files/folders.ts';
import { rename, rm } from '../files/held-files.ts';
import { extractZipSecurely } from './secure-archive.ts';

/** What a folder holds, or null when it is nothing of this kind. Its name may have to serve as an id. */
type Read<Found> = (folder: string, name: string) => Promise<Found | null>;
type Named = { id: string; name: string };

/** What an archive can bring: a plugin or a skill. */
export interface Installable<Found extends Named> {
  kind: 'plugin' | 'skill';
  /** Holds a folder for each one installed. */
  home: string;
  read: Read<Found>;
  /** Says what an archive has to hold. */
  refusal: string;
  /** Fails when the one must not take the place of the other, although their ids are equal. */
  checkSuccession?: (found: Found, earlier: Found) => void;
}

/** Ends an install that the user has to agree to first. */
export class Unasked<Question extends object> extends Error {
  readonly question: Question;
  constructor(question: Question) {
    super('The user has to agree to this install first.');
    this.question = question;
  }
}

/** A folder in the home itself, where moving is one step. It is never taken for an installed one. */
const WORK = '.installing';
/** What Apple's archiver adds beside the folder that the user chose. */
const NOT_CONTENT = ['__MACOSX'];

/**
 * Puts what an archive holds in the place of its earlier copy. If that fails, or is cut short, the earlier copy is as
 * it was. `prepare` comes last before the two change places: it may refuse, end what runs in the earlier one, and put
 * more into the folder that arrives.
 */
export async function installArchive<Found extends Named>(
  archive: string,
  installable: Installable<Found>,
  prepare: (found: Found, folders: { arriving: string; earlier: string }) => Promise<void>,
): Promise<Found> {
  const { kind, home } = installable;
  await mkdir(home, { recursive: true, mode: 0o700 });
  return inTemporaryFolder(`ds-${kind}-`, async (unpacked) => {
    await extractZipSecurely(archive, unpacked);
    const { folder, found } = await findIn(unpacked, basename(archive, extname(archive)), installable);
    const { id } = found;
    await inTurn(join(home, WORK), async () => {
      await tidyUp(home);
      await refuseToLose(found, installable);
      const arriving = join(home, WORK, 'arriving');
      await mkdir(join(home, WORK, 'earlier'), { recursive: true });
      try {
        await moveFolder(folder, arriving);
        await prepare(found, { arriving, earlier: join(home, id) });
        await flushTree(arriving);
        await rename(join(home, id), join(home, WORK, 'earlier', id)).catch(passOver('ENOENT'));
        await rename(arriving, join(home, id));
        await flushFolders([home]);
      } finally {
        await tidyUp(home);
      }
    });
    return found;
  });
}

/** What is installed in a home. Puts back first what an install had taken away when the studio was killed. */
export async function readHome<Found>(home: string, read: Read<Found>): Promise<Installed<Found>[]> {
  await mkdir(home, { recursive: true, mode: 0o700 });
  await inTurn(join(home, WORK), () => tidyUp(home)).catch((error) =>
    console.error(`[${basename(home)}] interrupted install:`, error),
  );
  return installedIn(home, read).catch(() => []);
}

interface Installed<Found> {
  folder: string;
  found: Found;
}

async function installedIn<Found>(home: string, read: Read<Found>): Promise<Installed<Found>[]> {
  const installed: Installed<Found>[] = [];
  for (const name of await readdir(home)) {
    const folder = join(home, name);
    const found = (await isFolder(folder)) && (await read(folder, name));
    if (found) installed.push({ folder, found });
  }
  return installed;
}

/** At the archive's root, or in its single folder. */
async function findIn<Found extends Named>(
  unpacked: string,
  archiveName: string,
  { read, refusal }: Installable<Found>,
) {
  const atRoot = await read(unpacked, archiveName);
  const entries = await readdir(unpacked, { withFileTypes: true });
  const folders = entries.filter((entry) => entry.isDirectory() && !NOT_CONTENT.includes(entry.name));
  const [single] = folders.length === 1 ? folders : [];
  const folder = atRoot || !single ? unpacked : join(unpacked, single.name);
  const found = atRoot ?? (single ? await read(folder, single.name) : null);
  if (!found || !isPlainName(found.id)) throw new Error(refusal);
  return { folder, found };
}

/** Can name a folder in the home. */
export function isPlainName(id: string): boolean {
  return id !== '' && !['.', '..', WORK].includes(id) && !/[/\\]/.test(id);
}

/** Folders may have any name, and what is in them may be the user's own work. */
async function refuseToLose<Found extends Named>(found: Found, installable: Installable<Found>): Promise<void> {
  const { kind, home, read, checkSuccession } = installable;
  const { id } = found;
  for (const { folder, found: other } of await installedIn(home, read)) {
    const name = basename(folder);
    if (other.id === id && name !== id) {
      throw new Error(
        `The ${kind} "${id}" is already installed in the folder "${name}". Move that folder out of ${home}, then install again.`,
      );
    }
    if (other.id !== id && name === id) {
      throw new Error(
        `The folder "${id}" in ${home} holds another ${kind}, "${other.name}". Rename that folder, then install again.`,
      );
    }
    if (other.id === id) checkSuccession?.(found, other);
  }
}

async function tidyUp(home: string): Promise<void> {
  const earlier = join(home, WORK, 'earlier');
  for (const id of await readdir(earlier).catch(() => [])) {
    const isReplaced = await lstat(join(home, id)).catch(() => null);
    if (!isReplaced) await rename(join(earlier, id), join(home, id));
  }
  await rm(join(home, WORK), { recursive: true, force: true }).catch(() => {});
}
