import { isValidElement, type ReactNode } from 'react';

/** A cell that shows one thing and is filtered and sorted by another, or covers more than its own place. */
export interface RichCell {
  content: ReactNode;
  sortValue?: unknown;
  filterValue?: unknown;
  rowSpan?: number;
  colSpan?: number;
}

export interface TableColumn<Row> {
  id: string;
  header: ReactNode;
  /** A row without content here gets no cell at all, so that a spanning neighbour can cover the place. */
  accessor: keyof Row | ((row: Row) => unknown);
  align?: 'start' | 'center' | 'end';
  width?: string | number;
  sortable?: boolean;
  filterable?: boolean;
  filterLabel?: string;
  /** Compares two key values as a sort comparator does. A method, so that it may name the types of its own column. */
  compare?(first: unknown, second: unknown): number;
}

export interface TableSort {
  columnId: string;
  direction: 'ascending' | 'descending';
}

/** Below this a table holds all of its rows, and the browser's own search finds them. */
const LONG = 300;

/** A long table draws only the rows in sight. Cells that span rows rule that out. */
export function isLong<Row>(entries: readonly TableEntry<Row>[]): boolean {
  return entries.length >= LONG && !entries.some(({ cells }) => cells.some((cell) => (cell.rowSpan ?? 1) > 1));
}

/** One row with the cell values that its columns read from it, in column order. */
export interface TableEntry<Row> {
  row: Row;
  cells: RichCell[];
  /** What the filters look at: one lower-cased text a column. */
  texts: string[];
}

export function readEntries<Row>(rows: readonly Row[], columns: readonly TableColumn<Row>[]): TableEntry<Row>[] {
  return rows.map((row) => {
    const cells = columns.map(({ accessor }) => asCell(typeof accessor === 'function' ? accessor(row) : row[accessor]));
    return { row, cells, texts: cells.map((cell) => asText(keyOf(cell)).toLocaleLowerCase()) };
  });
}

export function filterEntries<Row>(
  entries: readonly TableEntry<Row>[],
  columns: readonly TableColumn<Row>[],
  globalFilter: string,
  columnFilters: Readonly<Record<string, string>>,
): readonly TableEntry<Row>[] {
  const query = normalise(globalFilter);
  const queries = columns.map((column) => (column.filterable ? normalise(columnFilters[column.id] ?? '') : ''));
  if (!query && queries.every((text) => !text)) return entries;
  return entries.filter(
    ({ texts }) =>
      (!query || texts.some((text) => text.includes(query))) &&
      queries.every((text, index) => !text || texts[index]?.includes(text)),
  );
}

export function sortEntries<Row>(
  entries: readonly TableEntry<Row>[],
  columns: readonly TableColumn<Row>[],
  sort: TableSort | null,
): readonly TableEntry<Row>[] {
  const index = columns.findIndex((column) => column.id === sort?.columnId);
  const column = columns[index];
  if (!sort || !column) return entries;
  const compare = column.compare ?? compareKeys;
  const keyed = entries.map((entry) => ({ entry, key: keyOf(entry.cells[index] as RichCell) }));
  // The sort is stable, so equal rows keep their order; reversing the whole turns them around as well.
  keyed.sort((first, second) => compare(first.key, second.key));
  if (sort.direction === 'descending') keyed.reverse();
  return keyed.map(({ entry }) => entry);
}

export function nextSort(current: TableSort | null, columnId: string): TableSort | null {
  if (current?.columnId !== columnId) return { columnId, direction: 'ascending' };
  return current.direction === 'ascending' ? { columnId, direction: 'descending' } : null;
}

function asCell(value: unknown): RichCell {
  if (typeof value === 'object' && value !== null && 'content' in value) return value as RichCell;
  return { content: value as ReactNode };
}

function keyOf(cell: RichCell): unknown {
  return cell.sortValue ?? cell.filterValue ?? cell.content;
}

const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

function compareKeys(first: unknown, second: unknown): number {
  // As texts, 1.25 would come after 1.5 and -10 after -9.
  if (typeof first === 'number' && typeof second === 'number') return first - second || 0;
  return collator.compare(asText(first), asText(second));
}

function asText(value: unknown): string {
  if (value === null || value === undefined) return '';
  if (Array.isArray(value)) return value.map(asText).join('');
  if (isValidElement<{ children?: unknown }>(value)) return asText(value.props.children);
  return String(value);
}

function normalise(text: string): string {
  return text.trim().toLocaleLowerCase();
}
