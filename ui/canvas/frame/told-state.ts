import type { CanvasHostMessage } from '../../../common/canvas/protocol.ts';
import type { CanvasBridgeState } from './bridge-state.ts';
import { pinsOf } from './notes.ts';
import { themeGlobal, themeScheme } from './theme-global.ts';

type Told = (now: CanvasBridgeState) => {
  /** A change of these tells it again. */
  when: unknown[];
  /** Null when there is nothing to tell. */
  message: CanvasHostMessage | null;
};

/** What the canvas knows of the studio's state, in the order in which a new one hears it. */
const TOLD: Told[] = [
  ({ backdrop, toolbar, globals }) => {
    const theme = themeGlobal(toolbar);
    const isDark = theme !== null && themeScheme(theme, globals) === 'dark';
    return { when: [backdrop, isDark], message: { type: 'backdrop', backdrop, isDark } };
  },
  ({ pointerMode }) => ({ when: [pointerMode], message: { type: 'pointer-mode', mode: pointerMode } }),
  ({ spacingTokens }) => ({ when: [spacingTokens], message: { type: 'spacing-tokens', tokens: spacingTokens } }),
  // Before the story, which a board would only push aside again.
  ({ board, heldBack }) => ({
    when: [board, heldBack],
    message: { type: 'board', board: heldBack ? null : board },
  }),
  ({ selectedId, args, globals, heldBack }) => ({
    when: [selectedId, heldBack],
    message: selectedId === null || heldBack ? null : { type: 'select', storyId: selectedId, args, globals },
  }),
  // Only a new canvas needs to hear it: the canvas itself says how far it is zoomed.
  ({ zoom, isFit }) => ({
    when: [],
    message: zoom === 1 && !isFit ? null : { type: 'zoom', zoom: isFit ? 'fit' : zoom },
  }),
  ({ annotations, selectedId, activeAnnotationId }) => ({
    when: [annotations, selectedId, activeAnnotationId],
    message: { type: 'pins', pins: pinsOf(annotations, selectedId, activeAnnotationId) },
  }),
];

/** Answers what to call after each change of the state. It tells the canvas what has changed, and a new canvas all. */
export function createTeller(send: (message: CanvasHostMessage) => void): (now: CanvasBridgeState) => void {
  let known: unknown[][] = [];
  return (now) => {
    if (now.indexes === 0) {
      known = [];
      return;
    }
    for (const [place, told] of TOLD.entries()) {
      const { when, message } = told(now);
      const before = known[place];
      const next = [now.indexes, ...when];
      if (before && next.every((value, index) => Object.is(value, before[index]))) continue;
      known[place] = next;
      if (message) send(message);
    }
  };
}
