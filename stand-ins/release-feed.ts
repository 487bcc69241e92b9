import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { StandInServer } from './stand-in-server.ts';

/** Serves a folder of releases as their host does. */
export function releaseFeed(folder: string): StandInServer {
  return new StandInServer().on('GET', /^\/([\w.+-]+)$/, async (_, [name]) => {
    const body = await readFile(join(folder, name as string)).catch(() => null);
    return body ? { body } : { status: 404 };
  });
}
