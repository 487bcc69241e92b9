import { useEffect, useEffectEvent } from 'react';

/** Calls `keep` when something half typed is about to go, with the element that holds it or with the window. */
export function useBeforeLeaving(keep: () => void): void {
  const leave = useEffectEvent(keep);
  useEffect(() => {
    const onPageHide = () => leave();
    window.addEventListener('pagehide', onPageHide);
    return () => {
      window.removeEventListener('pagehide', onPageHide);
      leave();
    };
  }, []);
}
