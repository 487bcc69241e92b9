/*
 * While mounted, listens on the window and hands the save, undo and redo keys to the editor. It
 * ignores keys when the page is hidden or covered, or when something else has handled them
 * already.
 */
import { useEffect } from 'react';
import { isPageCovered } from '../../kit/kit.ts';
import { hasOwnUndo, isCommand } from '../../studio/shortcuts.ts';
import type { TokenEditor } from '../state/token-editor.ts';

/** The keys that save, and that take back the last unsaved change or bring it again, while the page is the one shown. */
export function useTokenKeys(editor: TokenEditor, visible: boolean): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (!visible || event.defaultPrevented || isPageCovered()) return;
      const { isDirty, isSaving, isBuilding } = editor.state.get();
      if (isCommand(event, 's')) {
        // Also when there is nothing to save, so that the browser's own save dialog stays closed.
        event.preventDefault();
        if (isDirty && !isSaving && !isBuilding) void editor.save();
      } else if (isCommand(event, 'z') && !hasOwnUndo(event.target)) {
        event.preventDefault();
        void editor.undo();
      } else if (isRedo(event) && !hasOwnUndo(event.target)) {
        event.preventDefault();
        void editor.redo();
      }
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [editor, visible]);
}

/**
 * Shift gives the letter as `Z`, hence the lower case: Ctrl+Shift+Z and Ctrl+Y redo, Ctrl+Shift+Y
 * doesn't.
 */
const isRedo = ({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent) =>
  (ctrlKey || metaKey) && !altKey && key.toLowerCase() === (shiftKey ? 'z' : 'y');
