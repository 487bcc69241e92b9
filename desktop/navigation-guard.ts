import type { CDPSession } from 'playwright-core';

/** Keeps a window's page at its own document. Frames inside it go where they like. */
export class NavigationGuard {
  private readonly session: CDPSession;
  private document: string | null = null;

  static async install(
    session: CDPSession,
    mainFrameId: string,
    onLeaving: (address: string) => void,
  ): Promise<NavigationGuard> {
    const guard = new NavigationGuard(session);
    session.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
      const isAllowed = frameId !== mainFrameId || guard.isOwn(request.url);
      const answer = isAllowed
        ? session.send('Fetch.continueRequest', { requestId })
        : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      answer.catch(() => {});
      if (!isAllowed) onLeaving(request.url);
    });
    // Documents alone are held up, and only long enough to look at their address.
    await session.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] });
    return guard;
  }

  private constructor(session: CDPSession) {
    this.session = session;
  }

  /** Names the page's document before it is loaded. */
  moveTo(address: string): void {
    this.document = documentOf(address);
  }

  /** Leaves nothing behind that "back" could return to. */
  async forgetHistory(): Promise<void> {
    await this.session.send('Page.resetNavigationHistory');
  }

  private isOwn(address: string): boolean {
    return this.document === null || documentOf(address) === this.document;
  }
}

/** An address without its query and fragment. */
function documentOf(address: string): string {
  const { origin, pathname } = new URL(address);
  return origin + pathname;
}
