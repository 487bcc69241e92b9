import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { type BrowserContext, chromium, errors, type Page } from 'playwright-core';
import { NO_CALLS_HOME, prepareProfile } from './browser-profile.ts';
import { displayOrExplain, hasX, NO_DISPLAY } from './display.ts';
import { browserOrExplain, notABrowser, snapOf } from './find-browser.ts';
import { WINDOW_CLASS_SWITCH } from './window-class.ts';

/** A busy machine takes its time. Until then the user reads why there is no window yet. */
const ANSWER_LIMIT_MS = 30_000;
const PATIENCE_MS = 5000;
/** For a page of the browser that runs already, once it was asked for one. */
const WINDOW_LIMIT_MS = 30_000;
/** For a page to go by itself. One that hangs must not hold up quitting. */
const LEAVING_LIMIT_MS = 2000;
const AGAIN = 'try again, or set CORVALEN_BROWSER to another browser.';
const NO_SNAP =
  'It is a snap, which the system keeps out of many folders. Install Google Chrome, which is none, and start again.';
const CLOSED = 'The browser was closed.';

/** The browser behind the shell: it opens one page per window. */
export interface Browser {
  context: BrowserContext;
  /** The system's windows around the pages: none, or such that can't come back once they are hidden. */
  frames: 'none' | 'always shown' | 'all';
  /** A page with nothing in it yet, in a window of its own. */
  openPage(): Promise<Page>;
  /** A page that nobody here asked for: some page has opened a window after all. */
  onStrangePage(listener: (page: Page) => void): void;
  close(): Promise<void>;
}

export interface BrowserOptions {
  /** The browser's own data, kept between starts. */
  profileFolder: string;
  /** An empty page, shown until a window's own page is loaded. */
  blankPage: string;
  /** Leads the fixed origin to the port of this run. */
  hostRules: string;
  headless: boolean;
}

export async function startBrowser(options: BrowserOptions): Promise<Browser> {
  const executablePath = browserOrExplain();
  if (!options.headless) displayOrExplain();
  prepareProfile(options.profileFolder);

  // Chromium refuses to run as root inside its sandbox.
  const chromiumSandbox = process.getuid?.() !== 0;
  const everyStart = [
    // Keeps the browser from warning about the host rules in a bar above the page.
    '--test-type',
    // A Wayland window can't bring itself back, so the browser is kept on X as long as there is one.
    ...(process.platform === 'linux' && !options.headless ? [`--ozone-platform=${hasX() ? 'x11' : 'wayland'}`] : []),
  ];
  const patience = setTimeout(() => console.log(`Waiting for ${executablePath} to answer …`), PATIENCE_MS);
  const context = await chromium
    .launchPersistentContext(options.profileFolder, {
      executablePath,
      timeout: ANSWER_LIMIT_MS,
      headless: options.headless,
      chromiumSandbox,
      // The application quits in its own order.
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
      downloadsPath: join(options.profileFolder, 'Downloads'),
      // As the user's system has them.
      viewport: null,
      colorScheme: null,
      reducedMotion: null,
      forcedColors: null,
      contrast: null,
      ignoreDefaultArgs: [
        // A page gets a window only for a user's gesture.
        '--disable-popup-blocking',
        ...(options.headless ? [] : ['about:blank', '--force-color-profile=srgb']),
      ],
      args: [
        options.hostRules,
        ...everyStart,
        ...NO_CALLS_HOME,
        '--hide-crash-restore-bubble',
        WINDOW_CLASS_SWITCH,
        ...(options.headless ? [] : [`--app=${options.blankPage}`, ...firstBounds()]),
      ],
    })
    .catch(async (error: Error) => {
      throw new Error(await explain(error, executablePath), { cause: error });
    })
    .finally(() => clearTimeout(patience));

  const pages = expectPages(context);
  const messengers = new Set<ChildProcess>();
  const openWindow = () => {
    const address = `${options.blankPage}?${randomUUID()}`;
    const { page, fail } = pages.expect((candidate) => candidate.url() === address);
    // A second start with the same profile opens the window in the process that runs already.
    const messenger = spawn(
      executablePath,
      [
        `--user-data-dir=${options.profileFolder}`,
        `--app=${address}`,
        ...everyStart,
        ...(chromiumSandbox ? [] : ['--no-sandbox']),
      ],
      // A terminal's Ctrl+C reaches its whole group, and is for the application to answer.
      { stdio: 'ignore', detached: process.platform !== 'win32' },
    );
    messenger.on('error', fail);
    if (messenger.pid !== undefined) messengers.add(messenger);
    messenger.on('exit', (code, signal) => {
      messengers.delete(messenger);
      const missing = new Error(`The browser opened no further window (${signal ?? `exit code ${code}`}).`);
      if (code !== 0) fail(missing);
      else setTimeout(fail, WINDOW_LIMIT_MS, missing).unref();
    });
    return page;
  };
  let spare: Page | undefined = context.pages()[0];
  let isClosing = false;
  return {
    context,
    frames: options.headless ? 'none' : process.platform !== 'linux' || hasX() ? 'all' : 'always shown',
    openPage: async () => {
      // A start goes on while the application quits already.
      if (isClosing) throw new Error(CLOSED);
      if (spare && !spare.isClosed()) {
        const page = spare;
        spare = undefined;
        return page;
      }
      return options.headless ? pages.create() : openWindow();
    },
    onStrangePage: pages.onStrange,
    close: async () => {
      isClosing = true;
      // A messenger that finds no running browser any more would become one.
      await Promise.all([...messengers].map(end));
      pages.fail(new Error(CLOSED));
      await leave(context);
    },
  };
}

