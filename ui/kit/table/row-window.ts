import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';

/** The window moves in steps, so that most scroll events change nothing. */
const STEP = 16;

export interface RowWindow {
  first: number;
  end: number;
  /** Pixels that stand for the rows before and after the drawn ones. */
  before: number;
  after: number;
}

/**
 * The rows of a long table that are in sight or close to it. `keys` names every row in order; the drawn rows of
 * `body` carry `data-row` with their position.
 */
export function useRowWindow(
  body: RefObject<HTMLTableSectionElement | null>,
  keys: readonly React.Key[],
  windowed: boolean,
): RowWindow {
  const [range, setRange] = useState({ first: 0, end: STEP * 4 });
  const heights = useRef(new Map<React.Key, number>());
  const usual = useRef(48);

  const heightOf = (key: React.Key | undefined) => heights.current.get(key as React.Key) ?? usual.current;
  const sum = (from: number, to: number) => {
    let height = 0;
    for (let index = from; index < to; index++) height += heightOf(keys[index]);
    return height;
  };

  const inSight = () => {
    const element = body.current;
    if (!element) return range;
    const { top } = element.getBoundingClientRect();
    const clip = element.closest('.table__scroll')?.getBoundingClientRect();
    const from = Math.max(0, clip?.top ?? 0) - top;
    const to = Math.min(window.innerHeight, clip?.bottom ?? window.innerHeight) - top;
    let first = 0;
    let offset = 0;
    while (first < keys.length && offset + heightOf(keys[first]) < from) offset += heightOf(keys[first++]);
    let end = first;
    while (end < keys.length && offset < to) offset += heightOf(keys[end++]);
    return {
      first: Math.max(0, Math.floor(first / STEP) - 1) * STEP,
      end: Math.min(keys.length, (Math.ceil(end / STEP) + 1) * STEP),
    };
  };

  const follow = (apply: (move: () => void) => void) => {
    const next = inSight();
    if (next.first !== range.first || next.end !== range.end) apply(() => setRange(next));
  };
  const latest = useRef(follow);

  useLayoutEffect(() => {
    latest.current = follow;
    if (!windowed) return;
    const drawn = [...(body.current?.querySelectorAll<HTMLElement>('[data-row]') ?? [])];
    for (const row of drawn) heights.current.set(keys[Number(row.dataset.row)] as React.Key, row.offsetHeight);
    if (heights.current.size === drawn.length && drawn[0]) usual.current = drawn[0].offsetHeight;
    follow((move) => move());
  });

  useEffect(() => {
    if (!windowed) return;
    // Drawn within the event, or a fast scroll would show the empty space first.
    const onScroll = () => latest.current(flushSync);
    // Whatever scrolls, the page or any box around the table, is heard in the capture phase.
    window.addEventListener('scroll', onScroll, { capture: true, passive: true });
    window.addEventListener('resize', onScroll);
    return () => {
      window.removeEventListener('scroll', onScroll, { capture: true });
      window.removeEventListener('resize', onScroll);
    };
  }, [windowed]);

  if (!windowed) return { first: 0, end: keys.length, before: 0, after: 0 };
  const end = Math.min(range.end, keys.length);
  const first = Math.min(range.first, end);
  return { first, end, before: sum(0, first), after: sum(end, keys.length) };
}
