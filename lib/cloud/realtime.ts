/**
 * Hears from the cloud that a project has changed. The messages are those of the Pusher Channels protocol, version 7,
 * over a WebSocket. Nobody depends on it: without a connection, changes are only found a little later.
 */
import type { RealtimeStatus } from '../../common/sync/realtime.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { jsonRecord, parsedJson } from '../../common/text/json-text.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { type ControlPlaneAccess, requestControlPlane, UnansweredError } from '../account/control-plane.ts';
import { projectPath, type TransportConfig } from './project-requests.ts';

export interface RealtimeConfig {
  /** Without "private-". */
  channel: string;
  connection: RealtimeConnection;
}

export interface RealtimeConnection {
  /** The key that the application has at the server. */
  key: string;
  host: string;
  port: number | string;
  /** "https" for a secure socket. */
  scheme: string;
}

/** As much of a socket as is needed here. */
export interface WebSocketLike {
  addEventListener(type: 'message', listener: (event: { data: unknown }) => void): void;
  addEventListener(type: 'close' | 'error', listener: () => void): void;
  send(text: string): void;
  close(): void;
}

export interface RealtimeOptions extends RealtimeConfig, ControlPlaneAccess {
  onNudge: (payload: unknown) => void;
  onStatus: (status: RealtimeStatus) => void;
  createWebSocket: (address: string) => WebSocketLike;
  setTimeoutFn?: ((work: () => void, delay: number) => unknown) | undefined;
}

/** Between two attempts. */
const PAUSES_MS = [1000, 2000, 5000];
const LONGEST_PAUSE_MS = 10_000;
/** For a server that doesn't say after how much silence it wants to be asked. */
const ACTIVITY_TIMEOUT_S = 60;

/** Where a project's changes are told, or why they are not. */
export async function fetchRealtimeConfig(config: TransportConfig): Promise<RealtimeConfig | { reason: string }> {
  try {
    const { ok, status, text } = await requestControlPlane(config, projectPath(config, 'realtime'), {});
    if (!ok) return { reason: `config-${status}` };
    const fields = jsonRecord(text);
    if (!fields) return { reason: 'unreachable' };
    const channel = filledText(fields.channel);
    if (fields.enabled !== true || channel === null || !isRecord(fields.connection)) {
      return { reason: 'server-disabled' };
    }
    return { channel, connection: fields.connection as unknown as RealtimeConnection };
  } catch (error) {
    if (error instanceof UnansweredError) return { reason: 'unreachable' };
    throw error;
  }
}

/** Connects again and again until it is stopped. */
export class RealtimeClient {
  readonly #options: RealtimeOptions;
  readonly #channel: string;
  #socket: WebSocketLike | null = null;
  #isStopped = true;
  /** Since the last successful subscription. */
  #attempts = 0;

  constructor(options: RealtimeOptions) {
    this.#options = options;
    this.#channel = `private-${options.channel}`;
  }

  start(): void {
    this.#isStopped = false;
    this.#connect();
  }

  stop(): void {
    this.#isStopped = true;
    const socket = this.#socket;
    this.#socket = null;
    close(socket);
  }

  #connect(): void {
    if (this.#isStopped) return;
    const { onStatus, createWebSocket } = this.#options;
    onStatus('connecting');
    const socket = createWebSocket(this.#address());
    this.#socket = socket;
    let isOver = false;
    const end = () => {
      if (isOver) return;
      isOver = true;
      watch.end();
      this.#reconnect(socket);
    };
    const watch = watchSilence({
      ask: () => send(socket, 'pusher:ping', {}),
      // A dead peer would never answer the farewell, on which the socket's own end waits.
      giveUp: () => {
        close(socket);
        end();
      },
    });
    socket.addEventListener('message', ({ data }) => {
      if (isOver) return;
      watch.heard();
      this.#receive(socket, data, watch);
    });
    socket.addEventListener('close', end);
    // The close that follows says all there is to say.
    socket.addEventListener('error', () => {});
  }

  #address(): string {
    const { scheme, host, port, key } = this.#options.connection;
    const query = new URLSearchParams({ protocol: '7', client: 'corvalen', version: '1', flash: 'false' });
    return `${scheme === 'https' ? 'wss' : 'ws'}://${host}:${port}/app/${key}?${query}`;
  }