/**
 * Every window starts as a speck in the corner and gets its bounds while it is hidden. Where none can be hidden, its
 * place depends on the size that it starts with.
 */
function firstBounds(): string[] {
  return process.platform !== 'linux' || hasX()
    ? ['--window-position=0,0', '--window-size=1,1']
    : ['--window-size=420,300'];
}

/** A page that is closed by itself can still save what is being typed. With its browser it ends in the middle. */
async function leave(context: BrowserContext): Promise<void> {
  const closing = Promise.allSettled(context.pages().map((page) => page.close()));
  await Promise.race([closing, wait(LEAVING_LIMIT_MS, undefined, { ref: false })]);
  await context.close().catch((error: Error) => {
    // With its last window the browser ends by itself, also in the middle of this.
    if (!error.message.includes('has been closed')) throw error;
  });
}

async function end(child: ChildProcess): Promise<void> {
  const ended = once(child, 'exit');
  child.kill('SIGKILL');
  await ended;
}

/** A browser that runs already and serves several shells, each in a context of its own. */
export async function joinBrowser(endpoint: string): Promise<Browser> {
  const browser = await chromium.connect(endpoint);
  const context = await browser.newContext();
  const pages = expectPages(context);
  return {
    context,
    frames: 'none',
    openPage: pages.create,
    onStrangePage: pages.onStrange,
    close: async () => {
      await leave(context);
      await browser.close();
    },
  };
}

interface ExpectedPage {
  fits(page: Page): boolean;
  resolve(page: Page): void;
  reject(error: Error): void;
}

/** Tells the pages that the shell opens from those that other pages open. */
function expectPages(context: BrowserContext) {
  const expected = new Set<ExpectedPage>();
  let whenStrange: (page: Page) => void = () => {};
  context.on('page', (page) => {
    const match = [...expected].find((entry) => entry.fits(page));
    if (!match) {
      whenStrange(page);
      return;
    }
    expected.delete(match);
    match.resolve(page);
  });
  const expect = (fits: (page: Page) => boolean) => {
    const { promise: page, resolve, reject } = Promise.withResolvers<Page>();
    const entry = { fits, resolve, reject };
    expected.add(entry);
    const fail = (error: Error) => {
      expected.delete(entry);
      reject(error);
    };
    return { page, fail };
  };
  return {
    expect,
    create: async () => {
      const { page } = expect((candidate) => candidate.url() === 'about:blank');
      await context.newPage();
      return page;
    },
    fail: (error: Error) => {
      for (const entry of expected) entry.reject(error);
      expected.clear();
    },
    onStrange: (listener: (page: Page) => void) => {
      whenStrange = listener;
    },
  };
}

async function explain(error: Error, path: string): Promise<string> {
  if (/Missing X server|cannot open display|ozone_platform/i.test(error.message)) return NO_DISPLAY;
  const isSnap = snapOf(path) !== null;
  if (!(await isBrowser(path))) {
    const isHomeElsewhere = isSnap && !homedir().startsWith('/home/');
    return isHomeElsewhere ? `${path} serves nobody whose home lies outside of /home. ${NO_SNAP}` : notABrowser(path);
  }
  const [reason, nextStep] = whatHappened(error);
  return `${path} ${reason}. ${isSnap ? NO_SNAP : nextStep}`;
}

function whatHappened(error: Error): [reason: string, nextStep: string] {
  if (error instanceof errors.TimeoutError) {
    return ["started and didn't answer", `End what is left of it and ${AGAIN}`];
  }
  // The launcher takes that for a profile in use, which it can't be: no second studio gets so far.
  const locked = /Failed to create (.+)\/SingletonLock: (?!File exists)/.exec(error.message)?.[1];
  if (locked) return [`can't write to ${locked}`, 'Change the rights of that folder and try again.'];
  // The browser's own last words, else the launcher's first.
  const words = error.message.match(/(?<=^\[pid=\d+\]\[err\] ).+/gm)?.at(-1) ?? error.message.split('\n')[0];
  return [`did not start: ${words?.replace(/^browserType\.\w+: |\.$/g, '')}`, `Mend that and ${AGAIN}`];
}

async function isBrowser(path: string): Promise<boolean> {
  // On Windows it would open a window instead.
  if (process.platform === 'win32') return true;
  const answer = await promisify(execFile)(path, ['--version'], { timeout: 3000 }).catch(() => null);
  return /chrom|edge/i.test(answer?.stdout ?? '');
}
