import type { Browser } from 'playwright-core';
import { closeAtQuit } from '../process/quitting.ts';
import { launchChromium } from './browser-choice.ts';
import type { StoryPage } from './story-page.ts';

/** An agent looks at one component after another. */
const IDLE_MS = 30_000;

export interface SharedBrowser {
  browser: Browser;
  /** Pages that still show a story, and that nobody uses now. */
  idlePages: StoryPage[];
}

let opened: Promise<SharedBrowser> | null = null;
let users = 0;
let idle: NodeJS.Timeout | undefined;

/**
 * Lends the one browser of all visual tests, since starting it and loading its pages takes longer than a component's
 * pictures. It ends once nobody has wanted it for a while.
 */
export async function withBrowser<Result>(
  standIn: string | null,
  work: (browser: SharedBrowser) => Promise<Result>,
): Promise<Result> {
  users += 1;
  clearTimeout(idle);
  try {
    opened ??= open(standIn);
    return await work(await opened);
  } finally {
    users -= 1;
    if (users === 0) idle = setTimeout(close, IDLE_MS).unref();
  }
}

function open(standIn: string | null): Promise<SharedBrowser> {
  const isClosed = closeAtQuit(close);
  const opening = start(standIn, forget);
  function forget() {
    isClosed();
    if (opened === opening) opened = null;
  }
  opening.catch(forget);
  return opening;
}

async function start(standIn: string | null, onEnd: () => void): Promise<SharedBrowser> {
  const browser = await launchChromium(standIn);
  browser.once('disconnected', onEnd);
  return { browser, idlePages: [] };
}

async function close(): Promise<void> {
  const closing = opened;
  opened = null;
  const shared = await closing?.catch(() => null);
  await shared?.browser.close();
}
