/*
 * Mounts the table in a browser and checks what a user meets: sorting, filtering, spanning cells,
 * drawing by window and layout width. The tests share two columns, of which the first alone can be
 * sorted and filtered, and a maker of numbered rows whose count decides whether the table is long.
 * Results are read from the DOM, so the row logic, the drawing and the layout are tested together.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Table, type TableColumn } from '../kit.ts';

interface Token {
  name: string;
  uses: number;
}

const columns: TableColumn<Token>[] = [
  { id: 'name', header: 'Token', accessor: 'name', sortable: true, filterable: true },
  { id: 'uses', header: 'Uses', accessor: 'uses' },
];

/**
 * Names count from 1 and uses from 0, so the last of 5,000 rows reads token-5000 and 4999.
 */
const tokens = (count: number): Token[] =>
  Array.from({ length: count }, (_, index) => ({ name: `token-${index + 1}`, uses: index }));

/**
 * Sees only rows that are in the document, so for a long table it returns the drawn part alone.
 */
const shownNames = () =>
  [...document.querySelectorAll('tbody .table-row td:first-child')].map((cell) => cell.textContent);

test('the keyboard sorts, filters and searches', async () => {
  const onSortChange = vi.fn();
  mount(
    <Table
      columns={columns}
      rows={tokens(3)}
      getRowId={(row) => row.name}
      caption="Tokens"
      onSortChange={onSortChange}
    />,
  );
  const header = page.getByRole('columnheader', { name: 'Token' }).first();
  page.getByRole('button', { name: 'Token' }).element().focus();
  // Each Enter takes one step of the cycle in nextSort; the third gives null, which brings back
  // the order of the rows as passed in.
  for (const [order, names] of [
    ['ascending', ['token-1', 'token-2', 'token-3']],
    ['descending', ['token-3', 'token-2', 'token-1']],
    ['none', ['token-1', 'token-2', 'token-3']],
  ] as const) {
    await userEvent.keyboard('{Enter}');
    await expect.element(header).toHaveAttribute('aria-sort', order);
    expect(shownNames()).toEqual(names);
  }
  expect(onSortChange).toHaveBeenLastCalledWith(null);

  // Both sides are lower-cased before they are compared, so N-2 finds token-2.
  await userEvent.fill(page.getByRole('searchbox', { name: 'Filter Token' }), 'N-2');
  expect(shownNames()).toEqual(['token-2']);
  await userEvent.fill(page.getByRole('searchbox', { name: 'Search table' }), 'nothing like it');
  await expect.element(page.getByRole('cell', { name: 'No results found.' })).toBeVisible();
});

test('a missing cell leaves its place to the cell that spans it', async () => {
  // The row with uses 0 supplies a cell two rows high. The next row yields null and gets no cell
  // there, which leaves it one child instead of two.
  const spanning: TableColumn<Token>[] = [
    { id: 'name', header: 'Token', accessor: ({ name, uses }) => (uses === 0 ? { content: name, rowSpan: 2 } : null) },
    { id: 'uses', header: 'Uses', accessor: 'uses' },
  ];
  mount(<Table columns={spanning} rows={tokens(2)} getRowId={(row) => row.name} />);
  const rows = [...document.querySelectorAll('tbody tr')].map((row) => row.children.length);
  expect(rows).toEqual([2, 1]);
});

test('5,000 rows: draws those in sight, with steady columns, wherever one scrolls', async () => {
  mount(
    <div style={{ height: 400, overflow: 'auto' }} data-testid="pane">
      <Table columns={columns} rows={tokens(5000)} getRowId={(row) => row.name} caption="Tokens" />
    </div>,
  );
  const pane = page.getByTestId('pane').element();
  const width = () => page.getByRole('columnheader', { name: 'Uses' }).element().getBoundingClientRect().width;
  const before = { width: width(), height: pane.scrollHeight };
  expect(shownNames().length).toBeLessThan(100);

  pane.scrollTop = pane.scrollHeight;
  await expect.element(page.getByRole('cell', { name: 'token-5000' })).toBeInViewport();
  // Rows with longer names have replaced the first ones by now; neither the column width nor the
  // scroll height may follow them.
  expect({ width: width(), height: pane.scrollHeight }).toEqual(before);
  // The header row and the filter row count too: 5,000 + 2 = 5,002.
  expect(page.getByRole('row', { name: 'token-5000 4999' }).element().getAttribute('aria-rowindex')).toBe('5002');

  await userEvent.fill(page.getByRole('searchbox', { name: 'Search table' }), 'token-4999');
  expect(shownNames()).toEqual(['token-4999']);
});

test('a long table that fits never scrolls sideways, down to the width that it was given', () => {
  // Within the border, seven columns of 142.86 px each.
  const many = Array.from({ length: 7 }, (_, id) => ({ ...columns[1], id: `${id}` })) as TableColumn<Token>[];
  const table = (room: number) => (
    <div style={{ width: room }}>
      <Table
        columns={many}
        rows={tokens(500)}
        getRowId={(row) => row.name}
        style={{ tableLayout: 'fixed', minWidth: 700 }}
      />
    </div>
  );
  const { render } = mount(table(1002));
  // Without a caption the region takes the fallback name. Columns that came out a fraction too
  // wide would push scrollWidth past clientWidth.
  const { scrollWidth, clientWidth } = page.getByRole('region', { name: 'Data table scroll area' }).element();
  expect(scrollWidth).toBe(clientWidth);
  render(table(300));
  expect(page.getByRole('table').element().clientWidth).toBe(700);
});
