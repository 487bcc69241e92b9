import { closeSync, fsyncSync, openSync, readFileSync, renameSync, writeSync } from 'node:fs';
import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { extract } from 'tar';
import { isRecord } from '../../common/values/records.ts';
import { readTextFile } from '../files/atomic-file.ts';
import { readJsonLeniently } from '../files/json-file.ts';

/** Names the version that the next start runs. */
const POINTER = 'current';
/** Holds the digest of the archive that a version came from; written last, so a version that has it is whole. */
const ORIGIN = '.archive';

/**
 * An installation is a folder with `versions/<version>`, the pointer `current` and a launcher that follows it. A
 * version is complete before the pointer names it, so that there is always one that starts.
 */
export class Installation {
  readonly root: string;
  private readonly versions: string;

  /** Null for a release that lies outside an installation. */
  static around(applicationRoot: string): Installation | null {
    const versions = dirname(applicationRoot);
    const installation = new Installation(dirname(versions));
    return basename(versions) === 'versions' && installation.current() !== null ? installation : null;
  }

  constructor(root: string) {
    this.root = root;
    this.versions = join(root, 'versions');
  }

  current(): string | null {
    try {
      return readFileSync(join(this.root, POINTER), 'utf8').trim();
    } catch {
      return null;
    }
  }

  get launcher(): string {
    return join(this.root, process.platform === 'win32' ? 'corvalen.cmd' : 'corvalen');
  }

  /** Whether a version from this very archive lies ready. */
  async has(version: string, sha512: string): Promise<boolean> {
    return (await readTextFile(join(this.versions, version, ORIGIN))) === sha512;
  }

  /** An empty folder for a version that is on its way. What an interrupted one left is gone. */
  async prepareIncoming(): Promise<string> {
    const incoming = join(this.versions, '.incoming');
    await rm(incoming, { recursive: true, force: true });
    await mkdir(incoming, { recursive: true });
    return incoming;
  }

  /** Unpacks a verified archive beside the running version. */
  async add(version: string, sha512: string, archive: string): Promise<void> {
    const folder = join(dirname(archive), 'release');
    await mkdir(folder);
    await extract({ file: archive, cwd: folder, strict: true, preserveOwner: false });
    const manifest = await readJsonLeniently(join(folder, 'package.json'));
    if (!isRecord(manifest) || manifest.version !== version) {
      throw new Error(`The downloaded release is not version ${version}.`);
    }
    await writeFile(join(folder, ORIGIN), sha512);
    const target = join(this.versions, version);
    await rm(target, { recursive: true, force: true });
    await rename(folder, target);
  }

  /** Without a wait, since the application may be about to end. */
  activate(version: string): void {
    const pointer = join(this.root, POINTER);
    const next = openSync(`${pointer}.tmp`, 'w');
    writeSync(next, `${version}\n`);
    fsyncSync(next);
    closeSync(next);
    renameSync(`${pointer}.tmp`, pointer);
  }

  /** The version that the next start runs stays too: it may have been installed while this one was on its way. */
  async removeAllBut(kept: string[]): Promise<void> {
    const names = await readdir(this.versions);
    const next = this.current();
    const old = names.filter((name) => name !== next && !kept.includes(name));
    await Promise.all(old.map((name) => rm(join(this.versions, name), { recursive: true, force: true })));
  }
}
