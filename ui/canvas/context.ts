import type { CanvasStoryEntry } from '../../common/canvas/protocol.ts';
import { createStore } from '../store/store.ts';
import { platforms } from '../workspace/platforms.ts';

/** What the canvas shows, for the rest of the studio. */
interface CanvasContext {
  /** All of the library; null while the canvas knows none. */
  stories: CanvasStoryEntry[] | null;
  /** The one on the canvas. */
  storyId: string | null;
}

export const canvasContext = createStore<CanvasContext>({ stories: null, storyId: null });

let platformId = platforms.get().active;
platforms.subscribe(() => {
  const { active } = platforms.get();
  // The stories stay while nothing is on the stage, but not for another library.
  if (active !== platformId) canvasContext.set({ stories: null, storyId: null });
  platformId = active;
});
