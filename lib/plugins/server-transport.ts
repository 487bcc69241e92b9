import type { ChildProcess } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { deserializeMessage, serializeMessage } from '@modelcontextprotocol/sdk/shared/stdio.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js';
import { endChild, exitOf } from '../process/children.ts';

/** A tool may answer with pictures of a whole page. */
const MAX_MESSAGE_BYTES = 64 * 1024 * 1024;
/** For a server that saves its work once its input ends. */
const LEAVE_MS = 1000;
/** For the rest of its output, which something that it started may hold open. */
const LAST_WORDS_MS = 500;
const NEWLINE = 10;

/** Speaks with a child process, one message a line. The protocol library's own would start children that quitting doesn't reach. */
export class ServerTransport implements Transport {
  onclose?: () => void;
  onerror?: (error: Error) => void;
  onmessage?: (message: JSONRPCMessage) => void;
  readonly #child: ChildProcess;
  #begun: Buffer[] = [];
  #begunBytes = 0;
  /** Why it had to be ended. */
  fault: string | null = null;
  /** Resolves once the process and its output have ended, whoever ended it. */
  readonly ended: Promise<void>;

  constructor(child: ChildProcess) {
    this.#child = child;
    const closed = eventOf(child, 'close');
    this.ended = eventOf(child, 'exit').then(async () => {
      await Promise.race([closed, sleep(LAST_WORDS_MS)]);
      this.onclose?.();
    });
  }

  async start(): Promise<void> {
    this.#child.stdout?.on('data', (chunk: Buffer) => this.#read(chunk));
    // Written to after its end; the exit says what happened.
    this.#child.stdin?.on('error', () => {});
  }

  async send(message: JSONRPCMessage): Promise<void> {
    this.#child.stdin?.write(serializeMessage(message));
  }

  async close(): Promise<void> {
    this.#child.stdin?.end();
    await exitOf(this.#child, LEAVE_MS);
    await endChild(this.#child);
  }

  /** A line may come in many pieces: a picture has some thousand. */
  #read(chunk: Buffer): void {
    let rest = chunk;
    for (let end = rest.indexOf(NEWLINE); end !== -1; end = rest.indexOf(NEWLINE)) {
      this.#take(Buffer.concat([...this.#begun, rest.subarray(0, end)]).toString());
      this.#begun = [];
      this.#begunBytes = 0;
      rest = rest.subarray(end + 1);
    }
    this.#begun.push(rest);
    this.#begunBytes += rest.length;
    if (this.#begunBytes <= MAX_MESSAGE_BYTES) return;
    this.fault = `sent a message of more than ${MAX_MESSAGE_BYTES / 1024 / 1024} MB`;
    this.#begun = [];
    this.#begunBytes = 0;
    void endChild(this.#child);
  }

  #take(line: string): void {
    // Many servers greet on the wrong stream.
    if (!line.startsWith('{')) return;
    try {
      this.onmessage?.(deserializeMessage(line));
    } catch (error) {
      this.onerror?.(error as Error);
    }
  }
}

const eventOf = (child: ChildProcess, event: 'exit' | 'close') =>
  new Promise<void>((resolve) => child.once(event, () => resolve()));
