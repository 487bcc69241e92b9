import './curve-editor.css';
import type { PointerEvent } from 'react';
import { CurveGraph } from './curve-graph.tsx';

/** Curves may shoot this far over their ends. */
const OVERSHOOT = 0.5;

interface CurveEditorProps {
  curve: readonly number[];
  onChange: (text: string) => void;
}

/** The curve with its two handles, for the pointer. The text field beside it takes the same numbers from the keyboard. */
export function CurveEditor({ curve, onChange }: CurveEditorProps) {
  const move = (handle: number, { currentTarget, clientX, clientY }: PointerEvent) => {
    const { left, top, width, height } = (currentTarget.parentElement as HTMLElement).getBoundingClientRect();
    const next = [...curve];
    next[handle * 2] = round(Math.min(1, Math.max(0, (clientX - left) / width)));
    next[handle * 2 + 1] = round(Math.min(1 + OVERSHOOT, Math.max(-OVERSHOOT, 1 - (clientY - top) / height)));
    onChange(`cubic-bezier(${next.join(', ')})`);
  };
  const [x1 = 0, y1 = 0, x2 = 1, y2 = 1] = curve;
  return (
    <div className="token-curve" aria-hidden="true">
      <div className="token-curve__field">
        <CurveGraph className="token-curve__graph" curve={curve} />
        <svg className="token-curve__arms" viewBox="0 0 1 1" aria-hidden="true">
          <path d={`M0 1L${x1} ${1 - y1}M1 0L${x2} ${1 - y2}`} />
        </svg>
        {[
          [x1, y1],
          [x2, y2],
        ].map(([x = 0, y = 0], handle) => (
          // biome-ignore lint/a11y/noStaticElementInteractions: the text field is the way of the keyboard.
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: they are the first and the second, whatever their place.
            key={handle}
            className="token-curve__handle"
            style={{ left: `${x * 100}%`, top: `${(1 - y) * 100}%` }}
            onPointerDown={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
            onPointerMove={(event) => event.currentTarget.hasPointerCapture(event.pointerId) && move(handle, event)}
            // The text field keeps the focus.
            onMouseDown={(event) => event.preventDefault()}
          />
        ))}
      </div>
    </div>
  );
}

function round(number: number): number {
  return Math.round(number * 100) / 100;
}
