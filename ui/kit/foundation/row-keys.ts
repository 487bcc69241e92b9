import { useRef } from 'react';

/**
 * Keys for rows that have nothing to be known by, since all that they hold may be the text being typed. A row that is removed has
 * to take its key along: known by its place alone, the next one would take over its button, with the focus, and a second press
 * would remove it, too.
 */
export function useRowKeys(count: number): { keys: readonly number[]; dropKey: (place: number) => void } {
  const keys = useRef<number[]>([]);
  const made = useRef(0);
  while (keys.current.length < count) keys.current.push(made.current++);
  return { keys: keys.current, dropKey: (place) => void keys.current.splice(place, 1) };
}
