import { createStore } from '../store/store.ts';

export const PAGE_IDS = ['components', 'tokens', 'guidance', 'matrix', 'releases', 'work-orders', 'settings'] as const;
export type PageId = (typeof PAGE_IDS)[number];

/** The page shown. At first the one that the window's address names. */
export const page = createStore<{
  id: PageId;
  /** The section of the settings that is open, or was last. */
  settingsSection: string | null;
}>({ id: pageOfAddress(globalThis.location?.search ?? ''), settingsSection: null });

function pageOfAddress(search: string): PageId {
  const named = new URLSearchParams(search).get('page');
  return PAGE_IDS.find((id) => id === named) ?? 'components';
}

export function setPage(id: PageId): void {
  page.set({ id });
}

export function openSettings(section: string): void {
  page.set({ id: 'settings', settingsSection: section });
}

/**
 * Keeps the window's address in step with the page. It is replaced, never added to: the window has no way back through
 * its history.
 */
export function followPageInAddress(): void {
  page.subscribe(() => {
    const { id } = page.get();
    const address = new URL(window.location.href);
    if (id === 'components') address.searchParams.delete('page');
    else address.searchParams.set('page', id);
    window.history.replaceState(window.history.state, '', address);
  });
}
