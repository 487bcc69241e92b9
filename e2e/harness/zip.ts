import { writeFile } from 'node:fs/promises';
import { crc32 } from 'node:zlib';

export interface ZipEntry {
  name: string;
  content?: string;
  /** With the file type, as 0o100644; none when left out. */
  mode?: number;
  /** General-purpose bits. */
  flags?: number;
  /** Declared in place of the real size. */
  size?: number;
  /** In place of the real one. */
  checksum?: number;
}

/** Writes an archive by hand, since no honest tool makes the ones that matter. Entries are stored as they are. */
export async function writeZip(path: string, entries: ZipEntry[]): Promise<string> {
  const bodies: Buffer[] = [];
  const directory: Buffer[] = [];
  let offset = 0;
  for (const { name, content = '', mode = 0, flags = 0, ...declared } of entries) {
    const data = Buffer.from(content);
    const { size = data.length, checksum = crc32(data) } = declared;
    const nameBytes = Buffer.from(name);
    // Version, bits (names are UTF-8), method, time and date; checksum and sizes; lengths of the name and of extras.
    const common = Buffer.alloc(26);
    common.writeUInt16LE(20, 0);
    common.writeUInt16LE(flags | 0x800, 2);
    common.writeUInt32LE(checksum, 10);
    // Encrypting puts 12 bytes in front.
    common.writeUInt32LE(size + (flags & 1 ? 12 : 0), 14);
    common.writeUInt32LE(size, 18);
    common.writeUInt16LE(nameBytes.length, 22);
    const local = Buffer.concat([Buffer.from('PK\x03\x04'), common, nameBytes, data]);
    const rest = Buffer.alloc(14);
    rest.writeUInt32LE((mode << 16) >>> 0, 6);
    rest.writeUInt32LE(offset, 10);
    directory.push(Buffer.from('PK\x01\x02'), Buffer.from([20, 3]), common, rest, nameBytes);
    bodies.push(local);
    offset += local.length;
  }
  const listing = Buffer.concat(directory);
  const end = Buffer.alloc(18);
  end.writeUInt16LE(entries.length, 4);
  end.writeUInt16LE(entries.length, 6);
  end.writeUInt32LE(listing.length, 8);
  end.writeUInt32LE(offset, 12);
  await writeFile(path, Buffer.concat([...bodies, listing, Buffer.from('PK\x05\x06'), end]));
  return path;
}

/** A whole folder as an archive, by its files' names. */
export function zipOf(path: string, files: Record<string, string | object>): Promise<string> {
  return writeZip(
    path,
    Object.entries(files).map(([name, content]) => ({
      name,
      content: typeof content === 'string' ? content : JSON.stringify(content),
    })),
  );
}
