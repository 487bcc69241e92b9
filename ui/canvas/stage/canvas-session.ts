import type { RefObject } from 'react';
import type { Store } from '../../store/store.ts';
import { type CanvasBridge, createCanvasBridge } from '../frame/canvas-bridge.ts';
import { keepNotes } from '../frame/kept-notes.ts';
import { createQuickFix, type QuickFix } from '../quick-fix/quick-fix.ts';
import { type CanvasEdits, createCanvasEdits } from '../token-edits/edits.ts';
import { type CanvasTokensStore, createCanvasTokens } from '../token-edits/token-index.ts';
import { createUndoOrder, type UndoOrder } from '../token-edits/undo-order.ts';
import { createStageView, type StageView } from './stage-view.ts';

/** What the designer does on the canvas of one library. */
export interface CanvasSession {
  frame: RefObject<HTMLIFrameElement | null>;
  bridge: CanvasBridge;
  view: Store<StageView>;
  tokens: CanvasTokensStore;
  edits: CanvasEdits;
  undoOrder: UndoOrder;
  quickFix: QuickFix;
}

let current: { platformKey: string; session: CanvasSession } | null = null;

/**
 * The same one for as long as the studio stays with the library. The stage itself goes with each visit to another page or
 * to the Storybook view, and notes would go with it.
 */
export function canvasSession(platformKey: string): CanvasSession {
  if (current?.platformKey !== platformKey) {
    const frame: CanvasSession['frame'] = { current: null };
    const bridge = createCanvasBridge(frame);
    keepNotes(bridge, platformKey);
    const edits = createCanvasEdits();
    const session = {
      frame,
      bridge,
      view: createStageView(),
      tokens: createCanvasTokens(),
      edits,
      undoOrder: createUndoOrder(bridge, edits),
      quickFix: createQuickFix(bridge),
    };
    current = { platformKey, session };
  }
  return current.session;
}
