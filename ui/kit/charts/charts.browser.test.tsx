/*
 * Mounts the charts in a browser and reads the outcome from the page: pressed buttons, axis
 * labels, table rows and path data. The expected numbers follow from the scale, which is the
 * highest counted value among the drawn series, or 1 when that is 0.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { BarChart, type ChartSeries, LineChart } from '../kit.ts';

const categories = ['a', 'b', 'c'].map((id) => ({ id, label: id.toUpperCase() }));
const one = (id: string, values: ChartSeries['values']): ChartSeries => ({ id, label: id, values });

const shown = (selector: string) => [...document.querySelectorAll(selector)];

test('the keyboard selects a bar, and clears the selection on the same bar', async () => {
  const onSelectionChanged = vi.fn();
  mount(
    <BarChart
      title="Uses"
      categories={categories}
      series={[one('web', { a: 4, b: 2 })]}
      onSelectionChanged={onSelectionChanged}
    />,
  );
  const bar = page.getByRole('button', { name: 'B, web: 2' });
  // The third Tab stop is the bar for B. Enter selects it, and the space below presses the same
  // bar again, which reports null.
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Enter}');
  await expect.element(bar).toHaveAttribute('aria-pressed', 'true');
  await userEvent.keyboard(' ');
  await expect.element(bar).toHaveAttribute('aria-pressed', 'false');
  expect(onSelectionChanged.mock.calls).toEqual([[{ categoryId: 'b', seriesId: 'web' }], [null]]);
});

test('what is no amount is no data, and a fourth series is left out everywhere', async () => {
  // -3 and NaN are not counted, so the default selection on A has no bar to press. The 99 belongs
  // to the fourth series, which readChart cuts off, so the axis ends at 8.
  const series = [one('web', { a: -3, b: 8 }), one('ios', { a: Number.NaN }), one('tv', {}), one('car', { a: 99 })];
  mount(
    <BarChart
      title="Uses"
      categories={categories}
      series={series}
      defaultSelected={{ categoryId: 'a', seriesId: 'web' }}
    />,
  );
  expect(shown('.bar-chart__bar').map((bar) => bar.ariaLabel)).toEqual(['B, web: 8']);
  expect(shown('[aria-pressed=true]')).toEqual([]);
  expect(shown('.bar-chart__axis span').map((label) => label.textContent)).toEqual(['8', '4', '0']);
  expect(shown('tbody tr').map((row) => row.textContent)).toEqual([
    'ANo dataNo dataNo data',
    'B8No dataNo data',
    'CNo dataNo dataNo data',
  ]);
});

test('a line breaks where a category has no data, and zeros lie near the bottom', () => {
  mount(
    <LineChart
      title="Uses"
      categories={categories}
      series={[one('gap', { a: 1, c: 2 }), one('flat', { a: 0, b: 0 })]}
    />,
  );
  // The scale is 2, so 1 lies at 92 - 0.5 * 84 = 50 and 2 at 8. The first series has no B, so C
  // starts with a new M at x 250.
  expect(shown('.line-chart__line').map((line) => line.getAttribute('d'))).toEqual(['M50 50M250 8', 'M50 92L150 92']);
});

test('nothing but zeros draws the lowest bars and three zeros on the axis', () => {
  // The maximum is 0 and the scale falls back to 1, so nothing is divided by 0.
  mount(<BarChart title="Uses" categories={categories} series={[one('web', { a: 0 })]} />);
  expect(shown('.bar-chart__axis span').map((label) => label.textContent)).toEqual(['0', '0', '0']);
  expect(shown('.bar-chart__bar').map((bar) => (bar as HTMLElement).offsetHeight > 0)).toEqual([true]);
});
