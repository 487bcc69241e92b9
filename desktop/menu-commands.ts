/*
 * Turns the application's menu entries into views that can be drawn, and runs an item when it is
 * chosen by position or by key. The constructor tidies the entries once and derives the views from
 * the result, so a position picked in the views finds its item in the entries. Roles take label,
 * key and action from one table, while other items bring their own.
 */
import type { MenuEntry, MenuItem, MenuRole } from '../common/desktop/desktop-shell.ts';
import type { MenuAnswer, MenuView } from './page-protocol.ts';
import type { DesktopWindow } from './window.ts';

interface RoleCommand {
  label: string;
  accelerator?: string;
  /**
   * Gets the window that the command is for, and the list of windows for roles that concern them
   * together, such as `quit` and `front`.
   */
  run(window: DesktopWindow, all: DesktopWindow[]): Promise<unknown>;
}

const edit =
  (command: string): RoleCommand['run'] =>
  (window) =>
    window.edit(command);

/** Roles that only macOS knows are left out of the menu that the shell draws itself. */
const ROLES: Partial<Record<MenuRole, RoleCommand>> = {
  quit: {
    label: 'Quit',
    accelerator: 'Ctrl+Q',
    // Quitting only asks the windows to close, all at the same time.
    run: (_, all) => Promise.all(all.map((window) => window.askToClose())),
  },
  close: { label: 'Close', run: (window) => window.askToClose() },
  minimize: { label: 'Minimize', run: (window) => window.setState('minimized') },
  zoom: { label: 'Zoom', run: (window) => window.toggleState('maximized') },
  front: { label: 'Bring All to Front', run: (_, all) => Promise.all(all.map((window) => window.focus())) },
  undo: { label: 'Undo', accelerator: 'Ctrl+Z', run: edit('undo') },
  redo: { label: 'Redo', accelerator: 'Ctrl+Shift+Z', run: edit('redo') },
  cut: { label: 'Cut', accelerator: 'Ctrl+X', run: edit('cut') },
  copy: { label: 'Copy', accelerator: 'Ctrl+C', run: edit('copy') },
  paste: { label: 'Paste', accelerator: 'Ctrl+V', run: edit('paste') },
  selectAll: { label: 'Select All', accelerator: 'Ctrl+A', run: edit('selectAll') },
  reload: { label: 'Reload', accelerator: 'Ctrl+R', run: (window) => window.reload({ withCache: true }) },
  forceReload: {
    label: 'Force Reload',
    accelerator: 'Ctrl+Shift+R',
    run: (window) => window.reload({ withCache: false }),
  },
  toggleDevTools: {
    label: 'Toggle Developer Tools',
    accelerator: 'Ctrl+Shift+I',
    run: (window) => window.toggleDeveloperTools(),
  },
  resetZoom: { label: 'Actual Size', accelerator: 'Ctrl+0', run: (window) => window.zoom.step(0) },
  zoomIn: { label: 'Zoom In', accelerator: 'Ctrl++', run: (window) => window.zoom.step(1) },
  zoomOut: { label: 'Zoom Out', accelerator: 'Ctrl+-', run: (window) => window.zoom.step(-1) },
  togglefullscreen: {
    label: 'Toggle Full Screen',
    accelerator: 'F11',
    run: (window) => window.toggleState('fullscreen'),
  },
};

/** The application's menu as the shell draws it and runs it. */
export class ApplicationMenu {
  readonly views: MenuView[];
  private readonly entries: MenuEntry[];

  constructor(entries: MenuEntry[]) {
    const isMac = process.platform === 'darwin';
    // Menus left without items go before the views are made, or the positions in the two lists
    // would differ.
    this.entries = entries
      .map(({ label, items }) => ({ label, items: tidy(items) }))
      .filter(({ items }) => items.length);
    this.views = this.entries.map(({ label, items }) => ({
      label,
      items: items.map((item) => {
        // Separators keep their place as null, so that the items after them keep their index.
        if ('separator' in item) return null;
        // The cast holds because `tidy` has dropped the roles without a command.
        const { label: name, accelerator = '' } = 'role' in item ? (ROLES[item.role] as RoleCommand) : item;
        // On macOS "Ctrl+Shift+Z" is shown as "⌘⇧Z", while `keys` stays "Ctrl+Shift+Z".
        return {
          label: name,
          keys: accelerator,
          accelerator: isMac ? accelerator.replace('Ctrl+', '⌘').replace('Shift+', '⇧') : accelerator,
        };
      }),
    }));
  }

  choose(answer: MenuAnswer, window: DesktopWindow, all: DesktopWindow[]): void {
    // A null answer, or a position outside the menu, does nothing.
    const item = answer && this.entries[answer[0]]?.items[answer[1]];
    if (item) run(item, window, all);
  }

  /** Runs the item that a key stands for. The browser acts on most keys of the roles by itself. */
  press(keys: string, window: DesktopWindow, all: DesktopWindow[]): void {
    // The first match in menu order wins. Quit's key is written out here, so a change of it in
    // `ROLES` is needed here too.
    const item = this.entries
      .flatMap(({ items }) => items)
      .find((entry) =>
        'role' in entry ? entry.role === 'quit' && keys === 'Ctrl+Q' : 'label' in entry && entry.accelerator === keys,
      );
    if (item) run(item, window, all);
  }

  /** The menu whose name begins with a letter, or -1. */
  indexOf(letter: string): number {
    // Every label starts with an empty string, which would open the first menu. The letter must be
    // upper case, as the labels are made so.
    return letter ? this.entries.findIndex(({ label }) => label.toUpperCase().startsWith(letter)) : -1;
  }
}

function run(item: MenuItem, window: DesktopWindow, all: DesktopWindow[]): void {
  if ('role' in item) {
    // The window may close meanwhile, and then there is nothing left to act on.
    ROLES[item.role]?.run(window, all).catch(() => {});
  } else if ('label' in item) {
    // Unlike with roles, an error thrown here reaches the caller.
    item.choose(window);
  }
}

/** Leaves out unknown roles, and separators that no longer separate anything. */
function tidy(items: MenuItem[]): MenuItem[] {
  // Roles go first, so that separators are judged by the neighbours that remain.
  const known = items.filter((item) => !('role' in item) || ROLES[item.role]);
  return known.filter((item, index) => {
    if (!('separator' in item)) return true;
    // Of separator, Copy, separator, separator, Paste, separator, this leaves Copy, separator,
    // Paste.
    const next = known[index + 1];
    return index > 0 && next !== undefined && !('separator' in next);
  });
}
