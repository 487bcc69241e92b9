import { useEffect, useRef, useState } from 'react';
import type { RecentProjectView } from '../../../common/account/settings.ts';
import { getSettings, removeRecentProject } from '../../bridge/settings.ts';
import { createTurns } from '../../store/store.ts';

/** Null until they have been read. */
export function useRecentProjects() {
  const [recent, setRecent] = useState<RecentProjectView[] | null>(null);
  const removals = useRef(Promise.resolve());
  const [turn] = useState(createTurns);
  useEffect(() => {
    const read = async () => {
      const isNewest = turn();
      await removals.current;
      const found = await getSettings().catch(() => null);
      if (isNewest()) setRecent((now) => found?.recentProjects ?? now ?? []);
    };
    void read();
    // Whoever comes back may have connected the disk of a missing one.
    window.addEventListener('focus', read);
    return () => {
      turn();
      window.removeEventListener('focus', read);
    };
  }, [turn]);
  const remove = (path: string) => {
    turn();
    setRecent((now) => now?.filter((entry) => entry.path !== path) ?? null);
    // One after the other: each reads the stored list and writes it back without its own entry.
    removals.current = removals.current.then(() => removeRecentProject(path)).catch(() => {});
  };
  return { recent, remove };
}
