/** What is written on the canvas and not sent yet outlives the window, for each library. */
import { isRecord } from '../../../common/values/records.ts';
import type { CanvasBridge } from './canvas-bridge.ts';
import { type CanvasNote, readyNotes } from './notes.ts';

const storageKey = (platformKey: string) => `corvalen:canvas-notes:v1:${platformKey}`;

/** Puts the notes from before onto a new canvas, and keeps those that it has from now on. */
export function keepNotes({ state }: CanvasBridge, platformKey: string): void {
  const key = storageKey(platformKey);
  let kept = stored(key);
  state.set({ annotations: kept });
  state.subscribe(() => {
    const { annotations } = state.get();
    if (annotations === kept) return;
    kept = annotations;
    const unsent = readyNotes(annotations);
    try {
      if (unsent.length > 0) localStorage.setItem(key, JSON.stringify(unsent));
      else localStorage.removeItem(key);
    } catch {
      // The storage is full: they last as long as the window.
    }
  });
}

function stored(key: string): CanvasNote[] {
  try {
    const notes: unknown = JSON.parse(localStorage.getItem(key) ?? '[]');
    return Array.isArray(notes) ? notes.filter(isNote) : [];
  } catch {
    return [];
  }
}

const isNote = (value: unknown): value is CanvasNote =>
  isRecord(value) && ['id', 'selector', 'label', 'text', 'storyId'].every((name) => typeof value[name] === 'string');
