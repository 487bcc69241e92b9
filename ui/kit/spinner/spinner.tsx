/*
 * Draws three concentric rings as an SVG, with an optional, visually hidden status text beside
 * them. The artwork is hidden from assistive technology, so the status text is what gets
 * announced.
 */
import './spinner.css';
import type { ComponentProps } from 'react';
import { memberClass } from '../foundation/class-names.ts';

export interface SpinnerProps extends ComponentProps<'span'> {
  size?: 'small' | 'medium' | 'large';
  inverted?: boolean;
  /**
   * Appears only in the status text, so it has no effect while `announce` is off.
   */
  label?: string;
  /** Off where another element already tells what is going on. */
  announce?: boolean;
}

/** The centre lines and widths of the rings of the logo mark. */
const RINGS = [
  { name: 'outer', radius: 155, width: 50 },
  { name: 'middle', radius: 102.5, width: 35 },
  { name: 'inner', radius: 37.5, width: 75 },
];

/**
 * A radius marks the middle of its stroke. The outer ring covers 155 ± 25, so 130 to 180, and just
 * reaches the edge of the 360 box; the inner one covers 0 to 75 and is a full disc. A `pathLength`
 * of 1 lets dashes be given as fractions of a ring, whatever its radius.
 */
export function Spinner({
  size = 'medium',
  inverted = false,
  label = 'Loading',
  announce = true,
  className,
  ...rest
}: SpinnerProps) {
  return (
    <span {...rest} className={memberClass('spinner', [size, inverted && 'inverted'], className)}>
      <svg className="spinner__artwork" viewBox="0 0 360 360" aria-hidden="true" focusable="false">
        {RINGS.map(({ name, radius, width }) => (
          <circle
            key={name}
            className={`spinner__ring spinner__ring--${name}`}
            cx="180"
            cy="180"
            r={radius}
            strokeWidth={width}
            pathLength="1"
          />
        ))}
      </svg>
      {announce && (
        <span className="spinner__status visually-hidden" role="status" aria-live="polite" aria-atomic="true">
          {label}
        </span>
      )}
    </span>
  );
}
Spinner.displayName = 'Spinner';
