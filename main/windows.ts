import type { BridgeEndpoint, DesktopShell, ShellWindow } from '../common/desktop/desktop-shell.ts';

/** Long enough that the splash never flashes on a fast start. */
export const MIN_SPLASH_MS = 5000;

export interface Splash {
  window: ShellWindow;
  shownAt: number;
}

/** Resolves once it is on the screen: what follows may hold up the process. */
export async function createSplashWindow(shell: DesktopShell): Promise<Splash> {
  const shownAt = Date.now();
  const window = await shell.createWindow({
    title: 'Corvalen',
    width: 420,
    height: 300,
    resizable: false,
    frameless: true,
    transparent: true,
    alwaysOnTop: true,
    centred: true,
    hidden: true,
  });
  const query = new URLSearchParams({ v: shell.version, year: String(new Date().getFullYear()) });
  await window.load(`${shell.origin}/splash.html?${query}`);
  await window.show();
  return { window, shownAt };
}

export function createMainWindow(shell: DesktopShell, bridge: BridgeEndpoint): Promise<ShellWindow> {
  return shell.createWindow({
    title: 'Corvalen — Design System',
    width: 1400,
    height: 900,
    // Keeps the page wider than 1180 px, the widest of the interface's responsive breakpoints.
    minWidth: 1200,
    minHeight: 700,
    hidden: true,
    bridge,
  });
}

/**
 * Replaces the splash with the main window once its page is ready or has failed to load, but no earlier
 * than `MIN_SPLASH_MS` after the splash appeared. A main window that stands there from the beginning takes its place at
 * once.
 */
export async function revealAfterSplash(main: ShellWindow, splash: Splash, minimum = MIN_SPLASH_MS): Promise<void> {
  if (!main.isHidden) await splash.window.close();
  await new Promise<void>((resolve) => {
    main.onReadyToShow(resolve);
    main.onLoadFailed(() => resolve());
  });
  if (!splash.window.isClosed) {
    await new Promise((resolve) => setTimeout(resolve, Math.max(0, minimum - (Date.now() - splash.shownAt))));
    await splash.window.close();
  }
  if (main.isClosed) return;
  await main.show();
  await main.focus();
}
