/*
 * Draws a table with optional search, column filters and sortable headers. Rows pass through three
 * memoised stages, read, filter and sort, and the result goes to TableBody, or gives way to a
 * status row while loading or when nothing is left. The search text, the column filters and the
 * sort order each go through useControlled with their own prop, default and callback; the header
 * buttons and filter fields only report changes to Table. Tables that count as long are drawn by
 * window, and then announce their full row count to assistive technology.
 */
import './table.css';
import { ArrowDown, ArrowUp, ChevronsUpDown } from 'lucide-react';
import { type ComponentProps, type Key, type ReactNode, useMemo } from 'react';
import { classNames, memberClass } from '../foundation/class-names.ts';
import { useControlled } from '../foundation/controlled-state.ts';
import { useSharedRef } from '../foundation/refs.ts';
import { Icon } from '../icon/icon.tsx';
import { Label } from '../label/label.tsx';
import { TextInput } from '../text-input/text-input.tsx';
import { useSteadyColumns } from './steady-columns.ts';
import { TableBody } from './table-body.tsx';
import { TableCell, TableRow } from './table-row.tsx';
import {
  filterEntries,
  isLong,
  nextSort,
  readEntries,
  sortEntries,
  type TableColumn,
  type TableSort,
} from './table-rows.ts';

export interface TableProps<Row> extends ComponentProps<'table'> {
  /**
   * Cells, filter texts and column shares are matched to columns by position. The array is also a
   * dependency of each memoised stage, so a new array on every render makes them all run again.
   */
  columns: readonly TableColumn<Row>[];
  /**
   * Compared by identity: rows changed in place inside the same array are not read again.
   */
  rows: readonly Row[];
  /** The row's identity; `position` is its place among the rows on display. */
  getRowId: (row: Row, position: number) => Key;
  /**
   * Only a plain string also names the scroll region; other content is shown but leaves the region
   * its general name.
   */
  caption?: ReactNode;
  /**
   * A hidden caption stays in the document and is only hidden from view by its classes.
   */
  captionVisibility?: 'visible' | 'hidden';
  density?: 'compact' | 'comfortable' | 'spacious';
  globalFilter?: string;
  defaultGlobalFilter?: string;
  onGlobalFilterChange?: (text: string) => void;
  /** By column id. */
  columnFilters?: Readonly<Record<string, string>>;
  defaultColumnFilters?: Readonly<Record<string, string>>;
  /**
   * Receives the whole record with the one changed entry replaced, not just the change.
   */
  onColumnFiltersChange?: (filters: Readonly<Record<string, string>>) => void;
  /**
   * Null leaves the rows in their given order, as does a column id that matches no column. The
   * column's sortable flag governs the header button, not whether this order is applied.
   */
  sort?: TableSort | null;
  defaultSort?: TableSort | null;
  onSortChange?: (sort: TableSort | null) => void;
  /**
   * Takes precedence over the rows and over the empty message, even when there are rows to show.
   */
  loading?: boolean;
  /**
   * Appears when there are no rows and also when the filters let none through.
   */
  emptyMessage?: ReactNode;
  globalFilterLabel?: string;
  /**
   * Hides the search field only; a global filter that is set still applies.
   */
  showGlobalFilter?: boolean;
  wrapperClassName?: string;
}

/**
 * One object for all renders. A literal as the parameter's default would be a new object each
 * time, and the filter stage depends on the identity of the record.
 */
const NO_FILTERS = {};

