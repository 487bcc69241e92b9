/*
 * Draws the body of a table, whole or only the rows near the visible part. Ids are computed for
 * all entries, because the window hook remembers row heights by them. The hook returns the range
 * to draw and the heights of two spacer rows, which hold the place of the rest so that the scroll
 * length stays about the same.
 */
import { type Key, useRef } from 'react';
import { useRowWindow } from './row-window.ts';
import { TableCell, TableRow } from './table-row.tsx';
import type { RichCell, TableColumn, TableEntry } from './table-rows.ts';

interface TableBodyProps<Row> {
  entries: readonly TableEntry<Row>[];
  columns: readonly TableColumn<Row>[];
  getRowId: (row: Row, position: number) => Key;
  /** Draws the rows in sight only. */
  windowed: boolean;
  /** How many rows of the table stand above the body. */
  headRows: number;
}

export function TableBody<Row>({ entries, columns, getRowId, windowed, headRows }: TableBodyProps<Row>) {
  const body = useRef<HTMLTableSectionElement>(null);
  const keys = entries.map(({ row }, position) => getRowId(row, position));
  const { first, end, before, after } = useRowWindow(body, keys, windowed);
  return (
    <tbody ref={body}>
      {before > 0 && <Space height={before} />}
      {entries.slice(first, end).map((entry, index) => {
        // The index counts within the slice, the position within all entries: with `first` at 32,
        // the first drawn row is 32. The hook reads `data-row` back to find the row's key, so it
        // must be the full position. `aria-rowindex` counts from 1 and includes the head, so with
        // one head row this row is 34.
        const position = first + index;
        return (
          <TableRow
            key={keys[position]}
            data-row={position}
            aria-rowindex={windowed ? headRows + position + 1 : undefined}
          >
            {entry.cells.map((cell, column) => drawCell(cell, columns[column] as TableColumn<Row>))}
          </TableRow>
        );
      })}
      {after > 0 && <Space height={after} />}
    </tbody>
  );
}

function drawCell<Row>(cell: RichCell, column: TableColumn<Row>) {
  // Missing content draws no cell at all, not an empty one, so a neighbour that spans rows or
  // columns can cover the place. 0 and the empty text still get a cell.
  if (cell.content === null || cell.content === undefined) return null;
  return (
    <TableCell key={column.id} align={column.align} rowSpan={cell.rowSpan} colSpan={cell.colSpan}>
      {cell.content}
    </TableCell>
  );
}

function Space({ height }: { height: number }) {
  // biome-ignore lint/a11y/noAriaHiddenOnFocusable: a row takes no focus.
  return <tr aria-hidden="true" style={{ height }} />;
}
