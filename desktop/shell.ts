import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { BrowserContext, Download, Frame, Page } from 'playwright-core';
import type { DesktopShell, ShellFolders, ShellWindow, WindowOptions } from '../common/desktop-shell.ts';
import { BridgeChannel } from './bridge-channel.ts';
import { type Browser, joinBrowser, startBrowser } from './browser.ts';
import { askDesk } from './desk-layer.ts';
import { manageDeveloperTools } from './developer-tools.ts';
import { type AskUser, askFile, askFolder, askMessage, askSavePath } from './dialogs.ts';
import { listeners } from './listeners.ts';
import { ApplicationMenu } from './menu-commands.ts';
import { isExternalAddress, openExternal } from './open-external.ts';
import type { FrameReport, FrameWatchSetting, MenuAnswer } from './page-protocol.ts';
import { bridgePath, startPageServer } from './page-server.ts';
import { injectedScript, PAGES_FOLDER } from './page-source.ts';
import { announceShell, callRunningShell, frontPath, newSecret } from './running-shell.ts';
import { DesktopWindow } from './window.ts';

const HOSTNAME = 'corvalen.localhost';
/** An origin of its own, so that the interface's scripts can't reach into the menu and the dialogs. */
const DESK_HOSTNAME = `desk.${HOSTNAME}`;

export interface ShellOptions {
  /** The application's, for the user. */
  name: string;
  version: string;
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
  await mkdir(folders.userData, { recursive: true, mode: 0o700 });
  if (await callRunningShell(folders.userData))
    throw new Error(`${options.name} is already running. Its window is in front now.`);

  const windows: DesktopWindow[] = [];
  const channels = new Map<string, BridgeChannel>();
  const lastWindowClosed = listeners<[]>();
  let menu = new ApplicationMenu([]);
  let closing: Promise<void> | null = null;
  let origin = '';

  const secret = newSecret();
  const server = await startPageServer({
    interfaceFolder: options.interfaceFolder,
    deskFolder: PAGES_FOLDER,
    deskHostname: DESK_HOSTNAME,
    bridgeOrigin: () => origin,
    channelOf: (name) => channels.get(name),
    frontPath: frontPath(secret),
    onFront: () => {
      for (const window of windows) if (window.isOnScreen) window.focus().catch(() => {});
    },
  });
  // A browser that is shared can't be told where the fixed names lead, but finds them with the port.
  const port = options.browser ? `:${server.port}` : '';
  const served = `http://${HOSTNAME}${port}`;
  const deskAddress = `http://${DESK_HOSTNAME}${port}/desk.html`;
  origin = options.developmentAddress ? new URL(options.developmentAddress).origin : served;
  const bridgeHost = options.developmentAddress ? `ws://127.0.0.1:${server.port}` : served.replace('http', 'ws');

  const browser = await openBrowser(options, server.port).catch(async (error) => {
    await server.close();
    throw error;
  });
  const developerTools = browser.hasWindows
    ? await manageDeveloperTools(browser.context, !options.isPackaged)
    : { toggle: async () => {} };
  const takeDownSign = await announceShell(folders.userData, { port: server.port, secret });

  const openOutside = (address: string) => {
    // The interface's own addresses lead nowhere in another browser.
    if (!isExternalAddress(address) || new URL(address).hostname.endsWith(HOSTNAME)) return;
    openExternal(address).catch((error) => console.error(error.message));
  };
  browser.onStrangePage((page) => {
    openOutside(page.url());
    page.close().catch(() => {});
  });

  const showMenu = async (window: DesktopWindow, open: number) => {
    if (window.desk.isBusy || menu.views.length === 0) return;
    const answer = await window.desk.ask({ kind: 'menu', menu: menu.views, open }, async () => null);
    menu.choose(answer as MenuAnswer, window, windows);
  };
  const answerReport = (page: Page, report: FrameReport) => {
    const window = windows.find((candidate) => candidate.page === page);
    if (typeof report === 'object' && 'open' in report) openOutside(report.open);
    else if (!window) return;
    else if (report === 'resized') window.keepMinimumSize().catch(() => {});
    else if (report === 'menu button') void showMenu(window, 0);
    else if ('menu' in report) void showMenu(window, menu.indexOf(report.menu));
    else if (!window.desk.isBusy) {
      if (report.keys === 'Ctrl+0') window.zoom.forget().catch(() => {});
      menu.press(report.keys, window, windows);
    }
  };
  await watchFrames(browser.context, options.isPackaged, answerReport);

