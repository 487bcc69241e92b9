import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import {
  MAX_STORYBOOK_LOGS,
  STORYBOOK_MISSING,
  type StorybookEvent,
  type StorybookState,
} from '../../common/canvas/storybook.ts';
import { mayMoveStorybook, portFromUrl } from '../../common/canvas/storybook-address.ts';
import { duplicateStories } from '../../common/canvas/storybook-log.ts';
import type { EventWindow } from '../../common/desktop/desktop-shell.ts';
import { conventionText } from '../../common/platforms/platform-conventions.ts';
import { requirePlatformId } from '../../common/platforms/platform-ids.ts';
import { PROGRAMS_WAIT } from '../../common/project/project-commands.ts';
import { rm } from '../files/held-files.ts';
import { platformLibraryDir, storybookCwd } from '../layout/library-root.ts';
import { readConventions } from '../layout/platform-context.ts';
import { type StorybookSettings, storybookSettings } from '../layout/storybook-settings.ts';
import { mayRun, mayRunPrograms } from '../permissions/approved-commands.ts';
import { platformCommands } from '../permissions/project-commands.ts';
import { renewStorybookConfig } from '../platforms/library-storybook.ts';
import { endChild } from '../process/children.ts';
import { closeAtQuit } from '../process/quitting.ts';
import { hasTokenBuild, runStyleDictionaryBuild } from '../tokens/token-build.ts';
import { freePortFrom, isPortFree } from './canvas-port.ts';
import { LastRequest } from './last-request.ts';
import { watchBanner } from './storybook-banner.ts';
import { isInstalled, nodeProblem, settingsProblem, spawnStorybook } from './storybook-command.ts';
import { findStorybookPlace, localAddress } from './storybook-place.ts';
import { plainTextReader } from './terminal-text.ts';

/** A large library takes this long on a busy machine. */
const START_MS = 120_000;
/** For a port whose server was just ended. */
const FREED_MS = 1000;

interface Served {
  projectRoot: string;
  platformId: string;
}

interface StartOptions {
  projectRoot: string;
  cwd: string;
  declaredCommand: string | null;
  /** Where the project says how it starts. */
  settings: string;
  /** The project names no port. */
  mayMove: boolean;
  storybook: StorybookSettings;
}

/**
 * Keeps the project's own Storybook running, for one platform at a time. A child is spawned only when the one before
 * has ended.
 */
class StorybookServer {
  #window: EventWindow | null = null;
  #isClosed = false;
  readonly #requests = new LastRequest();
  /** What was last asked for; null for a stop. */
  #served: Served | null = null;
  #state: StorybookState = { status: 'stopped', platformId: null, logs: [] };
  #child: ChildProcess | null = null;

  /** Where it serves. */
  get #port(): number {
    return portFromUrl(this.#state.address ?? '');
  }

