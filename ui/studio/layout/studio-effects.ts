/*
 * Ties a studio's model to the browser: the element's size goes in, the layout goes out to
 * storage, and keys, presses and focus changes become calls that open or close panels. Observers,
 * timers and listeners are taken down when an effect's inputs change or the studio goes away. An
 * unstable `measure`, `endFlash` or `openPanel` would set its effect up anew on each render.
 */
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect } from 'react';
import { isPageCovered, useEscape } from '../../kit/kit.ts';
import type { StudioPanelId } from '../panels.ts';
import { isCommand, shouldIgnoreShortcut } from '../shortcuts.ts';
import { type StudioLayout, saveStudioLayout } from './stored-layout.ts';
import type { StudioModel } from './studio-model.ts';

const FLASH_TIME = 700;

type ElementRef = RefObject<HTMLElement | null>;

export function useMeasurement(studioElement: ElementRef, measure: StudioModel['measure']) {
  useLayoutEffect(() => {
    const element = studioElement.current as HTMLElement;
    const read = () => measure(element.offsetWidth, element.offsetHeight);
    // Read at once as well, so that the real size is known before the first paint; the observer
    // reports only later.
    read();
    const observer = new ResizeObserver(read);
    observer.observe(element);
    return () => observer.disconnect();
  }, [studioElement, measure]);
}

export function useStoredLayout(layout: StudioLayout) {
  // Runs on mount too, so a stored layout with invalid fields is replaced by one with their
  // defaults filled in.
  useEffect(() => saveStudioLayout(layout), [layout]);
}

export function useFlashEnd(flashed: StudioPanelId | null, endFlash: () => void) {
  useEffect(() => {
    // Flashing another panel clears the old timer and starts a full 700 ms; asking for the same
    // one again doesn't prolong its flash.
    if (flashed === null) return;
    const timer = setTimeout(endFlash, FLASH_TIME);
    return () => clearTimeout(timer);
  }, [flashed, endFlash]);
}

/** "/" leads into the library's search from anywhere in the window, and Ctrl+F also out of a field. */
export function useLibraryShortcut(openPanel: (id: StudioPanelId) => void, libraryHost: HTMLElement) {
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    const onKeyDown = (event: KeyboardEvent) => {
      // Both keys give way to a covered page, but only "/" also gives way to fields, dialogs and
      // held modifiers.
      const isAsked = isCommand(event, 'f') ? !isPageCovered() : event.key === '/' && !shouldIgnoreShortcut(event);
      if (!isAsked) return;
      event.preventDefault();
      openPanel('library');
      clearTimeout(timer);
      // Waits a turn for the panel to be rendered, as a field in a hidden host can't take the
      // focus.
      timer = setTimeout(() => {
        const field = libraryHost.querySelector<HTMLInputElement>('input[type="search"]');
        field?.focus();
        field?.select();
      });
    };
    window.addEventListener('keydown', onKeyDown);
    return () => {
      window.removeEventListener('keydown', onKeyDown);
      clearTimeout(timer);
    };
  }, [openPanel, libraryHost]);
}

/** A dock over the stage leaves with Escape, and when the user turns to the stage, unless something there is waited for. */
export function useFloatingDockDismissal(
  isFloating: boolean,
  isAwaited: boolean,
  stage: ElementRef,
  close: () => void,
) {
  // Lets the listeners below call the latest `close` without being replaced whenever the caller
  // passes a new function.
  const dismiss = useEffectEvent(close);
  useEscape(isFloating, close);
  useEffect(() => {
    // While something is awaited, presses on the stage leave the dock open; Escape, bound above,
    // still closes it.
    if (!isFloating || isAwaited) return;
    let timer: ReturnType<typeof setTimeout>;
    const onPointerDown = ({ target }: PointerEvent) => {
      if (!(target instanceof Element) || !stage.current?.contains(target)) return;
      // The taskbar lies inside the stage, but using it doesn't count as turning to the stage.
      if (!target.closest('.studio-taskbar')) dismiss();
    };
    // A press inside a frame never reaches this page. It shows by the focus, which has moved only on the next turn.
    const onBlur = () => {
      timer = setTimeout(() => {
        const { activeElement } = document;
        if (activeElement instanceof HTMLIFrameElement && stage.current?.contains(activeElement)) dismiss();
      });
    };
    window.addEventListener('pointerdown', onPointerDown);
    window.addEventListener('blur', onBlur);
    return () => {
      window.removeEventListener('pointerdown', onPointerDown);
      window.removeEventListener('blur', onBlur);
      clearTimeout(timer);
    };
  }, [isFloating, isAwaited, stage]);
}
