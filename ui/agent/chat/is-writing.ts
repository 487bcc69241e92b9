import { type RefObject, useEffect, useState } from 'react';

/**
 * Whether the focus is where one writes to the agent, which takes more room then. While the pointer is pressed the answer
 * stays: a press moves the focus, and would miss a button that moves under it.
 */
export function useIsWriting(chat: RefObject<HTMLElement | null>): boolean {
  const [isWriting, setIsWriting] = useState(false);
  useEffect(() => {
    const element = chat.current;
    const listeners = new AbortController();
    const { signal } = listeners;
    let isPressed = false;
    const look = (focused: EventTarget | null) => {
      const isInFooter = focused instanceof Element && focused.closest('.agent-panel__footer') !== null;
      if (!isPressed) setIsWriting(isInFooter && element?.contains(focused) === true);
    };
    const release = () => {
      // The click comes right after it.
      setTimeout(() => {
        isPressed = false;
        if (!signal.aborted) look(document.activeElement);
      });
    };
    element?.addEventListener('focusin', ({ target }) => look(target), { signal });
    element?.addEventListener('focusout', ({ relatedTarget }) => look(relatedTarget), { signal });
    window.addEventListener('pointerdown', () => (isPressed = true), { signal, capture: true });
    window.addEventListener('pointerup', release, { signal, capture: true });
    window.addEventListener('pointercancel', release, { signal, capture: true });
    return () => listeners.abort();
  }, [chat]);
  return isWriting;
}
