/*
 * Builds a desktop shell on a Playwright browser: a local server feeds the pages, and a window is
 * a browser page wrapped in a DesktopWindow. Start-up goes from server to sign to browser, because
 * the sign carries the server's port; if the sign is refused or the browser fails, what was
 * started is taken down again. Reports from the pages arrive in one handler, which turns them into
 * menu, zoom, reload and resize actions. Questions to the user go to the desk of the parent window
 * or to a small window opened for them. The closures of openDesktopShell share the windows,
 * channels, menu and closing state.
 */
import { mkdir } from 'node:fs/promises';
import { setTimeout } from 'node:timers/promises';
import type { Frame, Page } from 'playwright-core';
import type { DesktopShell, ShellFolders, ShellWindow, WindowOptions } from '../common/desktop/desktop-shell.ts';
import { BridgeChannel } from './bridge-channel.ts';
import { type Browser, joinBrowser, startBrowser } from './browser.ts';
import { profileFolder } from './browser-profile.ts';
import { askDesk } from './desk-layer.ts';
import { manageDeveloperTools } from './developer-tools.ts';
import { type AskUser, askFile, askFolder, askMessage, askSavePath } from './dialogs.ts';
import { findBrowser } from './find-browser.ts';
import { takeHandedAddresses } from './handed-addresses.ts';
import { listeners } from './listeners.ts';
import { ApplicationMenu } from './menu-commands.ts';
import { isExternalAddress, openExternal, openInBrowser } from './open-external.ts';
import { DESK_HOSTNAME, isOwnAddress, type PageAddresses, pageAddresses } from './page-addresses.ts';
import type { FrameReport, MenuAnswer } from './page-protocol.ts';
import { bridgePath, startPageServer } from './page-server.ts';
import { deskFolders } from './page-source.ts';
import { keepDownloads, watchOpening } from './page-watch.ts';
import { AlreadyRunning, announceShell, frontPath, IN_FRONT, newSecret, QUITTING } from './running-shell.ts';
import { DesktopWindow } from './window.ts';

/** Sizes of dialogs that have no window to lie over. */
const FILE_DIALOG = { width: 800, height: 560 };
const MESSAGE_BOX = { width: 440, height: 220 };
/** The browser acts on them itself, for developers. */
const RELOAD_KEYS = /^(F5|Ctrl\+(Shift\+)?R)$/;

export interface ShellOptions {
  /** The application's, for the user. */
  name: string;
  version: string;
  /**
   * When false, developer tools are enabled for the browser.
   */
  isPackaged: boolean;
  /** The built pages of the interface. */
  interfaceFolder: string;
  folders: ShellFolders;
  /** A development server that serves the interface instead. */
  developmentAddress?: string;
  /** Pages without windows, for tests. */
  headless?: boolean;
  /** The endpoint of a running Playwright browser server. The shell takes a fresh context in it. */
  browser?: string;
}

