/*
 * Lays the after image over the before image and cuts it off at a movable line. A range input does
 * the work of pointer, keyboard and accessibility: its change goes through clamp into
 * useControlled, and the resulting number sets the clip of the upper layer, the input's value and
 * the place of the divider in one render. The divider is decoration, hidden from assistive
 * technology.
 */
import './image-comparison.css';
import type { ComponentProps, ReactNode } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';

export interface ImageComparisonProps extends Omit<ComponentProps<'figure'>, 'children'> {
  beforeSrc: string;
  beforeAlt: string;
  afterSrc: string;
  afterAlt: string;
  /** null leaves the label out. */
  beforeLabel?: ReactNode;
  /**
   * Stands for the image on the left of the line, since the after image is shown from the left
   * edge.
   */
  afterLabel?: ReactNode;
  /** How much of the width shows the after image, from the left edge, in per cent. */
  position?: number;
  defaultPosition?: number;
  /**
   * Gets the position already held within 0 to 100.
   */
  onPositionChange?: (position: number) => void;
  sliderLabel?: string;
  /**
   * Zero or less would give the input no usable step, so 1 is taken instead.
   */
  step?: number;
  objectFit?: 'cover' | 'contain';
}

export function ImageComparison({
  beforeSrc,
  beforeAlt,
  afterSrc,
  afterAlt,
  beforeLabel = 'Before',
  afterLabel = 'After',
  position,
  defaultPosition = 50,
  onPositionChange,
  sliderLabel = 'Image comparison position',
  step = 1,
  objectFit = 'cover',
  className,
  ...rest
}: ImageComparisonProps) {
  // Only the starting value is clamped here. A position from the caller goes in as it is, which is
  // why the next line clamps again.
  const [current, setPosition] = useControlled(position, clamp(defaultPosition), onPositionChange);
  // The one number that the markup may use: at 75 the clip takes 100 - 75 = 25% off the right, and
  // the divider stands at 75%. With a fractional step it stays fractional; only the spoken text is
  // rounded.
  const shown = clamp(current);
  return (
    <figure {...rest} className={memberClass('image-comparison', [`fit-${objectFit}`], className)}>
      <img
        className="image-comparison__image image-comparison__image--before"
        src={beforeSrc}
        alt={beforeAlt}
        draggable={false}
      />
      <div className="image-comparison__after-layer" style={{ clipPath: `inset(0 ${100 - shown}% 0 0)` }}>
        <img
          className="image-comparison__image image-comparison__image--after"
          src={afterSrc}
          alt={afterAlt}
          draggable={false}
        />
      </div>
      {beforeLabel != null && (
        <span className="image-comparison__label image-comparison__label--before">{beforeLabel}</span>
      )}
      {afterLabel != null && (
        <span className="image-comparison__label image-comparison__label--after">{afterLabel}</span>
      )}
      <input
        className="image-comparison__control"
        type="range"
        min={0}
        max={100}
        step={step > 0 ? step : 1}
        value={shown}
        onChange={(event) => setPosition(clamp(event.currentTarget.valueAsNumber))}
        aria-label={sliderLabel}
        aria-valuetext={`${Math.round(shown)}% after image revealed`}
      />
      <span className="image-comparison__divider" style={{ left: `${shown}%` }} aria-hidden="true">
        <span className="image-comparison__handle">↔</span>
      </span>
    </figure>
  );
}
ImageComparison.displayName = 'ImageComparison';

/**
 * Holds a position within 0 to 100, both ends included: -5 becomes 0 and 130 becomes 100.
 */
function clamp(position: number): number {
  return Math.min(100, Math.max(0, position));
}
