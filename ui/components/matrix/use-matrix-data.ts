import { useEffect, useState } from 'react';
import { failureText } from '../../../common/text/failure-text.ts';
import { listAllPlatformComponents } from '../../bridge/components.ts';
import { oneAtATime } from '../../store/one-at-a-time.ts';
import { followProject } from '../../workspace/library-files.ts';
import type { PlatformListings } from './matrix-rows.ts';

/**
 * The components of every platform, as long as the screen is shown. While they are read again, and when they can't be, the
 * last answer stays.
 */
export function useMatrixData(isBusy: boolean) {
  const [listings, setListings] = useState<PlatformListings | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const [load] = useState(() =>
    oneAtATime(async () => {
      try {
        const { platforms } = await listAllPlatformComponents();
        setListings(platforms);
        setFailure(null);
      } catch (error) {
        setFailure(failureText(error));
      }
    }),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: a platform's set-up changes more than it tells
  useEffect(() => followProject(load), [load, isBusy]);
  return { listings, failure, load };
}
