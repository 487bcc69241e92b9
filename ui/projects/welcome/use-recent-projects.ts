import { useEffect, useRef, useState } from 'react';
import type { RecentProjectView } from '../../../common/settings.ts';
import { getSettings, removeRecentProject } from '../../bridge/settings.ts';

/** Null until they have been read. */
export function useRecentProjects() {
  const [recent, setRecent] = useState<RecentProjectView[] | null>(null);
  const removals = useRef(Promise.resolve());
  useEffect(() => {
    let isShown = true;
    getSettings()
      .then(({ recentProjects }) => recentProjects)
      .catch(() => [])
      .then((read) => {
        if (isShown) setRecent(read);
      });
    return () => {
      isShown = false;
    };
  }, []);
  const remove = (path: string) => {
    setRecent((now) => now?.filter((entry) => entry.path !== path) ?? null);
    // One after the other: each reads the stored list and writes it back without its own entry.
    removals.current = removals.current.then(() => removeRecentProject(path)).catch(() => {});
  };
  return { recent, remove };
}
