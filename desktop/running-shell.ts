import { randomBytes } from 'node:crypto';
import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

interface Sign {
  port: number;
  secret: string;
}

const fileIn = (userData: string) => join(userData, 'running.json');

/** Brings another start's windows to the front. False when there is none that answers. */
export async function callRunningShell(userData: string): Promise<boolean> {
  try {
    const { port, secret } = JSON.parse(await readFile(fileIn(userData), 'utf8')) as Sign;
    const response = await fetch(`http://127.0.0.1:${port}${frontPath(secret)}`, {
      method: 'POST',
      signal: AbortSignal.timeout(2000),
    });
    return response.status === 204;
  } catch {
    // Never started, or ended without tidying up.
    return false;
  }
}

export const newSecret = () => randomBytes(24).toString('hex');
export const frontPath = (secret: string) => `/-/front/${secret}`;

/** Lets a later start find this one. Answers how to take the sign down. */
export async function announceShell(userData: string, sign: Sign): Promise<() => Promise<void>> {
  await writeFile(fileIn(userData), JSON.stringify(sign), { mode: 0o600 });
  return () => rm(fileIn(userData), { force: true });
}