  get state(): StorybookState {
    return { ...this.#state, logs: [...this.#state.logs] };
  }

  /** The one that runs or is on its way. */
  get served(): Served | null {
    return this.#served;
  }

  /** The state after a start that may be under way, if that doesn't take too long. */
  async started(): Promise<StorybookState> {
    const latest = Date.now() + START_MS;
    const isOnItsWay = () => this.#served && (this.#requests.isBusy || this.#state.status === 'starting');
    while (isOnItsWay() && Date.now() < latest) await sleep(100);
    return this.state;
  }

  /** Events go to this window. Called once it exists; from then on Storybook can be started. */
  open(window: EventWindow): void {
    this.#window = window;
    this.#isClosed = false;
    closeAtQuit(() => this.close());
  }

  /** For quitting: nothing starts any more, not even what is on its way. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await this.stop();
  }

  /**
   * Starts a platform's Storybook in place of any other; one that runs already goes on. Resolves when it has been
   * spawned, not when it is ready. What goes wrong is told by its status and log; only a library folder that can't be
   * used fails the call.
   */
  start(projectRoot: string, platformId: string): Promise<void> {
    if (this.#isClosed) return Promise.resolve();
    const served = { projectRoot: resolve(projectRoot), platformId };
    const isSame = isDeepStrictEqual(this.#served, served);
    if (isSame && (this.#requests.isBusy || this.#child)) return this.#requests.outcome;
    return this.#take(served, (overtaken) => this.#launch(served, overtaken));
  }

  /** Ends Storybook and waits until its port is free. */
  stop(): Promise<void> {
    return this.#take(null, () => this.#end());
  }

  #take(served: Served | null, work: (overtaken: AbortSignal) => Promise<void>): Promise<void> {
    this.#served = served;
    return this.#requests.ask(work);
  }

  async #launch({ projectRoot, platformId }: Served, signal: AbortSignal): Promise<void> {
    await this.#end();
    if (signal.aborted) return;
    requirePlatformId(platformId);
    const conventions = await readConventions(projectRoot, platformId).catch(({ message }: Error) => {
      this.#fail(`${message} Put it right, then press Restart.`);
      return null;
    });
    if (!conventions) return;
    const settings = `platforms/${platformId}/platform.yml`;
    const libraryDir = platformLibraryDir(projectRoot, platformId, conventions);
    const cwd = storybookCwd(libraryDir, conventions);
    const storybook = await storybookSettings(cwd);
    const unclear = settingsProblem(storybook, cwd, settings);
    if (unclear !== null) return this.#fail(unclear);

    const isKnown = await mayRunPrograms(projectRoot, signal);
    if (signal.aborted) return;
    // Nothing has failed.
    if (!isKnown) return this.#say(PROGRAMS_WAIT);

    // Only now: a project without a Storybook has no business on its port.
    const place = await findStorybookPlace(conventions, cwd, settings);
    if (signal.aborted) return;
    if ('problem' in place) return this.#fail(place.problem);
    this.#state.address = place.address;

    await renewStorybookConfig(cwd).catch(() => {});
    this.#setStatus('starting');
    if (hasTokenBuild(projectRoot, conventions)) await this.#buildTokens(projectRoot, libraryDir, signal);
    if (signal.aborted) return;
    this.#state.platformId = platformId;
    const declaredCommand = conventionText(conventions, 'storybook', 'startCommand');
    const commands = platformCommands(projectRoot, platformId, conventions, 'storybook.startCommand');
    const isApproved = await Promise.race([mayRun(projectRoot, commands, signal), once(signal, 'abort')]);
    if (signal.aborted) return;
    if (!isApproved) {
      return this.#fail(
        `"${declaredCommand}" was not started, since it is not approved on this machine (\`storybook.startCommand\` in ${settings}). Press Restart to be asked about it.`,
      );
    }
    const mayMove = mayMoveStorybook(conventions);
    await this.#spawn({ projectRoot, cwd, declaredCommand, settings, mayMove, storybook });
  }

  async #buildTokens(projectRoot: string, libraryDir: string, signal: AbortSignal): Promise<void> {
    const build = runStyleDictionaryBuild(projectRoot, undefined, libraryDir).then(
      () => true,
      () => false,
    );
    // A build that is no longer waited for goes on: the stylesheets are wanted all the same.
    if (await Promise.race([build, once(signal, 'abort')])) return;
    this.#say('Warning: token build failed — components may be unstyled');
    this.#startLine();
  }

  async #spawn(start: StartOptions): Promise<void> {
    const { projectRoot, cwd, declaredCommand, settings, storybook } = start;
    const port = this.#port;
    try {
      const child = spawnStorybook(projectRoot, cwd, port, declaredCommand, storybook);
      this.#child = child;
      this.#followOutput(child, port, start);
      child.once('close', (code) => this.#outlive(child, port, start, code));
      await once(child, 'spawn');
    } catch (error) {
      this.#forgetChild();
      const where =
        declaredCommand === null ? 'the Node.js runtime in Settings' : `\`storybook.startCommand\` in ${settings}`;
      this.#fail(`Storybook could not be started (${(error as Error).message}). Check ${where}, then press Restart.`);
    }
  }

  /** Tells why a child has ended, or starts it on the next port when somebody came first in the seconds that this takes. */
  async #outlive(child: ChildProcess, port: number, start: StartOptions, code: number | null): Promise<void> {
    const { cwd, declaredCommand, mayMove } = start;
    // Ended from here: nobody asks why.
    if (this.#child !== child) return;
    // By now the port may be free again.
    const wasTaken = new RegExp(`EADDRINUSE.*:${port}\\b`).test(this.#state.logs.join(''));
    const isTaken = mayMove && this.#state.status === 'starting' && wasTaken;
    const next = isTaken ? await freePortFrom(port + 1) : null;
    // Storybook leaves it in the repository when it fails, and this was no failure.
    if (isTaken) await rm(join(cwd, 'debug-storybook.log'), { force: true });
    if (this.#child !== child) return;
    if (next !== null) {
      this.#say(`Port ${port} was taken in the meantime. Storybook starts on port ${next}.`);
      this.#state.address = localAddress(next);
      return this.#spawn(start);
    }
    const isMissing = declaredCommand === null && !isInstalled(cwd);
    const unfit = declaredCommand === null && !isMissing ? await nodeProblem(cwd) : null;
    if (this.#child !== child) return;
    this.#forgetChild();
    this.#say(`Storybook exited with code ${code}`);
    if (isMissing) this.#say(`${STORYBOOK_MISSING}${cwd}. Run "npm install" there, then press Restart.`);
    if (unfit) this.#say(unfit);
    this.#setStatus('error');
  }

  #followOutput(child: ChildProcess, port: number, { cwd, settings, mayMove }: StartOptions): void {
    const readBanner = watchBanner((ownPort) => {
      if (this.#child !== child) return;
      if (ownPort !== null && ownPort !== port) {
        if (!mayMove) {
          const reason = `Storybook came up on port ${ownPort} instead of ${port}. Free port ${port}, or name another one in \`storybook.baseUrl\` in ${settings}. Then press Restart.`;
          return void this.#take(null, () => this.#dismiss(child, reason));
        }
        // It takes another port without asking when its own was taken in the meantime.
        this.#state.address = localAddress(ownPort);
      }
      this.#setStatus('running');
    });
    for (const stream of [child.stdout, child.stderr]) {
      const read = plainTextReader();
      stream?.setEncoding('utf8').on('data', (chunk: string) => {
        if (this.#child !== child) return;
        this.#append(read(chunk));
        if (stream === child.stdout) readBanner(chunk);
        if (chunk.includes('Duplicate stories')) this.#renewIndex(cwd);
      });
    }
  }

  /**
   * Storybook overlooks that a story is gone whose folder is made anew at once, as where a component was moved from. It then
   * shows none at all until it is started again.
   */
  #renewIndex(cwd: string): void {
    const served = this.#served;
    const areThere = duplicateStories(this.#state.logs).map((path) => existsSync(join(cwd, path)));
    if (!served || this.#requests.isBusy || !areThere.includes(true) || !areThere.includes(false)) return;
    void this.#take(served, (overtaken) => this.#launch(served, overtaken));
  }

  async #dismiss(child: ChildProcess, reason: string): Promise<void> {
    if (this.#child !== child) return;
    this.#forgetChild();
    await endChild(child);
    this.#fail(reason);
  }

  async #end(): Promise<void> {
    const child = this.#child;
    this.#forgetChild();
    if (child) {
      await endChild(child);
      // What the child had started is gone a little later than itself.
      const latest = Date.now() + FREED_MS;
      while (Date.now() < latest && !(await isPortFree(this.#port))) await sleep(50);
    }
    this.#state.logs = [];
    delete this.#state.address;
    this.#setStatus('stopped');
  }

  /** Comes before ending it: its last news must not count for its successor. */
  #forgetChild(): void {
    this.#child = null;
    this.#state.platformId = null;
  }

  #fail(reason: string): void {
    this.#say(reason);
    this.#setStatus('error');
  }

  #setStatus(status: StorybookState['status']): void {
    this.#state.status = status;
    const { platformId, address } = this.#state;
    this.#send({ type: 'status', status, platformId, ...(address && { address }) });
  }

  #say(sentence: string): void {
    this.#startLine();
    this.#append(sentence);
  }

  #startLine(): void {
    if (this.#state.logs.at(-1)?.endsWith('\n') === false) this.#append('\n');
  }

  #append(message: string): void {
    if (!message) return;
    this.#state.logs = [...this.#state.logs, message].slice(-MAX_STORYBOOK_LOGS);
    this.#send({ type: 'log', message });
  }

  #send(event: StorybookEvent): void {
    this.#window?.send('storybook', event);
  }
}

export const storybookServer = new StorybookServer();
