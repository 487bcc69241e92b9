import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession } from 'playwright-core';

const BETWEEN_ATTEMPTS_MS = 100;

/** Keeps a window's page at its own document. Frames inside it go where they like. */
export class NavigationGuard {
  private readonly session: CDPSession;
  /** Where the page is, or is on its way to. */
  private address: string | null = null;
  /** A foreign page has taken the place, and the own one is on its way back. */
  private isReturning = false;
  private isOver = false;

  static async install(session: CDPSession, mainFrameId: string): Promise<NavigationGuard> {
    const guard = new NavigationGuard(session);
    session.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
      const answer =
        frameId !== mainFrameId || guard.isOwn(request.url)
          ? session.send('Fetch.continueRequest', { requestId })
          : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      answer.catch(() => {});
    });
    // Documents alone are held up, and only long enough to look at their address.
    await session.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] });
    session.on('Page.frameNavigated', ({ frame: { id, url, urlFragment = '', unreachableUrl } }) => {
      if (id === mainFrameId && !unreachableUrl) guard.arrive(url + urlFragment).catch(() => {});
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === mainFrameId && guard.address !== null) guard.address = url;
    });
    return guard;
  }

  private constructor(session: CDPSession) {
    this.session = session;
    session.on('close', () => {
      this.isOver = true;
    });
  }

  /** Names the page's document before it is loaded. */
  moveTo(address: string): void {
    this.address = address;
  }

  /** Leaves nothing behind that "back" could return to. It may take as long as the slowest frame does to load. */
  async forgetHistory(): Promise<void> {
    while (!(await this.triesToForget())) await wait(BETWEEN_ATTEMPTS_MS);
  }

  /** The browser keeps it, without a word, while anything is on its way, and refuses while the page changes its process. */
  private async triesToForget(): Promise<boolean> {
    try {
      await this.session.send('Page.resetNavigationHistory');
      const { entries } = await this.session.send('Page.getNavigationHistory');
      return entries.length <= 1;
    } catch (error) {
      if (this.isOver) throw error;
      return false;
    }
  }

  /** Some documents are loaded without a request, an empty one or a frame's own among them: it goes back from there. */
  private async arrive(address: string): Promise<void> {
    if (this.address === null) return;
    if (!this.isOwn(address)) {
      this.isReturning = true;
      await this.session.send('Page.navigate', { url: this.address });
      return;
    }
    this.address = address;
    if (!this.isReturning) return;
    this.isReturning = false;
    await this.forgetHistory();
  }

  private isOwn(address: string): boolean {
    return this.address === null || documentOf(address) === documentOf(this.address);
  }
}

/** An address without its query and fragment. */
function documentOf(address: string): string {
  const { origin, pathname } = new URL(address);
  return origin + pathname;
}
