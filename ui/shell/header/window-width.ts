import { useSyncExternalStore } from 'react';

/** From here on the header has room for the labels of all pages. */
const wide = globalThis.matchMedia?.('(width >= 1360px)');

export function useWindowIsWide(): boolean {
  return useSyncExternalStore(subscribe, () => wide?.matches ?? true);
}

function subscribe(listener: () => void): () => void {
  wide?.addEventListener('change', listener);
  return () => wide?.removeEventListener('change', listener);
}
