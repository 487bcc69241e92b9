/*
 * Renders a single bar as a toggle button whose height is a percentage and whose pressed state
 * mirrors the selection. ChartBar is the same component under a second name.
 */
import './charts.css';
import type { ComponentProps } from 'react';
import { memberClass } from '../foundation/class-names.ts';

export interface BarChartBarProps extends ComponentProps<'button'> {
  label: string;
  /** Percent of the plot. */
  height: number;
  seriesIndex: number;
  selected?: boolean;
  displayValue?: string;
}

export function BarChartBar({
  label,
  height,
  seriesIndex,
  selected = false,
  displayValue,
  className,
  style,
  ...rest
}: BarChartBarProps) {
  // The type may be overridden by the caller, but the height wins over one in style, and
  // aria-label replaces the visible value as the button's name.
  return (
    <button
      type="button"
      {...rest}
      className={memberClass('bar-chart__bar', [`series-${seriesIndex}`, selected && 'selected'], className)}
      style={{ ...style, height: `${height}%` }}
      aria-label={label}
      aria-pressed={selected}
    >
      {displayValue !== undefined && <span className="bar-chart__value">{displayValue}</span>}
    </button>
  );
}
BarChartBar.displayName = 'BarChartBar';

export function ChartBar(props: BarChartBarProps) {
  return <BarChartBar {...props} />;
}
ChartBar.displayName = 'ChartBar';
