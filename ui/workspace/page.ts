import { createStore } from '../store/store.ts';

export const PAGE_IDS = ['components', 'tokens', 'guidance', 'matrix', 'releases', 'work-orders', 'settings'] as const;
export type PageId = (typeof PAGE_IDS)[number];

/** The page shown. Change it with `setPage`, which keeps the window's address in step. */
export const page = createStore<{ id: PageId }>({ id: pageOfAddress(globalThis.location?.search ?? '') });

export function pageOfAddress(search: string): PageId {
  const named = new URLSearchParams(search).get('page');
  return PAGE_IDS.find((id) => id === named) ?? 'components';
}

/** The address is replaced, never added to: the window has no way back through its history. */
export function setPage(id: PageId): void {
  const address = new URL(window.location.href);
  if (id === 'components') address.searchParams.delete('page');
  else address.searchParams.set('page', id);
  window.history.replaceState(window.history.state, '', address);
  page.set({ id });
}
