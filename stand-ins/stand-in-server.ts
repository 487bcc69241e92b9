import { createServer, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/** What a stand-in received, in order of arrival. */
export interface ReceivedRequest {
  method: string;
  path: string;
  query: Record<string, string>;
  headers: Record<string, string>;
  /** Parsed when it is JSON, else the text. */
  body: unknown;
}

export interface Answer {
  status?: number;
  headers?: Record<string, string>;
  /** Text goes out as it is, anything else as JSON. */
  body?: unknown;
}

/** How the stand-in treats requests from now on, to show what the application does with a bad service. */
export type Mood =
  | { kind: 'normal' }
  | { kind: 'slow'; milliseconds: number }
  | { kind: 'refusing'; answer: Answer }
  /** Takes the connection and never answers. */
  | { kind: 'silent' };

export type Route = (request: ReceivedRequest, match: string[]) => Answer | Promise<Answer>;

export class StandInServer {
  readonly received: ReceivedRequest[] = [];
  mood: Mood = { kind: 'normal' };
  readonly #routes: { method: string; path: RegExp; answer: Route }[] = [];
  readonly #server: Server = createServer((request, response) => {
    this.#answer(request).then(
      (answer) => {
        if (!answer) return;
        const text = typeof answer.body === 'string' || Buffer.isBuffer(answer.body);
        response.writeHead(answer.status ?? 200, {
          ...(text ? {} : { 'content-type': 'application/json' }),
          'access-control-allow-origin': '*',
          ...answer.headers,
        });
        response.end(text ? answer.body : JSON.stringify(answer.body ?? {}));
      },
      (error: Error) => response.writeHead(500).end(JSON.stringify({ error: error.message })),
    );
  });

  /** A later route replaces an earlier one for the same requests. */
  on(method: string, path: string | RegExp, answer: Route): this {
    const pattern = typeof path === 'string' ? new RegExp(`^${path.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')}$`) : path;
    this.#routes.unshift({ method, path: pattern, answer });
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

async function receive(incoming: IncomingMessage): Promise<ReceivedRequest> {
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk as Buffer);
  const text = Buffer.concat(chunks).toString('utf8');
  const address = new URL(incoming.url ?? '/', 'http://stand-in');
  return {
    method: incoming.method ?? 'GET',
    path: address.pathname,
    query: Object.fromEntries(address.searchParams),
    headers: incoming.headers as Record<string, string>,
    body: parsed(text),
  };
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
