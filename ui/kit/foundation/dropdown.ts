import { type FocusEvent, type KeyboardEvent, type RefObject, useEffect, useEffectEvent, useLayoutEffect } from 'react';

/** Tells of every press outside the element while `active`. */
export function useOutsidePress(element: RefObject<Element | null>, active: boolean, onPress: () => void) {
  const press = useEffectEvent(onPress);
  useEffect(() => {
    if (!active) return;
    const onPointerDown = (event: PointerEvent) => {
      if (!element.current?.contains(event.target as Node)) press();
    };
    // A press inside a frame never reaches this page: it shows only by the focus that the frame takes.
    const onBlur = () => {
      if (document.activeElement instanceof HTMLIFrameElement) press();
    };
    document.addEventListener('pointerdown', onPointerDown, { capture: true });
    window.addEventListener('blur', onBlur);
    return () => {
      document.removeEventListener('pointerdown', onPointerDown, { capture: true });
      window.removeEventListener('blur', onBlur);
    };
  }, [active, element]);
}

/** Whether a dialog, or what calls itself `data-covers-page`, lies over the page. Native dialogs carry no `aria-modal`. */
export const isPageCovered = () => document.querySelector(':modal, [aria-modal="true"], [data-covers-page]') !== null;

/** Has Escape end something of the page, wherever the focus is. One press ends one thing, the nearest to the focus first. */
export function useEscape(active: boolean, onEscape: () => void) {
  const hear = useEffectEvent(onEscape);
  useEffect(() => {
    if (!active) return;
    const onKeyDown = (event: globalThis.KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing || isPageCovered()) return;
      event.preventDefault();
      hear();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [active]);
}

/** For the keys of what Escape ends while the focus is inside. */
export function onEscape<Target extends Element>(end: (target: Target) => void) {
  return (event: KeyboardEvent<Target>): void => {
    if (event.key !== 'Escape' || event.defaultPrevented || event.nativeEvent.isComposing) return;
    event.preventDefault();
    end(event.currentTarget);
  };
}

/**
 * Closes an open panel on a press outside `root`, the element around the panel and its trigger. The handlers are for that
 * element: one closes on Escape and hands the focus back to the trigger, the other closes when the focus moves on.
 */
export function useDismissal(
  root: RefObject<Element | null>,
  trigger: RefObject<HTMLElement | null>,
  open: boolean,
  close: () => void,
) {
  useOutsidePress(root, open, close);
  const closeOnEscape = (event: KeyboardEvent) => {
    if (!open) return;
    onEscape(() => {
      close();
      trigger.current?.focus();
    })(event);
  };
  const closeWhenLeft = (event: FocusEvent) => {
    const next = event.relatedTarget;
    if (open && next instanceof Node && !event.currentTarget.contains(next)) close();
  };
  return { closeOnEscape, closeWhenLeft };
}

/** Gives the focus back to the trigger when a panel goes away that holds it. For the component that draws the panel. */
export function useFocusReturn(panel: RefObject<HTMLElement | null>, trigger: RefObject<HTMLElement | null>) {
  useLayoutEffect(() => {
    const element = panel.current;
    return () => {
      if (element?.contains(document.activeElement)) trigger.current?.focus();
    };
  }, [panel, trigger]);
}

/** Between a panel and the window's edges. */
const MARGIN = 8;

/** Moves a panel that opens beside the window's edge back into sight. */
export function useInWindow(panel: RefObject<HTMLElement | null>, open = true) {
  useLayoutEffect(() => {
    const element = panel.current;
    if (!open || !element) return;
    const { left, right } = element.getBoundingClientRect();
    const hidden = Math.max(right + MARGIN - document.documentElement.clientWidth, 0) || Math.min(left - MARGIN, 0);
    if (hidden !== 0) element.style.transform = `translateX(${-hidden}px)`;
  }, [panel, open]);
}
