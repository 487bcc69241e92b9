import { createServer, type Server } from 'node:http';
import { failureText } from '../../common/text/failure-text.ts';
import { callbackPage } from '../account/callback-page.ts';
import { closeAtQuit } from '../process/quitting.ts';

/** Figma sends the browser back to this port and no other. */
const FIGMA_REDIRECT_PORT = 9473;

/** Where the system browser hands over the code of a sign-in. One code is waited for at a time. */
export class AuthCallback {
  readonly #port: number;
  #server: Server | null = null;
  #isClosed = () => {};
  #pending: PromiseWithResolvers<string> | null = null;

  constructor(port = FIGMA_REDIRECT_PORT) {
    this.#port = port;
  }

  get address(): string {
    return `http://localhost:${this.#port}/callback`;
  }

  get isPending(): boolean {
    return this.#pending !== null;
  }

  /** The code that the next sign-in brings. An earlier wait gets none any more. */
  prepare(): Promise<string> {
    this.#pending = Promise.withResolvers();
    return this.#pending.promise;
  }

  resolve(code: string): void {
    this.#pending?.resolve(code);
    this.#pending = null;
  }

  async ensureServer(): Promise<void> {
    if (this.#server) return;
    const server = createServer((request, response) => {
      const { status, page } = this.#answer(request.url ?? '');
      response.writeHead(status, { 'content-type': 'text/html; charset=utf-8', connection: 'close' }).end(page);
    });
    this.#server = server;
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    server.once('listening', resolve);
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (this.#server === server) this.#server = null;
      const isTaken = error.code === 'EADDRINUSE';
      reject(
        isTaken
          ? new Error(
              `Figma can't hand over the sign-in: port ${this.#port} is in use by another program. Close it, then connect Figma again.`,
            )
          : new Error(`Figma can't hand over the sign-in: ${failureText(error)}`),
      );
    });
    server.listen(this.#port, '127.0.0.1');
    server.unref();
    await promise;
    this.#isClosed = closeAtQuit(() => this.stopServer());
  }

  async stopServer(): Promise<void> {
    const server = this.#server;
    this.#server = null;
    this.#isClosed();
    if (!server) return;
    server.closeAllConnections();
    await new Promise((resolve) => server.close(resolve));
  }

  #answer(requested: string): { status: number; page?: string } {
    const address = URL.parse(requested, 'http://localhost');
    if (address?.pathname !== '/callback') return { status: 404 };
    if (address.searchParams.has('error')) {
      return { status: 200, page: callbackPage('Authentication failed', 'You can close this window.') };
    }
    const code = address.searchParams.get('code');
    if (!code) return { status: 400, page: callbackPage('Invalid callback', 'Missing authorization code.') };
    this.resolve(code);
    return {
      status: 200,
      page: callbackPage('Connected to Figma!', 'You can close this window and return to the app.'),
    };
  }
}
