import { createServer } from 'node:net';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { canvasPortPreference } from './canvas-conventions.ts';

const PORTS = 40;

/** The port to serve the canvas on. Fails with the sentence to show. */
export async function chooseCanvasPort(conventions: PlatformConventions, isFree = isPortFree): Promise<number> {
  const { port: first, pinned } = canvasPortPreference(conventions);
  if (pinned) {
    if (await isFree(first)) return first;
    throw new Error(`Port ${first} (canvas.baseUrl in platform.yml) is already in use by another program.`);
  }
  const last = first + PORTS - 1;
  for (let port = first; port <= last; port += 1) if (await isFree(port)) return port;
  throw new Error(`No free port for the canvas between ${first} and ${last}.`);
}

/** The next one up that nobody uses; null when a whole row of them is taken. */
export async function freePortAfter(taken: number): Promise<number | null> {
  for (let port = taken + 1; port <= taken + PORTS; port += 1) if (await isPortFree(port)) return port;
  return null;
}

/** Free under both addresses that "localhost" may stand for. */
export async function isPortFree(port: number): Promise<boolean> {
  return (await canListen(port, '127.0.0.1')) && (await canListen(port, '::1'));
}

function canListen(port: number, host: string): Promise<boolean> {
  return new Promise((resolve) => {
    const probe = createServer();
    // A machine may know no addresses of the newer kind.
    probe.once('error', ({ code = '' }: NodeJS.ErrnoException) =>
      resolve(['EADDRNOTAVAIL', 'EAFNOSUPPORT'].includes(code)),
    );
    probe.listen({ port, host, exclusive: true }, () => probe.close(() => resolve(true)));
  });
}
