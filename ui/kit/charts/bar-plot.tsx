/*
 * Lays out one group per category with a bar for each series, in the order of the prepared data.
 * It keeps no state: the selection is asked for through isSelected, and a press goes back through
 * onToggle with the full point.
 */
import { BarChartBar } from './chart-bar.tsx';
import { type ChartData, type ChartPoint, countedValue, nameOf } from './chart-data.ts';

export interface PlotProps {
  data: ChartData;
  isSelected: (point: ChartPoint) => boolean;
  onToggle: (point: ChartPoint) => void;
  formatValue: (value: number) => string;
}

export function BarPlot({ data, isSelected, onToggle, formatValue }: PlotProps) {
  return (
    <div className="bar-chart__plot">
      {data.categories.map((category) => (
        <div key={category.id} className="bar-chart__group">
          <div className="bar-chart__bars">
            {data.series.map((series, seriesIndex) => {
              const value = countedValue(series, category);
              // An empty slot holds the place of a missing value, so the bars after it keep their
              // positions. A value of 0 is not missing and still gets a bar.
              if (value === undefined) return <span key={series.id} className="bar-chart__slot" />;
              const point = { category, series, seriesIndex, value };
              // The height is a percentage of data.scale: 30 on a scale of 120 gives 25.
              return (
                <BarChartBar
                  key={series.id}
                  label={nameOf(point, formatValue)}
                  displayValue={formatValue(value)}
                  height={(value / data.scale) * 100}
                  seriesIndex={seriesIndex}
                  selected={isSelected(point)}
                  onClick={() => onToggle(point)}
                />
              );
            })}
          </div>
          <span className="bar-chart__category">{category.label}</span>
        </div>
      ))}
    </div>
  );
}
