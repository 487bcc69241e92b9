import { randomBytes, randomUUID } from 'node:crypto';
import { readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

interface Sign {
  port: number;
  secret: string;
}

/** A start may hold itself up for seconds, and answers then. A port that nobody has any more refuses at once. */
const ANSWER_LIMIT_MS = 10_000;
const BETWEEN_ATTEMPTS_MS = 100;

/** What the one that is running answers. */
export const IN_FRONT = 204;
export const QUITTING = 503;

/** No failure to the user, who has the windows in front. */
export class AlreadyRunning extends Error {
  constructor(name: string) {
    super(`${name} is already running. Its window is in front now.`);
  }
}

export const newSecret = () => randomBytes(24).toString('hex');
export const frontPath = (secret: string) => `/-/front/${secret}`;

/**
 * Lets later starts find this one, which has to answer at `frontPath` already. Answers how to take the sign down, or
 * null when another start has its own up: that one's windows are in front now. Of several at once, one gets it.
 */
export async function announceShell(userData: string, own: Sign): Promise<(() => Promise<void>) | null> {
  const file = join(userData, 'running.json');
  while (!(await putUp(file, JSON.stringify(own)))) {
    const other = await readFile(file, 'utf8').catch((error: NodeJS.ErrnoException) => {
      // Another user's, perhaps, after a start with more rights: trying again would never end.
      if (error.code !== 'ENOENT') throw error;
      return null;
    });
    if (other === null) continue;
    const answer = await bringToFront(other);
    if (answer === IN_FRONT) return null;
    // The studio that is quitting still holds the browser's profile.
    if (answer === QUITTING) await wait(BETWEEN_ATTEMPTS_MS);
    else await takeAway(file, other);
  }
  return () => rm(file, { force: true });
}

async function putUp(file: string, sign: string): Promise<boolean> {
  try {
    await writeFile(file, sign, { mode: 0o600, flag: 'wx' });
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
}

async function bringToFront(sign: string): Promise<number | null> {
  try {
    const { port, secret } = JSON.parse(sign) as Sign;
    const response = await fetch(`http://127.0.0.1:${port}${frontPath(secret)}`, {
      method: 'POST',
      signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
    });
    return response.status;
  } catch {
    // It ended without tidying up.
    return null;
  }
}

/** Removes what an earlier start left. If it was another one's after all, put up in the meantime, that comes back. */
async function takeAway(file: string, left: string): Promise<void> {
  const aside = `${file}.${randomUUID()}`;
  await rename(file, aside).catch(() => {});
  const taken = await readFile(aside, 'utf8').catch(() => left);
  if (taken !== left) await putUp(file, taken);
  await rm(aside, { force: true });
}
