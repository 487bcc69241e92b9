/*
 * Joins the token index and the list of edits into one object for the panels. Spacing tokens go
 * out to the bridge whenever the index changes, and a story or inspected styles that come in from
 * it have the tokens read again. That makes no loop, since a reload sets its store only when the
 * files differ.
 */
import { useEffect, useMemo } from 'react';
import { useStore } from '../../store/store.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import type { CanvasEdits } from './edits.ts';
import { startWork } from './start-work.ts';
import { type CanvasTokensStore, spacingTokensFromIndex } from './token-index.ts';
import type { CanvasTokenTools } from './token-tools.ts';

interface Surroundings {
  bridge: CanvasBridge;
  tokens: CanvasTokensStore;
  edits: CanvasEdits;
}

export function useTokenTools({ bridge, tokens, edits }: Surroundings, componentName: string): CanvasTokenTools {
  const known = useStore(tokens.state, (now) => now);
  const made = useStore(edits.state, (now) => now.edits);
  useFreshTokens(bridge, tokens);
  useEffect(() => bridge.setSpacingTokens(spacingTokensFromIndex(known.tokens, known.isTopLayer)), [bridge, known]);

  return useMemo(() => {
    // The component's name goes along with each change, so the tools have to be made anew when
    // another component opens.
    const gate = <Call extends unknown[]>(edit: (...call: Call) => Promise<void>) => {
      return (...call: Call) => startWork(componentName, () => edit(...call));
    };
    return {
      ...known,
      componentName,
      edits: made,
      swap: gate(edits.swap),
      applyTextStyle: gate(edits.applyTextStyle),
      undo: gate(edits.undo),
    };
  }, [known, made, edits, componentName]);
}

/** A story that shows may have come with new tokens, and so may other styles of the inspected element. */
function useFreshTokens({ state }: CanvasBridge, tokens: CanvasTokensStore): void {
  const shownId = useStore(state, (now) => (now.phase === 'ready' ? now.selectedId : null));
  // As text: an element that only moves or grows is told of again and again.
  const styles = useStore(state, ({ inspected }) => inspected && JSON.stringify(inspected.declarations));
  useEffect(() => {
    // With no story ready and nothing inspected, the files are read only while the index is still
    // empty.
    if (shownId !== null || styles !== null || tokens.state.get().tokens.size === 0) void tokens.reload();
  }, [tokens, shownId, styles]);
}
