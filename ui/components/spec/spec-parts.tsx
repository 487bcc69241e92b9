/*
 * Holds the small building blocks that the sections share for lists, chips, tables and inline
 * marks. The lists and table rows go through `Each`, which calls a render function for every entry
 * and supplies the React keys, so callers need not set any.
 */
import './spec-parts.css';
import { Fragment, type ReactNode } from 'react';
import { Badge, TableCell, TableRow } from '../../kit/kit.ts';

export interface EachProps<Entry> {
  of: readonly Entry[];
  /** `position` counts from 0. */
  children: (entry: Entry, position: number) => ReactNode;
}

export function Each<Entry>({ of: entries, children }: EachProps<Entry>) {
  // With the place as key, duplicate entries are no problem. When an entry is inserted or removed,
  // though, state inside the rows stays with the place and does not move with the entry.
  return entries.map((entry, position) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: what a spec lists has no identity but its place.
    <Fragment key={position}>{children(entry, position)}</Fragment>
  ));
}

export function Code({ children }: { children: ReactNode }) {
  return <code className="spec-code">{children}</code>;
}

export function Subtitle({ children }: { children: ReactNode }) {
  return <h4 className="spec-subtitle">{children}</h4>;
}

/** A remark that stands behind a name. */
export function Mark({ children }: { children: ReactNode }) {
  return (
    <Badge size="xx-small" inverted>
      {children}
    </Badge>
  );
}

export interface ChipsProps<Entry> extends EachProps<Entry> {
  monospace?: boolean;
}

/**
 * The render function gives only the content of a chip; the list item around it is added here.
 */
export function Chips<Entry>({ of: entries, children, monospace = false }: ChipsProps<Entry>) {
  return (
    <ul className={`spec-chips ${monospace ? 'spec-chips--monospace' : ''}`.trim()}>
      <Each of={entries}>{(entry, position) => <li className="spec-chips__chip">{children(entry, position)}</li>}</Each>
    </ul>
  );
}

export interface SpecTableProps<Row> {
  label: string;
  /**
   * The headings also serve as React keys, so they must differ within a table.
   */
  columns: readonly string[];
  rows: readonly Row[];
  /** The cells of a row. */
  children: (row: Row) => ReactNode;
}

/**
 * `label` is only the table's accessible name and is not drawn. `children` must return as many
 * cells as there are columns, in the same order.
 */
export function SpecTable<Row>({ label, columns, rows, children }: SpecTableProps<Row>) {
  return (
    <table className="spec-table" aria-label={label}>
      <thead>
        <TableRow>
          {columns.map((column) => (
            <TableCell as="th" scope="col" key={column}>
              {column}
            </TableCell>
          ))}
        </TableRow>
      </thead>
      <tbody>
        <Each of={rows}>{(row) => <TableRow>{children(row)}</TableRow>}</Each>
      </tbody>
    </table>
  );
}