  #reconnect(socket: WebSocketLike): void {
    if (this.#socket === socket) this.#socket = null;
    const { onStatus, setTimeoutFn = later } = this.#options;
    onStatus('disconnected');
    if (this.#isStopped) return;
    const pause = PAUSES_MS[this.#attempts] ?? LONGEST_PAUSE_MS;
    this.#attempts += 1;
    setTimeoutFn(() => {
      // It may have been started anew meanwhile.
      if (this.#socket === null) this.#connect();
    }, pause);
  }

  #receive(socket: WebSocketLike, text: unknown, watch: SilenceWatch): void {
    const message = typeof text === 'string' ? jsonRecord(text) : null;
    if (!message) return;
    const data = typeof message.data === 'string' ? (parsedJson(message.data) ?? message.data) : message.data;
    switch (message.event) {
      case 'pusher:connection_established': {
        const { socket_id: id, activity_timeout: seconds } = fieldsOf(data);
        if (typeof seconds === 'number' && seconds > 0) watch.expectWithin(seconds);
        if (filledText(id) !== null) void this.#subscribe(socket, id as string);
        return;
      }
      case 'pusher_internal:subscription_succeeded':
        this.#attempts = 0;
        this.#options.onStatus('connected');
        return;
      case 'pusher:ping':
        send(socket, 'pusher:pong', {});
        return;
      case 'project.changed':
        this.#options.onNudge(data ?? { kind: 'unknown' });
    }
  }

  async #subscribe(socket: WebSocketLike, socketId: string): Promise<void> {
    const body = { socket_id: socketId, channel_name: this.#channel };
    const reply = await requestControlPlane(this.#options, '/api/broadcasting/auth', { body }).catch(() => null);
    if (this.#socket !== socket) return;
    if (reply?.ok && jsonRecord(reply.text)) {
      send(socket, 'pusher:subscribe', { auth: reply.fields.auth, channel: this.#channel });
    } else close(socket);
  }
}

/** Nobody has to wait for it at the end. */
const later = (work: () => void, delay: number) => setTimeout(work, delay).unref();

interface SilenceWatch {
  heard(): void;
  expectWithin(seconds: number): void;
  end(): void;
}

/**
 * After a computer has slept, a dead socket looks like a quiet one. Some servers say nothing unless they are asked, so
 * that silence alone proves nothing.
 */
function watchSilence({ ask, giveUp }: { ask: () => void; giveUp: () => void }): SilenceWatch {
  let limit = ACTIVITY_TIMEOUT_S * 1000;
  let heardAt = Date.now();
  let timer: NodeJS.Timeout;
  const look = () => {
    const silence = Date.now() - heardAt;
    if (silence >= 2 * limit) {
      giveUp();
      return;
    }
    if (silence >= limit) ask();
    wait();
  };
  const wait = () => {
    clearTimeout(timer);
    const silence = Date.now() - heardAt;
    timer = setTimeout(look, (silence >= limit ? 2 * limit : limit) - silence);
    timer.unref();
  };
  wait();
  return {
    heard: () => {
      heardAt = Date.now();
      wait();
    },
    expectWithin: (seconds) => {
      limit = seconds * 1000;
      wait();
    },
    end: () => clearTimeout(timer),
  };
}

function send(socket: WebSocketLike, event: string, data: object): void {
  try {
    socket.send(JSON.stringify({ event, data }));
  } catch {
    // It is closing, and connects anew.
  }
}

function close(socket: WebSocketLike | null): void {
  try {
    socket?.close();
  } catch {
    // It was closed before.
  }
}
