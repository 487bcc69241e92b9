/*
 * Matches each question to the plugin with the answer that arrives later. `open` hands out an id
 * and a promise, which `settle`, `failAll` or the timer ends. Whichever comes first removes the
 * entry from the shared map, so the others find nothing left to end.
 */
import type { WebSocket } from 'ws';

const DEFAULT_CALL_TIMEOUT_MS = 30_000;

interface Call {
  socket: WebSocket;
  resolve(result: unknown): void;
  reject(reason: Error): void;
  timer: NodeJS.Timeout;
}

/** What the plugin was asked and hasn't answered yet. */
export class PluginCalls {
  #count = 0;
  readonly #open = new Map<string, Call>();

  open(socket: WebSocket, method: string, timeLimit = DEFAULT_CALL_TIMEOUT_MS) {
    this.#count += 1;
    const id = `c${this.#count}`;
    const { promise: answer, resolve, reject } = Promise.withResolvers<unknown>();
    const timer = setTimeout(() => {
      this.#open.delete(id);
      reject(new Error(`Figma plugin did not respond to "${method}" within ${Math.round(timeLimit / 1000)}s`));
    }, timeLimit);
    this.#open.set(id, { socket, resolve, reject, timer });
    return { id, answer };
  }

  /** Takes an answer from nobody but the connection that was asked. */
  settle(socket: WebSocket, { id, result, error }: Record<string, unknown>): void {
    const call = typeof id === 'string' ? this.#open.get(id) : undefined;
    // An unknown, late or repeated id finds no call, and undefined equals no socket, so it is
    // dropped as quietly as an answer from another connection.
    if (call?.socket !== socket) return;
    this.#open.delete(id as string);
    clearTimeout(call.timer);
    if (error) call.reject(new Error(String(error)));
    else call.resolve(result);
  }

  failAll(message: string): void {
    // Copied before the map is cleared, which would leave nothing to reject.
    const calls = [...this.#open.values()];
    this.#open.clear();
    for (const { timer, reject } of calls) {
      clearTimeout(timer);
      reject(new Error(message));
    }
  }
}
