import { useEffect, useState } from 'react';
import { isDesktopShell } from '../../bridge/shell.ts';
import { getCurrentVersion } from '../../bridge/updater.ts';
import { useStore } from '../../store/store.ts';
import { changelogSection } from './changelog.ts';
import { type Release, updaterNews } from './updater-news.ts';

const LAST_SEEN_VERSION_KEY = 'corvalen:last-seen-version';

/** What the updater reported, and the release that was installed since the last start. */
export function useUpdates() {
  const { ready, error } = useStore(updaterNews, (now) => now);
  const [installed, setInstalled] = useState<Release | null>(null);

  useEffect(() => {
    if (!isDesktopShell()) return;
    let isGone = false;
    getCurrentVersion().then(
      (version) => {
        if (!isGone) setInstalled(firstSight(version));
      },
      () => {},
    );
    return () => {
      isGone = true;
    };
  }, []);

  return {
    ready,
    installed,
    error,
    dismissError: () => updaterNews.set({ error: null }),
    dismiss: () => {
      updaterNews.set({ ready: null });
      setInstalled(null);
    },
  };
}

/** The running release, the first time that it runs and only if there is something to tell about it. */
function firstSight(version: string): Release | null {
  try {
    const lastSeen = localStorage.getItem(LAST_SEEN_VERSION_KEY);
    if (lastSeen === version) return null;
    // Before anything shows, so that the notes show once even when the window closes over them.
    localStorage.setItem(LAST_SEEN_VERSION_KEY, version);
    // A first installation has nothing that is new.
    if (lastSeen === null) return null;
  } catch {
    return null;
  }
  const notes = changelogSection(version);
  return notes === null ? null : { version, notes };
}
