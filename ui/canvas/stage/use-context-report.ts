/*
 * Publishes what the stage shows as the canvas context: the component, its selected story with
 * args, the globals that were changed, and what is inspected. Each value comes from the bridge's
 * state through its own selector and goes into a memo, so a new context is set only when one of
 * them changes. In the desktop shell the context also carries a function that takes a picture of
 * the frame when it is called, not before.
 */
import { type RefObject, useEffect, useMemo } from 'react';
import type { CanvasStoryEntry } from '../../../common/canvas/protocol.ts';
import { captureCanvas } from '../../bridge/canvas.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import type { AttachedImage } from '../../inspiration/attached-images.ts';
import { useStore } from '../../store/store.ts';
import { seenArea } from '../../studio/seen-area.ts';
import { type CanvasContext, setCanvasContext } from '../context.ts';
import type { CanvasBridgeState } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';

interface Shown {
  componentName: string;
  /** The component's stories. */
  stories: CanvasStoryEntry[];
  isShown: boolean;
  frame: RefObject<HTMLElement | null>;
}

/** Tells the rest of the studio what the designer is looking at, as long as that is one of the component's stories. */
export function useContextReport({ state }: CanvasBridge, { componentName, stories, isShown, frame }: Shown): void {
  const selectedId = useStore(state, (now) => now.selectedId);
  const args = useStore(state, (now) => now.args);
  const selection = useStore(state, (now) => now.inspected);
  const toolbar = useStore(state, (now) => now.toolbar);
  const globals = useStore(state, (now) => now.globals);
  const initialGlobals = useStore(state, (now) => now.initialGlobals);
  // False while the stage is hidden and undefined when the selected story belongs to another
  // component; both make the context null.
  const story = isShown && stories.find(({ id }) => id === selectedId);
  const context = useMemo<CanvasContext | null>(() => {
    if (!story) return null;
    return {
      componentName,
      story,
      args,
      globals: changedGlobals({ toolbar, globals, initialGlobals }),
      selection,
      ...(isDesktopShell() && { capture: () => captureCanvasRect(frame.current) }),
    };
  }, [componentName, story, args, toolbar, globals, initialGlobals, selection, frame]);
  useEffect(() => setCanvasContext(context), [context]);
  // Kept apart from the effect above, with no dependencies, so that it clears the context only on
  // unmount. As that effect's cleanup it would set null between any two contexts.
  useEffect(() => () => setCanvasContext(null), []);
}

/**
 * Leaves out globals that are unset or still at their initial value. If a theme began as 'light'
 * and is now 'dark', and its item is titled 'Dark', the entry has the value 'Dark'; without a
 * matching item the raw value is used.
 */
function changedGlobals({
  toolbar,
  globals,
  initialGlobals,
}: Pick<CanvasBridgeState, 'toolbar' | 'globals' | 'initialGlobals'>) {
  return toolbar.flatMap(({ name, title, items }) => {
    const value = globals[name];
    if (!value || value === initialGlobals[name]) return [];
    return [{ title, value: items.find((item) => item.value === value)?.title ?? value }];
  });
}

async function captureCanvasRect(frame: HTMLElement | null): Promise<AttachedImage | null> {
  const area = frame && seenArea(frame);
  // No frame, an area under one pixel and a failed capture all give null, so the caller has one
  // case to handle.
  if (!area || area.width < 1 || area.height < 1) return null;
  const dataUrl = await captureCanvas(area).catch(() => null);
  return dataUrl ? { dataUrl, name: 'canvas.png', isCanvas: true } : null;
}
