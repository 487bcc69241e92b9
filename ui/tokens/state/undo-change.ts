import type { TokenEditorState } from './editor-state.ts';
import type { TokenEditor } from './token-editor.ts';

/** The change of the fonts, among the keys of the edits. */
export const FONTS = '';

/** Takes one unsaved change back. */
export function undoChange(editor: TokenEditor, change: string): Promise<void> {
  const { edits } = editor.state.get();
  if (change === FONTS) return editor.replacePending({ fontsChanged: false });
  return editor.replacePending({ edits: new Map([...edits].filter(([key]) => key !== change)) });
}

/** Follows in which order the unsaved changes were made, a changed change counting anew. */
export function followOrder({ state }: TokenEditor) {
  let before = state.get();
  let order = unsaved(before);
  const end = state.subscribe(() => {
    const now = state.get();
    const isNew = (key: string) =>
      key === FONTS
        ? !before.fontsChanged || now.fontConfig !== before.fontConfig
        : now.edits.get(key)?.token !== before.edits.get(key)?.token;
    const keys = unsaved(now);
    order = [...order.filter((key) => keys.includes(key) && !isNew(key)), ...keys.filter(isNew)];
    before = now;
  });
  return { end, latest: () => order.at(-1) };
}

const unsaved = ({ edits, fontsChanged }: TokenEditorState) => [...edits.keys(), ...(fontsChanged ? [FONTS] : [])];
