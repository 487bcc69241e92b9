import { spawn } from 'node:child_process';
import { browserOrExplain, findBrowser } from './find-browser.ts';

const FAILS_WITHIN_MS = 2000;

const OPENERS: Partial<Record<NodeJS.Platform, [string, ...string[]]>> = {
  darwin: ['open'],
  // "start" belongs to the command interpreter; this does the same without one.
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
};

export function isExternalAddress(address: string): boolean {
  return /^(https?:\/\/|mailto:)/i.test(address) && URL.canParse(address);
}

/** Hands a web or mail address to the program that the system uses for it. */
export async function openExternal(address: string): Promise<void> {
  if (!isExternalAddress(address)) {
    throw new Error(`Only web and mail addresses can be opened in another program, and "${address}" is neither.`);
  }
  const { href } = new URL(address);
  const named = process.env.CORVALEN_OPEN_COMMAND?.trim();
  const [program, ...before] = named ? [named] : (OPENERS[process.platform] ?? ['xdg-open']);
  try {
    await start(program, [...before, href]);
  } catch (error) {
    // A bare Linux desktop without xdg-open: the browser that carries our own windows shows it too.
    if (named || !findBrowser()) throw new Error(`"${program}" could not open ${href}.`, { cause: error });
    await openInBrowser(href);
  }
}

/**
 * Opens an address in the browser that carries our windows, as its user's own: without our profile. Nothing else of the
 * system has a say, so the address can't come back to us.
 */
export async function openInBrowser(address: string): Promise<void> {
  await start(browserOrExplain(), [new URL(address).href]);
}

/** Fails when the program does so at once. One that goes on running has opened the address by itself. */
function start(program: string, argumentList: string[]): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, argumentList, { stdio: 'ignore', detached: true });
    const timer = setTimeout(resolve, FAILS_WITHIN_MS);
    child.unref();
    child.once('error', reject);
    child.once('exit', (code) => {
      clearTimeout(timer);
      if (code) reject(new Error(`${program} ended with exit code ${code}.`));
      else resolve();
    });
  });
}
