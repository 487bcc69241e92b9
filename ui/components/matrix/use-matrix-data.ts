import { useEffect, useState } from 'react';
import { failureText } from '../../../common/text/failure-text.ts';
import { listAllPlatformComponents } from '../../bridge/components.ts';
import { useReadAgain } from '../../store/read-again.ts';
import { useStore } from '../../store/store.ts';
import { exchanges, libraryFiles } from '../../workspace/library-files.ts';
import type { PlatformListings } from './matrix-rows.ts';

/**
 * The components of every platform, read again whenever somebody may have changed them. Until there is another answer, and
 * when there is none, the last one stays. `work` is what may change them without saying so.
 */
export function useMatrixData(work: unknown) {
  const [listings, setListings] = useState<PlatformListings | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const read = async () => {
    try {
      const { platforms } = await listAllPlatformComponents();
      setListings(platforms);
      setFailure(null);
    } catch (error) {
      setFailure(failureText(error));
    }
  };
  const written = useStore(libraryFiles, (now) => now.version);
  const exchanged = useStore(exchanges, (now) => now.count);
  const load = useReadAgain(read, written, exchanged, work);
  useEffect(() => void load(), [load]);
  return { listings, failure, load };
}
