import { useEffect, useState } from 'react';

const ASK_AGAIN_AFTER = 3000;

/**
 * Whether a server answers at the address; null until that is known. Without it a frame shows the browser's own error
 * page, and never tries again.
 */
export function useReachable(address: string, active: boolean): boolean | null {
  const [answer, setAnswer] = useState<{ address: string; isReachable: boolean } | null>(null);
  const isReachable = answer?.address === address ? answer.isReachable : null;
  useEffect(() => {
    if (!active || isReachable) return;
    const abort = new AbortController();
    let timer: ReturnType<typeof setTimeout>;
    const ask = async () => {
      const answers = await fetch(address, { mode: 'no-cors', signal: abort.signal }).then(
        () => true,
        () => false,
      );
      if (abort.signal.aborted) return;
      setAnswer({ address, isReachable: answers });
      if (!answers) timer = setTimeout(ask, ASK_AGAIN_AFTER);
    };
    void ask();
    return () => {
      abort.abort();
      clearTimeout(timer);
    };
  }, [address, active, isReachable]);
  return isReachable;
}
