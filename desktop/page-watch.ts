import { randomUUID } from 'node:crypto';
import type { BrowserContext, Download, Page } from 'playwright-core';
import type { FrameReport, FrameWatchSetting } from './page-protocol.ts';
import { injectedScript } from './page-source.ts';

/** Lets every frame of every page report what the browser must not do by itself. */
export async function watchFrames(
  context: BrowserContext,
  isPackaged: boolean,
  onReport: (page: Page, report: FrameReport) => void,
): Promise<void> {
  const binding = `corvalen${randomUUID().replaceAll('-', '')}`;
  const setting: FrameWatchSetting = { binding, isPackaged, isMac: process.platform === 'darwin' };
  await context.exposeBinding(binding, ({ page }, report: FrameReport) => onReport(page, report));
  await context.addInitScript({ content: injectedScript('frame-watch.ts', setting) });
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
