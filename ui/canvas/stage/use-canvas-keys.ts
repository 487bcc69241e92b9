/*
 * Listens for key presses on the window and turns them into actions on the canvas: zoom, pointer
 * modes, the board, play, the theme and two tools of the rail. Undo is looked at first and goes to
 * the shared undo order; other keys pass the shortcut filters and then a table built anew for each
 * press, so that a tool acts on the bridge's state of that moment. A key is kept from the browser
 * only when something here took it.
 */
import { useEffect, useEffectEvent } from 'react';
import { isPageCovered, useEscape } from '../../kit/kit.ts';
import { type Store, useStore } from '../../store/store.ts';
import { hasOwnUndo, isCommand, shouldIgnoreShortcut } from '../../studio/shortcuts.ts';
import { selectedStory } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { otherTheme, themeGlobal } from '../frame/theme-global.ts';
import type { UndoOrder } from '../token-edits/undo-order.ts';
import type { StageView } from './stage-view.ts';

const ZOOM_KEYS: Record<string, number | 'fit'> = { Digit0: 1, Digit1: 'fit' };

interface CanvasKeysOptions {
  bridge: CanvasBridge;
  view: Store<StageView>;
  undoOrder: UndoOrder;
  rail: HTMLElement | null;
  /** There are stories for a board. */
  hasBoard: boolean;
}

/** A key for each tool, while the studio has the focus. The canvas reports those that it hears itself. */
export function useCanvasKeys({ bridge, view, undoOrder, rail, hasBoard }: CanvasKeysOptions): void {
  const press = useEffectEvent(({ key, code, shiftKey }: KeyboardEvent): boolean => {
    // By their place, as in the canvas: with Shift these keys give other characters on every keyboard.
    const zoom = shiftKey ? ZOOM_KEYS[code] : undefined;
    // Zoom returns before the check for a selected story, so it works without one. Shift with
    // Digit1 gives 'fit'; without Shift the same key falls through to the letters and finds
    // nothing.
    if (zoom !== undefined) {
      bridge.setZoom(zoom);
      return true;
    }
    const now = bridge.state.get();
    const theme = themeGlobal(now.toolbar);
    // Clicks the tool's own button, so the key does what the button does. Without a rail or such a
    // button nothing happens, yet the key counts as taken.
    const pressTool = (id: string) => () => rail?.querySelector<HTMLElement>(`[data-tool="${id}"]`)?.click();
    // A falsy value means that the tool can't be used now: b without a board, p while a play runs,
    // x without a theme in the toolbar. Such a key stays with the browser.
    const tools: Record<string, false | null | undefined | (() => void)> = {
      v: bridge.exitPointerMode,
      i: () => bridge.togglePointerMode('inspect'),
      c: () => bridge.togglePointerMode('annotate'),
      b: hasBoard && (() => view.set({ isBoard: !view.get().isBoard })),
      p: selectedStory(now)?.hasPlay && !now.play.running && bridge.runPlay,
      x: theme && (() => bridge.setGlobal(theme.name, otherTheme(theme, now.globals))),
      w: pressTool('width'),
      k: pressTool('backdrop'),
    };
    // Lower case lets the letters work with Caps Lock too, and hasOwn keeps inherited properties
    // from passing for tools. Without a selected story no letter does anything.
    const tool = Object.hasOwn(tools, key.toLowerCase()) && selectedStory(now) && tools[key.toLowerCase()];
    if (!tool) return false;
    tool();
    return true;
  });
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      // Stands before the filter for repeats, so holding the keys down goes on undoing. The
      // preventDefault here also ends the handler at the next check.
      if (isCommand(event, 'z') && !event.defaultPrevented && !hasOwnUndo(event.target) && !isPageCovered()) {
        event.preventDefault();
        void undoOrder.undo();
      }
      if (event.repeat || event.defaultPrevented || shouldIgnoreShortcut(event)) return;
      if (press(event)) event.preventDefault();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [undoOrder]);

  const isPicking = useStore(bridge.state, (now) => now.pointerMode !== 'none');
  useEscape(isPicking, bridge.exitPointerMode);
}
