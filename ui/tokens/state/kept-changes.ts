import type { Store } from '../../store/store.ts';
import { INITIAL_STATE, type PendingChanges, type TokenEditorState } from './editor-state.ts';

interface Editor {
  state: Store<TokenEditorState>;
  replacePending(changes: Partial<PendingChanges>): Promise<void>;
}

const CHANGES = ['edits', 'fontConfig', 'fontsChanged'] as const;

/**
 * Keeps unsaved changes beyond the window's page, which loads anew for another project and ends with the application.
 * They come back with the brand that they belong to. Answers a function that ends this.
 */
export function keepChanges({ state, replacePending }: Editor, storage: Storage): () => void {
  let last: TokenEditorState | null = null;
  return state.subscribe(() => {
    const now = state.get();
    // Until then it isn't known whose tokens these are.
    if (now.isLoading || now.documents === INITIAL_STATE.documents) return;
    const before = last;
    last = now;
    if (before && keyOf(before) === keyOf(now)) {
      if (CHANGES.some((name) => before[name] !== now[name])) write(storage, now);
      return;
    }
    const kept = read(storage, keyOf(now));
    if (kept || now.isDirty) void replacePending(kept ?? { edits: new Map(), fontsChanged: false });
  });
}

function keyOf({ layout, activeBrand }: TokenEditorState): string {
  return `corvalen:unsaved-tokens:v1:${layout.baseDir}:${activeBrand}`;
}

function read(storage: Storage, key: string): Partial<PendingChanges> | null {
  try {
    const text = storage.getItem(key);
    if (text === null) return null;
    const { edits, ...fonts } = JSON.parse(text);
    return { edits: new Map(edits), ...fonts, fontsChanged: fonts.fontConfig !== undefined };
  } catch {
    return null;
  }
}

function write(storage: Storage, now: TokenEditorState): void {
  const { edits, fontsChanged, fontConfig, fontsBefore, fontsContested, isDirty } = now;
  try {
    const kept = JSON.stringify({
      edits: [...edits],
      ...(fontsChanged && { fontConfig, fontsBefore, fontsContested }),
    });
    if (isDirty) storage.setItem(keyOf(now), kept);
    else storage.removeItem(keyOf(now));
  } catch {
    // The storage is full: the changes last as long as the page.
  }
}
