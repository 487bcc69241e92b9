import { useEffectEvent, useLayoutEffect } from 'react';
import { focusableIn } from '../../kit/kit.ts';

/** What can be used during the tour: its card, and what stands above it. */
const IN_REACH = '.product-tour__card, .update-banner';

interface TourKeys {
  next: () => void;
  back: () => void;
  close: () => void;
}

/** Keeps the keyboard with the tour, and gives the focus back in the end. */
export function useTourKeys({ next, back, close }: TourKeys) {
  const press = useEffectEvent((event: KeyboardEvent) => {
    const isTab = event.key === 'Tab';
    if (event.ctrlKey || event.metaKey || event.altKey || (event.shiftKey && !isTab)) return;
    // A dialog that opened meanwhile lies above the tour and is answered first.
    if (document.querySelector(':modal')) return;
    if (isTab) moveFocus(event.shiftKey ? -1 : 1);
    else if (event.key === 'ArrowRight') next();
    else if (event.key === 'ArrowLeft') back();
    else if (event.key === 'Escape') close();
    else return;
    event.preventDefault();
    event.stopPropagation();
  });

  useLayoutEffect(() => {
    const before = document.activeElement;
    const onKeyDown = (event: KeyboardEvent) => press(event);
    // A page that opens, or a dialog that closes, may give it to something under the tour.
    const onFocusIn = ({ target }: FocusEvent) => {
      if (!isInReach(target)) focusNext();
    };
    const onMouseDown = (event: MouseEvent) => {
      if (!isInReach(event.target)) event.preventDefault();
    };
    window.addEventListener('keydown', onKeyDown, { capture: true });
    document.addEventListener('focusin', onFocusIn);
    document.addEventListener('mousedown', onMouseDown);
    return () => {
      window.removeEventListener('keydown', onKeyDown, { capture: true });
      document.removeEventListener('focusin', onFocusIn);
      document.removeEventListener('mousedown', onMouseDown);
      if (before instanceof HTMLElement) before.focus();
    };
  }, []);
}

function isInReach(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(`${IN_REACH}, :modal`) !== null;
}

/** Round through all that is in reach: the page behind the tour would be next otherwise. */
function moveFocus(by: 1 | -1): void {
  const stops = [...document.querySelectorAll<HTMLElement>(IN_REACH)].flatMap(focusableIn);
  const current = stops.indexOf(document.activeElement as HTMLElement);
  stops.at(current < 0 ? 0 : (current + by) % stops.length)?.focus();
}

function focusNext(): void {
  document.querySelector<HTMLElement>('.product-tour__next')?.focus();
}
