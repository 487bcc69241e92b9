import { type ComponentPropsWithoutRef, type ReactNode, useRef } from 'react';
import { useViewWindow } from './view-window.ts';

interface LongListProps<Row> extends Omit<ComponentPropsWithoutRef<'ul'>, 'children'> {
  rows: readonly Row[];
  /** The height of every row in pixels, as the stylesheet draws them. */
  rowHeight: number;
  /** Draws a row as an `li` with a key. */
  children: (row: Row, index: number) => ReactNode;
}

/** A scrolling list that draws only the rows in sight. The others take up their place all the same. */
export function LongList<Row>({ rows, rowHeight, children, ...rest }: LongListProps<Row>) {
  const list = useRef<HTMLUListElement>(null);
  const { from, to } = useViewWindow(list);
  const first = Math.max(0, Math.floor(from / rowHeight));
  const last = Math.ceil(to / rowHeight);
  return (
    <ul ref={list} {...rest}>
      <li style={{ height: first * rowHeight }} aria-hidden="true" />
      {rows.slice(first, last).map((row, place) => children(row, first + place))}
      <li style={{ height: Math.max(0, rows.length - last) * rowHeight }} aria-hidden="true" />
    </ul>
  );
}
LongList.displayName = 'LongList';
