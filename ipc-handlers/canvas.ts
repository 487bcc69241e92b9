/*
 * Serves the canvas contract. One canvas server is opened for the window at registration, and
 * reading the state, starting and stopping share it. Those three and the capture need no project,
 * whereas forgetting pages, swapping a token and restoring a stylesheet get the project's root
 * from `inProject`.
 */
import { canvas } from '../common/contract/canvas.ts';
import { openCanvasServer, startActiveCanvas } from '../lib/canvas/active-canvas.ts';
import { captureArea } from '../lib/canvas/capture-area.ts';
import { forgetOtherPages } from '../lib/canvas/other-pages.ts';
import { applyTokenSwap, restoreStylesheet } from '../lib/canvas/token-swap.ts';
import { type Desktop, inProject, serve } from './serve.ts';

/** Only the main window's own page has the bridge, so no other window can take its picture. */
export const registerCanvasHandlers = ({ window }: Desktop) => {
  const server = openCanvasServer(window);
  return serve(canvas, {
    getCanvasState: () => server.getState(),
    startCanvas: () => startActiveCanvas(server),
    stopCanvas: () => server.stop(),
    forgetOtherPages: inProject((root, address) => forgetOtherPages(window, root, address)),
    captureCanvas: (area) => captureArea(window, area),
    swapTokenInStylesheet: inProject((root, { file, swap }) => applyTokenSwap(root, file, swap)),
    restoreStylesheet: inProject((root, { file, ...texts }) => restoreStylesheet(root, file, texts)),
  });
};
