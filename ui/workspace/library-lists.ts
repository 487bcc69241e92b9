import type { NameTwice } from '../../common/components/components.ts';
import { createStore } from '../store/store.ts';

export interface LibraryLists {
  /** Null until the library's first answer. */
  components: string[] | null;
  recipes: string[];
  twice: NameTwice[];
  /** Why there are no components to show. */
  failure: string | null;
}

export const NOTHING_LISTED: LibraryLists = { components: null, recipes: [], twice: [], failure: null };

/** What the active platform's library holds, as the library's panel read it last. */
export const libraryLists = createStore(NOTHING_LISTED);

let named: { lists: LibraryLists; names: string[] } | null = null;

/** All of them, recipes too; the same list until the library is read again. */
export function componentNames(lists: LibraryLists): string[] {
  if (named?.lists !== lists) named = { lists, names: [...(lists.components ?? []), ...lists.recipes] };
  return named.names;
}
