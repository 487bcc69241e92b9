export interface ChartCategory {
  id: string;
  label: string;
}

export interface ChartSeries {
  id: string;
  label: string;
  /** By category id. A missing, negative or non-finite number is "no data". */
  values: Readonly<Record<string, number | null | undefined>>;
}

export interface ChartSelection {
  categoryId: string;
  seriesId: string;
}

/** There are as many ways to draw a series that are told apart without colour. */
const DRAWN_SERIES = 3;

export interface ChartPoint {
  category: ChartCategory;
  series: ChartSeries;
  seriesIndex: number;
  value: number;
}

export interface ChartData {
  categories: readonly ChartCategory[];
  series: readonly ChartSeries[];
  maximum: number;
  /** What a full-height value stands for; never 0. */
  scale: number;
}

export function readChart(categories: readonly ChartCategory[], series: readonly ChartSeries[]): ChartData {
  const drawn = series.slice(0, DRAWN_SERIES);
  const values = drawn.flatMap((one) => categories.map((category) => countedValue(one, category) ?? 0));
  const maximum = values.reduce((highest, value) => Math.max(highest, value), 0);
  return { categories, series: drawn, maximum, scale: maximum || 1 };
}

export function countedValue(series: ChartSeries, category: ChartCategory): number | undefined {
  const value = series.values[category.id];
  return typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : undefined;
}

/** The counted values of one category, in series order. */
export function pointsOf(data: ChartData, category: ChartCategory): ChartPoint[] {
  return data.series.flatMap((series, seriesIndex) => {
    const value = countedValue(series, category);
    return value === undefined ? [] : [{ category, series, seriesIndex, value }];
  });
}

export function nameOf({ category, series, value }: ChartPoint, formatValue: (value: number) => string): string {
  return `${category.label}, ${series.label}: ${formatValue(value)}`;
}

/** Units from the top of a drawing 100 units high, with room for the points at both ends. */
export function lineY(data: ChartData, value: number): number {
  return 92 - (value / data.scale) * 84;
}

export const CATEGORY_UNITS = 100;

/** One path of straight segments, broken wherever a category has no data. */
export function linePath(data: ChartData, series: ChartSeries): string {
  let broken = true;
  return data.categories
    .map((category, index) => {
      const value = countedValue(series, category);
      if (value === undefined) {
        broken = true;
        return '';
      }
      const command = broken ? 'M' : 'L';
      broken = false;
      return `${command}${(index + 0.5) * CATEGORY_UNITS} ${lineY(data, value)}`;
    })
    .join('');
}
