import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join, normalize, sep } from 'node:path';
import { WebSocketServer } from 'ws';
import type { BridgeChannel } from './bridge-channel.ts';
import { pageModule } from './page-source.ts';

const BRIDGE_PATH = '/-/bridge/';
/** Project files and pictures cross the bridge whole. */
const LARGEST_MESSAGE = 256 * 1024 * 1024;

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.md': 'text/markdown; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ts': 'text/javascript; charset=utf-8',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

export interface PageServer {
  readonly port: number;
  close(): Promise<void>;
}

export interface PageServerOptions {
  /** The built pages of the interface. */
  interfaceFolder: string;
  /**
   * The shell's own pages, at an origin of their own so that the interface can't reach into them: folders by the
   * beginning of the path, the most special one first.
   */
  deskFolders: Record<string, string>;
  deskHostname: string;
  channelOf(secret: string): BridgeChannel | undefined;
  /** A later start of the application asks for this one's windows at this path. */
  frontPath: string;
  /** Answers the status. */
  onFront(): number;
}

/** Serves the pages on a free port of the loopback interface, and accepts the bridge's sockets. */
export async function startPageServer(options: PageServerOptions): Promise<PageServer> {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: LARGEST_MESSAGE, perMessageDeflate: false });
  const server = createServer((request, response) => {
    serve(options, request, response).catch(() => {
      if (response.headersSent) response.destroy();
      else refuse(response, 500);
    });
  });
  server.on('upgrade', (request, socket, head) => {
    const secret = request.url?.startsWith(BRIDGE_PATH) ? request.url.slice(BRIDGE_PATH.length) : '';
    const channel = options.channelOf(secret);
    if (!channel || request.headers.origin !== channel.origin) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, socket, head, (connection) => channel.connect(connection));
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, '127.0.0.1', resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    close: () =>
      new Promise((resolve) => {
        for (const connection of sockets.clients) connection.terminate();
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

/** Whatever finds its way into a page of the interface as text stays text. Pictures, styles and frames come from anywhere. */
const OWN_SCRIPTS_ONLY = "script-src 'self'; object-src 'none'; base-uri 'self'";
/** A story could lay the interface invisibly under the user's clicks. */
const UNFRAMED = "; frame-ancestors 'none'";

export const bridgePath = (secret: string) => BRIDGE_PATH + secret;

async function serve(options: PageServerOptions, request: IncomingMessage, response: ServerResponse): Promise<void> {
  if (request.method === 'POST' && request.url === options.frontPath) {
    response.writeHead(options.onFront()).end();
    return;
  }
  const hostname = request.headers.host?.replace(/:\d+$/, '') ?? '';
  // A name that an outside page has pointed at this computer must not read the interface's files.
  if (!hostname.endsWith('.localhost')) return refuse(response, 403);
  if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405);
  const isDesk = hostname === options.deskHostname;
  const path = fileFor(isDesk ? options.deskFolders : { '/': options.interfaceFolder }, request.url ?? '/');
  const found = path ? await stat(path).catch(() => null) : null;
  if (!path || !found?.isFile()) return refuse(response, 404);

  // Asked for again each time, so that an update never meets a page of the version before it. Only the files that the
  // build names after their content can't have changed.
  const caching = /\/assets\/[^/]+-[\w-]{8}\.\w+$/.test(request.url ?? '') ? 'max-age=31536000, immutable' : 'no-cache';
  const tag = `"${found.size.toString(36)}-${found.mtimeMs.toString(36)}"`;
  const headers = {
    'Cache-Control': caching,
    ETag: tag,
    'X-Content-Type-Options': 'nosniff',
    'Content-Security-Policy': OWN_SCRIPTS_ONLY + (isDesk ? '' : UNFRAMED),
  };
  if (request.headers['if-none-match'] === tag) {
    response.writeHead(304, headers).end();
    return;
  }
  const type = CONTENT_TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream';
  response.writeHead(200, { ...headers, 'Content-Type': type });
  if (request.method === 'HEAD') response.end();
  else if (path.endsWith('.ts')) response.end(pageModule(path));
  else
    createReadStream(path)
      .on('error', () => response.destroy())
      .pipe(response);
}

function fileFor(folders: Record<string, string>, address: string): string | null {
  const [start, folder] = Object.entries(folders).find(([beginning]) => address.startsWith(beginning)) ?? [];
  return start && folder ? fileWithin(folder, address.slice(start.length - 1)) : null;
}

function fileWithin(folder: string, address: string): string | null {
  let path: string;
  try {
    path = decodeURIComponent(new URL(address, 'http://localhost').pathname);
  } catch {
    return null;
  }
  if (path.includes('\0')) return null;
  const file = normalize(join(folder, path.endsWith('/') ? `${path}index.html` : path));
  return file.startsWith(normalize(folder + sep)) ? file : null;
}

function refuse(response: ServerResponse, status: number): void {
  response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' }).end(`${status}`);
}
