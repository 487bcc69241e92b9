import type { ClientRequest } from 'node:http';

/** Without any traffic on the connection. */
export const AGENT_IDLE_TIMEOUT_MS = 180_000;
/** Without a word of the model, though the provider keeps the connection alive. */
export const AGENT_STALL_TIMEOUT_MS = 600_000;

/** Gives a request up whose connection falls silent. */
export function armIdleTimeout(request: ClientRequest, limitMs = AGENT_IDLE_TIMEOUT_MS): void {
  const seconds = Math.round(limitMs / 1000);
  request.setTimeout(limitMs, () => {
    request.destroy(new Error(`no data from the provider for ${seconds}s — connection timed out`));
  });
  // The request's own limit counts only once there is a connection.
  request.on('socket', (socket) => socket.setTimeout(limitMs));
}

/** Gives an answer up whose model says nothing any more. */
export function armStallTimeout(request: ClientRequest, limitMs = AGENT_STALL_TIMEOUT_MS): void {
  request.on('response', (response) => {
    const timer = setTimeout(() => {
      const minutes = Math.round(limitMs / 60_000);
      request.destroy(new Error(`no output from the provider for ${minutes} min — the model stalled`));
    }, limitMs);
    response.on('data', (piece) => {
      if (isProgressChunk(String(piece))) timer.refresh();
    });
    request.on('close', () => clearTimeout(timer));
  });
}

/** Comments and pings only keep the connection open. */
export function isProgressChunk(text: string): boolean {
  return text.split('\n').some((line) => line.startsWith('data:') && !/"type"\s*:\s*"ping"/.test(line));
}
