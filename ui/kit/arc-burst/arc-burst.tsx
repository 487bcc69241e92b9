/*
 * Draws decorative quarter rings around one corner of a square, hidden from screen readers. Each
 * variant is described once, for the corner it was drawn in; for another corner the finished group
 * is turned about the middle of the square.
 */
import './arc-burst.css';
import { type ComponentProps, useId } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { quarterRing } from '../logo/quarter-ring.ts';

export interface ArcBurstProps extends Omit<ComponentProps<'svg'>, 'orientation' | 'children'> {
  variant?: 'brand' | 'spectrum';
  /** The corner that the arcs share. */
  orientation?: (typeof CORNERS)[number];
  /** A soft light under the arcs of the brand variant. */
  glow?: boolean;
}

/** Clockwise, so that each corner is a quarter turn further. */
const CORNERS = ['top-left', 'top-right', 'bottom-right', 'bottom-left'] as const;

/**
 * `center` has to lie in the named `corner` of a square of `size`, with `toward` pointing inwards
 * from it; otherwise the turn ends in the wrong place. The outer ring comes first, which the glow
 * relies on, and a ring without `inner` is passed on without an inner radius.
 */
const DRAWINGS = {
  brand: {
    size: 180,
    corner: 'top-left',
    center: { x: 0, y: 0 },
    toward: { x: 1, y: 1 },
    rings: [
      { name: 'outer', outer: 180, inner: 130 },
      { name: 'middle', outer: 120, inner: 85 },
      { name: 'inner', outer: 75 },
    ],
  },
  spectrum: {
    size: 560,
    corner: 'bottom-right',
    center: { x: 560, y: 560 },
    toward: { x: -1, y: -1 },
    rings: [
      { name: 'outer', outer: 560, inner: 420 },
      { name: 'middle-outer', outer: 420, inner: 280 },
      { name: 'middle-inner', outer: 280, inner: 140 },
      { name: 'inner', outer: 140 },
    ],
  },
} as const;

export function ArcBurst({ variant = 'brand', orientation, glow = false, className, ...rest }: ArcBurstProps) {
  const glowId = useId();
  const { size, corner, center, toward, rings } = DRAWINGS[variant];
  // Quarter turns clockwise from the drawn corner to the wanted one. Spectrum from bottom-right to
  // top-right is (1 - 2 + 4) % 4 = 3, a turn of 270 degrees. Without the 4, the remainder would be
  // -1 and the turn would be skipped.
  const turns = (CORNERS.indexOf(orientation ?? corner) - CORNERS.indexOf(corner) + 4) % 4;
  const shapes = rings.map(({ name, ...radii }) => (
    <path key={name} className={`arc-burst__${variant}-${name}`} d={quarterRing({ center, toward, ...radii })} />
  ));
  // The glow is a blurred copy of all rings but the outer one, laid under the sharp drawing. Its
  // filter id is generated, so that several bursts on a page each find their own.
  return (
    <svg
      {...rest}
      className={memberClass('arc-burst', [variant], className)}
      viewBox={`0 0 ${size} ${size}`}
      aria-hidden="true"
      focusable="false"
    >
      <g transform={turns > 0 ? `rotate(${turns * 90} ${size / 2} ${size / 2})` : undefined}>
        {glow && variant === 'brand' && (
          <>
            <filter id={glowId} x="-50%" y="-50%" width="200%" height="200%">
              <feGaussianBlur stdDeviation="8" result="blurred" />
              <feMerge>
                <feMergeNode in="blurred" />
                <feMergeNode in="SourceGraphic" />
              </feMerge>
            </filter>
            <g filter={`url(#${glowId})`}>{shapes.slice(1)}</g>
          </>
        )}
        {shapes}
      </g>
    </svg>
  );
}
ArcBurst.displayName = 'ArcBurst';
