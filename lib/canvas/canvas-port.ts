import { createServer } from 'node:net';
import { conventionText, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';

const DEFAULT_CANVAS_PORT = 6010;
const PORTS = 40;

/** The port to serve the canvas on: the one that the platform names, or the first free one. Fails with the sentence to show. */
export async function chooseCanvasPort(conventions: PlatformConventions, isFree = isPortFree): Promise<number> {
  const url = URL.parse(conventionText(conventions, 'canvas', 'baseUrl')?.trim() ?? '');
  if (url && url.port !== '0') {
    const port = Number(url.port) || (url.protocol === 'https:' ? 443 : 80);
    if (await isFree(port)) return port;
    throw new Error(`Port ${port} (canvas.baseUrl in platform.yml) is already in use by another program.`);
  }
  const port = await freePortFrom(DEFAULT_CANVAS_PORT, isFree);
  if (port !== null) return port;
  throw new Error(`No free port for the canvas between ${DEFAULT_CANVAS_PORT} and ${DEFAULT_CANVAS_PORT + PORTS - 1}.`);
}

/** The first one up from there that nobody uses; null when a whole row of them is taken. */
export async function freePortFrom(first: number, isFree = isPortFree): Promise<number | null> {
  for (let port = first; port < first + PORTS; port += 1) if (await isFree(port)) return port;
  return null;
}

/** Free under both addresses that "localhost" may stand for. A machine may know no addresses of the newer kind. */
export async function isPortFree(port: number): Promise<boolean> {
  const problems = [await listeningProblem(port, '127.0.0.1'), await listeningProblem(port, '::1')];
  return problems.every((code) => code === null || ['EADDRNOTAVAIL', 'EAFNOSUPPORT'].includes(code));
}

/** The system's code for why nobody can listen there; null where one can. */
export function listeningProblem(port: number, host: string): Promise<string | null> {
  return new Promise((resolve) => {
    const probe = createServer();
    probe.once('error', ({ code = '' }: NodeJS.ErrnoException) => resolve(code));
    probe.listen({ port, host, exclusive: true }, () => probe.close(() => resolve(null)));
  });
}
