import { useEffect } from 'react';
import { failureText } from '../../../common/text/failure-text.ts';
import { showNotice } from '../../workspace/notice.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import type { CanvasEdits } from './edits.ts';
import { startWork } from './start-work.ts';

export type UndoOrder = ReturnType<typeof createUndoOrder>;

/** One order for what is changed on the canvas: properties of the preview, and the stylesheets behind it. */
export function createUndoOrder(bridge: CanvasBridge, edits: CanvasEdits) {
  /** What is older was changed while another component was there. */
  let shown = { component: '', since: 0 };

  const newest = (): { at: number; undo: () => void } | undefined => {
    const { component, since } = shown;
    const step = bridge.state.get().undoSteps.at(-1);
    const edit = edits.state.get().edits.find(({ undone, isLeft }) => !undone && !isLeft);
    const undoEdit = (id: string) =>
      startWork(component, () => edits.undo(id)).catch((failure) => showNotice(failureText(failure)));
    return [
      ...(step ? [{ at: step.at, undo: bridge.undo }] : []),
      ...(edit ? [{ at: edit.at, undo: () => void undoEdit(edit.id) }] : []),
    ]
      .filter(({ at }) => at >= since)
      .sort((one, other) => other.at - one.at)[0];
  };

  return {
    /** Answers whether there was anything to take back. */
    async undo(): Promise<boolean> {
      // A change that is being written is the newest one.
      await edits.settled();
      const change = newest();
      change?.undo();
      return change !== undefined;
    },
    /** The component is on the canvas now, or still. */
    show(component: string) {
      if (component !== shown.component) shown = { component, since: Date.now() };
    },
  };
}

/** Follows which component is open, and has the canvas itself ask for what its undo keys mean. */
export function useUndoOrder(order: UndoOrder, bridge: CanvasBridge, componentName: string): void {
  useEffect(() => order.show(componentName), [order, componentName]);
  useEffect(() => {
    bridge.onUndo(() => void order.undo());
    return () => bridge.onUndo(null);
  }, [order, bridge]);
}
