import type { RestoredStylesheet, TokenSwap, TokenSwapResult } from '../canvas/css-token-swap.ts';
import type { CanvasServerState } from '../canvas/server-state.ts';
import type { ShownPart } from '../canvas/shown-value.ts';
import type { Rectangle } from '../desktop/desktop-shell.ts';
import { family, operation, outside } from './operation.ts';
import { anything, flag, listOf, nullable, number, oneOf, optional, record, text } from './shapes.ts';

const failure = 'The canvas server did not respond';

const part = record<ShownPart>({ kind: oneOf('color', 'dimension', 'whole'), nth: number });
const swap = record<TokenSwap>({
  property: text,
  selector: text,
  from: nullable(text),
  to: text,
  value: optional(text),
  literal: optional(part),
  isConditional: optional(flag),
  occurrences: optional(listOf(number)),
});

export const canvas = family({
  getCanvasState: operation<CanvasServerState>(outside.get('/api/canvas-state', 'readable', failure)),
  /** Serves the active platform's library; answers once it is ready or has failed. */
  startCanvas: operation<CanvasServerState>(outside.post('/api/canvas-start', 'readable', failure)),
  stopCanvas: operation<CanvasServerState>(outside.post('/api/canvas-stop', 'readable', failure)),
  /** Before a page of the open project is shown at an address: nothing stays there of other projects' pages. */
  forgetOtherPages: operation<void>(outside.answers(undefined)).taking(text),
  /** A part of the window's page, in its CSS pixels, as a PNG in a data address. Null when there is no picture. */
  captureCanvas: operation<string | null>(outside.bridgeOnly).taking(anything<Rectangle>()),
  /** Points one declaration of a project's stylesheet at another token, or leaves the file as it is. */
  swapTokenInStylesheet: operation<TokenSwapResult>(
    outside.post('/api/canvas-swap-token', 'readable', 'The stylesheet could not be edited'),
  ).taking(record({ file: text, swap })),
  /** Writes the content only while the file holds what is expected. */
  restoreStylesheet: operation<RestoredStylesheet>(
    outside.post('/api/canvas-restore-stylesheet', 'readable', 'The stylesheet could not be restored'),
  ).taking(record({ file: text, expected: text, content: text })),
});
