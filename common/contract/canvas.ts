import type { CanvasServerState } from '../canvas/server-state.ts';
import type { Rectangle } from '../desktop-shell.ts';
import { family, operation, outside } from './operation.ts';
import { anything } from './shapes.ts';

const failure = 'The canvas server did not respond';

export const canvas = family({
  getCanvasState: operation<void, CanvasServerState>(outside.get('/api/canvas-state', 'readable', failure)),
  /** Serves the active platform's library; answers once it is ready or has failed. */
  startCanvas: operation<void, CanvasServerState>(outside.post('/api/canvas-start', 'readable', failure)),
  stopCanvas: operation<void, CanvasServerState>(outside.post('/api/canvas-stop', 'readable', failure)),
  /** A part of the window's page, in its CSS pixels, as a PNG in a data address. Null when there is no picture. */
  captureCanvas: operation<Rectangle, string | null>(outside.bridgeOnly, anything()),
});
