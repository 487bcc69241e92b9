import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserContext, CDPSession, Download, Page } from 'playwright-core';
import { evaluate } from './page-frames.ts';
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

/** For each download that a page's frames have begun, by its address: whether the user did something for it there. */
export class DownloadGestures {
  readonly #known = new Map<string, Promise<boolean>[]>();

  follow(session: CDPSession): void {
    session.on('Page.downloadWillBegin', ({ frameId, url }) => {
      this.#known.set(url, [...(this.#known.get(url) ?? []), isWanted(session, frameId)]);
    });
  }

  /** Playwright may hear of the download first. */
  async take(url: string): Promise<boolean> {
    for (let waited = 0; waited < 2000; waited += 50) {
      const [first, ...rest] = this.#known.get(url) ?? [];
      if (first) {
        if (rest.length > 0) this.#known.set(url, rest);
        else this.#known.delete(url);
        return first;
      }
      await wait(50);
    }
    return false;
  }
}

async function isWanted(session: CDPSession, frameId: string): Promise<boolean> {
  try {
    const { executionContextId } = await session.send('Page.createIsolatedWorld', { frameId, worldName: WORLD });
    return await evaluate<boolean>(session, 'corvalenTakesDownload()', executionContextId);
  } catch {
    return false;
  }
}

/** Asks where a page's download belongs; the browser drops it otherwise. */
export function keepDownloads(
  page: Page,
  gestures: DownloadGestures,
  askPath: (suggestedName: string) => Promise<string | null>,
): void {
  const keep = async (download: Download) => {
    const path = (await gestures.take(download.url())) ? await askPath(download.suggestedFilename()) : null;
    await (path ? download.saveAs(path) : download.cancel());
  };
  page.on('download', (download) => {
    keep(download).catch((error) => console.error(error.message));
  });
}
