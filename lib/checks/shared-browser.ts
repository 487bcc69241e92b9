import type { Page } from 'playwright-core';
import { closeAtQuit } from '../process/quitting.ts';
import { readSettings } from '../settings/settings-store.ts';
import { launchChromium } from './browser-choice.ts';
import type { StoryPage } from './story-page.ts';

/** An agent looks at one component after another. */
const IDLE_MS = 30_000;

interface SharedBrowser {
  /** What one page has loaded comes to the others at once. */
  openPage: () => Promise<Page>;
  /** Pages that still show a story, and that nobody uses now. */
  idlePages: StoryPage[];
}

let opened: Promise<OpenedBrowser> | null = null;
/** The project whose stories it shows. */
let shown: unknown;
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
    const project = (await readSettings()).projectRoot;
    // What a story leaves in a browser, as a service worker, is none of the next project's business.
    if (project !== shown) {
      shown = project;
      await close();
    }
    opened ??= open(standIn);
    return await work(await opened);
  } finally {
    users -= 1;
    if (users === 0) idle = setTimeout(close, IDLE_MS).unref();
  }
}

interface OpenedBrowser extends SharedBrowser {
  close: () => Promise<void>;
}

function open(standIn: string | null): Promise<OpenedBrowser> {
  const isClosed = closeAtQuit(close);
  const opening = start(standIn, forget);
  function forget() {
    isClosed();
    if (opened === opening) opened = null;
  }
  opening.catch(forget);
  return opening;
}

async function start(standIn: string | null, onEnd: () => void): Promise<OpenedBrowser> {
  const browser = await launchChromium(standIn);
  browser.once('disconnected', onEnd);
  const context = await browser.newContext({ viewport: { width: 1024, height: 768 }, deviceScaleFactor: 1 });
  const opener = await context.newPage();
  let last: Promise<unknown> = Promise.resolve();
  // Each in a window of its own: the browser takes pictures of one tab of a window after another.
  const openPage = () => {
    const page = last.then(async () => {
      const [next] = await Promise.all([
        context.waitForEvent('page'),
        opener.evaluate("void open('about:blank', '_blank', 'popup,noopener')"),
      ]);
      return next;
    });
    last = page.catch(() => {});
    return page;
  };
  return { openPage, idlePages: [], close: () => browser.close() };
}

async function close(): Promise<void> {
  const closing = opened;
  opened = null;
  const browser = await closing?.catch(() => null);
  await browser?.close();
}
