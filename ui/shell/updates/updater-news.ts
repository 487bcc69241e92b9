import { getBridge, isDesktopShell } from '../../bridge/shell.ts';
import { createStore } from '../../store/store.ts';

export interface Release {
  version: string;
  /** Markdown. */
  notes: string;
}

interface UpdaterNews {
  /** Downloaded, and installed at the next quit. */
  ready: Release | null;
  error: string | null;
}

const KEPT_AS = 'corvalen:updater-news';

/**
 * What the updater reported last. Its first answer may come while a new user still reads the terms, and the window loads
 * its page again for every project that is opened.
 */
export const updaterNews = createStore<UpdaterNews>({ ready: null, error: null, ...kept() });

updaterNews.subscribe(() => {
  try {
    sessionStorage.setItem(KEPT_AS, JSON.stringify(updaterNews.get()));
  } catch {
    // Then it holds until the page is loaded again.
  }
});

function kept(): Partial<UpdaterNews> {
  try {
    return JSON.parse(sessionStorage.getItem(KEPT_AS) ?? '{}');
  } catch {
    return {};
  }
}

/** Answers how to stop. */
export function followUpdater(): () => void {
  if (!isDesktopShell()) return () => {};
  return getBridge().onUpdaterEvent((event) => {
    if (event.type === 'error') updaterNews.set({ error: event.message });
    if (event.type !== 'downloaded') return;
    updaterNews.set({ ready: { version: event.version, notes: event.releaseNotes ?? '' }, error: null });
  });
}
