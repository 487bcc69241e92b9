import type { CDPSession, Page } from 'playwright-core';
import { evaluate } from './page-frames.ts';

const STEPS = [0.5, 0.67, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];
const RESIZE_CHECK_MS = 250;

/**
 * The zoom that the menu sets, on top of the browser's own. The protocol has no command for the browser's
 * zoom, so the page is laid out smaller and drawn larger.
 */
export class PageZoom {
  private readonly page: Page;
  private readonly session: CDPSession;
  private readonly viewport: { width: number; height: number } | null;
  private factor = 1;
  private watch: NodeJS.Timeout | undefined;
  private seenBounds = '';

  /** `viewport` is the page's size when no window gives it one. */
  constructor(page: Page, session: CDPSession, viewport: { width: number; height: number } | null) {
    this.page = page;
    this.session = session;
    this.viewport = viewport;
    page.on('close', () => clearInterval(this.watch));
  }

  async step(direction: 1 | -1 | 0): Promise<void> {
    const own = await this.browserZoom();
    const total = own * this.factor;
    const next =
      direction === 0
        ? 1
        : direction > 0
          ? (STEPS.find((step) => step > total + 0.01) ?? total)
          : (STEPS.findLast((step) => step < total - 0.01) ?? total);
    await this.apply(next / own);
  }

  /** The browser resets its own zoom at the same key. */
  async forget(): Promise<void> {
    if (this.factor !== 1) await this.apply(1);
  }

  private async browserZoom(): Promise<number> {
    const { cssVisualViewport } = await this.session.send('Page.getLayoutMetrics');
    return cssVisualViewport.zoom ?? 1;
  }

  private async apply(factor: number): Promise<void> {
    clearInterval(this.watch);
    this.factor = factor;
    if (this.viewport) {
      const { width, height } = this.viewport;
      await this.page.setViewportSize({ width: Math.round(width / factor), height: Math.round(height / factor) });
      return;
    }
    await this.session.send('Emulation.clearDeviceMetricsOverride');
    if (Math.abs(factor - 1) < 0.001) return;
    const own = await this.browserZoom();
    const [width, height, ratio] = await evaluate<[number, number, number]>(
      this.session,
      '[innerWidth, innerHeight, devicePixelRatio]',
    );
    await this.session.send('Emulation.setDeviceMetricsOverride', {
      width: Math.round((width * own) / factor),
      height: Math.round((height * own) / factor),
      deviceScaleFactor: (ratio / own) * factor,
      scale: factor,
      dontSetVisibleSize: true,
      mobile: false,
    });
    this.seenBounds = await this.bounds();
    // The page keeps the size it was given, so it has to be told when the window changes.
    this.watch = setInterval(() => void this.follow().catch(() => {}), RESIZE_CHECK_MS);
  }

  private async follow(): Promise<void> {
    if ((await this.bounds()) !== this.seenBounds) await this.apply(this.factor);
  }

  private async bounds(): Promise<string> {
    const { width, height, windowState } = (await this.session.send('Browser.getWindowForTarget')).bounds;
    return JSON.stringify([width, height, windowState]);
  }
}
