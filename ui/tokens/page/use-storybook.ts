import { useEffect, useState } from 'react';
import { isRecord } from '../../../common/values/records.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { getStorybookStatus, onStorybookEvent } from '../../bridge/storybook.ts';

const ASK_AGAIN_AFTER = 3000;
const ON_THIS_MACHINE = /^https?:\/\/(localhost|127\.[\d.]+|\[::1\])([:/]|$)/i;

type Found = 'nobody' | 'no stories' | 'stories';

/**
 * What the project's Storybook answers at the address; null until that is known. Without it a frame shows the browser's own error
 * page, and never tries again. Nor does it after a restart, so each news of the project's own server asks afresh. Without
 * a story Storybook itself shows an error.
 */
export function useStorybook(address: string | null, active: boolean): Found | null {
  const [answer, setAnswer] = useState<{ address: string; found: Found } | null>(null);
  const found = address === null ? 'nobody' : answer?.address === address ? answer.found : null;
  const isThere = found === 'stories';
  useEffect(() => {
    if (!isDesktopShell()) return;
    return onStorybookEvent(({ type }) => type === 'status' && setAnswer(null));
  }, []);
  useEffect(() => {
    if (!active || isThere || address === null) return;
    const abort = new AbortController();
    let timer: ReturnType<typeof setTimeout>;
    const ask = async () => {
      const found = await lookAt(address, abort.signal).catch(() => 'nobody' as const);
      if (abort.signal.aborted) return;
      setAnswer({ address, found });
      if (found !== 'stories') timer = setTimeout(ask, ASK_AGAIN_AFTER);
    };
    void ask();
    return () => {
      abort.abort();
      clearTimeout(timer);
    };
  }, [address, active, isThere]);
  return found;
}

async function lookAt(address: string, signal: AbortSignal): Promise<Found> {
  if (isDesktopShell() && ON_THIS_MACHINE.test(address)) {
    // Until the project's own server is on its way, with the port cleared for it, another project's may answer there.
    const { status } = await getStorybookStatus();
    if (status !== 'starting' && status !== 'running') return 'nobody';
  }
  await fetch(address, { mode: 'no-cors', signal });
  const index = await fetch(`${address.replace(/\/$/, '')}/index.json`, { signal })
    .then((response) => response.json())
    // Where it can't be read, Storybook says by itself what is wrong.
    .catch(() => null);
  return isRecord(index?.entries) && Object.keys(index.entries).length === 0 ? 'no stories' : 'stories';
}
