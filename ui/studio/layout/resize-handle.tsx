/*
 * Turns drags and arrow keys on a column's edge into proposed widths for the caller, keeping no
 * width of its own. A press records the starting point and width, moves are reported relative to
 * them until pointer capture is lost, and a key steps from the current width. Widths go out
 * unbounded, so the caller has to clamp them.
 */
import './resize-handle.css';
import { type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react';
import { PANEL_WIDTH_MIN } from './arrangement.ts';

const STEP = 16;

interface ResizeHandleProps {
  label: string;
  /** The edge of its column that the handle moves. */
  edge: 'left' | 'right';
  width: number;
  widest: number;
  onResize: (width: number) => void;
  onReset: () => void;
  /** Always the same function. */
  onDragChange: (isDragging: boolean) => void;
}

export function ResizeHandle({ label, edge, width, widest, onResize, onReset, onDragChange }: ResizeHandleProps) {
  const drag = useRef<{ x: number; width: number } | null>(null);
  // Makes outward movement positive on either side: on a left edge, dragging from x 500 to 470
  // gives -30 * -1, so a width of 340 becomes 370.
  const outwards = edge === 'right' ? 1 : -1;
  // A handle that goes away under the pointer hears of no release.
  useEffect(() => () => onDragChange(false), [onDragChange]);

  const start = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return;
    // Moves keep coming here when the pointer leaves the handle, and losing the capture runs `end`
    // after a release or a cancel alike.
    event.currentTarget.setPointerCapture(event.pointerId);
    drag.current = { x: event.clientX, width };
    onDragChange(true);
  };
  const follow = (event: PointerEvent) => {
    if (drag.current) onResize(drag.current.width + (event.clientX - drag.current.x) * outwards);
  };
  const end = () => {
    drag.current = null;
    onDragChange(false);
  };
  const step = (event: KeyboardEvent) => {
    const rightwards = event.key === 'ArrowRight' ? 1 : event.key === 'ArrowLeft' ? -1 : null;
    if (rightwards === null) return;
    event.preventDefault();
    onResize(width + rightwards * outwards * STEP);
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be moved
    <div
      className={`studio-resize studio-resize--${edge}`}
      role="separator"
      aria-orientation="vertical"
      aria-label={label}
      aria-valuenow={width}
      aria-valuemin={PANEL_WIDTH_MIN}
      aria-valuemax={widest}
      title="Drag to resize · double-click to reset"
      tabIndex={0}
      onPointerDown={start}
      onPointerMove={follow}
      onLostPointerCapture={end}
      onDoubleClick={onReset}
      onKeyDown={step}
    />
  );
}
