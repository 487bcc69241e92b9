/*
 * Draws the chart's numbers as a plain table, one row for each category and one column for each
 * drawn series. It takes both lists from the ChartData it is given and asks countedValue for each
 * cell, so it agrees with the plotted points on what counts as data.
 */
import { TableCell, TableRow } from '../table/table-row.tsx';
import { type ChartData, countedValue } from './chart-data.ts';

interface ChartTableProps {
  title: string;
  data: ChartData;
  formatValue: (value: number) => string;
}

export function ChartTable({ title, data, formatValue }: ChartTableProps) {
  return (
    <table className="table table--compact">
      <caption className="table__caption">{title}: exact values</caption>
      <thead>
        <TableRow>
          <TableCell as="th" scope="col">
            Category
          </TableCell>
          {data.series.map((series) => (
            <TableCell key={series.id} as="th" scope="col" align="end">
              {series.label}
            </TableCell>
          ))}
        </TableRow>
      </thead>
      <tbody>
        {data.categories.map((category) => (
          <TableRow key={category.id}>
            <TableCell as="th" scope="row">
              {category.label}
            </TableCell>
            {data.series.map((series) => {
              // 0 is a value and goes through formatValue; -3, NaN or a missing id comes back
              // undefined and reads "No data".
              const value = countedValue(series, category);
              return (
                <TableCell key={series.id} align="end">
                  {value === undefined ? 'No data' : formatValue(value)}
                </TableCell>
              );
            })}
          </TableRow>
        ))}
      </tbody>
    </table>
  );
}
