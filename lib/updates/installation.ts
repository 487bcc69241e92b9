import {
  closeSync,
  existsSync,
  fsyncSync,
  mkdtempSync,
  openSync,
  readFileSync,
  realpathSync,
  rmdirSync,
  writeSync,
} from 'node:fs';
import { mkdir, readdir, statfs, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { extract } from 'tar';
import { isRecord } from '../../common/values/records.ts';
import { readTextFile } from '../files/atomic-file.ts';
import { flushFolders, flushTree } from '../files/flush.ts';
import { rename, renameSync, rm } from '../files/held-files.ts';
import { readJsonLeniently } from '../files/json-file.ts';
import { runningFolders } from './running-versions.ts';

/** Names the version that the next start runs. */
const POINTER = 'current';
/** Holds the digest of the archive that a version came from; written last, so a version that has it is whole. */
const ORIGIN = '.archive';
/** The running number of the newest statement that a feed has made here. */
const STATEMENT = 'newest-statement';
/** The version to go back to, until the newest has shown that it starts. With the next, `main/version-before.mjs` has it too. */
const BEFORE = 'version-before';
/** Holds the digest of the archive whose version failed at its start. */
const FAILED = 'failed-archive';
/** Followed by the id of the process that fetches into it, since several users may share an installation. */
const INCOMING = '.incoming-';
/** On its way out. On Windows the move fails for a version that somebody runs. */
const OUTGOING = '.outgoing-';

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
    return this.read(POINTER)?.trim() ?? null;
  }

  get launcher(): string {
    return join(this.root, process.platform === 'win32' ? 'corvalen.cmd' : 'corvalen');
  }

  /** An administrator's installation can't be changed by those who use it. Only the attempt tells, on every system. */
  get isWritable(): boolean {
    try {
      for (const folder of [this.root, this.versions]) rmdirSync(mkdtempSync(join(folder, '.writable-')));
      return true;
    } catch (error) {
      // A full disk is no matter of rights.
      return !['EACCES', 'EPERM', 'EROFS'].includes((error as NodeJS.ErrnoException).code ?? '');
    }
  }

  /** 0 until a feed with a running number was seen. */
  newestStatement(): number {
    return Number(this.read(STATEMENT)) || 0;
  }

  rememberStatement(number: number): void {
    this.replace(STATEMENT, String(number));
  }

  /** Fails where an update would fill the disk. */
  async requireSpace(bytes: number): Promise<void> {
    const { bavail, bsize } = await statfs(this.versions);
    const free = bavail * bsize;
    if (free >= bytes) return;
    throw new Error(
      `The update needs ${megabytes(bytes)} on the disk of ${this.root}, where ${megabytes(free)} are free. Free some and check again.`,
    );
  }

  /** Whether a version from this very archive lies ready. */
  async has(version: string, sha512: string): Promise<boolean> {
    return (await readTextFile(join(this.versions, version, ORIGIN))) === sha512;
  }

  /** Whether the version from this very archive failed at its start here. */
  async hasFailed(sha512: string): Promise<boolean> {
    return (await readTextFile(join(this.root, FAILED))) === sha512;
  }

  /** An empty folder for a version that is on its way. */
  async prepareIncoming(): Promise<string> {
    await this.clearIncoming();
    await mkdir(this.incoming, { recursive: true });
    return this.incoming;
  }

  /** Whatever is left of a version that was on its way. */
  async clearIncoming(): Promise<void> {
    await rm(this.incoming, { recursive: true, force: true });
  }

  /** Removes what updates left that were broken off, unless somebody is still at it. */
  async tidy(): Promise<void> {
    const names = await readdir(this.versions);
    const left = names.filter((name) => name.startsWith('.') && !isAlive(Number(name.split('-')[1])));
    await Promise.all(left.map((name) => rm(join(this.versions, name), { recursive: true, force: true })));
  }

  private get incoming(): string {
    return join(this.versions, INCOMING + process.pid);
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
    // Another user's copy may have been faster.
    if (await this.has(version, sha512)) return;
    if ((await this.remove([version])).length > 0) {
      throw new Error(`Version ${version} is in use in another build. It is replaced once nobody runs it.`);
    }
    // The next start may run it, also after a power cut.
    await flushTree(folder);
    await rename(folder, join(this.versions, version));
    await flushFolders([this.versions]);
  }

  /** Without a wait, since the application may be about to end. The version before is one that has started here. */
  activate(version: string, before: string): void {
    this.replace(BEFORE, before);
    this.replace(POINTER, `${version}\n`);
  }

  /** Whether an update hasn't shown yet that it starts, and gives way to the version before if it fails. */
  isOnTrial(version: string): boolean {
    return this.current() === version && existsSync(join(this.root, BEFORE));
  }

  /** A version that runs needs no way back. */
  async keep(version: string): Promise<void> {
    if (this.isOnTrial(version)) await rm(join(this.root, BEFORE), { force: true });
  }

  /**
   * The version that the next start runs stays too: it may have been installed while this one was on its way. So does
   * any that somebody runs.
   */
  async removeAllBut(kept: string[]): Promise<void> {
    const names = await readdir(this.versions);
    const next = this.current();
    await this.remove(names.filter((name) => !name.startsWith('.') && name !== next && !kept.includes(name)));
  }

  /** Answers those that stay because somebody runs them. */
  private async remove(names: string[]): Promise<string[]> {
    // As their processes name them.
    const versions = realpathSync(this.versions);
    const running = await runningFolders(names.map((name) => join(versions, name)));
    const stay = await Promise.all(
      names.map(async (name) => {
        const folder = join(versions, name);
        if (running.includes(folder)) return [name];
        const outgoing = join(versions, `${OUTGOING}${process.pid}-${name}`);
        try {
          await rename(folder, outgoing);
        } catch (error) {
          return (error as NodeJS.ErrnoException).code === 'ENOENT' ? [] : [name];
        }
        await rm(outgoing, { recursive: true, force: true });
        return [];
      }),
    );
    return stay.flat();
  }

  private read(name: string): string | null {
    try {
      return readFileSync(join(this.root, name), 'utf8');
    } catch {
      return null;
    }
  }

  private replace(name: string, text: string): void {
    const file = join(this.root, name);
    const next = openSync(`${file}.tmp`, 'w');
    writeSync(next, text);
    fsyncSync(next);
    closeSync(next);
    renameSync(`${file}.tmp`, file);
  }
}

function isAlive(processId: number): boolean {
  if (!processId) return false;
  try {
    process.kill(processId, 0);
    return true;
  } catch (error) {
    // Another user's.
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

function megabytes(bytes: number): string {
  return `${Math.ceil(bytes / 1_000_000).toLocaleString('en')} MB`;
}
