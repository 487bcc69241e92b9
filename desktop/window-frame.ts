import type { CDPSession, Page } from 'playwright-core';
import type { WindowOptions } from '../common/desktop/desktop-shell.ts';

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

interface Bounds {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** Waits until the empty page is drawn, or its window would be white at first. */
const introduce = (title: string) => `new Promise((resolve) => {
  document.title = ${JSON.stringify(title)};
  requestAnimationFrame(() => setTimeout(() => resolve({
    left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight,
  })));
})`;

/** The system's window around a page: where it lies and whether it is seen. */
export class WindowFrame {
  private readonly session: CDPSession;
  private readonly id: number;
  private readonly options: WindowOptions;
  isShown: boolean;

  /** Gives a new window its place. Windows start as a speck, so nothing blank flashes up before. */
  static async place(page: Page, session: CDPSession, options: WindowOptions): Promise<WindowFrame> {
    const [{ windowId }, screen] = await Promise.all([
      session.send('Browser.getWindowForTarget'),
      page.evaluate(introduce(options.title)),
    ]);
    const frame = new WindowFrame(session, windowId, options);
    // Hidden after it has its size: it comes back with its page already drawn.
    await Promise.all([
      frame.setBounds(centred(options, screen as Bounds)),
      ...(options.hidden ? [frame.setState('minimized')] : []),
    ]);
    return frame;
  }

  private constructor(session: CDPSession, id: number, options: WindowOptions) {
    this.session = session;
    this.id = id;
    this.options = options;
    this.isShown = !options.hidden;
  }

  async show(): Promise<void> {
    this.isShown = true;
    if ((await this.state()) === 'minimized') await this.setState('normal');
  }

  setState(windowState: WindowState): Promise<void> {
    return this.setBounds({ windowState });
  }

  async toggleState(state: WindowState): Promise<void> {
    await this.setState((await this.state()) === state ? 'normal' : state);
  }

  /** The browser knows no smallest size, so a window that was made too small grows back. */
  async growToMinimum(): Promise<void> {
    const { minWidth = 0, minHeight = 0 } = this.options;
    const { bounds } = await this.session.send('Browser.getWindowForTarget');
    const { width = 0, height = 0, windowState } = bounds;
    if (windowState !== 'normal' || (width >= minWidth && height >= minHeight)) return;
    await this.setBounds({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) });
  }

  async state(): Promise<WindowState> {
    const { bounds } = await this.session.send('Browser.getWindowForTarget');
    return bounds.windowState ?? 'normal';
  }

  private async setBounds(bounds: Partial<Bounds> & { windowState?: WindowState }): Promise<void> {
    await this.session.send('Browser.setWindowBounds', { windowId: this.id, bounds });
  }
}

function centred(wanted: { width: number; height: number }, screen: Bounds): Bounds {
  const width = Math.min(wanted.width, screen.width);
  const height = Math.min(wanted.height, screen.height);
  return {
    left: screen.left + Math.round((screen.width - width) / 2),
    top: screen.top + Math.round((screen.height - height) / 2),
    width,
    height,
  };
}
