import { useEffect, useState } from 'react';
import { isDesktopShell } from '../../bridge/shell.ts';
import { getStorybookStatus, onStorybookEvent } from '../../bridge/storybook.ts';

const ASK_AGAIN_AFTER = 3000;
const ON_THIS_MACHINE = /^https?:\/\/(localhost|127\.[\d.]+|\[::1\])([:/]|$)/i;

/**
 * Whether the project's Storybook answers at the address; null until that is known. Without it a frame shows the browser's own error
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
      const answers = await isAnswered(address, abort.signal).catch(() => false);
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

async function isAnswered(address: string, signal: AbortSignal): Promise<boolean> {
  if (isDesktopShell() && ON_THIS_MACHINE.test(address)) {
    // Until the project's own server is on its way, with the port cleared for it, another project's may answer there.
    const { status } = await getStorybookStatus();
    if (status !== 'starting' && status !== 'running') return false;
  }
  await fetch(address, { mode: 'no-cors', signal });
  return true;
}
