import { useEffect, useRef, useState } from 'react';

/**
 * Runs what the user asked for last. A newer wish, and leaving the screen, abort the one before: what it finds out
 * then changes nothing any more. A failure becomes the sentence to show.
 */
export function useAttempt() {
  const [error, setError] = useState<string | null>(null);
  const newest = useRef<AbortController>(null);
  useEffect(() => () => newest.current?.abort(), []);

  const begin = (): AbortSignal => {
    newest.current?.abort();
    newest.current = new AbortController();
    setError(null);
    return newest.current.signal;
  };
  const attempt = async (work: (signal: AbortSignal) => Promise<void>, failure?: string) => {
    const signal = begin();
    try {
      await work(signal);
    } catch (reason) {
      if (!signal.aborted) setError(failure ?? (reason as Error).message);
    }
  };
  return { error, begin, attempt };
}
