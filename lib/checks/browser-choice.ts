import { type Browser, chromium } from 'playwright-core';
import {
  describeMissingBrowser,
  ensureChromium,
  getBrowserStatus,
  isUndownloadable,
  type OnOutput,
} from './test-browser.ts';

let tellDownload: OnOutput = () => {};

/** Whoever waits for a check hears that it downloads a browser first, which takes minutes. */
export function hearOwnDownloads(listener: OnOutput): void {
  tellDownload = listener;
}

/**
 * Sees to it that a copy of Playwright has a browser. Answers null for the build that it asks for, which is downloaded
 * when it is missing, and else the stand-in: an installed browser, where there is one. After a failed download only the
 * designer asks for the next, since every check would wait for it.
 */
export async function chooseBrowser(standIn: string | null, libraryDir?: string): Promise<string | null> {
  const status = await getBrowserStatus(libraryDir);
  if (status.installed) return null;
  if (standIn !== null && isUndownloadable(status)) return standIn;
  try {
    await ensureChromium((text) => {
      console.log(`[test browser] ${text.trimEnd()}`);
      tellDownload(text);
    }, libraryDir);
    return null;
  } catch (error) {
    if (standIn === null) throw error;
    console.warn(`[test browser] ${standIn} stands in.`);
    return standIn;
  }
}

/** Without a window. */
export async function launchChromium(standIn: string | null): Promise<Browser> {
  const launch = (executablePath?: string) =>
    chromium.launch({
      executablePath,
      // What is drawn again in part gets other edges than what is drawn at once.
      args: ['--disable-partial-raster'],
      // The application quits in its own order.
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
    });
  const chosen = await chooseBrowser(standIn);
  if (chosen !== null) return launch(chosen);
  try {
    return await launch();
  } catch (error) {
    // A build can be there and not start: cut off while it was unpacked, or without a library of the system.
    if (standIn !== null) return launch(standIn);
    const { message } = error as Error;
    if (!/executable doesn't exist|playwright install/i.test(message)) throw error;
    throw new Error(describeMissingBrowser(await getBrowserStatus(), message), { cause: error });
  }
}
