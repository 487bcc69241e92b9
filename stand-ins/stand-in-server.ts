import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';

/** What a stand-in received, in order of arrival. */
export interface ReceivedRequest {
  method: string;
  path: string;
  query: Record<string, string>;
  headers: Record<string, string>;
  /** Parsed when it is JSON, else the text. */
  body: unknown;
  bytes: Buffer;
}

/** Of whoever is signed in. */
export function tokenOf({ headers }: ReceivedRequest): string {
  return headers.authorization?.replace(/^Bearer /, '') ?? '';
}

export interface Answer {
  /** 0 breaks the connection instead. */
  status?: number;
  headers?: Record<string, string>;
  /**
   * Text and bytes go out as they are, a generator's pieces as they come, anything else as JSON. A generator that fails
   * takes the connection with it.
   */
  body?: unknown;
}

/** How the stand-in treats requests from now on, to show what the application does with a bad service. */
export type Mood =
  | { kind: 'normal' }
  | { kind: 'slow'; milliseconds: number }
  | { kind: 'refusing'; answer: Answer }
  /** Takes the connection and never answers. */
  | { kind: 'silent' };

/** What happens on a WebSocket connection once it stands. */
export type SocketRoute = (socket: WebSocket, request: IncomingMessage) => void;

export type Route = (request: ReceivedRequest, match: string[]) => Answer | Promise<Answer>;

export class StandInServer {
  readonly received: ReceivedRequest[] = [];
  mood: Mood = { kind: 'normal' };
  /** The answers that are still under way. */
  readonly open = new Set<ServerResponse>();
  readonly #routes: { method: string; path: RegExp; answer: Route }[] = [];
  readonly #socketRoutes = new Map<string, SocketRoute>();
  readonly #sockets = new WebSocketServer({ noServer: true });
  readonly #server: Server = createServer((request, response) => {
    this.open.add(response);
    response.once('close', () => this.open.delete(response));
    this.#answer(request).then(
      (answer) => answer && send(response, answer),
      (error: Error) => response.writeHead(500).end(JSON.stringify({ error: error.message })),
    );
  }).on('upgrade', (request, connection, head) => {
    const route = this.#socketRoutes.get(request.url?.split('?', 1)[0] ?? '');
    if (route) this.#sockets.handleUpgrade(request, connection, head, (socket) => route(socket, request));
    else connection.end('HTTP/1.1 404 Not Found\r\n\r\n');
  });

  /** A later route replaces an earlier one for the same requests. */
  on(method: string, path: string | RegExp, answer: Route): this {
    const pattern = typeof path === 'string' ? new RegExp(`^${path.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')}$`) : path;
    this.#routes.unshift({ method, path: pattern, answer });
    return this;
  }

  /** Takes WebSocket connections and holds them until either side ends. */
  onSocket(path: string, route: SocketRoute): this {
    this.#socketRoutes.set(path, route);
    return this;
  }

  async start(port = 0): Promise<this> {
    await new Promise<void>((resolve) => this.#server.listen(port, '127.0.0.1', resolve));
    return this;
  }

  get address(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  async stop(): Promise<void> {
    this.#server.closeAllConnections();
    for (const socket of this.#sockets.clients) socket.terminate();
    await new Promise((resolve) => this.#server.close(resolve));
  }

  async #answer(incoming: IncomingMessage): Promise<Answer | null> {
    const request = await receive(incoming);
    this.received.push(request);
    const { mood } = this;
    if (mood.kind === 'silent') return null;
    if (mood.kind === 'refusing') return mood.answer;
    if (mood.kind === 'slow') await new Promise((resolve) => setTimeout(resolve, mood.milliseconds));
    for (const route of this.#routes) {
      const match = route.method === request.method && route.path.exec(request.path);
      if (match) return route.answer(request, [...match].slice(1));
    }
    return { status: 404, body: { error: `No such route: ${request.method} ${request.path}` } };
  }
}

async function send(response: ServerResponse, { status = 200, headers, body }: Answer): Promise<void> {
  if (status === 0) {
    response.socket?.resetAndDestroy();
    return;
  }
  const isText = typeof body === 'string' || Buffer.isBuffer(body);
  const isGenerator = typeof body === 'object' && body !== null && Symbol.asyncIterator in body;
  response.writeHead(status, {
    ...(isText || isGenerator ? {} : { 'content-type': 'application/json' }),
    'access-control-allow-origin': '*',
    ...headers,
  });
  if (isGenerator) await sendPieces(response, body as AsyncIterable<string | Uint8Array>);
  else response.end(isText ? body : JSON.stringify(body ?? {}));
}

async function sendPieces(response: ServerResponse, pieces: AsyncIterable<string | Uint8Array>): Promise<void> {
  response.flushHeaders();
  try {
    for await (const piece of pieces) {
      if (response.destroyed) return;
      if (!response.write(piece)) await once(response, 'drain');
    }
    response.end();
  } catch {
    response.socket?.resetAndDestroy();
  }
}

async function receive(incoming: IncomingMessage): Promise<ReceivedRequest> {
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk as Buffer);
  const bytes = Buffer.concat(chunks);
  const address = new URL(incoming.url ?? '/', 'http://stand-in');
  return {
    method: incoming.method ?? 'GET',
    path: address.pathname,
    query: Object.fromEntries(address.searchParams),
    headers: incoming.headers as Record<string, string>,
    body: parsed(bytes.toString('utf8')),
    bytes,
  };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
