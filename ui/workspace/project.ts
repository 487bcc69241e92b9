import { createStore } from '../store/store.ts';

/** The project that was open when the page loaded. Opening another one reloads the page. */
export const project = createStore<{
  root: string | null;
  /** The project has design tokens that the studio can show. */
  hasTokens: boolean;
  tokenLayers: string[] | null;
}>({ root: null, hasTokens: true, tokenLayers: null });

/**
 * The number rises when the page goes, or another project is about to take the place of this one. Whatever works on the
 * project ends then: it would go on in the other one.
 */
export const departures = createStore({ version: 0 });

export function leaveProject(): void {
  departures.set({ version: departures.get().version + 1 });
}

globalThis.addEventListener?.('pagehide', leaveProject);

/** The folder's own name, whichever way its path is written. */
export function baseName(path: string): string {
  return path.split(/[\\/]/).findLast(Boolean) ?? path;
}