/** Fails with one sentence when there is no browser or no display, or when the application runs already. */
export async function openDesktopShell(options: ShellOptions): Promise<DesktopShell> {
  const { folders } = options;
  // An existing folder is no error, but keeps the mode it has; 0o700 applies only to one created
  // here.
  await mkdir(folders.userData, { recursive: true, mode: 0o700 });

  // Holds only windows from createWindow. A dialog's own window stays out, so it has no menu, is
  // not listed and doesn't count as the last window.
  const windows: DesktopWindow[] = [];
  // Keyed by each channel's secret, which is also what its bridge path is made from.
  const channels = new Map<string, BridgeChannel>();
  const lastWindowClosed = listeners<[]>();
  let menu = new ApplicationMenu([]);
  // Set by the first close and never reset. From then on a second start is answered with QUITTING
  // and the last-window event stays silent.
  let closing: Promise<unknown> | null = null;

  const secret = newSecret();
  const server = await startPageServer({
    interfaceFolder: options.interfaceFolder,
    deskFolders: deskFolders(),
    deskHostname: DESK_HOSTNAME,
    // A lookup, not a fixed list, since channels come and go while the server runs.
    channelOf: (name) => channels.get(name),
    frontPath: frontPath(secret),
    onFront: () => {
      if (closing) return QUITTING;
      // The answer doesn't wait for the focus, and a failed focus doesn't change it.
      for (const window of windows) if (window.isOnScreen) window.focus().catch(() => {});
      return IN_FRONT;
    },
  });
  // Before the browser: a second one would open its window in the first.
  const takeDownSign = await announceShell(folders.userData, { port: server.port, secret });
  if (!takeDownSign) {
    await server.close();
    throw new AlreadyRunning(options.name);
  }
  const addresses = pageAddresses(server.port, options.browser !== undefined, options.developmentAddress);
  // Undoes both earlier steps before passing on the browser's own error.
  const browser = await openBrowser(options, addresses).catch(async (error) => {
    await Promise.all([server.close(), takeDownSign()]);
    throw error;
  });
  const developerTools = await manageDeveloperTools(browser, !options.isPackaged);

  const openOutside = (address: string) => {
    // The interface's own addresses lead nowhere in another browser.
    if (!isExternalAddress(address) || isOwnAddress(address)) return;
    openExternal(address).catch((error) => console.error(error.message));
  };
  // The page is closed in either case; its address goes outside only if openOutside lets it
  // through.
  browser.onStrangePage((page) => {
    openOutside(page.url());
    page.close().catch(() => {});
  });
  if (process.platform === 'darwin' && !options.browser) {
    await takeHandedAddresses(browser.context, (address) => {
      openInBrowser(address).catch((error) => console.error(error.message));
    });
  }

  const showMenu = async (window: DesktopWindow, open: number) => {
    // One question at a time per desk: a menu asked for during a dialog is dropped, not queued.
    if (window.desk.isBusy || menu.views.length === 0) return;
    const answer = await window.desk.ask({ kind: 'menu', menu: menu.views, open }, async () => null);
    menu.choose(answer as MenuAnswer, window, windows);
  };
  await watchOpening(browser.context);
  // The order of the tests matters: 'in' throws on a string, so both string reports are ruled out
  // before 'menu' is looked for. Links are handled first, so they also work in a dialog's own
  // window.
  const onReport = (window: DesktopWindow, report: FrameReport) => {
    if (typeof report === 'object' && 'open' in report) openOutside(report.open);
    // A dialog's own window has no menu.
    else if (!windows.includes(window)) return;
    else if (report === 'resized') window.keepMinimumSize().catch(() => {});
    else if (report === 'menu button') void showMenu(window, 0);
    else if ('menu' in report) void showMenu(window, menu.indexOf(report.menu));
    else if (!window.desk.isBusy) {
      // These steps don't exclude each other: Ctrl+0 resets the zoom and still reaches the page,
      // if meant for it, and the menu.
      if (report.keys === 'Ctrl+0') window.zoom.forget().catch(() => {});
      // Matches the whole text: F5, Ctrl+R and Ctrl+Shift+R pass, Ctrl+F5 does not.
      if (RELOAD_KEYS.test(report.keys)) window.dialogs.letReload();
      if (report.isForPage) window.hearKeys(report.keys).catch(() => {});
      menu.press(report.keys, window, windows);
    }
  };

  const openWindow = async (windowOptions: WindowOptions): Promise<DesktopWindow> => {
    const channel = windowOptions.bridge ? new BridgeChannel(windowOptions.bridge, addresses.origin) : null;
    // Registered before the page exists, so its first request to the bridge already finds the
    // channel.
    if (channel) channels.set(channel.secret, channel);
    const window = await DesktopWindow.create(await browser.openPage(), channel, windowOptions, {
      origin: addresses.origin,
      bridgeAddress: channel ? addresses.bridge + bridgePath(channel.secret) : '',
      deskAddress: addresses.desk,
      frames: browser.frames,
      hasMenu: !windowOptions.frameless,
      isPackaged: options.isPackaged,
      onReport,
      toggleDeveloperTools: developerTools.toggle,
    });
    // From here on the server finds no channel for this secret.
    window.onClosed(() => {
      if (channel) channels.delete(channel.secret);
    });
    keepDownloads(window.page, window.downloads, (suggestedName) =>
      pickSavePath({ title: 'Save', suggestedName }, window),
    );
    return window;
  };

  const askIn = (parent: ShellWindow | undefined, size: { width: number; height: number }): AskUser => {
    // A parent that is closed, off screen or not from createWindow counts as none.
    const window = windows.find((candidate) => candidate === parent && candidate.isOnScreen);
    if (window) return (question, serve, signal) => window.desk.ask(question, serve, signal);
    return async (question, serve, signal) => {
      // Made with openWindow directly, which keeps it out of the list of windows. Each question
      // gets a fresh one.
      const own = await openWindow({ title: options.name, ...size, frameless: true });
      await own.load(addresses.desk);
      const close = () => void own.close();
      // An abort closes the window, and a question that fails because of it ends as undefined,
      // like one the user closed.
      signal?.addEventListener('abort', close);
      try {
        return await askDesk(own.pageFrames.main, question, serve);
      } catch {
        // Closed by the user, which is an answer too.
        return undefined;
      } finally {
        // A signal that outlives the question would otherwise keep this window's listener.
        signal?.removeEventListener('abort', close);
        await own.close();
      }
    };
  };
  const pickSavePath: DesktopShell['pickSavePath'] = (pick, parent) =>
    askSavePath(askIn(parent, FILE_DIALOG), folders.home, pick);

  return {
    version: options.version,
    isPackaged: options.isPackaged,
    origin: addresses.origin,
    folders,
    installedBrowser: findBrowser(),
    createWindow: async (windowOptions) => {
      const window = await openWindow(windowOptions);
      windows.push(window);
      // The window leaves the list before the count, so closing the only one gives 0 and fires the
      // event.
      window.onClosed(() => {
        windows.splice(windows.indexOf(window), 1);
        if (windows.length === 0 && !closing) lastWindowClosed.call();
      });
      return window;
    },
    // A copy, so callers can't change the shell's own list.
    windows: () => [...windows],
    setApplicationMenu: (entries) => {
      // Open windows need no update, because the handlers read this variable at each report.
      menu = new ApplicationMenu(entries);
    },
    showMessageBox: (box, parent) => askMessage(askIn(parent, MESSAGE_BOX), box),
    pickFolder: (pick, parent) => askFolder(askIn(parent, FILE_DIALOG), folders.home, pick),
    pickFile: (pick, parent) => askFile(askIn(parent, FILE_DIALOG), folders.home, pick),
    pickSavePath,
    openExternal,
    onLastWindowClosed: lastWindowClosed.add,
    // Repeated calls share one promise. The sign and the server are taken down even if closing the
    // browser fails, and that error still reaches the caller.
    close: async () => {
      // In this order: a start that finds the sign and no answer would put up its own, and lose it.
      closing ??= browser.close().finally(() => takeDownSign().finally(server.close));
      await closing;
    },
  };
}

/** The page in a window, for tests. */
export function pageOf(window: ShellWindow): Page {
  return (window as DesktopWindow).page;
}

/** The frame that shows a window's menu or dialog, for tests. Waits until there is one. */
export async function deskOf(window: ShellWindow): Promise<Frame> {
  const { desk, page } = window as DesktopWindow;
  for (;;) {
    // Compared by address, to get from the desk's record to Playwright's frame. It is read anew in
    // each round, as the desk may change meanwhile.
    const frame = desk.frame && page.frames().find((candidate) => candidate.url() === desk.frame?.url);
    if (frame) return frame;
    await setTimeout(10);
  }
}

async function openBrowser(options: ShellOptions, { blank, hostRules }: PageAddresses): Promise<Browser> {
  // A joined browser runs already, so profile, host rules and headless don't apply to it.
  if (options.browser) return joinBrowser(options.browser);
  return startBrowser({
    profileFolder: profileFolder(options.folders),
    blankPage: blank,
    hostRules,
    headless: options.headless ?? false,
  });
}
