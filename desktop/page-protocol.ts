/** What the service half and the scripts that it puts into pages say to each other. */
import type { FileFilter, MessageBoxOptions } from '../common/desktop/desktop-shell.ts';

/** What the page's end of the bridge is told. */
export interface BridgeSetting {
  /** The only origin that gets the bridge. */
  origin: string;
  /** Holds the window's secret, so it must stay inside this function. */
  address: string;
  platform: string;
  allowed: string[];
}

export interface FrameWatchSetting {
  /** The name of the way to the shell. */
  binding: string;
  /** The event by which a frame's scripts ask for a window. */
  openRequest: string;
  /** The interface's own. Its page is trusted to act without the user. */
  origin: string;
  isPackaged: boolean;
  isMac: boolean;
}

/** As a script gave them to `window.open`. */
export interface OpenRequest {
  address: string;
  target: string;
}

export type FrameReport =
  /** An address that asks for another program or a window. */
  | { open: string }
  /** A key with Ctrl, or a function key. The page hasn't heard those of the frames inside it. */
  | { keys: string; isForPage: boolean }
  /** The menu with this letter, or the bar alone. */
  | { menu: string }
  | 'menu button'
  /** The main frame has kept a new size for a moment. */
  | 'resized';

export interface DeskHostSetting {
  /** The shell's own page, which holds the menu and the dialogs. */
  deskAddress: string;
  hasMenu: boolean;
}

/**
 * What the service half calls in the desk's page. A desk is the layer above a window's page that holds the
 * menu and the dialogs. It is asked one thing, and asks back for folders meanwhile.
 */
export interface Desk {
  ask(question: Question): void;
  /** The next step; waits for it. */
  next(): Promise<Step>;
  /** Takes a `DeskReply` as JSON. */
  reply(text: string): void;
}

export type Question =
  | { kind: 'menu'; menu: MenuView[]; open: number }
  | { kind: 'message'; message: MessageView }
  | { kind: 'files'; files: FilesView };

export type Step = { answer: unknown } | { request: DeskRequest };

export interface DeskRequest {
  id: number;
  name: 'list' | 'createFolder' | 'exists';
  argument: Place;
}

export type AskService = (name: DeskRequest['name'], argument: Place) => Promise<unknown>;

export type DeskReply = { id: number; value: unknown } | { id: number; failure: string };

export interface MenuView {
  label: string;
  items: (MenuItemView | null)[];
}

export interface MenuItemView {
  label: string;
  /** As the user's system writes it; `keys` as the keyboard reports it. */
  accelerator: string;
  keys: string;
}

/** The entry and the item in it; null when the menu was left. */
export type MenuAnswer = [entry: number, item: number] | null;

export type MessageView = Required<Omit<MessageBoxOptions, 'signal'>>;

export interface FilesView {
  wants: 'folder' | 'file' | 'new file';
  title: string;
  buttonLabel: string;
  startIn: string;
  places: { label: string; path: string }[];
  filters: FileFilter[];
  suggestedName: string;
}

/** A name in a folder, or what the user typed there: absolute, relative or beginning with "~". */
export interface Place {
  folder: string;
  name: string;
}

export interface FolderView {
  path: string;
  parent: string | null;
  /** Folders first, each group by name. */
  entries: EntryView[];
  /** The file that was asked for, when it was one. */
  selected: string | null;
}

export interface EntryView {
  name: string;
  isFolder: boolean;
  /** In bytes; 0 for folders. */
  size: number;
  /** In milliseconds since 1970. */
  modified: number;
}
