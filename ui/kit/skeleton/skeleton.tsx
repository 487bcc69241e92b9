/*
 * Draws a placeholder shape for content: a span, hidden from assistive technology, whose look
 * comes from classes for variant, sizing and effect. Only the text variant has children, a stack
 * of lines.
 */
import './skeleton.css';
import type { ComponentProps, CSSProperties } from 'react';
import { memberClass } from '../foundation/class-names.ts';

export interface SkeletonProps extends ComponentProps<'span'> {
  variant?: 'text' | 'avatar' | 'media';
  sizing?: 'container' | 'exact' | 'text-match';
  effect?: 'pulse';
  /** A number counts as pixels. */
  width?: number | string;
  /**
   * An avatar without a height takes its width, so one number gives it equal sides.
   */
  height?: number | string;
  lines?: number;
  lastLineWidth?: number | string;
}

export function Skeleton({
  variant = 'text',
  sizing = 'container',
  effect = 'pulse',
  width,
  height = variant === 'avatar' ? width : undefined,
  lines = 3,
  lastLineWidth = '70%',
  style,
  className,
  ...rest
}: SkeletonProps) {
  // Width and height come last to win over `style`. Undefined ones are left out, as spreading them
  // would wipe what `style` sets.
  const box: CSSProperties = {
    ...style,
    ...(width !== undefined && { width }),
    ...(height !== undefined && { height }),
  };
  // Fractions are cut and at least one line is drawn: 2.7 gives two lines, 0 gives one.
  return (
    <span
      {...rest}
      className={memberClass('skeleton', [variant, `sizing-${sizing}`, `effect-${effect}`], className)}
      style={box}
      aria-hidden="true"
    >
      {variant === 'text' && textLines(Math.max(1, Math.floor(lines)), lastLineWidth)}
    </span>
  );
}
Skeleton.displayName = 'Skeleton';

/**
 * A single line keeps its full width; of three, only the one at index 2 gets `lastLineWidth`.
 */
function textLines(count: number, lastLineWidth: number | string) {
  return Array.from({ length: count }, (_, index) => (
    <span
      // biome-ignore lint/suspicious/noArrayIndexKey: the lines are alike and never change places.
      key={index}
      className="skeleton__line"
      style={count > 1 && index === count - 1 ? { width: lastLineWidth } : undefined}
      aria-hidden="true"
    />
  ));
}
