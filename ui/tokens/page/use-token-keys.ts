import { useEffect } from 'react';
import { hasOwnUndo, isCommand, isStudioCovered } from '../../studio/shortcuts.ts';
import type { TokenEditor } from '../state/token-editor.ts';
import { followOrder, undoChange } from '../state/undo-change.ts';

/** The keys that save, and that take back the last unsaved change, while the page is the one shown. */
export function useTokenKeys(editor: TokenEditor, visible: boolean): void {
  useEffect(() => {
    const order = followOrder(editor);
    const onKeyDown = (event: KeyboardEvent) => {
      if (!visible || event.defaultPrevented || isStudioCovered()) return;
      const { isDirty, isSaving, isBuilding } = editor.state.get();
      if (isCommand(event, 's')) {
        event.preventDefault();
        if (isDirty && !isSaving && !isBuilding) void editor.save();
      } else if (isCommand(event, 'z') && !hasOwnUndo(event.target)) {
        event.preventDefault();
        const latest = order.latest();
        if (latest !== undefined) void undoChange(editor, latest);
      }
    };
    window.addEventListener('keydown', onKeyDown);
    return () => {
      window.removeEventListener('keydown', onKeyDown);
      order.end();
    };
  }, [editor, visible]);
}
