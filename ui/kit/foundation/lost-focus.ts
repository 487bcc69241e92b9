/**
 * One rule for the whole window: where what had the focus is gone, and not merely left, what now stands in its place gets it.
 * Otherwise a screen reader falls silent after a press, and the keys of the page have nowhere to start from.
 */
import { type RefObject, useEffect, useRef } from 'react';
import { CONTROLS } from './focusable.ts';

/** Whoever takes an element away may know a better place for the focus, and gives it to a dialog in the next frame. */
const PATIENCE_MS = 50;
/** What holds the screens. It stays, whatever goes. */
const WINDOW = 'body, #root';
/** Rows of trees are controls of their own. */
const CONTROL = `${CONTROLS}, [role="treeitem"]`;

/** Where an element stands: in `around`, at this place among its children. */
interface Place {
  around: Element;
  index: number;
}

/** What lost the focus last, and where it stood, from the inside out. Without an element, it was in the page before this one. */
let last: { element: Element | null; places: Place[] } | null = null;
const openers = new WeakMap<Element, Place[]>();

/** Whether nothing has the focus that anybody chose. Whoever knows a good place may take it. */
export function isFocusFree(): boolean {
  const { activeElement } = document;
  return !activeElement || activeElement === document.body || activeElement.hasAttribute('data-stands-in');
}

/** Whether it is free because what had it is gone. Whoever has clicked beside all controls has left the last one where it was. */
export const isFocusLost = (): boolean => isFocusFree() && last !== null && isGone(last.element);

/** For what is drawn elsewhere than it belongs, as a dialog is: once it is gone, the focus looks where it was opened. */
export function rememberOpener(opened: Element): void {
  const { activeElement } = document;
  // What a menu's entry opens takes the entry away with it.
  openers.set(opened, activeElement && !isFocusFree() ? placesOf(activeElement) : (last?.places ?? []));
}

/**
 * Keeps the rule until the returned function is called. A window that is loaded anew, as it is with each project and team,
 * has taken away the whole screen.
 */
export function keepFocusInPlace({ isNewPage = false } = {}): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const lookSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      // Of a new screen, the code may still be read.
      if (last && isNowhere() && isFocusLost() && document.hasFocus() && !replace(last.places)) lookSoon();
    }, PATIENCE_MS);
  };
  if (isNewPage) {
    last = { element: null, places: [] };
    lookSoon();
  }
  // The browser tells of an element that is removed while it is still in its place.
  const onFocusOut = ({ target, relatedTarget }: FocusEvent) => {
    if (relatedTarget || !(target instanceof Element)) return;
    last = { element: target, places: placesOf(target) };
    lookSoon();
  };
  document.addEventListener('focusout', onFocusOut);
  // Nor does it tell of any while another window is in front.
  window.addEventListener('focus', lookSoon);
  return () => {
    clearTimeout(timer);
    document.removeEventListener('focusout', onFocusOut);
    window.removeEventListener('focus', lookSoon);
  };
}

/** For the button that opens what closes by its own buttons, and may take its place meanwhile. */
export function useReturnOfFocus(isOpen: boolean): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null);
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    if (wasOpen.current && !isOpen && isFocusFree()) button.current?.focus();
    wasOpen.current = isOpen;
  }, [isOpen]);
  return button;
}

const isNowhere = () => !document.activeElement || document.activeElement === document.body;

const isGone = (element: Element | null) =>
  !element?.isConnected ||
  !element.checkVisibility({ visibilityProperty: true }) ||
  element.matches(':disabled, [inert], [inert] *');

function placesOf(element: Element): Place[] {
  const places: Place[] = [];
  for (let inner = element; inner.parentElement; inner = inner.parentElement) {
    const opener = openers.get(inner);
    if (opener) return [...places, ...opener];
    places.push({ around: inner.parentElement, index: [...inner.parentElement.children].indexOf(inner) });
  }
  return places;
}

/** With what stands there now, or what is around it. Where the whole screen went, with the new one. */
function replace(places: Place[]): boolean {
  for (const { around, index } of places) {
    if (around.matches(WINDOW)) break;
    if (around.isConnected && (focusPart(around.children[index]) || focusPart(around))) return true;
  }
  return [...document.querySelectorAll('main')].some(focusPart);
}

/**
 * Gives a part of the page the focus, for now, and answers whether it has taken it. A control never does: a second press, meant
 * for the first one, would use it.
 */
export function focusPart(element: Element | null | undefined): boolean {
  if (!(element instanceof HTMLElement) || element.matches(CONTROL) || element.tabIndex >= 0) return false;
  if (element.offsetHeight === 0 || element.closest('[aria-hidden="true"]')) return false;
  const isReachable = element.hasAttribute('tabindex');
  // Only for now: whoever presses beside all controls later means none of them.
  const leave = () => {
    // Another window is in front.
    if (document.activeElement === element) return;
    element.removeEventListener('blur', leave);
    element.removeAttribute('data-stands-in');
    if (!isReachable) element.removeAttribute('tabindex');
  };
  if (!isReachable) element.tabIndex = -1;
  element.setAttribute('data-stands-in', '');
  element.addEventListener('blur', leave);
  element.focus({ preventScroll: true });
  leave();
  return document.activeElement === element;
}
