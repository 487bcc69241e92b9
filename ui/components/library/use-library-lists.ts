import { useEffect, useState } from 'react';
import { listComponents, listRecipes } from '../../bridge/components.ts';

export interface LibraryLists {
  /** Null until the library's first answer. */
  components: string[] | null;
  recipes: string[];
  /** Why there are no components to show. */
  failure: string | null;
}

const NOTHING: LibraryLists = { components: null, recipes: [], failure: null };

/** What the active platform's library holds, read again whenever one of the two changes and when the user comes back. */
export function useLibraryLists(platformId: string, refreshKey: unknown) {
  const [lists, setLists] = useState(NOTHING);
  const [attempt, setAttempt] = useState(0);
  const [shownPlatform, setShownPlatform] = useState(platformId);
  if (shownPlatform !== platformId) {
    setShownPlatform(platformId);
    setLists(NOTHING);
  }

  useEffect(() => {
    const readAgain = () => setAttempt((now) => now + 1);
    window.addEventListener('focus', readAgain);
    return () => window.removeEventListener('focus', readAgain);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: they say when to read again, not what
  useEffect(() => {
    let isNewest = true;
    const take = (change: (now: LibraryLists) => Partial<LibraryLists>) => {
      if (isNewest) setLists((now) => ({ ...now, ...change(now) }));
    };
    listComponents().then(
      (components) => take(() => ({ components, failure: null })),
      // A list that was read before is still good enough to work with.
      (error: Error) => take((now) => (now.components ? {} : { failure: error.message })),
    );
    listRecipes().then(
      (recipes) => take(() => ({ recipes })),
      () => take(() => ({ recipes: [] })),
    );
    return () => {
      isNewest = false;
    };
  }, [platformId, refreshKey, attempt]);

  return {
    lists,
    reload: () => setAttempt((now) => now + 1),
    dropComponent: (name: string) =>
      setLists((now) => ({ ...now, components: now.components?.filter((other) => other !== name) ?? null })),
  };
}
