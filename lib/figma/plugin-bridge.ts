import { randomBytes } from 'node:crypto';
import { WebSocket, WebSocketServer } from 'ws';
import type { FigmaPairingRequest, FigmaPluginEvent, FigmaPluginStatus } from '../../common/extensions/figma.ts';
import { failureText } from '../../common/text/failure-text.ts';
import { jsonRecord } from '../../common/text/json-text.ts';
import { closeAtQuit } from '../process/quitting.ts';
import { PluginCalls } from './plugin-calls.ts';
import { readPairing, writePairing } from './plugin-pairing.ts';

export const FIGMA_PLUGIN_BRIDGE_PORT = 9474;
/** A host that restarts frees the port moments later. */
const BIND_RETRY_ATTEMPTS = 20;
const BIND_RETRY_DELAY_MS = 250;
/** The plugin's frame has no origin of its own. */
const ALLOWED_ORIGIN_RE = /^(null|https:\/\/(www\.)?figma\.com)$/i;

type Listener = (event: FigmaPluginEvent) => void;
type Frame = Record<string, unknown>;

/** A large selection may come early. Any page can open a connection, and nobody has let it in yet. */
const MOST_BEFORE_PAIRING = 1024 * 1024;
/** A name as long as a screen shows in one line. */
const LONGEST_NAME = 200;

const textOr = <Other>(value: unknown, other: Other) =>
  typeof value === 'string' ? value.slice(0, LONGEST_NAME) : other;

interface OpenFile {
  fileName: string | null;
  fileKey: string | null;
  selection: FigmaPluginStatus['selection'];
}
const NO_FILE: OpenFile = { fileName: null, fileKey: null, selection: [] };

/**
 * The socket that the Corvalen plugin inside Figma connects to. The user allows a plugin once; it keeps a token for
 * later. One connection is active at a time, the newest.
 */
export class FigmaPluginBridge {
  #server: WebSocketServer | null = null;
  #startError: string | null = null;
  #retryTimer: NodeJS.Timeout | null = null;
  #retriesLeft = 0;
  #port = FIGMA_PLUGIN_BRIDGE_PORT;
  #onEvent: Listener = () => {};
  #active: WebSocket | null = null;
  #file = NO_FILE;
  /** Waits for the user's answer, the how manieth program under the same request. */
  #pending: { socket: WebSocket; request: FigmaPairingRequest; asker: number } | null = null;
  readonly #calls = new PluginCalls();
  #isClosed = () => {};

