import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ShellFolders } from '../common/desktop/desktop-shell.ts';
import { findBrowser, snapOf } from './find-browser.ts';

/** The browser itself never connects to this port. */
const NOWHERE = '127.0.0.1:9';

/**
 * Of what a browser asks its maker by itself, the launcher's own switches leave these two: whether somebody is signed in
 * to the maker's site, and parts that it fetches when it first misses them.
 */
export const NO_CALLS_HOME = [`--gaia-url=https://${NOWHERE}/`, `--component-updater=url-source=http://${NOWHERE}/`];

type Preferences = Record<string, unknown>;

/** Where the browser's own data lies between starts: a place that both the browser and the studio can write. */
export function profileFolder({ home, userData }: Pick<ShellFolders, 'home' | 'userData'>): string {
  const browser = findBrowser();
  const snap = browser && snapOf(browser);
  return snap ? join(home, 'snap', snap, 'common', 'Corvalen') : join(userData, 'browser');
}

/** Settles what the browser would otherwise offer or allow by itself. It must not be running. */
export function prepareProfile(folder: string): void {
  const file = join(folder, 'Default', 'Preferences');
  let preferences: Preferences = {};
  try {
    preferences = JSON.parse(readFileSync(file, 'utf8')) as Preferences;
  } catch {
    // A first start, or a file that the browser would discard as well.
  }
  const set = (path: string[], value: unknown) => {
    const last = path.at(-1) as string;
    let group = preferences;
    for (const name of path.slice(0, -1)) {
      const next = (group[name] ?? {}) as Preferences;
      group[name] = next;
      group = next;
    }
    group[last] = value;
  };
  set(['translate', 'enabled'], false);
  set(['credentials_enable_service'], false);
  set(['autofill', 'profile_enabled'], false);
  set(['autofill', 'credit_card_enabled'], false);
  set(['profile', 'exit_type'], 'Normal');
  // All windows count as one there, so the splash would begin as large as the last main window.
  set(['browser', 'app_window_placement'], {});
  // Each of these sends what is typed or shown to the browser's maker, or fetches something for it.
  set(['signin', 'allowed'], false);
  set(['signin', 'allowed_on_next_startup'], false);
  set(['search', 'suggest_enabled'], false);
  set(['alternate_error_pages', 'enabled'], false);
  set(['spellcheck', 'use_spelling_service'], false);
  set(['safebrowsing', 'enabled'], false);
  set(['url_keyed_anonymized_data_collection', 'enabled'], false);
  // Some systems' browsers deny frames of another site their storage, which a project's Storybook can't do without.
  set(['profile', 'cookie_controls_mode'], 0);
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify(preferences), { mode: 0o600 });
}
