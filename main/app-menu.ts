/*
 * Builds the application menu as plain data and hands it to the shell in one call. Entries with a
 * role name a standard command and leave it to the shell; the others carry a function that sends a
 * message to a window, opens a box or a page, or starts the check for updates. On macOS the
 * entries about the application have a menu of their own, elsewhere they stand under Help.
 */
import type { DesktopShell, MenuEntry, MenuItem, ShellWindow } from '../common/desktop/desktop-shell.ts';
import type { MenuEvent } from '../common/desktop/menu-event.ts';
import { updateSourceText } from '../common/desktop/updates.ts';
import { checkForUpdatesNow, updateSource } from '../lib/updates/application-updater.ts';

const PRIVACY_POLICY = 'https://corvalen.app/privacy';

const separator: MenuItem = { separator: true };

/** Installs the application menu. Its commands reach the window they were chosen in, else the first one. */
export function buildAppMenu(shell: DesktopShell, platform = process.platform): void {
  const mac = platform === 'darwin';
  // Looked up when a command is chosen, not when the menu is built. With no window open it gives
  // undefined: a message is then dropped, and a box opens without a parent.
  const target = (window: ShellWindow | null) => window ?? shell.windows()[0];
  const send = (type: MenuEvent['type']) => (window: ShellWindow | null) => target(window)?.send('menu', { type });

  const about: MenuItem = { label: 'About Corvalen', choose: (window) => showAbout(shell, target(window)) };
  const updates: MenuItem = { label: 'Check for Updates…', choose: (window) => checkForUpdates(shell, target(window)) };

  const application: MenuEntry = {
    label: 'Corvalen',
    items: [
      about,
      updates,
      separator,
      { role: 'services' },
      separator,
      { role: 'hide' },
      { role: 'hideOthers' },
      { role: 'unhide' },
      separator,
      { role: 'quit' },
    ],
  };
  // Brings its own separator, so a packaged application, which leaves the items out, doesn't start
  // the View menu with a line.
  const developerItems: MenuItem[] = [
    { role: 'reload' },
    { role: 'forceReload' },
    { role: 'toggleDevTools' },
    separator,
  ];

  shell.setApplicationMenu([
    ...(mac ? [application] : []),
    { label: 'File', items: [{ role: mac ? 'close' : 'quit' }] },
    {
      label: 'Edit',
      items: [
        { role: 'undo' },
        { role: 'redo' },
        separator,
        { role: 'cut' },
        { role: 'copy' },
        { role: 'paste' },
        { role: 'selectAll' },
      ],
    },
    {
      label: 'View',
      items: [
        ...(shell.isPackaged ? [] : developerItems),
        { role: 'resetZoom' },
        { role: 'zoomIn' },
        { role: 'zoomOut' },
        separator,
        { role: 'togglefullscreen' },
      ],
    },
    {
      label: 'Window',
      items: [{ role: 'minimize' }, { role: 'zoom' }, ...(mac ? [separator, front] : [close])],
    },
    {
      label: 'Help',
      items: [
        ...(mac ? [] : [about, updates, separator]),
        { label: 'Product Tour', choose: send('start-tour') },
        { label: 'Corvalen Changelog', choose: send('show-changelog') },
        { label: 'Privacy Policy', choose: () => void shell.openExternal(PRIVACY_POLICY) },
      ],
    },
  ]);
}

/**
 * These two are declared after the function that uses them, which works as long as it is called
 * once the module has loaded.
 */
const front: MenuItem = { role: 'front' };
const close: MenuItem = { role: 'close' };

/**
 * Where an administrator provides the updates, a box says so and no check starts. Any other
 * source, or none, leads to the check.
 */
function checkForUpdates(shell: DesktopShell, parent?: ShellWindow): void {
  const source = updateSource();
  if (source?.by === 'administrator') {
    void shell.showMessageBox({ kind: 'info', title: 'Updates', message: updateSourceText(source) }, parent);
  } else checkForUpdatesNow();
}

function showAbout(shell: DesktopShell, parent?: ShellWindow): void {
  void shell.showMessageBox(
    {
      kind: 'info',
      title: 'About Corvalen',
      message: 'Corvalen',
      detail: `Version ${shell.version}\n\n© ${new Date().getFullYear()} Corvalen. All rights reserved.`,
    },
    parent,
  );
}
