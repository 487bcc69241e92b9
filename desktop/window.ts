/*
 * Drives one window: a browser page and the DevTools session that carries the commands for it.
 * DesktopWindow.create sets up the helpers around that session in a fixed order and passes them to
 * the private constructor, which ties the events of page and session to listeners. After that,
 * load moves the navigation guard, opens the address and reports through either the ready or the
 * load-failed listeners. A page may close at any moment, so show, focus, close and askToClose go
 * through whileOpen. The flags hasPage and hasCrashed and the frame's isShown decide together
 * whether the page counts as seen.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { CDPSession, Page } from 'playwright-core';
import type { StreamName, Streams } from '../common/desktop/bridge-object.ts';
import type { Rectangle, ShellFrame, ShellWindow, WindowOptions } from '../common/desktop/desktop-shell.ts';
import type { BridgeChannel } from './bridge-channel.ts';
import type { Browser } from './browser.ts';
import { DeskLayer } from './desk-layer.ts';
import { listeners, listenersOnce } from './listeners.ts';
import { NavigationGuard } from './navigation-guard.ts';
import { PageDialogs } from './page-dialogs.ts';
import { PageFrames } from './page-frames.ts';
import { pictureOf } from './page-picture.ts';
import type { BridgeSetting, FrameReport } from './page-protocol.ts';
import { injectedScript } from './page-source.ts';
import { DownloadGestures, watchFrames } from './page-watch.ts';
import { PageZoom } from './page-zoom.ts';
import { WindowFrame, type WindowState } from './window-frame.ts';

export interface WindowSurroundings {
  /** Where the interface's own pages are served. */
  origin: string;
  /** Where the window's page connects its bridge. */
  bridgeAddress: string;
  /** The shell's own page with the menu and the dialogs. */
  deskAddress: string;
  /**
   * With 'none' a window gets no WindowFrame and its size becomes the page's viewport. With
   * 'always shown' a wish to start hidden is ignored, and windows that aren't frameless are
   * maximized. Only 'all' lets a window start hidden.
   */
  frames: Browser['frames'];
  hasMenu: boolean;
  isPackaged: boolean;
  /**
   * Called for reports from the page's frames, but not before create has finished.
   */
  onReport(window: DesktopWindow, report: FrameReport): void;
  toggleDeveloperTools(page: Page): Promise<void>;
}

/** How long a page that is there may be held back for its history. */
const FORGETTING_MS = 5000;

/** One window and its page. */
export class DesktopWindow implements ShellWindow {
  readonly page: Page;
  readonly desk: DeskLayer;
  readonly zoom: PageZoom;
  private readonly session: CDPSession;
  /**
   * Null for a window without a bridge connection; send then drops what it is given.
   */
  private readonly channel: BridgeChannel | null;
  /**
   * Null where windows have no frame. Sizing and state changes then do nothing, and the page
   * counts as on screen.
   */
  private readonly frame: WindowFrame | null;
  private readonly guard: NavigationGuard;
  readonly dialogs: PageDialogs;
  readonly pageFrames: PageFrames;
  readonly downloads: DownloadGestures;
  private readonly surroundings: WindowSurroundings;
  /**
   * Rises by one with each new document in the main frame, so a number noted earlier tells whether
   * the page has been replaced since. Documents in inner frames leave it alone.
   */
  pageNumber = 0;
  /**
   * True from the first call of load on, even if that load fails. Until then the window holds only
   * its empty page, whose first paint must not count as ready.
   */
  private hasPage = false;
  private hasCrashed = false;
  private readonly ready = listenersOnce<[]>();
  private readonly loadFailed = listeners<[string]>();
  private readonly processGone = listeners<[string]>();
  private readonly objected = listeners<[]>();
  private readonly closed = listeners<[]>();

