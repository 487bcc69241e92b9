/**
 * What the application needs of a desktop shell. Everything above `desktop/` sees only this, so that
 * another runtime can be put behind it.
 */
import type { StreamName, Streams } from './bridge-object.ts';

export interface DesktopShell {
  readonly version: string;
  /** True in an installed release, false when started from a checkout. */
  readonly isPackaged: boolean;
  /** The origin at which the interface's own pages are served, without a trailing "/". */
  readonly origin: string;
  readonly folders: ShellFolders;
  /** A browser of the Chromium family that other parts may start without a window; null when the shell has none. */
  readonly installedBrowser: string | null;
  createWindow(options: WindowOptions): Promise<ShellWindow>;
  /** The open windows, oldest first. */
  windows(): ShellWindow[];
  setApplicationMenu(menu: MenuEntry[]): void;
  /** `isGone` when the page under the question went away, or it was taken back, before anybody had answered. */
  showMessageBox(options: MessageBoxOptions, parent?: ShellWindow): Promise<{ button: number; isGone?: true }>;
  /** Null when the user cancels. */
  pickFolder(options: PickOptions, parent?: ShellWindow): Promise<string | null>;
  pickFile(options: PickFileOptions, parent?: ShellWindow): Promise<string | null>;
  pickSavePath(options: SaveOptions, parent?: ShellWindow): Promise<string | null>;
  /** Hands an http(s) or mailto address to the system. Any other scheme is refused. */
  openExternal(address: string): Promise<void>;
  onLastWindowClosed(listener: () => void): void;
  /** Closes every window and the browser behind them. */
  close(): Promise<void>;
}

export interface ShellFolders {
  home: string;
  /** Per-user application data. */
  userData: string;
  logs: string;
  /** Files that ship beside the application, its Node runtime among them. */
  resources: string;
}

/** A shell may leave out what its system can't do, such as a window without a frame. */
export interface WindowOptions {
  /** Until the page brings its own. */
  title: string;
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  resizable?: boolean;
  /** No title bar and no window controls of the system. */
  frameless?: boolean;
  transparent?: boolean;
  alwaysOnTop?: boolean;
  centred?: boolean;
  /** Created hidden; `show` reveals it. */
  hidden?: boolean;
  /** Gives the page the bridge object. Without it the page has no way to the services. */
  bridge?: BridgeEndpoint;
}

export interface BridgeEndpoint {
  /** The operations that the page may name; the page's own side of the bridge refuses the others. */
  allowed: readonly string[];
  invoke(name: string, argumentList: unknown[]): Promise<unknown>;
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface ShellWindow {
  readonly isClosed: boolean;
  /** False where a window that was to be created hidden could not be: it would never come back. */
  readonly isHidden: boolean;
  /** The page itself calls itself visible all the same. */
  isMinimized(): Promise<boolean>;
  /** Another after each loading of the page, by the user or by itself. */
  readonly pageNumber: number;
  /** Resolves when the page has loaded or failed to load; neither is an error. */
  load(address: string): Promise<void>;
  show(): Promise<void>;
  focus(): Promise<void>;
  close(): Promise<void>;
  /**
   * Sends an event to the page; it is dropped when the window is gone. Events and replies keep their order, and events
   * for a page that is still loading wait for it.
   */
  send<Name extends StreamName>(stream: Name, payload: Streams[Name]): void;
  /** Removes what pages at an address have left in the browser: service workers, caches, all that they have stored. */
  forgetPagesAt(address: string): Promise<void>;
  /** A rectangle of the page as a PNG, in the page's own CSS pixels, whatever its zoom. */
  capture(area: Rectangle): Promise<Uint8Array>;
  /** The page's main frame first; none of the shell's own. */
  frames(): ShellFrame[];
  /** The page's first contents are drawn. */
  onReadyToShow(listener: () => void): void;
  onLoadFailed(listener: (reason: string) => void): void;
  onPageProcessGone(listener: (reason: string) => void): void;
  /** The user wants to close the window, and its page holds on to something that would be lost. It stays open. */
  onObjection(listener: () => void): void;
  onClosed(listener: () => void): void;
}

/** All that a service needs of a window to report to it. */
export type EventWindow = Pick<ShellWindow, 'send'> & Partial<Pick<ShellWindow, 'pageNumber'>>;

export interface ShellFrame {
  readonly url: string;
  readonly name: string;
  /** Runs an expression in the frame and answers its value. */
  evaluate<Value>(expression: string): Promise<Value>;
}

export type MenuRole =
  | 'quit'
  | 'close'
  | 'minimize'
  | 'zoom'
  | 'front'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'selectAll'
  | 'reload'
  | 'forceReload'
  | 'toggleDevTools'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen'
  | 'services'
  | 'hide'
  | 'hideOthers'
  | 'unhide';

export type MenuItem =
  | { separator: true }
  | { role: MenuRole }
  /** An accelerator reads "Ctrl+Shift+P"; on macOS "Ctrl" stands for the command key. */
  | { label: string; accelerator?: string; choose(window: ShellWindow | null): void };

export interface MenuEntry {
  label: string;
  items: MenuItem[];
}

export interface MessageBoxOptions {
  kind?: 'none' | 'info' | 'warning' | 'error' | 'question';
  title: string;
  message: string;
  detail?: string;
  /** What the question is about, line by line and whole: it stands below the detail and scrolls. */
  listing?: string;
  /** "OK" alone when left out. */
  buttons?: string[];
  defaultButton?: number;
  /** The button that Escape and the close control stand for; the last one when left out. */
  cancelButton?: number;
  /** Takes the question away, which answers it as Escape does. */
  signal?: AbortSignal;
}

export interface PickOptions {
  title: string;
  buttonLabel?: string;
  /** The folder shown first; the home folder when left out. */
  startIn?: string;
}

export interface PickFileOptions extends PickOptions {
  filters?: FileFilter[];
}

export interface SaveOptions extends PickFileOptions {
  suggestedName: string;
}

export interface FileFilter {
  name: string;
  /** Without the dot. */
  extensions: string[];
}
