/*
 * Tests the functions that read rows into entries, sort and filter them, and step the sort state,
 * all without drawing a table. The sorting and filtering tests use a single column and call
 * `readEntries` first, since the other functions work on its entries and not on the rows. The last
 * test needs no entries and follows the sort state alone.
 */
import { createElement } from 'react';
import { expect, test } from 'vitest';
import { filterEntries, nextSort, readEntries, sortEntries, type TableColumn } from './table-rows.ts';

interface Row {
  value: unknown;
}

/**
 * The accessor can be swapped for a function that returns a rich cell. `filterable` is on so that
 * column filters take effect.
 */
const key = (accessor: TableColumn<Row>['accessor'] = 'value'): TableColumn<Row>[] => [
  { id: 'key', header: 'Key', accessor, filterable: true },
];

/**
 * Gives back the raw values in sorted order, through the row that each entry carries.
 */
function sorted(values: unknown[], direction: 'ascending' | 'descending' = 'ascending') {
  const columns = key();
  const entries = readEntries<Row>(
    values.map((value) => ({ value })),
    columns,
  );
  return sortEntries(entries, columns, { columnId: 'key', direction }).map(({ row }) => row.value);
}

test.for([
  { name: 'digits in texts by their number', values: ['10', '9', '2'], expected: ['2', '9', '10'] },
  { name: 'letters without regard to case or accent', values: ['b', 'Á', 'C'], expected: ['Á', 'b', 'C'] },
  { name: 'numbers as numbers', values: [1.5, -9, 1.25, -10], expected: [-10, -9, 1.25, 1.5] },
  { name: 'a missing value first', values: ['a', undefined], expected: [undefined, 'a'] },
])('sorts $name', ({ values, expected }) => {
  expect(sorted(values)).toEqual(expected);
  // Descending is the exact reverse, so a missing value comes last there.
  expect(sorted(values, 'descending')).toEqual(expected.toReversed());
});

test('equal rows keep their order ascending and turn around descending', () => {
  // All three compare as equal, so the result shows only what happens to ties: descending reverses
  // them as well.
  const rows = ['a', 'A', 'á'];
  expect(sorted(rows)).toEqual(['a', 'A', 'á']);
  expect(sorted(rows, 'descending')).toEqual(['á', 'A', 'a']);
});

test('a rich cell is sorted and filtered by its sort value before its filter value', () => {
  // The content is the same dash in every row, so neither order nor matches can come from it. If
  // the filter value were used, 'NEVER' would find both rows.
  const columns = key(({ value }) => ({ content: '–', sortValue: value, filterValue: 'never' }));
  const entries = readEntries<Row>([{ value: 'b' }, { value: 'a' }], columns);
  const order = sortEntries(entries, columns, { columnId: 'key', direction: 'ascending' });
  expect(order.map(({ row }) => row.value)).toEqual(['a', 'b']);
  expect(filterEntries(entries, columns, 'NEVER', {})).toEqual([]);
  // ' B ' finds 'b', so a column filter is trimmed and its case ignored.
  expect(filterEntries(entries, columns, '', { key: ' B ' })).toEqual([entries[0]]);
});

test('an element is searched by the text that it shows', () => {
  const columns = key();
  // The children 'Draft ' and 2 read together as 'Draft 2'. An element simply turned into a string
  // would be '[object Object]', which the search for 'object' would find.
  const entries = readEntries<Row>([{ value: createElement('b', null, 'Draft ', 2) }], columns);
  expect(filterEntries(entries, columns, 'draft 2', {})).toHaveLength(1);
  expect(filterEntries(entries, columns, 'object', {})).toHaveLength(0);
});

test('blank filters, and filters of columns that offer none, change nothing', () => {
  // The column doesn't set `filterable`, so the filter 'z' is ignored although it matches no row;
  // a search of two spaces counts as none.
  const columns: TableColumn<Row>[] = [{ id: 'key', header: 'Key', accessor: 'value' }];
  const entries = readEntries<Row>([{ value: 'a' }], columns);
  expect(filterEntries(entries, columns, '  ', { key: 'z' })).toEqual(entries);
});

test('a header goes from ascending to descending to none, and another one starts anew', () => {
  // null is the unsorted state, both before the first step and after the third on the same column.
  const first = nextSort(null, 'a');
  const second = nextSort(first, 'a');
  expect([first?.direction, second?.direction, nextSort(second, 'a')]).toEqual(['ascending', 'descending', null]);
  expect(nextSort(second, 'b')).toEqual({ columnId: 'b', direction: 'ascending' });
});
