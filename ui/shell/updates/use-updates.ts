import { useEffect, useState } from 'react';
import type { UpdaterEvent } from '../../../common/desktop/updates.ts';
import { getBridge, isDesktopShell } from '../../bridge/shell.ts';
import { getCurrentVersion } from '../../bridge/updater.ts';
import { takeEarlyUpdates } from '../start-up/early-updates.ts';
import { changelogSection } from './changelog.ts';

const LAST_SEEN_VERSION_KEY = 'corvalen:last-seen-version';

export interface Release {
  version: string;
  /** Markdown. */
  notes: string;
}

/** What the updater reported, and the release that was installed since the last start. */
export function useUpdates() {
  /** Downloaded, and installed at the next quit. */
  const [ready, setReady] = useState<Release | null>(null);
  const [installed, setInstalled] = useState<Release | null>(null);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    if (!isDesktopShell()) return;
    const hear = (event: UpdaterEvent) => {
      if (event.type === 'error') setError(event.message);
      if (event.type !== 'downloaded') return;
      setReady({ version: event.version, notes: event.releaseNotes ?? '' });
      setInstalled(null);
      setError(null);
    };
    for (const event of takeEarlyUpdates()) hear(event);
    return getBridge().onUpdaterEvent(hear);
  }, []);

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
    dismissError: () => setError(null),
    dismiss: () => {
      setReady(null);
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
