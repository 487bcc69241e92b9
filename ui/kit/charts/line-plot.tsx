/*
 * Draws the lines and grid in a stretched SVG and lays a button over it for each counted value.
 * Both layers get their height from lineY: its 100 units are the height of the viewBox and also
 * percent of the canvas, so the buttons stay on their line when the drawing is stretched.
 * Selection lives with the caller, which is asked through isSelected and told through onToggle.
 */
import type { PlotProps } from './bar-plot.tsx';
import { CATEGORY_UNITS, linePath, lineY, nameOf, pointsOf } from './chart-data.ts';

export function LinePlot({ data, isSelected, onToggle, formatValue }: PlotProps) {
  const { categories, series } = data;
  // With three categories the width is 300 and the first point lies at x 50; its button takes the
  // same place as 0.5 / 3, or 16.7%.
  const width = categories.length * CATEGORY_UNITS;
  return (
    <div className="line-chart__plot">
      <div className="line-chart__canvas">
        <svg className="line-chart__drawing" viewBox={`0 0 ${width} 100`} preserveAspectRatio="none" aria-hidden="true">
          {[1, 0.5, 0].map((share) => {
            // The scale cancels out, so the three lines lie at 8, 50 and 92 whatever the data.
            const y = lineY(data, data.scale * share);
            return <line key={share} className="line-chart__grid" x2={width} y1={y} y2={y} />;
          })}
          {series.map((one, index) => (
            <path
              key={one.id}
              className={`line-chart__line line-chart__line--series-${index}`}
              d={linePath(data, one)}
            />
          ))}
        </svg>
        {categories.flatMap((category, index) =>
          pointsOf(data, category).map((point) => (
            <button
              key={`${category.id} ${point.series.id}`}
              type="button"
              className={`line-chart__point line-chart__point--series-${point.seriesIndex}`}
              style={{ left: `${((index + 0.5) / categories.length) * 100}%`, top: `${lineY(data, point.value)}%` }}
              aria-label={nameOf(point, formatValue)}
              aria-pressed={isSelected(point)}
              onClick={() => onToggle(point)}
            >
              <span className="line-chart__value">{formatValue(point.value)}</span>
            </button>
          )),
        )}
      </div>
      <div className="line-chart__categories">
        {categories.map((category) => (
          <span key={category.id} className="line-chart__category">
            {category.label}
          </span>
        ))}
      </div>
    </div>
  );
}
