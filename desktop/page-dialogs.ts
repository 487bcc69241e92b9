import type { CDPSession, Page } from 'playwright-core';

/** For a browser that begins to load a page anew, after the key for it. */
const RELOAD_MS = 1000;
/** For a page to say whether it can be left. One that hangs never does. */
const ANSWER_LIMIT_MS = 3000;

/** Answers the browser's own dialogs, which no user of the window sees: a page stands still until that is done. */
export class PageDialogs {
  private readonly page: Page;
  private reloadsUntil = 0;
  private hasObjected = false;

  /** `onObjection` hears when the user wants to close the window and its page holds on to something. */
  constructor(page: Page, session: CDPSession, origin: string, onObjection: () => void) {
    this.page = page;
    // Playwright answers them unless somebody listens, and doesn't say whose they are.
    page.on('dialog', () => {});
    session.on('Page.javascriptDialogOpening', ({ type, url }) => {
      const isLeaving = type === 'beforeunload';
      // A story may object to being left, too.
      const stays = isLeaving && new URL(url).origin === origin && performance.now() > this.reloadsUntil;
      session.send('Page.handleJavaScriptDialog', { accept: isLeaving && !stays }).catch(() => {});
      if (!stays) return;
      this.hasObjected = true;
      onObjection();
    });
  }

  /** The page is about to be loaded anew, by whoever develops it. */
  letReload(): void {
    this.reloadsUntil = performance.now() + RELOAD_MS;
  }

  /** Closes the page unless it objects. */
  async askToClose(): Promise<void> {
    this.hasObjected = false;
    const closed = this.page.waitForEvent('close', { timeout: ANSWER_LIMIT_MS });
    await this.page.close({ runBeforeUnload: true });
    await closed.catch(() => (this.hasObjected ? undefined : this.page.close()));
  }
}
