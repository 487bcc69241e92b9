/** What Storybook's preview page tells and does. Each of these runs a script in it. */
import type { Page } from 'playwright-core';
import type { Story } from '../../common/canvas/story-index.ts';

export const STORY_ROOT = '#storybook-root';
/** For the story to appear after its page has loaded, and for it to be drawn. */
export const APPEARANCE_MS = 15_000;

/** As much as this looks at of what the page holds. */
interface Preview {
  currentRender?: { id?: string; phase?: string };
  onSetCurrentStory?(selection: { storyId: string; viewMode: 'story' }): Promise<void>;
  onForceRemount?(selection: { storyId: string }): Promise<void>;
}
interface PageElement {
  childElementCount: number;
  textContent: string;
  shadowRoot: { querySelector(selector: string): PageElement | null } | null;
}
interface PreviewPage {
  __STORYBOOK_PREVIEW__?: Preview;
  document: {
    body: { className: string; offsetWidth: number };
    fonts: Iterable<{ family: string; status: string; display: string }> & { status: string };
    querySelector(selector: string): PageElement | null;
  };
  scrollX: number;
  scrollY: number;
  EventSource: new (...stream: unknown[]) => object;
}
/** Of the page in which a script is run. */
declare const window: PreviewPage;

/**
 * Webpack sends its news over a connection that stays open, and a browser has six for all pages of a server: whatever
 * else they ask for would wait for ever. Has to come before the page is loaded.
 */
export async function silenceWebpack(page: Page): Promise<void> {
  await page.addInitScript(() => {
    const silent = () => Object.assign(new EventTarget(), { close() {} });
    window.EventSource = new Proxy(window.EventSource, {
      construct: (Stream, stream) => (String(stream[0]).includes('__webpack_hmr') ? silent() : new Stream(...stream)),
    });
  });
}

/** Ends once the story is there, or has failed, or after a while without it. */
export async function storyDrawn(page: Page, id: string): Promise<void> {
  const isDrawn = ([storyId, root]: readonly [string, string]) => {
    const { __STORYBOOK_PREVIEW__: preview, document } = window;
    if (/sb-show-(errordisplay|nopreview)/.test(document.body.className)) return true;
    const { id: shownId, phase } = preview?.currentRender ?? {};
    return phase
      ? shownId === storyId && /^(completing|completed|afterEach|finished|errored)$/.test(phase)
      : (document.querySelector(root)?.childElementCount ?? 0) > 0;
  };
  const options = { timeout: APPEARANCE_MS, polling: 20 };
  await page.waitForFunction(isDrawn, [id, STORY_ROOT] as const, options).catch((error) => {
    if ((error as Error).name !== 'TimeoutError') throw error;
  });
}

/** Storybook itself waits for the story's animations before it calls it complete, for 5 seconds at most. */
export async function animationsEnd(page: Page): Promise<void> {
  const isOver = () => window.__STORYBOOK_PREVIEW__?.currentRender?.phase !== 'completing';
  await page.waitForFunction(isOver, undefined, { timeout: APPEARANCE_MS, polling: 20 });
}

/** Why there is no story, or only what is left of it; null when all is well. */
export function readFailure(page: Page): Promise<string | null> {
  return page.evaluate(() => {
    const { document } = window;
    const { className } = document.body;
    // With Vue, Storybook notes the reason and then shows what is left.
    const reason = document.querySelector('#error-message')?.textContent.trim();
    // The browser knows only that a module didn't come. Why it doesn't compile, Vite tells in a layer of its own.
    const layer = reason?.includes('dynamically imported module') ? document.querySelector('vite-error-overlay') : null;
    const cause = layer?.shadowRoot?.querySelector('.message-body')?.textContent.trim() || reason;
    if (cause) return cause;
    if (/sb-show-(errordisplay|nopreview)/.test(className)) return 'no reason given';
    return className.includes('sb-show-preparing-story') ? 'it is still being loaded' : null;
  });
}

/**
 * Answers whether it could: not after a story that broke or goes on, nor in a Storybook that does it in another way.
 */
export async function replaceStory(page: Page, { id }: Story): Promise<boolean> {
  const isReplaced = page.evaluate(
    async ([storyId, limit]) => {
      const { __STORYBOOK_PREVIEW__: preview, document } = window;
      const { id: shownId, phase = '' } = preview?.currentRender ?? {};
      if (!preview?.onSetCurrentStory || !preview.onForceRemount) return false;
      if (!/^(completed|finished)$/.test(phase) || !document.body.className.includes('sb-show-main')) return false;
      // The message may still be that of the story before.
      const reason = document.querySelector('#error-message');
      if (reason) reason.textContent = '';
      if (shownId !== storyId) await preview.onSetCurrentStory({ storyId, viewMode: 'story' });
      // Ends with the story's own play function, which may never end.
      else await Promise.race([preview.onForceRemount({ storyId }), new Promise((end) => setTimeout(end, limit))]);
      return true;
    },
    [id, APPEARANCE_MS] as const,
  );
  return isReplaced.catch(() => false);
}

export function scrollPosition(page: Page): Promise<{ x: number; y: number }> {
  return page.evaluate(() => ({ x: window.scrollX, y: window.scrollY }));
}

export function fontsAreLoading(page: Page): Promise<boolean> {
  return page.evaluate(() => {
    const { body, fonts } = window.document;
    // The browser asks for a font when it first needs it to lay out the page.
    return body.offsetWidth >= 0 && fonts.status === 'loading';
  });
}

/** Whether the page does without a font that it has needed. */
export function fontsFailed(page: Page): Promise<boolean> {
  return page.evaluate(() => [...window.document.fonts].some(({ status }) => status === 'error'));
}

/**
 * The families that have come, but after the browser had settled for another font: with some settings of `font-display`
 * it keeps to that until the page is loaded anew. `slowest` is how long the slowest font took, in milliseconds.
 */
export function fontsLeftOut(page: Page, slowest: number): Promise<string[]> {
  return page.evaluate((time) => {
    const patience: Record<string, number> = { optional: 100, fallback: 3100 };
    const late = [...window.document.fonts].filter(
      ({ status, display }) => status === 'loaded' && time > (patience[display] ?? time),
    );
    return [...new Set(late.map(({ family }) => family))];
  }, slowest);
}
