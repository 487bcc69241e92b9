import { useCallback, useEffect, useState } from 'react';
import { listAllPlatformComponents } from '../../bridge/components.ts';
import { createTurns } from '../../store/store.ts';
import type { PlatformListings } from './matrix-rows.ts';

/** The components of every platform. While they are read again, the last answer stays. */
export function useMatrixData() {
  const [listings, setListings] = useState<PlatformListings | null>(null);
  const [isLoading, setIsLoading] = useState(true);
  const [failure, setFailure] = useState<string | null>(null);
  const [turn] = useState(createTurns);

  const load = useCallback(async () => {
    const isNewest = turn();
    setIsLoading(true);
    setFailure(null);
    try {
      const { platforms } = await listAllPlatformComponents();
      if (isNewest()) setListings(platforms);
    } catch (error) {
      if (isNewest()) setFailure((error as Error).message);
    }
    if (isNewest()) setIsLoading(false);
  }, [turn]);

  useEffect(() => {
    void load();
  }, [load]);
  return { listings, isLoading, failure, load };
}
