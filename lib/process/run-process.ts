import { type ChildProcess, type StdioOptions, spawn } from 'node:child_process';
import { basename, isAbsolute } from 'node:path';
import type { Readable } from 'node:stream';
import { guardChild } from './child-guard.ts';
import { endChild, endInOrder, registerChild, signalGroup } from './children.ts';
import { spawnArguments } from './command-interpreter.ts';
import { getBundledEnv } from './node-paths.ts';
import { installedProgram } from './search-path.ts';

const DEFAULT_MAX_BUFFER = 1024 * 1024;
/** From asking a child that ran too long to end, to killing it. */
const STOP_GRACE_MS = 1000;
/** From a command's end to going on without what it left running, if that keeps its output open and is silent. */
const SILENCE_MS = 1000;
/** The end of a failed command's output that its error's message shows. */
const MESSAGE_OUTPUT_CHARS = 2000;

interface StartOptions {
  cwd?: string;
  /** The child's whole environment. Without it, the merged one of `getBundledEnv`. */
  env?: NodeJS.ProcessEnv;
  /** In milliseconds; none when absent or 0. */
  timeout?: number;
  /** Ends the child and all that it started. */
  signal?: AbortSignal;
  /** Starts nothing that lies in its working folder, as git when it is told so. */
  isHarmless?: boolean;
}

export interface ProcessOptions extends StartOptions {
  stdio?: StdioOptions;
}

export interface RunOptions extends StartOptions {
  /** The most that either stream may write, in bytes: 1 MiB when absent. */
  maxBuffer?: number;
  /** In milliseconds: what it may take to put its work in order when it is stopped, with all that it has started. */
  grace?: number;
  /** Ends it even when this process is killed. */
  isGuarded?: boolean;
  /** How the captured output is read: as UTF-8 when absent. */
  encoding?: BufferEncoding;
}

export interface ProcessOutput {
  stdout: string;
  stderr: string;
}

/** A command that could not be started, failed, or was stopped. Holds the output up to then. */
export class ProcessFailure extends Error {
  override readonly name = 'ProcessFailure';
  readonly stdout: string;
  readonly stderr: string;
  /**
   * The exit code, or a text for any other end: "ENOENT" and its like for a command that can't be started,
   * "ETIMEDOUT", "ABORT_ERR", "ERR_CHILD_PROCESS_STDIO_MAXBUFFER", or the signal that ended the child.
   */
  readonly code: number | string;
  /** Stopped from here: time limit, output cap or cancelling. */
  readonly killed: boolean;
  readonly signal: NodeJS.Signals | null;

  constructor(
    message: string,
    details: ProcessOutput & { code: number | string; killed: boolean; signal: NodeJS.Signals | null },
  ) {
    super(message);
    this.stdout = details.stdout;
    this.stderr = details.stderr;
    this.code = details.code;
    this.killed = details.killed;
    this.signal = details.signal;
  }
}

/** Why nothing may be started in a folder; null where it may. */
type Guard = (folder: string) => string | null;
let refusalIn: Guard = () => null;

/** Says who is asked before any child starts. */
export function guardStartsWith(guard: Guard): void {
  refusalIn = guard;
}

/** Starts a child that goes on: a server, a tool whose output is followed. It ends with this process at the latest. */
export function startProcess(command: string, args: readonly string[], options: ProcessOptions = {}): ChildProcess {
  options.signal?.throwIfAborted();
  const child = launch(command, args, options, options.stdio ?? 'pipe');
  registerChild(child, 'server');
  guardChild(child);
  const unwatch = watch(options, () => endChild(child));
  child.once('error', unwatch);
  child.once('exit', () => {
    unwatch();
    // What it started has no one left to serve.
    signalGroup(child, 'SIGKILL');
  });
  return child;
}

