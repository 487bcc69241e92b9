import type { ChildProcess } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { ReadBuffer, serializeMessage } from '@modelcontextprotocol/sdk/shared/stdio.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js';
import { endChild, exitOf } from '../process/children.ts';

/** A tool may answer with pictures of a whole page. */
const MAX_MESSAGE_BYTES = 64 * 1024 * 1024;
/** For a server that saves its work once its input ends. */
const LEAVE_MS = 1000;
/** For the rest of its output, which something that it started may hold open. */
const LAST_WORDS_MS = 500;

/** Speaks with a child process, one message a line. The protocol library's own would start children that quitting doesn't reach. */
export class ServerTransport implements Transport {
  onclose?: () => void;
  onerror?: (error: Error) => void;
  onmessage?: (message: JSONRPCMessage) => void;
  readonly #child: ChildProcess;
  readonly #received = new ReadBuffer({ maxBufferSize: MAX_MESSAGE_BYTES });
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

  #read(chunk: Buffer): void {
    try {
      this.#received.append(chunk);
    } catch (error) {
      this.onerror?.(error as Error);
      void this.close();
    }
    while (true) {
      try {
        const message = this.#received.readMessage();
        if (!message) return;
        this.onmessage?.(message);
      } catch {
        // A line that is no message: many servers greet on the wrong stream.
      }
    }
  }
}

const eventOf = (child: ChildProcess, event: 'exit' | 'close') =>
  new Promise<void>((resolve) => child.once(event, () => resolve()));
