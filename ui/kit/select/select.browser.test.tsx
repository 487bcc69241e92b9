/*
 * Browser tests of a select. The first follows the placeholder from first sight to a choice made
 * by keyboard; the second measures a long option in a narrow wrapper, which needs a real layout,
 * since it compares computed styles and scroll sizes.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Select } from '../kit.ts';

test('a placeholder shows first, and the keyboard opens the list and chooses', async () => {
  const onChange = vi.fn();
  mount(
    <Select placeholder="Select a brand" aria-label="Brand" onChange={(event) => onChange(event.target.value)}>
      <option value="northwind">Northwind</option>
      <option value="lighthouse">Lighthouse</option>
    </Select>,
  );
  const select = page.getByRole('combobox', { name: 'Brand' });
  await expect.element(select).toHaveDisplayValue('Select a brand');
  // Tab focuses the select, the space opens its list and Enter takes the option that the arrow
  // reached. The test then asks only that the value is no longer the placeholder's empty one, not
  // which brand it is.
  await userEvent.keyboard('{Tab} {ArrowDown}{Enter}');
  await expect.element(select).not.toHaveValue('');
  expect(onChange).toHaveBeenCalledOnce();
  // The first option is the placeholder, which stays in the list but disabled.
  expect(select.element().querySelector('option')).toBeDisabled();
});

test('a long choice stays on one line, clear of the indicator', () => {
  const { host } = mount(
    <div style={{ width: 120 }}>
      <Select size="compact" aria-label="Brand">
        <option>northwind-kids and family</option>
      </Select>
    </div>,
  );
  const select = host.querySelector('select') as HTMLElement;
  const { whiteSpace, overflowX, paddingRight } = getComputedStyle(select);
  expect({ whiteSpace, overflowX }).toEqual({ whiteSpace: 'nowrap', overflowX: 'clip' });
  // Text that wrapped to a second line would be taller than the box.
  expect(select.scrollHeight).toBeLessThanOrEqual(select.clientHeight);
  expect(Number.parseFloat(paddingRight)).toBeGreaterThan(24);
});
