import { type RefObject, useLayoutEffect, useState } from 'react';

/** So far does the view move before more is drawn, and so much is drawn ahead of it. */
const STEP = 360;

/** Which part of a scrolling element to draw, in pixels from the top of its content. Changes in steps, not with every frame. */
export function useViewWindow(scroller: RefObject<HTMLElement | null>): { from: number; to: number } {
  const [first, setFirst] = useState(0);
  const [height, setHeight] = useState(0);
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const onScroll = () => setFirst(Math.floor(element.scrollTop / STEP));
    const observer = new ResizeObserver(() => setHeight(element.clientHeight));
    setHeight(element.clientHeight);
    observer.observe(element);
    element.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', onScroll);
    };
  }, [scroller]);
  return { from: (first - 1) * STEP, to: (first + 2) * STEP + height };
}
