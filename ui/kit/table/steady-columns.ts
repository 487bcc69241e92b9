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
    // A sum of rounded widths, so not to be held against the room that there is.
    const total = widths.reduce((sum, width) => sum + width, 0);
    const { offsetWidth, parentElement } = element;
    const isWide = parentElement !== null && offsetWidth > parentElement.clientWidth;
    setMeasured({
      columns,
      shares: widths.map((width) => `${(width / total) * 100}%`),
      minWidth: isWide ? offsetWidth : undefined,
    });
  }, [table, steady, current, columns]);

  if (!current) return { shares: [], style: undefined };
  const { shares, minWidth } = current;
  return { shares, style: { tableLayout: 'fixed', ...(minWidth && { minWidth }) } };
}
