import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';

/** A part of the page that can have the focus, though the Tab key doesn't lead to it. */
const PART = '[tabindex="-1"]:not(button)';

/** What a button was waiting for may take it away. Then the nearest part of the page around it gets the focus. */
export function useHandedOnFocus(button: RefObject<HTMLButtonElement | null>): void {
  useLayoutEffect(() => {
    const element = button.current;
    return () => {
      if (document.activeElement !== element || element?.ariaDisabled !== 'true') return;
      const around: HTMLElement[] = [];
      for (let part = element.closest<HTMLElement>(PART); part; part = part.parentElement?.closest(PART) ?? null) {
        around.push(part);
      }
      // Whoever took it away may know a better place.
      setTimeout(() => {
        if (document.activeElement === document.body) around.find((part) => part.isConnected)?.focus();
      });
    };
  }, [button]);
}

/** For the button that opens what closes by its own buttons, and may take its place meanwhile. */
export function useReturnOfFocus(isOpen: boolean): RefObject<HTMLButtonElement | null> {
  const button = useRef<HTMLButtonElement>(null);
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    const opener = button.current;
    if (wasOpen.current && !isOpen && document.activeElement === document.body) {
      (opener?.disabled ? opener.closest<HTMLElement>(PART) : opener)?.focus();
    }
    wasOpen.current = isOpen;
  }, [isOpen]);
  return button;
}
