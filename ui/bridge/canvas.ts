/*
 * Offers the canvas operations as client functions and its state as a subscription. Operations
 * without a mapping here pass their own argument on unchanged; the two stylesheet ones build a
 * record.
 */
import type { TokenSwap } from '../../common/canvas/css-token-swap.ts';
import type { CanvasServerState } from '../../common/canvas/server-state.ts';
import { canvas } from '../../common/contract/canvas.ts';
import type { Unsubscribe } from '../../common/desktop/bridge-object.ts';
import { client } from './client.ts';
import { getBridge } from './shell.ts';

export const getCanvasState = client(canvas.getCanvasState);
export const startCanvas = client(canvas.startCanvas);
export const stopCanvas = client(canvas.stopCanvas);
export const forgetOtherPages = client(canvas.forgetOtherPages);
export const captureCanvas = client(canvas.captureCanvas);
export const swapTokenInStylesheet = client(canvas.swapTokenInStylesheet, (file: string, swap: TokenSwap) => ({
  file,
  swap,
}));
/**
 * All three are strings, so the compiler can't notice when two of them are swapped: file,
 * expected, content.
 */
export const restoreStylesheet = client(
  canvas.restoreStylesheet,
  (file: string, expected: string, content: string) => ({ file, expected, content }),
);

/**
 * Each event carries a canvas state; the answered function ends the subscription.
 */
export function onCanvasEvent(listener: (state: CanvasServerState) => void): Unsubscribe {
  return getBridge().onCanvasEvent(listener);
}
