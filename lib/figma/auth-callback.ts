import { randomBytes } from 'node:crypto';
import { createServer, type Server } from 'node:http';
import { failureText } from '../../common/text/failure-text.ts';
import { callbackPage } from '../account/callback-page.ts';
import { closeAtQuit } from '../process/quitting.ts';

/** Figma sends the browser back to this port and no other. */
const FIGMA_REDIRECT_PORT = 9473;

/** From the address that the browser opens to the page that it ends on. */
export interface SignIn {
  /** Comes back with the browser, and tells it from any other program that knows the port. */
  state: string;
  /** Fails when the user refuses, or begins anew. */
  code: Promise<string>;
  /** Once the account is connected, or can't be: the browser waits to hear which. */
  end: (isConnected: boolean) => void;
}

interface Waiting {
  state: string;
  code: PromiseWithResolvers<string>;
  isConnected: PromiseWithResolvers<boolean>;
}

/** Where the system browser hands over the code of a sign-in. One is waited for at a time. */
export class AuthCallback {
  readonly #port: number;
  #server: Server | null = null;
  #isClosed = () => {};
  #waiting: Waiting | null = null;

  constructor(port = FIGMA_REDIRECT_PORT) {
    this.#port = port;
  }

  get address(): string {
    return `http://localhost:${this.#port}/callback`;
  }

  /** Ends an earlier one that still waits. */
  begin(): SignIn {
    this.#waiting?.code.reject(new Error('Another sign-in to Figma has begun since.'));
    const state = randomBytes(24).toString('base64url');
    const waiting: Waiting = { state, code: Promise.withResolvers(), isConnected: Promise.withResolvers() };
    this.#waiting = waiting;
    // Nobody may be listening yet.
    waiting.code.promise.catch(() => {});
    return {
      state,
      code: waiting.code.promise,
      end: (isConnected) => {
        waiting.isConnected.resolve(isConnected);
        if (this.#waiting === waiting) this.#waiting = null;
      },
    };
  }

  async ensureServer(): Promise<void> {
    if (this.#server) return;
    const server = createServer(async (request, response) => {
      const { status, page } = await this.#answer(request.url ?? '');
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

  async #answer(requested: string): Promise<{ status: number; page?: string }> {
    const address = URL.parse(requested, 'http://localhost');
    if (address?.pathname !== '/callback') return { status: 404 };
    const answer = address.searchParams;
    const waiting = this.#waiting;
    if (!waiting || answer.get('state') !== waiting.state) {
      return {
        status: 400,
        page: callbackPage('Invalid callback', 'No sign-in waits for it. Start again in the app.'),
      };
    }
    const failed = { status: 200, page: callbackPage('Authentication failed', 'You can close this window.') };
    const error = answer.get('error');
    if (error !== null) {
      this.#waiting = null;
      const reason = error === 'access_denied' ? 'access was refused in the browser' : error;
      waiting.code.reject(new Error(`Figma isn’t connected: ${answer.get('error_description') || reason}.`));
      return failed;
    }
    const code = answer.get('code');
    if (!code) return { status: 400, page: callbackPage('Invalid callback', 'Missing authorization code.') };
    this.#waiting = null;
    waiting.code.resolve(code);
    if (!(await waiting.isConnected.promise)) return failed;
    return {
      status: 200,
      page: callbackPage('Connected to Figma!', 'You can close this window and return to the app.'),
    };
  }
}
