import { connect, createServer } from 'node:net';

/** How many a worker has to itself. */
const SHARE = 300;
const first = 11_000 + (Number(process.env.VITEST_POOL_ID ?? 0) % 70) * SHARE;
let taken = process.pid;

/**
 * For a server that starts later. The system gives ports of its own range to whoever asks for any, so that one of those
 * could be gone by then; these lie below it, and each worker has others.
 */
export async function freePort(): Promise<number> {
  for (;;) {
    taken += 1;
    const port = first + (taken % SHARE);
    if (await isFree(port)) return port;
  }
}

function isFree(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const server = createServer()
      .on('error', () => resolve(false))
      .listen(port, '127.0.0.1', () => server.close(() => resolve(true)));
  });
}

export function isListening(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(port, '127.0.0.1');
    const answer = (listens: boolean) => () => {
      socket.destroy();
      resolve(listens);
    };
    socket.on('connect', answer(true)).on('error', answer(false));
  });
}
