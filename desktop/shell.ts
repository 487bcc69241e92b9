import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Frame, Page } from 'playwright-core';
import type { DesktopShell, MenuEntry, ShellFolders, ShellWindow, WindowOptions } from '../common/desktop-shell.ts';
import { BridgeChannel } from './bridge-channel.ts';
import { type Browser, joinBrowser, startBrowser } from './browser.ts';
import { isExternalAddress, openExternal } from './open-external.ts';
import { bridgePath, type PageServer, startPageServer } from './page-server.ts';
import { PAGES_FOLDER } from './page-source.ts';
import { DesktopWindow } from './window.ts';

const HOSTNAME = 'corvalen.localhost';
const DESK_HOSTNAME = `desk.${HOSTNAME}`;

export interface ShellOptions {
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

export async function openDesktopShell(options: ShellOptions): Promise<DesktopShell> {
  const channels = new Map<string, BridgeChannel>();
  let origin = '';
  const server = await startPageServer({
    interfaceFolder: options.interfaceFolder,
    deskFolder: PAGES_FOLDER,
    deskHostname: DESK_HOSTNAME,
    bridgeOrigin: () => origin,
    channelOf: (secret) => channels.get(secret),
  });
  // A browser that is shared can't be told where the fixed name leads, but finds it with the port.
  const served = `http://${HOSTNAME}${options.browser ? `:${server.port}` : ''}`;
  origin = options.developmentAddress ? new URL(options.developmentAddress).origin : served;
  const browser = await openBrowser(options, server).catch(async (error) => {
    await server.close();
    throw error;
  });

  const windows: DesktopWindow[] = [];
  const whenLastCloses: (() => void)[] = [];
  let menu: MenuEntry[] = [];
  let closing: Promise<void> | null = null;

  const openOutside = (address: string) => {
    if (isExternalAddress(address)) openExternal(address).catch((error) => console.error(error.message));
  };
  browser.onStrangePage((page) => {
    const address = page.url();
    void page.close();
    openOutside(address);
  });

  const createWindow = async (windowOptions: WindowOptions): Promise<ShellWindow> => {
    const channel = windowOptions.bridge ? new BridgeChannel(windowOptions.bridge) : null;
    if (channel) channels.set(channel.secret, channel);
    const bridgeHost = options.developmentAddress ? `ws://127.0.0.1:${server.port}` : served.replace('http', 'ws');
    const window = await DesktopWindow.create(await browser.openPage(), channel, windowOptions, {
      origin,
      bridgeAddress: channel ? bridgeHost + bridgePath(channel.secret) : '',
      hasSystemWindow: browser.hasWindows,
      onLeaving: openOutside,
      isOwnFrame: (frame: Frame) => frame.url().includes(`//${DESK_HOSTNAME}`),
    });
    windows.push(window);
    window.onClosed(() => {
      windows.splice(windows.indexOf(window), 1);
      if (channel) channels.delete(channel.secret);
      if (windows.length === 0 && !closing) for (const listener of whenLastCloses) listener();
    });
    return window;
  };

  return {
    version: options.version,
    isPackaged: options.isPackaged,
    origin,
    folders: options.folders,
    createWindow,
    windows: () => [...windows],
    setApplicationMenu: (entries) => {
      menu = entries;
      void menu;
    },
    showMessageBox: async () => ({ button: 0 }),
    pickFolder: async () => null,
    pickFile: async () => null,
    pickSavePath: async () => null,
    openExternal,
    onLastWindowClosed: (listener) => void whenLastCloses.push(listener),
    close: () => {
      closing ??= browser.close().then(() => server.close());
      return closing;
    },
  };
}

/** The page in a window, for tests. */
export function pageOf(window: ShellWindow): Page {
  return (window as DesktopWindow).page;
}

function openBrowser(options: ShellOptions, server: PageServer): Promise<Browser> {
  if (options.browser) return joinBrowser(options.browser);
  const profileFolder = join(options.folders.userData, 'browser');
  mkdirSync(profileFolder, { recursive: true, mode: 0o700 });
  return startBrowser({
    profileFolder,
    blankPage: `http://${DESK_HOSTNAME}/blank.html`,
    hostRules: `--host-resolver-rules=MAP *${HOSTNAME}:80 127.0.0.1:${server.port}`,
    headless: options.headless ?? false,
    developerTools: !options.isPackaged,
  });
}
