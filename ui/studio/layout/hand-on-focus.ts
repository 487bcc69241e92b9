import { flushSync } from 'react-dom';

/** Makes a change after which the focused element may be gone or hidden; then the one with this id takes the focus. */
export function handOnFocus(change: () => void, successorId: string): void {
  const before = document.activeElement;
  flushSync(change);
  const isLost = document.activeElement !== before || !before?.checkVisibility();
  if (isLost) document.getElementById(successorId)?.focus();
}
