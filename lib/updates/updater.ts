import { spawn } from 'node:child_process';
import { join } from 'node:path';
import type { UpdateInfo, UpdaterEvent } from '../../common/desktop/updates.ts';
import { failureText } from '../../common/text/failure-text.ts';
import { spawnArguments } from '../process/command-interpreter.ts';
import { download } from './download.ts';
import type { Installation } from './installation.ts';
import { type FeedSettings, readFeed, type SignedRelease } from './release-feed.ts';

const NOT_REACHED = 'The release feed could not be reached. Check your internet connection.';

export interface UpdaterOptions {
  /** The running one. Any other that the feed names is an update, an older one too. */
  version: string;
  feed: FeedSettings;
  installation: Installation;
  log: (line: string) => void;
}

/** A release unpacked, in archives, for feeds that don't say. */
const UNPACKED_ARCHIVES = 6;

/** Fetches the feed's release in the background and installs it when the application quits. */
export class Updater {
  /** Hears of everything, whoever asked for the check. */
  onEvent: (event: UpdaterEvent) => void = () => {};
  private readonly options: UpdaterOptions;
  private checking: Promise<UpdateInfo> | null = null;
  private fetching: Promise<void> | null = null;
  /** Complete on disk. */
  private ready: string | null = null;
  /** The feed names the running version again. */
  private isWithdrawn = false;
  private startsAgain = false;

  constructor(options: UpdaterOptions) {
    this.options = options;
  }

  /** Resolves with the feed's release; an update's download goes on. */
  check(): Promise<UpdateInfo> {
    this.checking ??= this.readRelease().finally(() => {
      this.checking = null;
    });
    return this.checking;
  }

  /** Resolves when no download is under way. */
  async settled(): Promise<void> {
    await this.fetching;
  }

  /** Whether there is something to restart into. */
  restartAfterQuit(): boolean {
    this.options.log(`Restarting from version ${this.options.version} to install the update`);
    this.startsAgain = this.ready !== null;
    return this.startsAgain;
  }

  /** Lets the next start run the downloaded version. */
  install(): void {
    if (this.ready === null) return;
    try {
      this.options.installation.activate(this.ready, this.options.version);
      this.options.log(`Installed version ${this.ready}`);
    } catch (error) {
      this.options.log(`Version ${this.ready} was not installed: ${(error as Error).message}`);
    }
  }

  /** The last step of quitting: before it, the new start would find this one still running. */
  restart(): void {
    if (!this.startsAgain) return;
    const [program, args, options] = spawnArguments(this.options.installation.launcher, []);
    spawn(program, args, { ...options, detached: true, stdio: 'ignore', windowsHide: true })
      .on('error', (error) => this.options.log(`Could not start again: ${error.message}`))
      .unref();
  }

  private async readRelease(): Promise<UpdateInfo> {
    this.report({ type: 'checking' });
    try {
      const { statement, unpackedSize, ...release } = await readFeed(this.options.feed);
      this.requireNewest(statement);
      const { version } = release;
      this.isWithdrawn = version === this.options.version;
      if (this.isWithdrawn) {
        // The release that was downloaded has been withdrawn.
        this.ready = null;
        this.report({ type: 'not-available', version });
      } else {
        this.report({ type: 'available', version, releaseNotes: notesOf(release) });
        this.fetching ??= this.fetch(release, unpackedSize).finally(() => {
          this.fetching = null;
        });
      }
      return release;
    } catch (error) {
      throw this.fail(error);
    }
  }

  /** Whoever can answer in the feed's place has only old statements to show: the newest one seen here counts. */
  private requireNewest(statement: SignedRelease['statement'] = 0): void {
    const { installation, log } = this.options;
    const newest = installation.newestStatement();
    if (statement < newest) {
      throw new Error('The release feed answered with an old list of releases, which is not followed.');
    }
    if (statement === newest) return;
    try {
      installation.rememberStatement(statement);
    } catch (error) {
      log(`The feed's statement is not kept: ${(error as Error).message}`);
    }
  }

  private async fetch(release: UpdateInfo, unpackedSize?: number): Promise<void> {
    const { installation, feed } = this.options;
    const { version, files } = release;
    const file = files[0] as (typeof files)[0];
    try {
      if (await installation.hasFailed(file.sha512)) {
        throw new Error(`Version ${version} could not start here. This one stays until the next release.`);
      }
      if (!(await installation.has(version, file.sha512))) {
        // Another archive under the same version is about to take its place.
        if (this.ready === version) this.ready = null;
        await installation.requireSpace(file.size + (unpackedSize ?? file.size * UNPACKED_ARCHIVES));
        const incoming = await installation.prepareIncoming();
        const archive = join(incoming, 'archive');
        await download(file, archive, feed, this.onEvent);
        await installation.add(version, file.sha512, archive);
        await installation.clearIncoming();
      }
      if (this.isWithdrawn) return;
      this.ready = version;
      // Only now: until here a quit would have installed an earlier download.
      await installation
        .removeAllBut([version, this.options.version])
        .catch((error: Error) => this.options.log(`Older versions stay: ${error.message}`));
      this.report({ type: 'downloaded', version, releaseNotes: notesOf(release) });
    } catch (error) {
      // At once: a disk that it filled stands in the way of all other work.
      await installation.clearIncoming().catch(() => {});
      // A write that finds no room doesn't say where.
      this.fail(error instanceof Error ? Object.assign(error, { path: installation.root }) : error);
    }
  }

  private fail(cause: unknown): Error {
    // When a connection fails, Node only says "fetch failed" or "terminated".
    const error = cause instanceof TypeError ? new Error(NOT_REACHED, { cause }) : (cause as Error);
    this.report({ type: 'error', message: failureText(error) || String(error) });
    return error;
  }

  private report(event: UpdaterEvent): void {
    const { type, ...details } = event;
    const { version, message } = details as { version?: string; message?: string };
    this.options.log([type, version ?? message].filter(Boolean).join(': '));
    this.onEvent(event);
  }
}

function notesOf({ releaseNotes }: UpdateInfo): string | null {
  return typeof releaseNotes === 'string' ? releaseNotes : null;
}
