import { useEffect, useState } from 'react';
import { isDesktopShell } from '../../bridge/shell.ts';
import { onStorybookEvent } from '../../bridge/storybook.ts';

const ASK_AGAIN_AFTER = 3000;

/**
 * Whether Storybook answers at the address; null until that is known. Without it a frame shows the browser's own error
 * page, and never tries again. Nor does it after a restart, so each news of the project's own server asks afresh.
 */
export function useReachable(address: string | null, active: boolean): boolean | null {
  const [answer, setAnswer] = useState<{ address: string; isReachable: boolean } | null>(null);
  const isReachable = address === null ? false : answer?.address === address ? answer.isReachable : null;
  useEffect(() => {
    if (!isDesktopShell()) return;
    return onStorybookEvent(({ type }) => type === 'status' && setAnswer(null));
  }, []);
  useEffect(() => {
    if (!active || isReachable || address === null) return;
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
