import { useCallback, useEffect, useRef, useState } from 'react';
import { failureText } from '../../common/text/failure-text.ts';

/**
 * Tries what the user asks for and keeps the sentence to show when it fails: one `useAttempt()` for each thing that
 * can be under way by itself. The newest attempt counts. It aborts the one before, as leaving the screen does.
 */
export function useAttempt() {
  const [error, setError] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const newest = useRef<AbortController>(null);
  useEffect(() => () => newest.current?.abort(), []);

  const begin = useCallback(() => {
    newest.current?.abort();
    newest.current = new AbortController();
    setError(null);
    return newest.current;
  }, []);

  /** Answers whether it went well. `sentence` makes what is shown out of the failure's own message. */
  const attempt = useCallback(
    async (work: (signal: AbortSignal) => unknown, sentence = (message: string) => message): Promise<boolean> => {
      const own = begin();
      setIsBusy(true);
      let failure: string | null = null;
      try {
        await work(own.signal);
      } catch (reason) {
        failure = sentence(failureText(reason));
      }
      if (newest.current === own) {
        setError(failure);
        setIsBusy(false);
      }
      return failure === null;
    },
    [begin],
  );

  /** What is under way is no longer wanted. */
  const cancel = useCallback(() => {
    begin();
    setIsBusy(false);
  }, [begin]);

  return { error, isBusy, attempt, cancel, clearError: () => setError(null) };
}
