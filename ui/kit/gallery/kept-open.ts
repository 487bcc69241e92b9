import { useState } from 'react';

/**
 * For examples that are shown opened. They stay so while one tries out other members: closed by a press elsewhere, they
 * would pull the page away under the pointer.
 */
export function useKeptOpen(atFirst = true): [boolean, (open: boolean) => void] {
  const [open, setOpen] = useState(atFirst);
  const change = (next: boolean) => {
    const byItself = window.event?.type === 'click' || window.event?.type === 'keydown';
    if (byItself) setOpen(next);
  };
  return [open, change];
}
