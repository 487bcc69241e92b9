import { createStore } from '../store/store.ts';

/** The project that was open when the page loaded. Opening another one reloads the page. */
export const project = createStore<{
  root: string | null;
  /** The project has design tokens that the studio can show. */
  hasTokens: boolean;
  tokenLayers: string[] | null;
}>({ root: null, hasTokens: true, tokenLayers: null });

/** The folder's own name, whichever way its path is written. */
export function baseName(path: string): string {
  return path.split(/[\\/]/).findLast(Boolean) ?? path;
}