export function Table<Row>({
  columns,
  rows,
  getRowId,
  caption,
  captionVisibility = 'visible',
  density = 'comfortable',
  globalFilter,
  defaultGlobalFilter = '',
  onGlobalFilterChange,
  columnFilters,
  defaultColumnFilters = NO_FILTERS,
  onColumnFiltersChange,
  sort,
  defaultSort = null,
  onSortChange,
  loading = false,
  emptyMessage = 'No results found.',
  globalFilterLabel = 'Search table',
  showGlobalFilter = true,
  wrapperClassName,
  className,
  style,
  ref,
  ...rest
}: TableProps<Row>) {
  const [query, setQuery] = useControlled(globalFilter, defaultGlobalFilter, onGlobalFilterChange);
  const [queries, setQueries] = useControlled(columnFilters, defaultColumnFilters, onColumnFiltersChange);
  const [order, setOrder] = useControlled(sort, defaultSort, onSortChange);

  // The stages run from the costliest to repeat to the most often repeated: typing in a filter
  // does not call the accessors again, and a click on a header runs only the sort, on the rows
  // that passed the filters.
  const entries = useMemo(() => readEntries(rows, columns), [rows, columns]);
  const filtered = useMemo(() => filterEntries(entries, columns, query, queries), [entries, columns, query, queries]);
  const displayed = useMemo(() => sortEntries(filtered, columns, order), [filtered, columns, order]);

  // Judged by the unfiltered entries, so a search that cuts 5,000 rows down to one does not switch
  // the way of drawing halfway through typing.
  const long = useMemo(() => isLong(entries), [entries]);
  const [table, attachTable] = useSharedRef(ref);
  // The ids go in column order because the col elements below pick their share by the column's
  // index.
  const steady = useSteadyColumns(
    table,
    columns.map((column) => column.id),
    long,
  );

  // One filterable column is enough for a filter row, in which the other columns get empty cells.
  // The number of head rows enters aria-rowcount, 5,000 + 2 for example, and is passed to
  // TableBody, so a further head row must be counted here.
  const hasFilterRow = columns.some((column) => column.filterable);
  const headRows = hasFilterRow ? 2 : 1;
  const name = typeof caption === 'string' ? caption : 'Data table';

  // Remaining props, className and style go to the table element, wrapperClassName to the outer
  // div. The steady style is spread last and wins over the caller's. Filter cells are th elements
  // with the role of a cell, so that they are not announced as further column headers.
  return (
    <div className={classNames('table__wrapper', wrapperClassName)}>
      {showGlobalFilter && (
        <div className="table__toolbar">
          <Label size="small" className="table__global-filter">
            {globalFilterLabel}
            <TextInput type="search" size="small" value={query} onChange={(event) => setQuery(event.target.value)} />
          </Label>
        </div>
      )}
      {/* biome-ignore-start lint/a11y: the arrow keys scroll the region that has the focus. */}
      <div className="table__scroll" tabIndex={0} role="region" aria-label={`${name} scroll area`}>
        {/* biome-ignore-end lint/a11y: the arrow keys scroll the region that has the focus. */}
        <table
          {...rest}
          ref={attachTable}
          className={memberClass('table', [density], className)}
          style={{ ...style, ...steady.style }}
          aria-rowcount={long ? displayed.length + headRows : undefined}
        >
          {caption && (
            <caption
              className={classNames(
                'table__caption',
                captionVisibility === 'hidden' && 'table__caption--hidden visually-hidden',
              )}
            >
              {caption}
            </caption>
          )}
          {steady.shares.length > 0 && (
            <colgroup>
              {columns.map((column, index) => (
                <col key={column.id} style={{ width: steady.shares[index] }} />
              ))}
            </colgroup>
          )}
          <thead>
            <TableRow>
              {columns.map((column) => (
                <HeaderCell
                  key={column.id}
                  column={column}
                  direction={order?.columnId === column.id ? order.direction : 'none'}
                  onSort={() => setOrder(nextSort(order, column.id))}
                />
              ))}
            </TableRow>
            {hasFilterRow && (
              <TableRow className="table__filters">
                {columns.map((column) => (
                  <TableCell as="th" role="cell" key={column.id}>
                    {column.filterable && (
                      <ColumnFilter
                        column={column}
                        text={queries[column.id] ?? ''}
                        onChange={(text) => setQueries({ ...queries, [column.id]: text })}
                      />
                    )}
                  </TableCell>
                ))}
              </TableRow>
            )}
          </thead>
          {loading || displayed.length === 0 ? (
            <tbody>
              <TableRow muted>
                <TableCell colSpan={columns.length}>
                  {loading ? (
                    <div className="table__status" role="status" aria-live="polite">
                      Loading data…
                    </div>
                  ) : (
                    <div className="table__status">{emptyMessage}</div>
                  )}
                </TableCell>
              </TableRow>
            </tbody>
          ) : (
            <TableBody entries={displayed} columns={columns} getRowId={getRowId} windowed={long} headRows={headRows} />
          )}
        </table>
      </div>
    </div>
  );
}
Table.displayName = 'Table';

/**
 * The entry for none gives a sortable column its icon while the table is sorted by another column
 * or not at all.
 */
const SORT_ICONS = { ascending: ArrowUp, descending: ArrowDown, none: ChevronsUpDown };

interface HeaderCellProps<Row> {
  column: TableColumn<Row>;
  /**
   * Doubles as the value of aria-sort, so the words must remain those that ARIA defines.
   */
  direction: TableSort['direction'] | 'none';
  onSort: () => void;
}

/**
 * A sortable header wraps its content in a button, which brings focus and the Enter key with it.
 * Without sortable there is neither button nor aria-sort, even if the current order names this
 * column.
 */
function HeaderCell<Row>({ column, direction, onSort }: HeaderCellProps<Row>) {
  const { header, align, width, sortable } = column;
  return (
    <TableCell as="th" scope="col" align={align} style={{ width }} aria-sort={sortable ? direction : undefined}>
      {sortable ? (
        <button type="button" className="table__sort" onClick={onSort}>
          {header}
          <Icon icon={SORT_ICONS[direction]} size="small" />
        </button>
      ) : (
        header
      )}
    </TableCell>
  );
}

interface ColumnFilterProps<Row> {
  column: TableColumn<Row>;
  text: string;
  onChange: (text: string) => void;
}

/**
 * The hidden label names the field: filterLabel if given, else the word Filter before the header.
 * Clearing the field stores an empty text under the column's id, which filterEntries treats as no
 * filter.
 */
function ColumnFilter<Row>({ column, text, onChange }: ColumnFilterProps<Row>) {
  return (
    <Label size="small" className="table__column-filter">
      <span className="table__visually-hidden visually-hidden">
        {column.filterLabel ?? <>Filter {column.header}</>}
      </span>
      <TextInput
        type="search"
        size="small"
        placeholder="Filter"
        value={text}
        onChange={(event) => onChange(event.target.value)}
      />
    </Label>
  );
}
