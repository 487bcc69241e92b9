import { useEffect, useMemo, useRef } from 'react';
import type { TokenEditor } from '../state/token-editor.ts';

export interface TokenManagerHandle {
  /** For when others changed the tokens. A hidden page reads them once it is shown. */
  refresh: () => Promise<void>;
}

/** Reads the tokens again when others may have changed them: when they say so, and when the user comes back to the window. */
export function useRefreshHandle(
  editor: TokenEditor,
  visible: boolean,
  onHandleReady: ((handle: TokenManagerHandle) => void) | undefined,
): void {
  const isShown = useRef(visible);
  const isOwed = useRef(false);
  useEffect(() => {
    isShown.current = visible;
    if (!visible || !isOwed.current) return;
    isOwed.current = false;
    void editor.refresh();
  }, [visible, editor]);

  const handle = useMemo<TokenManagerHandle>(
    () => ({
      async refresh() {
        if (isShown.current) await editor.refresh();
        else isOwed.current = true;
      },
    }),
    [editor],
  );
  useEffect(() => onHandleReady?.(handle), [handle, onHandleReady]);

  useEffect(() => {
    const readAgain = () => void handle.refresh();
    window.addEventListener('focus', readAgain);
    return () => window.removeEventListener('focus', readAgain);
  }, [handle]);
}
