import type { CanvasInspectResult, CanvasStoryEntry } from '../../common/canvas/protocol.ts';
import type { AttachedImage } from '../inspiration/attached-images.ts';
import { createStore } from '../store/store.ts';
import { platforms } from '../workspace/platforms.ts';

/** What the designer is looking at. It goes along with the next request to the agent. */
export interface CanvasContext {
  componentName: string;
  story: CanvasStoryEntry;
  /** The args that the designer changed. */
  args: Record<string, unknown>;
  /** The toolbar's settings that the designer changed, as people read them. */
  globals: { title: string; value: string }[];
  /** The inspected element. */
  selection: CanvasInspectResult | null;
  /** Takes a picture of the canvas, where there is a way to. */
  capture?: () => Promise<AttachedImage | null>;
}

export type CanvasContextKind = 'selection' | 'story' | 'args' | 'globals' | 'screenshot';

/** What the canvas shows, for the rest of the studio. */
interface ShownOnCanvas {
  /** All of the library; null while the canvas knows none. */
  stories: CanvasStoryEntry[] | null;
  /** Null while the designer doesn't see a story of the open component. */
  context: CanvasContext | null;
  /** Parts of the context that the designer keeps out of the request. */
  leftOut: ReadonlySet<CanvasContextKind>;
  /** Checks all stories of the open component. Null while there are none. */
  accessibility: { isRunning: boolean; run: () => void } | null;
}

const NOTHING: ShownOnCanvas = { stories: null, context: null, accessibility: null, leftOut: new Set() };

export const canvasContext = createStore(NOTHING);

let platformId = platforms.get().active;
platforms.subscribe(() => {
  const { active } = platforms.get();
  // The stories stay while nothing is on the stage, but not for another library.
  if (active !== platformId) canvasContext.set(NOTHING);
  platformId = active;
});

/** What was left out of one story's context is asked again for the next. */
export function setCanvasContext(context: CanvasContext | null): void {
  const isSameStory = context?.story.id === canvasContext.get().context?.story.id;
  canvasContext.set({ context, ...(!isSameStory && { leftOut: NOTHING.leftOut }) });
}

export function toggleContextKind(kind: CanvasContextKind): void {
  const { leftOut } = canvasContext.get();
  const others = [...leftOut].filter((one) => one !== kind);
  canvasContext.set({ leftOut: new Set(leftOut.has(kind) ? others : [...others, kind]) });
}
