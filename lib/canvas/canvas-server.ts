import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import type { CanvasServerState } from '../../common/canvas/server-state.ts';
import { PROGRAMS_WAIT } from '../../common/project/project-commands.ts';
import { failureText } from '../../common/text/failure-text.ts';
import { platformLibraryDir } from '../layout/library-root.ts';
import { readConventions } from '../layout/platform-context.ts';
import { endChild } from '../process/children.ts';
import { canvasUnsupportedReason } from './canvas-conventions.ts';
import { PackagesMissingError, writeCanvasRuntime } from './canvas-files.ts';
import { chooseCanvasPort, isPortFree } from './canvas-port.ts';
import { LastRequest } from './last-request.ts';
import { plainText } from './terminal-text.ts';

const MAX_LOGS = 300;
const START_LIMIT_MS = 60_000;
const ANSWER_LIMIT_MS = 2000;
const BETWEEN_LOOKS_MS = 400;

const STOPPED: CanvasServerState = {
  status: 'stopped',
  platformId: null,
  url: null,
  reason: null,
  lacksPackages: undefined,
  logs: [],
};

export interface CanvasServerOptions {
  /** Starts a script in a folder, with its output readable. */
  spawnNode(script: string, args: string[], cwd: string, projectRoot: string): ChildProcess;
  /** Asks the user where the project isn't known yet. */
  mayRunPrograms?: (projectRoot: string, signal: AbortSignal) => Promise<boolean>;
  /** Gets the whole state after every change. */
  onChange(state: CanvasServerState): void;
  startLimitMs?: number;
}

interface Served {
  projectRoot: string;
  platformId: string;
}

/** Serves the canvas for one platform at a time, with the library's own Vite. What goes wrong is told by the state. */
export class CanvasServer {
  readonly #options: CanvasServerOptions;
  readonly #requests = new LastRequest();
  #isClosed = false;
  #state = STOPPED;
  /** What was last asked for; null for a stop. */
  #wanted: Served | null = null;
  /** What the child serves. */
  #served: Served | null = null;
  /** What `platform.yml` said when it was started. */
  #settings = '';
  #child: ChildProcess | null = null;

  constructor(options: CanvasServerOptions) {
    this.#options = options;
  }

