import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';

/** How far from the end a reader may be, as a share of the visible height, and still follow the conversation. */
const NEARNESS = 0.1;

/**
 * Keeps a scrolled list at its end while the reader is near it, and leaves the reader alone otherwise.
 * `list` is what grows inside `scroller`. An entry that `asks` comes into sight with its beginning: its buttons stand at its
 * end, and would be pressed before it was read.
 */
export function useFollowingScroll(
  scroller: RefObject<HTMLElement | null>,
  list: RefObject<HTMLElement | null>,
  ids: string[],
  asks: boolean,
): () => void {
  const last = useRef<Last>({ following: true, ids: null, hidden: 0, top: 0, asking: null });

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const { current } = last;
    const isExtended = current.ids === null || isLonger(current.ids, ids);
    current.asking = asks ? (list.current?.lastElementChild ?? null) : null;
    if (current.following && (isExtended || hiddenHeight(element) > current.hidden)) scrollToEnd(element, current);
    current.ids = ids;
    current.hidden = hiddenHeight(element);
  });

  // Images load, panels open, a message is written word by word, the composer grows: none of it renders the list anew.
  useEffect(() => {
    const element = scroller.current;
    if (!element || !list.current) return;
    const { current } = last;
    const observer = new ResizeObserver(() => {
      if (current.following && hiddenHeight(element) > current.hidden) scrollToEnd(element, current);
      current.hidden = hiddenHeight(element);
    });
    observer.observe(list.current);
    observer.observe(element);
    return () => observer.disconnect();
  }, [scroller, list]);

  return () => {
    const element = scroller.current;
    if (!element) return;
    const { current } = last;
    // The list may have grown again by the time a scroll to its end is told. Only a reader leaves the end upwards.
    const isUpwards = element.scrollTop < current.top;
    current.following = isNearEnd(element) || (current.following && !isUpwards);
    current.top = element.scrollTop;
  };
}

interface Last {
  following: boolean;
  ids: string[] | null;
  hidden: number;
  /** Where the list was scrolled to. */
  top: number;
  /** The entry at the end, if it asks something. */
  asking: Element | null;
}

function isNearEnd(element: HTMLElement): boolean {
  return hiddenHeight(element) - element.scrollTop <= element.clientHeight * NEARNESS;
}

/** The height that doesn't fit: it grows with the content, and when the visible part shrinks. */
function hiddenHeight(element: HTMLElement): number {
  return element.scrollHeight - element.clientHeight;
}

function scrollToEnd(element: HTMLElement, last: Last): void {
  const beginning = last.asking
    ? last.asking.getBoundingClientRect().top - element.getBoundingClientRect().top
    : Number.POSITIVE_INFINITY;
  // Whoever has read on isn't taken back.
  element.scrollTop += Math.max(0, Math.min(beginning, hiddenHeight(element) - element.scrollTop));
  last.top = element.scrollTop;
}

function isLonger(before: string[], now: string[]): boolean {
  return now.length > before.length && before.every((id, index) => id === now[index]);
}