  const createWindow = async (windowOptions: WindowOptions): Promise<DesktopWindow> => {
    const channel = windowOptions.bridge ? new BridgeChannel(windowOptions.bridge) : null;
    if (channel) channels.set(channel.secret, channel);
    const placed = browser.canHide ? windowOptions : { ...windowOptions, hidden: false };
    const window = await DesktopWindow.create(await browser.openPage(), channel, placed, {
      origin,
      bridgeAddress: channel ? bridgeHost + bridgePath(channel.secret) : '',
      deskAddress,
      hasFrame: browser.hasWindows,
      hasMenu: !windowOptions.frameless,
      onLeaving: openOutside,
      toggleDeveloperTools: developerTools.toggle,
    });
    window.onClosed(() => {
      if (channel) channels.delete(channel.secret);
    });
    window.page.on('download', (download) => {
      keepDownload(download, (suggestedName) => pickSavePath({ title: 'Save', suggestedName }, window)).catch((error) =>
        console.error(error.message),
      );
    });
    return window;
  };

  const askIn = (parent: ShellWindow | undefined, size: { width: number; height: number }): AskUser => {
    const window = windows.find((candidate) => candidate === parent && candidate.isOnScreen);
    if (window) return (question, serve) => window.desk.ask(question, serve);
    return async (question, serve) => {
      const own = await createWindow({ title: '', ...size, frameless: true });
      await own.load(deskAddress);
      try {
        return await askDesk(own.page.mainFrame(), question, serve);
      } catch {
        // Closed by the user, which is an answer too.
        return null;
      } finally {
        await own.close();
      }
    };
  };
  const FILES = { width: 800, height: 560 };
  const pickSavePath: DesktopShell['pickSavePath'] = (pick, parent) =>
    askSavePath(askIn(parent, FILES), folders.home, pick);

  return {
    version: options.version,
    isPackaged: options.isPackaged,
    origin,
    folders,
    createWindow: async (windowOptions) => {
      const window = await createWindow(windowOptions);
      windows.push(window);
      window.onClosed(() => {
        windows.splice(windows.indexOf(window), 1);
        if (windows.length === 0 && !closing) lastWindowClosed.call();
      });
      return window;
    },
    windows: () => [...windows],
    setApplicationMenu: (entries) => {
      menu = new ApplicationMenu(entries);
    },
    showMessageBox: (box, parent) => askMessage(askIn(parent, { width: 440, height: 220 }), box),
    pickFolder: (pick, parent) => askFolder(askIn(parent, FILES), folders.home, pick),
    pickFile: (pick, parent) => askFile(askIn(parent, FILES), folders.home, pick),
    pickSavePath,
    openExternal,
    onLastWindowClosed: lastWindowClosed.add,
    close: () => {
      closing ??= browser.close().finally(() => Promise.all([server.close(), takeDownSign()]));
      return closing;
    },
  };
}

/** The page in a window, for tests. */
export function pageOf(window: ShellWindow): Page {
  return (window as DesktopWindow).page;
}

/** The frame that shows a window's menu or dialog, for tests. Waits until there is one. */
export async function deskOf(window: ShellWindow): Promise<Frame> {
  const { desk } = window as DesktopWindow;
  while (!desk.frame) await setTimeout(10);
  return desk.frame;
}

/** The browser drops a finished download unless it is saved. */
async function keepDownload(download: Download, askPath: (name: string) => Promise<string | null>): Promise<void> {
  const path = await askPath(download.suggestedFilename());
  await (path ? download.saveAs(path) : download.cancel());
}

async function openBrowser(options: ShellOptions, port: number): Promise<Browser> {
  if (options.browser) return joinBrowser(options.browser);
  const profileFolder = join(options.folders.userData, 'browser');
  await mkdir(profileFolder, { recursive: true, mode: 0o700 });
  return startBrowser({
    profileFolder,
    blankPage: `http://${DESK_HOSTNAME}/blank.html`,
    hostRules: `--host-resolver-rules=MAP *${HOSTNAME}:80 127.0.0.1:${port}`,
    headless: options.headless ?? false,
  });
}

/** Lets every frame of every page report what the browser must not do by itself. */
async function watchFrames(
  context: BrowserContext,
  isPackaged: boolean,
  onReport: (page: Page, report: FrameReport) => void,
): Promise<void> {
  const binding = `corvalen${randomUUID().replaceAll('-', '')}`;
  const setting: FrameWatchSetting = { binding, isPackaged, isMac: process.platform === 'darwin' };
  await context.exposeBinding(binding, ({ page }, report: FrameReport) => onReport(page, report));
  await context.addInitScript({ content: injectedScript('frame-watch.ts', setting) });
}