/** Runs a command to its end. Fails with a `ProcessFailure` unless it exits by itself, in time, with code 0. */
export async function runProcess(
  command: string,
  args: readonly string[],
  options: RunOptions = {},
): Promise<ProcessOutput> {
  const { maxBuffer = DEFAULT_MAX_BUFFER, encoding = 'utf8' } = options;
  const name = basename(command);
  if (options.signal?.aborted) {
    const nothing = { stdout: '', stderr: '', killed: false, signal: null };
    throw new ProcessFailure(`${name} was cancelled`, { ...nothing, code: 'ABORT_ERR' });
  }

  const child = launch(command, args, options, ['ignore', 'pipe', 'pipe']);
  registerChild(child, 'command');
  if (options.isGuarded) guardChild(child);
  let stopped: { code: string; message: string } | undefined;

  return new Promise((resolve, reject) => {
    const stop = async (code: string, message: string) => {
      if (stopped) return;
      stopped = { code, message };
      await endInOrder(child, options.grace ?? STOP_GRACE_MS);
      finish();
    };
    const overflow = () =>
      stop('ERR_CHILD_PROCESS_STDIO_MAXBUFFER', `${name} wrote more than ${maxBuffer} bytes and was stopped`);
    const streams = [child.stdout, child.stderr].map((stream) => collect(stream as Readable, maxBuffer, overflow));
    const unwatch = watch(options, (code) =>
      stop(code, code === 'ETIMEDOUT' ? `${name} was stopped after ${options.timeout} ms` : `${name} was cancelled`),
    );

    let silence: NodeJS.Timeout | undefined;
    const finish = (startFailure?: NodeJS.ErrnoException) => {
      unwatch();
      clearTimeout(silence);
      // A process that left the group could hold these open.
      child.stdout?.destroy();
      child.stderr?.destroy();
      const [stdout = '', stderr = ''] = streams.map((read) => read(encoding));
      const { exitCode, signalCode } = child;
      const fail = (message: string, code: number | string) =>
        reject(new ProcessFailure(message, { stdout, stderr, code, killed: !!stopped, signal: signalCode }));

      if (startFailure) fail(startFailure.message, startFailure.code ?? 'UNKNOWN');
      // Even one that then exits with code 0 did not do its work.
      else if (stopped) fail(stopped.message, stopped.code);
      else if (exitCode === 0) resolve({ stdout, stderr });
      else {
        const end = signalCode ? `was ended by ${signalCode}` : `failed with exit code ${exitCode}`;
        // Npm finds fault with the user's own settings whatever it runs, and many tools tell their failure on stdout.
        const complaint = stderr.replace(/^npm warn .*$/gim, '').trim();
        const output = (complaint || stdout.trim() || stderr.trim()).slice(-MESSAGE_OUTPUT_CHARS);
        fail(`${name} ${end}${output && `: ${output}`}`, signalCode ?? exitCode ?? 'UNKNOWN');
      }
    };

    child.once('error', (error) => {
      if (child.pid === undefined) finish(error);
    });
    // A stopped child's helpers may still be ending.
    const finishUnlessStopped = () => {
      if (!stopped) finish();
    };
    child.once('close', finishUnlessStopped);
    // A daemon, as build tools and git start them, would hold up its caller for ever.
    child.once('exit', () => {
      let isSilent = true;
      for (const stream of [child.stdout, child.stderr]) stream?.on('data', () => (isSilent = false));
      silence = setTimeout(() => {
        isSilent = true;
        // After other long work, what the command wrote is read only now.
        setImmediate(() => (isSilent ? finishUnlessStopped() : silence?.refresh()));
      }, SILENCE_MS);
    });
  });
}

function launch(command: string, args: readonly string[], options: StartOptions, stdio: StdioOptions): ChildProcess {
  const places = options.isHarmless ? [] : [options.cwd ?? '', command].filter(isAbsolute);
  const refusal = places.map((place) => refusalIn(place)).find((reason) => reason !== null);
  if (refusal) throw new Error(refusal);
  const env = options.env ?? getBundledEnv();
  const started = options.isHarmless ? installedProgram(command, env) : command;
  const [program, programArgs, programOptions] = spawnArguments(started, args);
  return spawn(program, programArgs, {
    ...programOptions,
    cwd: options.cwd,
    env,
    stdio,
    // A group of its own, so that all it starts can be ended with it. On Windows this would open a console.
    detached: process.platform !== 'win32',
    windowsHide: true,
  });
}

/** Calls `strike` when the time is up or the caller cancels. Answers how to stop watching. */
function watch({ timeout, signal }: StartOptions, strike: (code: 'ETIMEDOUT' | 'ABORT_ERR') => void): () => void {
  const timer = timeout ? setTimeout(strike, timeout, 'ETIMEDOUT') : undefined;
  const cancel = () => strike('ABORT_ERR');
  signal?.addEventListener('abort', cancel);
  return () => {
    clearTimeout(timer);
    signal?.removeEventListener('abort', cancel);
  };
}

/** Keeps what a stream writes, up to the cap. Answers how to read it. */
function collect(stream: Readable, cap: number, overflow: () => void): (encoding: BufferEncoding) => string {
  const chunks: Buffer[] = [];
  let size = 0;
  stream.on('data', (chunk: Buffer) => {
    chunks.push(chunk.subarray(0, cap - size));
    size = Math.min(cap, size + chunk.length);
    if (chunks.at(-1)?.length !== chunk.length) overflow();
  });
  return (encoding) => Buffer.concat(chunks).toString(encoding);
}
