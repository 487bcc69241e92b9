import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { crc32 } from 'node:zlib';
import { type Entry, getFileNameLowLevel, openPromise, type ZipFile } from 'yauzl';
import { resolveAndValidatePath } from '../files/resolve-inside.ts';

const MEBIBYTE = 1024 * 1024;
export const MAX_ENTRIES = 10_000;
export const MAX_ENTRY_BYTES = 100 * MEBIBYTE;
export const MAX_ARCHIVE_BYTES = 500 * MEBIBYTE;

const FOLDER_MODE = 0o700;
const OWN_FILE_MODE = 0o600;
/** What a file's own mode may add: running it, and reading it for others. */
const CARRIED_MODE = 0o155;
/** Unix file types in the upper four bits of a mode. Archives of other systems name none. */
const PLAIN_TYPES = [0o00, 0o04, 0o10];

/**
 * Unpacks an archive from outside into an existing folder. On a failure nothing more is written; what was written
 * before it stays, for the caller to remove with the folder.
 */
export async function extractZipSecurely(archive: string, destination: string): Promise<void> {
  // Names come as they are stored: the reader's own check would refuse every "..", also one that stays inside.
  const zip = await openPromise(archive, { decodeStrings: false });
  // It may still report a failure to close.
  zip.on('error', () => {});
  const folders = new Set<string>();
  let count = 0;
  let total = 0;
  for await (const entry of zip.eachEntry()) {
    count += 1;
    total += entry.uncompressedSize;
    if (count > MAX_ENTRIES || entry.uncompressedSize > MAX_ENTRY_BYTES || total > MAX_ARCHIVE_BYTES) {
      throw new Error('Zip archive exceeds the safe extraction limit.');
    }
    const name = getFileNameLowLevel(entry.generalPurposeBitFlag, entry.fileNameRaw, entry.extraFields, true);
    if (entry.isEncrypted()) throw new Error(`Encrypted zip entry ${name} is not supported.`);
    const target = validatedEntryPath(destination, name, entry.externalFileAttributes);
    const isFolder = name.endsWith('/');
    const folder = isFolder ? target : dirname(target);
    // Thousands of files lie in a few folders.
    if (!folders.has(folder)) await mkdir(folder, { recursive: true, mode: FOLDER_MODE });
    folders.add(folder);
    if (!isFolder) await writeEntry(zip, entry, name, target);
  }
}

/** The absolute path of an entry, which has to be a file or a folder inside the destination. */
export function validatedEntryPath(destination: string, name: string, externalAttributes: number): string {
  if (!PLAIN_TYPES.includes(unixMode(externalAttributes) >>> 12)) {
    throw new Error(`Zip entry ${name} is a link or unsupported file type.`);
  }
  const target = resolveAndValidatePath(name, destination);
  if (target === null) throw new Error(`Zip entry ${name} escapes the extraction directory.`);
  return target;
}

async function writeEntry(zip: ZipFile, entry: Entry, name: string, target: string): Promise<void> {
  const content = await zip.openReadStreamPromise(entry);
  const mode = OWN_FILE_MODE | (unixMode(entry.externalFileAttributes) & CARRIED_MODE);
  let checksum = 0;
  const checked = async function* (bytes: AsyncIterable<Buffer>) {
    for await (const chunk of bytes) {
      checksum = crc32(chunk, checksum);
      yield chunk;
    }
  };
  const damaged = (reason = '') => new Error(`Zip entry ${name} is damaged${reason}. Download the archive again.`);
  await pipeline(content, checked, createWriteStream(target, { flags: 'wx', mode })).catch((error) => {
    throw error.code?.startsWith('Z_') ? damaged(` (${error.message})`) : error;
  });
  // The reader itself compares only the sizes.
  if (checksum !== entry.crc32) throw damaged();
}

const unixMode = (externalAttributes: number) => externalAttributes >>> 16;