  static async create(
    page: Page,
    channel: BridgeChannel | null,
    options: WindowOptions,
    surroundings: WindowSurroundings,
  ): Promise<DesktopWindow> {
    const session = await page.context().newCDPSession(page);
    const { frames, deskAddress, hasMenu } = surroundings;
    // Passed on to the frame in place of the caller's wish, so that isShown starts out true
    // wherever windows can't be hidden.
    const hidden = options.hidden && frames === 'all';
    const frame = frames === 'none' ? null : await WindowFrame.place(page, session, { ...options, hidden });
    // Here no window can choose its place either, and a large one would reach beyond the screen.
    if (frames === 'always shown' && !options.frameless) await frame?.setState('maximized');
    if (!frame) await page.setViewportSize({ width: options.width, height: options.height });
    await session.send('Page.enable');
    let window: DesktopWindow | null = null;
    const downloads = new DownloadGestures();
    // The frames are followed before the window object exists. A report that arrives while create
    // is still running finds window null and is dropped, so onReport never gets a half-built
    // window.
    const pageFrames = await PageFrames.follow(page, session, (own) => {
      downloads.follow(own);
      return watchFrames(own, surroundings, (report) => window && surroundings.onReport(window, report));
    });
    const mainFrameId = pageFrames.main.id;
    const guard = await NavigationGuard.install(session, mainFrameId);
    if (options.bridge) {
      // Through the page's own session, since the context's scripts would reach foreign frames too.
      await session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: injectedScript('bridge-object.ts', bridgeSetting(options.bridge.allowed, surroundings)),
      });
    }
    const desk = await DeskLayer.install(page, session, pageFrames, { deskAddress, hasMenu });
    // Without a frame the zoom is given the window's options, which hold the size that was set as
    // the viewport above; with a frame it gets null.
    const zoom = new PageZoom(page, session, frame ? null : options);
    const created = new DesktopWindow(page, session, {
      channel,
      frame,
      guard,
      pageFrames,
      downloads,
      desk,
      zoom,
      surroundings,
    });
    // The first of two ways to become ready: the main frame has painted something after load was
    // called. A slow page can so be shown before its loading ends. Paints of inner frames are
    // passed over.
    session.on('Page.lifecycleEvent', ({ name, frameId }) => {
      if (name === 'firstPaint' && frameId === mainFrameId && created.hasPage) created.ready.call();
    });
    // Switched on only after the listener is in place, so no first paint slips by unheard.
    await session.send('Page.setLifecycleEventsEnabled', { enabled: true });
    window = created;
    return created;
  }

  private constructor(
    page: Page,
    session: CDPSession,
    parts: {
      channel: BridgeChannel | null;
      frame: WindowFrame | null;
      guard: NavigationGuard;
      pageFrames: PageFrames;
      downloads: DownloadGestures;
      desk: DeskLayer;
      zoom: PageZoom;
      surroundings: WindowSurroundings;
    },
  ) {
    this.page = page;
    this.session = session;
    this.channel = parts.channel;
    this.frame = parts.frame;
    this.guard = parts.guard;
    this.pageFrames = parts.pageFrames;
    this.downloads = parts.downloads;
    this.desk = parts.desk;
    this.zoom = parts.zoom;
    this.surroundings = parts.surroundings;
    // Counting begins here, so documents that the page had before the window was built aren't
    // included.
    this.pageFrames.onDocument((frame) => {
      if (frame === this.pageFrames.main) this.pageNumber += 1;
    });
    // The channel is closed before the listeners hear of it, so they find a window that can't send
    // any more.
    page.on('close', () => {
      this.channel?.close();
      this.closed.call();
    });
    // A crash leaves the page object open, so isClosed stays false and hasCrashed has to be kept
    // beside it. It is cleared when the page is reloaded.
    session.on('Inspector.targetCrashed', () => {
      this.hasCrashed = true;
      this.processGone.call('crashed');
    });
    session.on('Inspector.targetReloadedAfterCrash', () => {
      this.hasCrashed = false;
    });
    this.dialogs = new PageDialogs(page, session, parts.surroundings.origin, this.objected.call);
  }

  get isClosed(): boolean {
    return this.page.isClosed();
  }

  /**
   * True without a frame too, since there is no isShown to read. isOnScreen decides the other way
   * there and takes the page as seen.
   */
  get isHidden(): boolean {
    return !this.frame?.isShown;
  }

  /**
   * A closed window is answered with false before its session is asked, which could no longer
   * reply.
   */
  async isMinimized(): Promise<boolean> {
    return !this.isClosed && (await this.frame?.state()) === 'minimized';
  }

  /** Whether the user can see the page, and with it whatever is drawn over it. */
  get isOnScreen(): boolean {
    return !this.isClosed && this.hasPage && !this.hasCrashed && (this.frame?.isShown ?? true);
  }

  /**
   * Doesn't reject when the address can't be opened: the reason goes to the load-failed listeners,
   * or nowhere if the window was closed meanwhile. The guard has to know the address before goto
   * starts the navigation. A timeout of 0 lets a slow server take as long as it needs.
   */
  async load(address: string): Promise<void> {
    this.guard.moveTo(address);
    this.hasPage = true;
    try {
      const response = await this.page.goto(address, { timeout: 0 });
      // Playwright resolves goto for answers such as 404 or 500 too, so they are turned into
      // failures here. It gives null where a navigation has no response, and that passes.
      if (response && !response.ok()) throw new Error(`${address} answered ${response.status()}.`);
      // It goes on by itself where a frame keeps loading.
      await Promise.race([this.guard.forgetHistory(), wait(FORGETTING_MS, undefined, { ref: false })]);
      // The second way to become ready, for a page that finished loading without a first paint
      // being reported.
      this.ready.call();
    } catch (error) {
      // Playwright's messages go on with a call log on further lines; listeners get only the first
      // line.
      if (!this.isClosed) this.loadFailed.call((error as Error).message.split('\n')[0] ?? '');
    }
  }

  async show(): Promise<void> {
    await this.whileOpen(async () => this.frame?.show());
  }

  async focus(): Promise<void> {
    await this.whileOpen(async () => {
      await this.frame?.show();
      await this.session.send('Page.bringToFront');
    });
  }

  /** The user may close the window at any moment, which is no failure. */
  private async whileOpen(act: () => Promise<unknown>): Promise<void> {
    try {
      if (!this.isClosed) await act();
    } catch (error) {
      if (!this.isClosed) throw error;
    }
  }

  async close(): Promise<void> {
    await this.whileOpen(() => this.page.close());
  }

  /** As the user closes it: its page may object. */
  async askToClose(): Promise<void> {
    // A crashed page runs no script that could object, so asking it would lead nowhere and it is
    // closed directly.
    await this.whileOpen(() => (this.hasCrashed ? this.page.close() : this.dialogs.askToClose()));
  }

  async keepMinimumSize(): Promise<void> {
    await this.frame?.growToMinimum();
  }

  async setState(state: WindowState): Promise<void> {
    await this.frame?.setState(state);
  }

  async toggleState(state: WindowState): Promise<void> {
    await this.frame?.toggleState(state);
  }

  async reload({ withCache }: { withCache: boolean }): Promise<void> {
    // The dialogs are told first, so that they know of the reload before the page can raise an
    // objection to it.
    this.dialogs.letReload();
    await this.session.send('Page.reload', { ignoreCache: !withCache });
  }

  async toggleDeveloperTools(): Promise<void> {
    await this.surroundings.toggleDeveloperTools(this.page);
  }

  /** Runs an editing command where the focus is, as its key would. */
  async edit(command: string): Promise<void> {
    // The event names no key, only the command, so the page gets the edit itself and no letter is
    // typed.
    await this.session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] });
  }

  /** Tells the page of a key with Ctrl that was pressed in a frame inside it. */
  async hearKeys(keys: string): Promise<void> {
    // 'Ctrl+S' becomes the key 's'. On macOS the event carries the Command key instead of Ctrl,
    // since pages listen for that one there.
    const key = keys.replace('Ctrl+', '').toLowerCase();
    const modifier = process.platform === 'darwin' ? 'metaKey' : 'ctrlKey';
    const event = { key, [modifier]: true, bubbles: true, cancelable: true };
    // While the focus is in an inner frame, the page's active element is the element holding that
    // frame. The event bubbles from there, so listeners on the document hear it as well.
    await this.pageFrames.main.evaluate(
      `void document.activeElement.dispatchEvent(new KeyboardEvent('keydown', ${JSON.stringify(event)}))`,
    );
  }

  send<Name extends StreamName>(stream: Name, payload: Streams[Name]): void {
    if (!this.isClosed) this.channel?.send(stream, payload);
  }

  async forgetPagesAt(address: string): Promise<void> {
    const { origin } = new URL(address);
    await this.whileOpen(async () => {
      await this.session.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
      // Kept for long, a page of the one before would be shown itself.
      await this.session.send('Network.clearBrowserCache');
    });
  }

  capture(area: Rectangle): Promise<Uint8Array> {
    return pictureOf(this.session, area);
  }

  /**
   * Leaves out the shell's own page with the menu and dialogs, which lies in a frame of the same
   * page.
   */
  frames(): ShellFrame[] {
    return this.pageFrames.list().filter(({ url }) => !url.startsWith(this.surroundings.deskAddress));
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

  onObjection(listener: () => void): void {
    this.objected.add(listener);
  }

  onClosed(listener: () => void): void {
    this.closed.add(listener);
  }
}

/**
 * Values the bridge script is injected with. The platform is that of this process, and the list of
 * allowed operations is copied.
 */
function bridgeSetting(allowed: readonly string[], { origin, bridgeAddress }: WindowSurroundings): BridgeSetting {
  return {
    origin,
    address: bridgeAddress,
    platform: process.platform,
    allowed: [...allowed],
  };
}
