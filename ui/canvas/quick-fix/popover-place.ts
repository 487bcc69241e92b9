import { type CSSProperties, type RefObject, useLayoutEffect, useState } from 'react';
import type { CanvasRect } from '../../../common/canvas/protocol.ts';

/** Between a popover and what it belongs to. */
const POPOVER_GAP = 8;
/** Free along the edges of the stage. */
const POPOVER_MARGIN = 8;

interface Size {
  width: number;
  height: number;
}

/**
 * Below the anchor, or above it where there is no room. On a low stage it stands at that side where it hides less of the
 * anchor. All coordinates are the stage's.
 */
export function popoverPlace(anchor: CanvasRect, popover: Size, stage: Size): { left: number; top: number } {
  const lowest = stage.height - popover.height - POPOVER_MARGIN;
  const below = anchor.y + anchor.height + POPOVER_GAP;
  const above = anchor.y - POPOVER_GAP - popover.height;
  const top = below <= lowest || above < POPOVER_MARGIN ? Math.min(below, lowest) : above;
  const within = (left: number) =>
    Math.max(POPOVER_MARGIN, Math.min(left, stage.width - popover.width - POPOVER_MARGIN));
  const right = within(anchor.x + anchor.width + POPOVER_GAP);
  const left = within(anchor.x - POPOVER_GAP - popover.width);
  const isLeftBetter = left + popover.width - anchor.x < anchor.x + anchor.width - right;
  const isCovering = below > lowest && above < POPOVER_MARGIN;
  return {
    left: isCovering ? (isLeftBetter ? left : right) : within(anchor.x),
    top: Math.max(top, POPOVER_MARGIN),
  };
}

export interface PopoverSurroundings {
  /** The canvas. Anchors are given in its coordinates. */
  frame: RefObject<HTMLElement | null>;
  stage: RefObject<HTMLElement | null>;
}

/** The style of a popover in the stage: hidden until it can be measured. Without an anchor it hangs from the canvas's top. */
export function usePopoverPosition(
  anchor: CanvasRect | undefined,
  { frame, stage }: PopoverSurroundings,
  popover: RefObject<HTMLElement | null>,
): CSSProperties {
  const [place, setPlace] = useState<{ left: number; top: number } | null>(null);
  useLayoutEffect(() => {
    const [canvas, around, own] = [frame.current, stage.current, popover.current];
    if (!canvas || !around || !own) return;
    const measure = () => {
      const [inner, outer] = [canvas.getBoundingClientRect(), around.getBoundingClientRect()];
      const size = { width: own.offsetWidth, height: own.offsetHeight };
      const { x, y, width, height } = anchor ?? {
        x: (inner.width - size.width) / 2,
        y: 0,
        width: size.width,
        height: 0,
      };
      const next = popoverPlace({ x: x + inner.x - outer.x, y: y + inner.y - outer.y, width, height }, size, outer);
      setPlace((now) => (now?.left === next.left && now.top === next.top ? now : next));
    };
    measure();
    // It grows with what is typed, and the stage with the window.
    const observer = new ResizeObserver(measure);
    for (const element of [canvas, around, own]) observer.observe(element);
    return () => observer.disconnect();
  }, [anchor, frame, stage, popover]);
  return place ?? { visibility: 'hidden' };
}
