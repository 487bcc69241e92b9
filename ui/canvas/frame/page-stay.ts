import type { CanvasRuntimeMessage } from '../../../common/canvas/protocol.ts';

/** The canvas says that it is there before its page counts as loaded. The message may be a little later. */
const ARRIVAL_MS = 2000;
/** Who leaves again so soon was led away by the story itself, and not by a click. */
const SOON_MS = 15_000;

/** Whether the frame still holds the canvas: a story can follow a link or send a form, and the page is gone. */
export function createStay(wasReady: () => boolean) {
  let isLeaving = false;
  let lastAway = Number.NEGATIVE_INFINITY;
  return {
    /** Another frame. */
    begin() {
      isLeaving = false;
    },
    heard({ type }: CanvasRuntimeMessage) {
      isLeaving = type === 'leaving';
    },
    isLeaving: () => isLeaving,
    /** Answers null while all is well, and else whether it has just happened before. */
    async pageLoaded(): Promise<'once' | 'again' | null> {
      await new Promise((resolve) => setTimeout(resolve, ARRIVAL_MS));
      if (!isLeaving || !wasReady()) return null;
      const isAgain = Date.now() - lastAway < SOON_MS;
      lastAway = Date.now();
      return isAgain ? 'again' : 'once';
    },
  };
}
