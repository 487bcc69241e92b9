import type { BrowserContext, CDPSession, Download, Page } from 'playwright-core';
import type { FrameReport, FrameWatchSetting } from './page-protocol.ts';
import { injectedScript } from './page-source.ts';

const WORLD = 'corvalen-watch';
const BINDING = 'corvalenReport';
const OPEN_REQUEST = 'corvalen:open';

/** Has the scripts of every page ask before they open a window. */
export async function watchOpening(context: BrowserContext): Promise<void> {
  await context.addInitScript({ content: injectedScript('window-open.ts', OPEN_REQUEST) });
}

/**
 * Lets the frames of a page report what the browser must not do by itself. The way to the shell lies in a world of its
 * own: a foreign page that reached it could press the application's keys.
 */
export async function watchFrames(
  session: CDPSession,
  setting: Pick<FrameWatchSetting, 'origin' | 'isPackaged'>,
  onReport: (report: FrameReport) => void,
): Promise<void> {
  const whole = { ...setting, binding: BINDING, openRequest: OPEN_REQUEST, isMac: process.platform === 'darwin' };
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === BINDING) onReport(JSON.parse(payload) as FrameReport);
  });
  await session.send('Runtime.addBinding', { name: BINDING, executionContextName: WORLD });
  await session.send('Page.addScriptToEvaluateOnNewDocument', {
    source: injectedScript('frame-watch.ts', whole satisfies FrameWatchSetting),
    worldName: WORLD,
    // A frame of another process may show its document already.
    runImmediately: true,
  });
}

/** Asks where a page's download belongs; the browser drops it otherwise. */
export function keepDownloads(page: Page, askPath: (suggestedName: string) => Promise<string | null>): void {
  const keep = async (download: Download) => {
    const path = await askPath(download.suggestedFilename());
    await (path ? download.saveAs(path) : download.cancel());
  };
  page.on('download', (download) => {
    keep(download).catch((error) => console.error(error.message));
  });
}
