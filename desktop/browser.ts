import { spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { prepareProfile } from './browser-profile.ts';
import { browserOrExplain } from './find-browser.ts';

const NO_DISPLAY =
  'Corvalen needs a graphical desktop to show its windows. Start it from a desktop session, or set DISPLAY.';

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
  const { env } = process;
  if (!options.headless && process.platform === 'linux' && !env.DISPLAY && !env.WAYLAND_DISPLAY) {
    throw new Error(NO_DISPLAY);
  }
  prepareProfile(options.profileFolder);

  // Chromium refuses to run as root inside its sandbox.
  const chromiumSandbox = process.getuid?.() !== 0;
  // A Wayland window can't bring itself back, so the browser is kept on X as long as there is one.
  const hasX = process.platform === 'linux' && Boolean(env.DISPLAY);
  const everyStart = [
    // Keeps the browser from warning about the host rules in a bar above the page.
    '--test-type',
    ...(hasX ? ['--ozone-platform=x11'] : []),
  ];
  const context = await chromium
    .launchPersistentContext(options.profileFolder, {
      executablePath,
      headless: options.headless,
      chromiumSandbox,
      // The application quits in its own order.
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
      // As the user's system has them.
      viewport: null,
      colorScheme: null,
      reducedMotion: null,
      forcedColors: null,
      contrast: null,
      ignoreDefaultArgs: options.headless ? [] : ['about:blank', '--force-color-profile=srgb'],
      args: [
        options.hostRules,
        ...everyStart,
        '--hide-crash-restore-bubble',
        // Every window starts as a speck in the corner and gets its bounds while it is hidden.
        ...(options.headless ? [] : [`--app=${options.blankPage}`, '--window-position=0,0', '--window-size=1,1']),
      ],
    })
    .catch((error: Error) => {
      throw explain(error, executablePath);
    });

  const pages = expectPages(context);
  const openWindow = async () => {
    const address = `${options.blankPage}?${randomUUID()}`;
    const page = pages.expect((candidate) => candidate.url() === address);
    // A second start with the same profile opens the window in the process that runs already.
    const messenger = spawn(
      executablePath,
      [
        `--user-data-dir=${options.profileFolder}`,
        `--app=${address}`,
        ...everyStart,
        ...(chromiumSandbox ? [] : ['--no-sandbox']),
      ],
      { stdio: 'ignore' },
    );
    messenger.on('error', pages.fail);
    messenger.on('exit', (code) => {
      if (code) pages.fail(new Error(`The browser opened no further window (exit code ${code}).`));
    });
    return page;
  };
  let spare: Page | undefined = context.pages()[0];
  return {
    context,
    frames: options.headless ? 'none' : process.platform !== 'linux' || hasX ? 'all' : 'always shown',
    openPage: async () => {
      if (spare && !spare.isClosed()) {
        const page = spare;
        spare = undefined;
        return page;
      }
      return options.headless ? pages.create() : openWindow();
    },
    onStrangePage: pages.onStrange,
    close: () => context.close(),
  };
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
      await context.close();
      await browser.close();
    },
  };
}

/** Tells the pages that the shell opens from those that other pages open. */
function expectPages(context: BrowserContext) {
  const expected = new Set<{ fits(page: Page): boolean; resolve(page: Page): void; reject(error: Error): void }>();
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
  const expect = (fits: (page: Page) => boolean) =>
    new Promise<Page>((resolve, reject) => expected.add({ fits, resolve, reject }));
  return {
    expect,
    create: async () => {
      const page = expect((candidate) => candidate.url() === 'about:blank');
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

function explain(error: Error, executablePath: string): Error {
  if (/Missing X server|cannot open display|ozone_platform/i.test(error.message)) return new Error(NO_DISPLAY);
  const reason = error.message.split('\n')[0]?.replace(/^browserType\.\w+: /, '');
  return new Error(`The browser at ${executablePath} did not start: ${reason}`, { cause: error });
}
