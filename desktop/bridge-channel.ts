import { randomBytes } from 'node:crypto';
import type { WebSocket } from 'ws';
import type { BridgeEndpoint } from '../common/desktop/desktop-shell.ts';
import { failureText } from '../common/text/failure-text.ts';

/** Events that wait for the page to connect. An older one gives way, so a page without a bridge costs nothing. */
const MOST_WAITING_EVENTS = 1000;

interface Call {
  id: number;
  name: string;
  argumentList: unknown[];
}

/** The service half's end of one window's bridge. Replies and events leave in the order they were made. */
export class BridgeChannel {
  readonly secret = randomBytes(24).toString('hex');
  /** The only origin whose page may connect. */
  readonly origin: string;
  private readonly endpoint: BridgeEndpoint;
  private readonly allowed: Set<string>;
  private socket: WebSocket | null = null;
  private waitingEvents: string[] = [];

  constructor(endpoint: BridgeEndpoint, origin: string) {
    this.origin = origin;
    this.endpoint = endpoint;
    this.allowed = new Set(endpoint.allowed);
  }

  /** A page of the window connects: at its start and after each reload. */
  connect(socket: WebSocket): void {
    this.socket?.terminate();
    this.socket = socket;
    socket.on('message', (data) => void this.answer(socket, String(data)));
    socket.on('error', () => socket.terminate());
    socket.on('close', () => {
      if (this.socket === socket) this.socket = null;
    });
    for (const event of this.waitingEvents.splice(0)) socket.send(event);
  }

  /**
   * While the page loads, events wait for it: it may listen already although its socket isn't open yet. A
   * page that doesn't listen drops them.
   */
  send(stream: string, payload: unknown): void {
    const event = JSON.stringify({ stream, payload });
    if (this.socket) {
      this.socket.send(event);
      return;
    }
    this.waitingEvents.push(event);
    if (this.waitingEvents.length > MOST_WAITING_EVENTS) this.waitingEvents.shift();
  }

  /** The page is gone. What it sent last may still be on its way. */
  close(): void {
    this.socket?.close();
    this.waitingEvents = [];
  }

  private async answer(socket: WebSocket, data: string): Promise<void> {
    const { id, name, argumentList } = JSON.parse(data) as Call;
    let reply: string;
    try {
      // The page's own side refuses these already; this one is out of the page's reach.
      if (!this.allowed.has(name)) throw new Error(`IPC channel "${name}" is not allowed`);
      reply = JSON.stringify({ id, value: await this.endpoint.invoke(name, argumentList) });
    } catch (error) {
      const { code } = (error ?? {}) as { code?: unknown };
      reply = JSON.stringify({ id, failure: failureText(error), ...(typeof code === 'string' && { code }) });
    }
    // A page that was reloaded meanwhile has no use for the answer to its predecessor.
    if (socket.readyState === socket.OPEN) socket.send(reply);
  }
}
