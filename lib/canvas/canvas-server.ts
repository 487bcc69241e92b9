import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import type { CanvasServerState } from '../../common/canvas/server-state.ts';
import type { PlatformConventions } from '../../common/platform-conventions.ts';
import { platformLibraryDir } from '../layout/library-root.ts';
import { endChild } from '../process/children.ts';
import { canvasUnsupportedReason } from './canvas-conventions.ts';
import { writeCanvasRuntime } from './canvas-files.ts';
import { chooseCanvasPort } from './canvas-port.ts';
import { LastRequest } from './last-request.ts';
import { plainText } from './terminal-text.ts';

const MAX_LOGS = 300;
const START_LIMIT_MS = 60_000;
const ANSWER_LIMIT_MS = 2000;
const BETWEEN_LOOKS_MS = 400;

const STOPPED: CanvasServerState = { status: 'stopped', platformId: null, url: null, reason: null, logs: [] };

export interface CanvasServerOptions {
  /** Starts a script in a folder, with its output readable. */
  spawnNode(script: string, args: string[], cwd: string): ChildProcess;
  readConventions(platformsDir: string, platformId: string): Promise<PlatformConventions>;
  templatesDir: string;
  /** Gets the whole state after every change. */
  onChange(state: CanvasServerState): void;
  startLimitMs?: number;
}

/** Serves the canvas for one platform at a time, with the library's own Vite. What goes wrong is told by the state. */
export class CanvasServer {
  readonly #options: CanvasServerOptions;
  readonly #requests = new LastRequest();
  #isClosed = false;
  #state = STOPPED;
  /** What was last asked for; null for a stop. */
  #wanted: string | null = null;
  /** What the child serves. */
  #served: string | null = null;
  #child: ChildProcess | null = null;

  constructor(options: CanvasServerOptions) {
    this.#options = options;
  }

  getState(): CanvasServerState {
    return { ...this.#state, logs: [...this.#state.logs] };
  }

  /** Answers once nothing is left to start. */
  async start(platformsDir: string, platformId: string): Promise<CanvasServerState> {
    if (this.#isClosed) return this.getState();
    const key = `${resolve(platformsDir)}\0${platformId}`;
    const isOnItsWay = this.#requests.isBusy && this.#wanted === key;
    this.#wanted = key;
    const launch = (overtaken: AbortSignal) => this.#launch(key, platformsDir, platformId, overtaken);
    await (isOnItsWay ? this.#requests.outcome : this.#requests.ask(launch));
    return this.getState();
  }

  /** Also keeps from starting what is on its way. */
  async stop(): Promise<CanvasServerState> {
    this.#wanted = null;
    await this.#requests.ask(async () => {
      await this.#end();
      this.#change(STOPPED);
    });
    return this.getState();
  }

  /** For quitting: nothing starts any more. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await this.stop();
  }

  async #launch(key: string, platformsDir: string, platformId: string, overtaken: AbortSignal): Promise<void> {
    if (this.#served === key && this.#child && this.#state.status === 'running') return;
    await this.#end();
    this.#served = key;
    this.#change({ ...STOPPED, status: 'starting', platformId });
    const conventions = await this.#options.readConventions(platformsDir, platformId).catch(() => ({}));
    const unsupported = canvasUnsupportedReason(conventions);
    if (unsupported) return this.#change({ status: 'unsupported', reason: unsupported });
    try {
      const libraryDir = platformLibraryDir(platformsDir, platformId, conventions);
      const { runtimeDir, viteDir } = await writeCanvasRuntime(libraryDir, conventions, this.#options.templatesDir);
      const port = await chooseCanvasPort(conventions);
      if (overtaken.aborted) return;
      const config = join(runtimeDir, 'vite.config.mjs');
      const args = ['--config', config, '--port', String(port), '--strictPort'];
      // In the library: Tailwind and many settings go by the folder that a tool was started in.
      const child = this.#options.spawnNode(join(viteDir, 'bin', 'vite.js'), args, libraryDir);
      this.#child = child;
      this.#follow(child);
      await once(child, 'spawn');
      await this.#untilReady(child, `http://localhost:${port}`, overtaken);
    } catch (error) {
      await this.#fail((error as Error).message);
    }
  }

  #follow(child: ChildProcess): void {
    for (const stream of [child.stdout, child.stderr]) {
      createInterface({ input: stream as Readable }).on('line', (line) => {
        const text = plainText(line);
        if (this.#child === child && text.trim()) this.#state.logs = [...this.#state.logs, text].slice(-MAX_LOGS);
      });
    }
    child.once('close', (code, signal) => {
      if (this.#child !== child) return;
      this.#child = null;
      // The last lines of a trace tell nothing.
      const lines = this.#state.logs.filter((line) => !/^\s+at /.test(line)).slice(-3);
      const reason = [`The canvas server stopped (${signal ?? `exit code ${code}`}).`, ...lines].join(' ');
      this.#change({ status: 'error', reason });
    });
  }

  /** It is ready when it answers; what it prints only says when to look. */
  async #untilReady(child: ChildProcess, url: string, overtaken: AbortSignal): Promise<void> {
    const limit = this.#options.startLimitMs ?? START_LIMIT_MS;
    const end = Date.now() + limit;
    while (this.#child === child && !overtaken.aborted) {
      if (await answers(url)) {
        if (this.#child === child) this.#change({ status: 'running', url });
        return;
      }
      if (Date.now() >= end) return this.#fail('The canvas server did not start within a minute.');
      await this.#news(child, overtaken);
    }
  }

  async #news(child: ChildProcess, overtaken: AbortSignal): Promise<void> {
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

  async #fail(reason: string): Promise<void> {
    await this.#end();
    this.#change({ status: 'error', reason });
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

async function answers(url: string): Promise<boolean> {
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(ANSWER_LIMIT_MS) });
    await response.arrayBuffer();
    return response.ok;
  } catch {
    return false;
  }
}