  start(onEvent?: Listener, port?: number): void {
    if (onEvent) this.#onEvent = onEvent;
    if (port !== undefined) this.#port = port;
    if (this.#server || this.#retryTimer) return;
    this.#retriesLeft = BIND_RETRY_ATTEMPTS;
    this.#isClosed();
    this.#isClosed = closeAtQuit(() => this.stop());
    this.#bind();
  }

  /** Resolves once the port is free. */
  async stop(): Promise<void> {
    this.#isClosed();
    if (this.#retryTimer) clearTimeout(this.#retryTimer);
    this.#retryTimer = null;
    const server = this.#server;
    this.#server = null;
    this.#pending = null;
    this.#resetActive();
    if (!server) return;
    for (const socket of server.clients) socket.terminate();
    await new Promise((resolve) => server.close(resolve));
  }

  async status(): Promise<FigmaPluginStatus> {
    return {
      running: this.#server !== null && this.#startError === null,
      paired: (await readPairing()) !== null,
      connected: this.#active !== null,
      ...this.#file,
      pendingRequest: this.#pending && { ...this.#pending.request },
      ...(this.#pending && { pendingAsker: this.#pending.asker }),
      error: this.#startError,
    };
  }

  async unpair(): Promise<void> {
    await writePairing(null);
    this.#active?.close(4001, 'Unpaired');
    this.#resetActive();
  }

  /** With `asker`, the one that was on the screen, nobody else is let in. */
  async respondToPairing(requestId: string, allow: boolean, asker?: number): Promise<void> {
    if (this.#pending?.request.id !== requestId) throw new Error('No matching pairing request is pending');
    if (allow && asker !== undefined && asker !== this.#pending.asker) {
      throw new Error('Nobody was let in, since a second program has asked meanwhile.');
    }
    const { socket, request } = this.#pending;
    this.#pending = null;
    if (!allow) {
      send(socket, { type: 'denied' });
      socket.close(4002, 'Pairing denied');
      return;
    }
    const token = randomBytes(32).toString('hex');
    // First, since the plugin may come again with it at once.
    await writePairing({ token, name: request.name, pairedAt: new Date().toISOString() });
    send(socket, { type: 'paired', token });
    this.#promote(socket, NO_FILE);
  }

  /** Asks the active plugin; 30 s without a time limit. */
  async call(method: string, params: object = {}, timeLimit?: number): Promise<unknown> {
    const socket = this.#active;
    if (socket?.readyState !== WebSocket.OPEN) {
      throw new Error(
        'The Corvalen Figma plugin is not connected. Open your file in Figma and run the Corvalen plugin.',
      );
    }
    const { id, answer } = this.#calls.open(socket, method, timeLimit);
    send(socket, { type: 'request', id, method, params });
    return answer;
  }

  #bind(): void {
    const server = new WebSocketServer({ host: '127.0.0.1', port: this.#port });
    this.#server = server;
    server.on('listening', () => {
      this.#startError = null;
    });
    server.on('connection', (socket, { headers }) => {
      if (ALLOWED_ORIGIN_RE.test(headers.origin ?? 'null')) this.#handleConnection(socket);
      else {
        socket.on('error', () => {});
        socket.close(4003, 'Origin not allowed');
      }
    });
    server.on('error', (error: NodeJS.ErrnoException) => {
      server.close();
      // Stopped meanwhile.
      if (this.#server !== server) return;
      this.#server = null;
      const isTaken = error.code === 'EADDRINUSE';
      this.#startError = isTaken ? `Port ${this.#port} is already in use` : failureText(error);
      if (isTaken && this.#retriesLeft > 0) this.#bindLater();
    });
  }

  #bindLater(): void {
    this.#retriesLeft -= 1;
    this.#retryTimer = setTimeout(() => {
      this.#retryTimer = null;
      this.#bind();
    }, BIND_RETRY_DELAY_MS);
  }

  #handleConnection(socket: WebSocket): void {
    let isGreeted = false;
    socket.on('message', (data: Buffer) => {
      if (socket !== this.#active && data.length > MOST_BEFORE_PAIRING) return;
      const frame = jsonRecord(String(data));
      if (frame?.type === 'hello' && !isGreeted) {
        isGreeted = true;
        void this.#handleHello(socket, frame);
      } else if (isGreeted && frame?.type === 'response') this.#calls.settle(socket, frame);
      else if (frame?.type === 'state' && socket === this.#active) this.#takeState(frame);
    });
    socket.on('error', () => socket.close());
    socket.on('close', () => {
      if (this.#pending?.socket === socket) this.#pending = null;
      if (this.#active !== socket) return;
      this.#resetActive();
      this.#emit({ type: 'disconnected' });
    });
  }

  async #handleHello(socket: WebSocket, frame: Frame): Promise<void> {
    const name = textOr(frame.name, '') || 'Figma file';
    const token = await readPairing();
    // It may have gone meanwhile, and would never close again.
    if (socket.readyState !== WebSocket.OPEN) return;
    if (token !== null && frame.token === token) {
      this.#promote(socket, { fileName: name, fileKey: textOr(frame.fileKey, null), selection: [] });
      return;
    }
    // A plugin that comes again keeps the request that the user is looking at.
    const id = this.#pending?.request.id ?? randomBytes(8).toString('hex');
    const superseded = this.#pending?.socket;
    this.#pending = { socket, request: { id, name }, asker: (this.#pending?.asker ?? 0) + 1 };
    superseded?.close(4002, 'Superseded by a newer pairing request');
    send(socket, { type: 'pairing-required' });
    this.#emit({ type: 'pairing-request', request: { id, name } });
  }

  /** `file` is what the plugin has told of so far: what is known may belong to another one. */
  #promote(socket: WebSocket, file: OpenFile): void {
    if (socket.readyState !== WebSocket.OPEN) return;
    const replaced = this.#active;
    this.#active = socket;
    this.#file = file;
    if (replaced !== socket) replaced?.close(4000, 'Replaced by a newer connection');
    send(socket, { type: 'connected' });
    this.#emit({ type: 'connected', fileName: this.#file.fileName });
  }

  #takeState({ name, fileKey, selection }: Frame): void {
    this.#file = {
      fileName: textOr(name, this.#file.fileName),
      fileKey: textOr(fileKey, this.#file.fileKey),
      selection: Array.isArray(selection) ? selection : [],
    };
    const { fileName } = this.#file;
    this.#emit({ type: 'state', fileName, selection: this.#file.selection });
  }

  #resetActive(): void {
    this.#active = null;
    this.#file = NO_FILE;
    this.#calls.failAll('Figma plugin disconnected');
  }

  #emit(event: FigmaPluginEvent): void {
    try {
      this.#onEvent(event);
    } catch {
      // Whoever listens never disturbs the connection.
    }
  }
}

/** The one bridge of the whole process. */
export const figmaPluginBridge = new FigmaPluginBridge();

function send(socket: WebSocket, frame: Frame): void {
  if (socket.readyState === WebSocket.OPEN) socket.send(JSON.stringify(frame));
}