  getState(): CanvasServerState {
    return { ...this.#state, logs: [...this.#state.logs] };
  }

  /** Answers once nothing is left to start. */
  async start(projectRoot: string, platformId: string): Promise<CanvasServerState> {
    if (this.#isClosed) return this.getState();
    const wanted = { projectRoot: resolve(projectRoot), platformId };
    const isOnItsWay = this.#requests.isBusy && isDeepStrictEqual(this.#wanted, wanted);
    this.#wanted = wanted;
    const launch = (overtaken: AbortSignal) => this.#launch(wanted, overtaken);
    await (isOnItsWay ? this.#requests.outcome : this.#requests.ask(launch));
    return this.getState();
  }

  /** Ends the server, and a start that is on its way. */
  async stop(): Promise<CanvasServerState> {
    this.#wanted = null;
    await this.#requests.ask(async () => {
      await this.#end();
      this.#change(STOPPED);
    });
    return this.getState();
  }

  /** Starts what is served anew. */
  async renew(): Promise<void> {
    const wanted = this.#wanted;
    if (!wanted) return;
    await this.#requests.ask(async (overtaken) => {
      await this.#end();
      await this.#launch(wanted, overtaken);
    });
  }

  /** Ends what is served for another project: a large library takes hundreds of megabytes. */
  async leaveOthers(projectRoot: string): Promise<void> {
    if (this.#wanted && this.#wanted.projectRoot !== resolve(projectRoot)) await this.stop();
  }

  /** For quitting: nothing starts any more. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await this.stop();
  }

  async #launch(wanted: Served, overtaken: AbortSignal): Promise<void> {
    const { projectRoot, platformId } = wanted;
    if (isDeepStrictEqual(this.#served, wanted) && this.#child && this.#state.status === 'running') {
      const now = await readConventions(projectRoot, platformId).then(JSON.stringify, () => null);
      // With a mistake in the file, what it said before still holds.
      if (now === null || now === this.#settings) return;
    }
    await this.#end();
    this.#served = wanted;
    this.#change({ ...STOPPED, status: 'starting', platformId });
    try {
      const conventions = await readConventions(projectRoot, platformId);
      this.#settings = JSON.stringify(conventions);
      const unsupported = canvasUnsupportedReason(conventions);
      if (unsupported) return this.#change({ status: 'unsupported', reason: unsupported });
      const isKnown = (await this.#options.mayRunPrograms?.(projectRoot, overtaken)) ?? true;
      if (overtaken.aborted) return;
      if (!isKnown) return this.#change({ status: 'stopped', reason: PROGRAMS_WAIT });
      const libraryDir = platformLibraryDir(projectRoot, platformId, conventions);
      const { runtimeDir, viteDir, home } = await writeCanvasRuntime(libraryDir, conventions);
      let url: string | null = null;
      while (!url && !overtaken.aborted) {
        const port = await chooseCanvasPort(conventions);
        const args = ['--config', join(runtimeDir, 'vite.config.mjs'), '--port', String(port), '--strictPort'];
        // Tailwind and many settings go by the folder that a tool was started in.
        const script = join(viteDir, 'bin', 'vite.js');
        const child = this.#options.spawnNode(script, args, home, projectRoot);
        url = await this.#serve(child, port, overtaken);
      }
      if (url) this.#change({ status: 'running', url });
    } catch (error) {
      await this.#end();
      const lacksPackages = error instanceof PackagesMissingError || undefined;
      this.#change({ status: 'error', reason: failureText(error), lacksPackages });
    }
  }

  /** Answers the address once it is served; null when another program was faster to take the port. */
  async #serve(child: ChildProcess, port: number, overtaken: AbortSignal): Promise<string | null> {
    this.#child = child;
    this.#follow(child);
    await once(child, 'spawn');
    const url = `http://localhost:${port}`;
    const end = Date.now() + (this.#options.startLimitMs ?? START_LIMIT_MS);
    while (this.#child === child && !overtaken.aborted) {
      if (await answers(url, child)) return url;
      if (Date.now() >= end) throw new Error('The canvas server did not start within a minute.');
      await news(child, overtaken);
    }
    if (overtaken.aborted || !(await isPortFree(port))) return null;
    throw new Error(this.#lastWords(child));
  }

  #follow(child: ChildProcess): void {
    for (const stream of [child.stdout, child.stderr]) {
      createInterface({ input: stream as Readable }).on('line', (line) => {
        const text = plainText(line);
        if (this.#child === child && text.trim()) this.#state.logs = [...this.#state.logs, text].slice(-MAX_LOGS);
      });
    }
    child.once('close', () => {
      if (this.#child !== child) return;
      this.#child = null;
      if (this.#state.status === 'running') this.#change({ status: 'error', reason: this.#lastWords(child) });
    });
  }

  #lastWords({ exitCode, signalCode }: ChildProcess): string {
    // The last lines of a trace tell nothing.
    const lines = this.#state.logs.filter((line) => !/^\s+at /.test(line)).slice(-3);
    return [`The canvas server stopped (${signalCode ?? `exit code ${exitCode}`}).`, ...lines].join(' ');
  }

  async #end(): Promise<void> {
    const child = this.#child;
    // First, so that its end doesn't count as news.
    this.#child = null;
    if (child) await endChild(child);
  }

  #change(change: Partial<CanvasServerState>): void {
    this.#state = { ...this.#state, ...change };
    this.#options.onChange(this.getState());
  }
}

/** It is ready when it answers; what it prints only says when to look. */
async function news(child: ChildProcess, overtaken: AbortSignal): Promise<void> {
  const done = new AbortController();
  const { signal } = done;
  await Promise.race([
    wait(BETWEEN_LOOKS_MS, undefined, { signal }),
    once(child, 'close', { signal }),
    once(child.stdout as Readable, 'data', { signal }),
    once(overtaken, 'abort', { signal }),
  ]);
  done.abort();
}

/** Another canvas may have come to that port first, with another project's components. */
async function answers(url: string, { pid }: ChildProcess): Promise<boolean> {
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(ANSWER_LIMIT_MS) });
    await response.arrayBuffer();
    return response.ok && response.headers.get('x-corvalen-canvas') === String(pid);
  } catch {
    return false;
  }
}
