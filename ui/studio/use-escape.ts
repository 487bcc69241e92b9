import { useEffect, useEffectEvent } from 'react';
import { isStudioCovered } from './shortcuts.ts';

/** Has Escape end something wherever the focus is, unless somebody nearer has taken it. */
export function useEscape(isActive: boolean, end: () => void): void {
  const onEscape = useEffectEvent(end);
  useEffect(() => {
    if (!isActive) return;
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || isStudioCovered()) return;
      event.preventDefault();
      onEscape();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [isActive]);
}
