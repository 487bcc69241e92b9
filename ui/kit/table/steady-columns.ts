import { type CSSProperties, type RefObject, useLayoutEffect, useState } from 'react';

interface Measured {
  columns: string;
  shares: string[];
  minWidth: number | undefined;
}

/**
 * A table fits its columns to the rows that it holds. One that holds only the rows in sight would shift them while it
 * scrolls, so it keeps the widths that the first rows gave it, as shares of the whole.
 */
export function useSteadyColumns(
  table: RefObject<HTMLTableElement | null>,
  columnIds: readonly string[],
  steady: boolean,
): { shares: string[]; style: CSSProperties | undefined } {
  const [measured, setMeasured] = useState<Measured | null>(null);
  const columns = columnIds.join('\n');
  const current = steady && measured?.columns === columns ? measured : null;

  useLayoutEffect(() => {
    const element = table.current;
    if (!steady || current || !element) return;
    const widths = [...(element.rows[0]?.cells ?? [])].map((cell) => cell.offsetWidth);
    const total = widths.reduce((sum, width) => sum + width, 0);
    const room = element.parentElement?.clientWidth ?? total;
    setMeasured({
      columns,
      shares: widths.map((width) => `${(width / total) * 100}%`),
      minWidth: total > room ? total : undefined,
    });
  }, [table, steady, current, columns]);

  if (!current) return { shares: [], style: undefined };
  return { shares: current.shares, style: { tableLayout: 'fixed', minWidth: current.minWidth } };
}
