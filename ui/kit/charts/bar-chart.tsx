/*
 * Draws a figure with a caption, a legend, a scrollable plot and the same numbers as a table.
 * readChart prepares categories and series once, and legend, axis, plot and table all read its
 * result. The selection lives in useControlled; the plot asks isSelected for each point and
 * reports presses to toggle. LineChart and Chart are thin wrappers around BarChart.
 */
import './charts.css';
import { type ComponentProps, type CSSProperties, useId } from 'react';
import { memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { BarPlot } from './bar-plot.tsx';
import { type ChartCategory, type ChartPoint, type ChartSelection, type ChartSeries, readChart } from './chart-data.ts';
import { ChartTable } from './chart-table.tsx';
import { LinePlot } from './line-plot.tsx';

export interface BarChartProps extends Omit<ComponentProps<'figure'>, 'title'> {
  title: string;
  description?: string;
  categories: readonly ChartCategory[];
  /** The first three are drawn. */
  series: readonly ChartSeries[];
  variant?: 'bar' | 'line';
  size?: 'sm' | 'md' | 'lg';
  inverted?: boolean;
  /**
   * A point is named by the ids of its category and series, so a selection does not depend on
   * their order; null means that nothing is selected.
   */
  selected?: ChartSelection | null;
  defaultSelected?: ChartSelection | null;
  onSelectionChanged?: (selection: ChartSelection | null) => void;
  /**
   * Used for the axis, the plot and the table alike, so a value reads the same in all three.
   */
  formatValue?: (value: number) => string;
}

export function BarChart({
  title,
  description,
  categories,
  series,
  variant = 'bar',
  size = 'md',
  inverted = false,
  selected,
  defaultSelected = null,
  onSelectionChanged,
  formatValue = (value) => value.toLocaleString(),
  className,
  ...rest
}: BarChartProps) {
  // Prefixes the ids of title and description, which keeps the ARIA references apart when several
  // charts share a page.
  const id = useId();
  const [selection, select] = useControlled(selected, defaultSelected, onSelectionChanged);
  const data = readChart(categories, series);
  // The stem of the class names here, bar-chart or line-chart. BarPlot writes the bar-chart prefix
  // out itself, so the two have to agree.
  const block = `${variant}-chart`;
  const Plot = variant === 'line' ? LinePlot : BarPlot;

  // Both ids must match. With no selection the first comparison already fails, so seriesId is not
  // read from null.
  const isSelected = ({ category, series }: ChartPoint) =>
    selection?.categoryId === category.id && selection.seriesId === series.id;
  // Pressing the selected point clears the selection; pressing another replaces it, so at most one
  // point is selected.
  const toggle = (point: ChartPoint) =>
    select(isSelected(point) ? null : { categoryId: point.category.id, seriesId: point.series.id });

  // An empty list of categories or series gives a message in place of legend, plot and table.
  // Otherwise the axis shows the whole, half and zero of the maximum: 80 gives 80, 40 and 0. It is
  // hidden from assistive technology, which has the table. Legend classes use the index in
  // data.series, the same number that BarPlot gives its bars.
  return (
    <figure
      {...rest}
      className={memberClass(block, [size, inverted && 'inverted'], className)}
      aria-labelledby={`${id}-title`}
      aria-describedby={description ? `${id}-description` : undefined}
    >
      <figcaption className={`${block}__caption`}>
        <span className={`${block}__title`} id={`${id}-title`}>
          {title}
        </span>
        {description && (
          <span className={`${block}__description`} id={`${id}-description`}>
            {description}
          </span>
        )}
      </figcaption>
      {categories.length === 0 || series.length === 0 ? (
        <p className={`${block}__empty`}>No chart data available.</p>
      ) : (
        <>
          <ul className={`${block}__legend`} aria-label="Series">
            {data.series.map((one, index) => (
              <li key={one.id} className={`${block}__key ${block}__key--series-${index}`}>
                {one.label}
              </li>
            ))}
          </ul>
          {/* biome-ignore-start lint/a11y: the arrow keys scroll the region that has the focus. */}
          <div
            className={`${block}__scroll`}
            role="region"
            tabIndex={0}
            aria-label={`${title} plot, scroll for more categories`}
            style={{ '--chart-categories': categories.length } as CSSProperties}
          >
            {/* biome-ignore-end lint/a11y: the arrow keys scroll the region that has the focus. */}
            <div className={`${block}__axis`} aria-hidden="true">
              {[1, 0.5, 0].map((share) => (
                <span key={share}>{formatValue(data.maximum * share)}</span>
              ))}
            </div>
            <Plot data={data} isSelected={isSelected} onToggle={toggle} formatValue={formatValue} />
          </div>
          <details className={`${block}__data`}>
            <summary className={`${block}__summary`}>View data table</summary>
            <ChartTable title={title} data={data} formatValue={formatValue} />
          </details>
        </>
      )}
    </figure>
  );
}
BarChart.displayName = 'BarChart';

export function LineChart(props: Omit<BarChartProps, 'variant'>) {
  // The variant stands after the spread, so it wins over one slipped in through the props.
  return <BarChart {...props} variant="line" />;
}
LineChart.displayName = 'LineChart';

export function Chart({ variant = 'bar', className, ...rest }: BarChartProps) {
  // The chart classes travel as className, so the figure carries them beside its bar-chart or
  // line-chart classes.
  return <BarChart {...rest} variant={variant} className={memberClass('chart', [variant], className)} />;
}
Chart.displayName = 'Chart';
