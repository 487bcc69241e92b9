import { useCallback, useEffect, useState } from 'react';
import { listAllPlatformComponents } from '../../bridge/components.ts';
import { useAttempt } from '../../store/attempt.ts';
import type { PlatformListings } from './matrix-rows.ts';

/** The components of every platform. While they are read again, the last answer stays. */
export function useMatrixData() {
  const [listings, setListings] = useState<PlatformListings | null>(null);
  const { error: failure, isBusy: isLoading, attempt } = useAttempt();
  const load = useCallback(
    () =>
      attempt(async (signal) => {
        const { platforms } = await listAllPlatformComponents();
        if (!signal.aborted) setListings(platforms);
      }),
    [attempt],
  );

  useEffect(() => {
    void load();
  }, [load]);
  return { listings, isLoading, failure, load };
}
