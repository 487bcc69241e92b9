import { useEffect, useLayoutEffect, useState } from 'react';
import { listLibrary, listRecipes } from '../../bridge/components.ts';
import { useStore } from '../../store/store.ts';
import { exchanges } from '../../workspace/library-files.ts';
import { type LibraryLists, libraryLists, NOTHING_LISTED } from '../../workspace/library-lists.ts';

/**
 * Reads what the active platform's library holds, again whenever one of the two changes, when the user comes back, and after
 * a sync that has sent something: an editor may have made it.
 */
export function useLibraryLists(platformId: string, refreshKey: unknown) {
  const lists = useStore(libraryLists, (now) => now);
  const exchange = useStore(exchanges, (now) => now.count);
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another platform has other components
  useLayoutEffect(() => () => libraryLists.set(NOTHING_LISTED), [platformId]);

  useEffect(() => {
    const readAgain = () => setAttempt((now) => now + 1);
    window.addEventListener('focus', readAgain);
    return () => window.removeEventListener('focus', readAgain);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: they say when to read again, not what
  useEffect(() => {
    let isNewest = true;
    const take = (change: Partial<LibraryLists>) => {
      if (isNewest) libraryLists.set(change);
    };
    listLibrary().then(
      ({ components, twice = [] }) => take({ components, twice, failure: null }),
      // A list that was read before is still good enough to work with.
      (error: Error) => take(libraryLists.get().components ? {} : { failure: error.message }),
    );
    listRecipes().then(
      (recipes) => take({ recipes }),
      () => take({ recipes: [] }),
    );
    return () => {
      isNewest = false;
    };
  }, [platformId, refreshKey, exchange, attempt]);

  return {
    lists,
    reload: () => setAttempt((now) => now + 1),
    dropComponent(name: string) {
      const { components } = libraryLists.get();
      libraryLists.set({ components: components?.filter((other) => other !== name) ?? null });
    },
  };
}
