import type { CDPSession, Frame, Page } from 'playwright-core';
import { streamNames } from '../common/bridge-object.ts';
import type { Rectangle, ShellFrame, ShellWindow, WindowOptions } from '../common/desktop-shell.ts';
import type { BridgeChannel } from './bridge-channel.ts';
import type { BridgeSetting } from './bridge-setting.ts';
import { injectedScript } from './page-source.ts';

export interface WindowSurroundings {
  origin: string;
  /** Where the window's page connects its bridge. */
  bridgeAddress: string;
  hasSystemWindow: boolean;
  /** The page wanted to leave for this address. */
  onLeaving(address: string): void;
  /** Frames that belong to the shell and not to the page. */
  isOwnFrame(frame: Frame): boolean;
}

/** One window and its page. */
export class DesktopWindow implements ShellWindow {
  readonly page: Page;
  readonly channel: BridgeChannel | null;
  private readonly session: CDPSession;
  private readonly options: WindowOptions;
  private readonly surroundings: WindowSurroundings;
  private document = '';
  private readonly ready = once<[]>();
  private readonly loadFailed = listeners<[string]>();
  private readonly processGone = listeners<[string]>();
  private readonly closed = listeners<[]>();

  static async create(
    page: Page,
    channel: BridgeChannel | null,
    options: WindowOptions,
    surroundings: WindowSurroundings,
  ): Promise<DesktopWindow> {
    const session = await page.context().newCDPSession(page);
    const window = new DesktopWindow(page, session, channel, options, surroundings);
    await window.prepare();
    return window;
  }

  private constructor(
    page: Page,
    session: CDPSession,
    channel: BridgeChannel | null,
    options: WindowOptions,
    surroundings: WindowSurroundings,
  ) {
    this.page = page;
    this.session = session;
    this.channel = channel;
    this.options = options;
    this.surroundings = surroundings;
    page.on('close', () => {
      channel?.close();
      this.closed.call();
    });
    page.on('crash', () => this.processGone.call('crashed'));
  }

  get isClosed(): boolean {
    return this.page.isClosed();
  }

  private async prepare(): Promise<void> {
    const { session, options } = this;
    await this.placeOnScreen();
    if (this.channel && options.bridge) {
      const setting: BridgeSetting = {
        origin: this.surroundings.origin,
        address: this.surroundings.bridgeAddress,
        platform: process.platform,
        allowed: [...options.bridge.allowed],
        streams: {
          platformJobPrefix: streamNames.platformJob(''),
          storybook: streamNames.storybook,
          canvas: streamNames.canvas,
          updater: streamNames.updater,
          menu: streamNames.menu,
        },
      };
      // Through the page's own session, since the context's scripts would reach foreign frames too.
      await session.send('Page.enable');
      await session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: injectedScript('bridge-object.ts', setting),
      });
    }
    session.on('Page.lifecycleEvent', ({ name, frameId }) => {
      if (name === 'firstPaint' && frameId === this.mainFrameId && this.document) this.ready.call();
    });
    await session.send('Page.enable');
    const { frameTree } = await session.send('Page.getFrameTree');
    this.mainFrameId = frameTree.frame.id;
    await session.send('Page.setLifecycleEventsEnabled', { enabled: true });
    // Documents alone are held up, and only long enough to look at their address.
    session.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
      const isAllowed = frameId !== this.mainFrameId || sameDocument(request.url, this.document);
      const answer = isAllowed
        ? session.send('Fetch.continueRequest', { requestId })
        : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      answer.catch(() => {});
      if (!isAllowed) this.surroundings.onLeaving(request.url);
    });
    await session.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] });
  }

  private mainFrameId = '';

  private async placeOnScreen(): Promise<void> {
    const { width, height, hidden } = this.options;
    if (!this.surroundings.hasSystemWindow) {
      await this.page.setViewportSize({ width, height });
      return;
    }
    const screen = await this.page.evaluate(
      '({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })',
    );
    await this.setBounds(centred({ width, height }, screen as Bounds));
    // Hidden after it has its size: it comes back with its page already drawn, without a blank moment.
    if (hidden) await this.setBounds({ windowState: 'minimized' });
  }

  private async setBounds(bounds: Partial<Bounds> & { windowState?: 'minimized' | 'normal' }): Promise<void> {
    const { windowId } = await this.session.send('Browser.getWindowForTarget');
    await this.session.send('Browser.setWindowBounds', { windowId, bounds });
  }

  async load(address: string): Promise<void> {
    this.document = address;
    try {
      const response = await this.page.goto(address, { timeout: 0 });
      if (response && !response.ok()) throw new Error(`${address} answered ${response.status()}.`);
      this.ready.call();
    } catch (error) {
      if (!this.isClosed) this.loadFailed.call((error as Error).message);
    }
  }

  async show(): Promise<void> {
    if (this.surroundings.hasSystemWindow && !this.isClosed) await this.setBounds({ windowState: 'normal' });
  }

  async focus(): Promise<void> {
    if (!this.isClosed) await this.page.bringToFront();
  }

  async close(): Promise<void> {
    if (!this.isClosed) await this.page.close();
  }

  send(stream: string, payload: unknown): void {
    if (!this.isClosed) this.channel?.send(stream, payload);
  }

  async capture({ x, y, width, height }: Rectangle): Promise<Uint8Array> {
    const { data } = await this.session.send('Page.captureScreenshot', {
      format: 'png',
      clip: { x, y, width, height, scale: 1 },
    });
    return Buffer.from(data, 'base64');
  }

  frames(): ShellFrame[] {
    return this.page
      .frames()
      .filter((frame) => !this.surroundings.isOwnFrame(frame))
      .map((frame) => ({
        url: frame.url(),
        name: frame.name(),
        evaluate: <Value>(expression: string) => frame.evaluate(expression) as Promise<Value>,
      }));
  }

  onReadyToShow(listener: () => void): void {
    this.ready.add(listener);
  }

  onLoadFailed(listener: (reason: string) => void): void {
    this.loadFailed.add(listener);
  }

  onPageProcessGone(listener: (reason: string) => void): void {
    this.processGone.add(listener);
  }

  onClosed(listener: () => void): void {
    this.closed.add(listener);
  }
}

interface Bounds {
  left: number;
  top: number;
  width: number;
  height: number;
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

/** Whether an address is the same page, whatever its query and fragment. */
function sameDocument(address: string, document: string): boolean {
  if (!document) return true;
  const [first, second] = [new URL(address), new URL(document)];
  return first.origin === second.origin && first.pathname === second.pathname;
}

function listeners<Values extends unknown[]>() {
  const all: ((...values: Values) => void)[] = [];
  return {
    add: (listener: (...values: Values) => void) => void all.push(listener),
    call: (...values: Values) => {
      for (const listener of all) listener(...values);
    },
  };
}

/** Calls its listeners at the first call only. */
function once<Values extends unknown[]>() {
  const { add, call } = listeners<Values>();
  let done = false;
  return {
    add,
    call: (...values: Values) => {
      if (done) return;
      done = true;
      call(...values);
    },
  };
}
