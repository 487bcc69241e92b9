/*
 * Checks the mixed state and the way clicks reach the native input through the label around it.
 */
import { createRef } from 'react';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Checkbox } from './checkbox.tsx';

test('shows and tells that it is mixed until told otherwise', () => {
  const ref = createRef<HTMLInputElement>();
  const { render } = mount(<Checkbox ref={ref} indeterminate checked readOnly />);
  expect([ref.current?.indeterminate, ref.current?.getAttribute('aria-checked')]).toEqual([true, 'mixed']);
  // The browser drops the mixed state on a click and no prop changes, so it is the change handler
  // that has to bring it back.
  ref.current?.click();
  expect(ref.current?.indeterminate).toBe(true);
  render(<Checkbox ref={ref} checked readOnly />);
  expect([ref.current?.indeterminate, ref.current?.getAttribute('aria-checked')]).toEqual([false, null]);
});

test('a click on the drawn box or on the caption is a click on the native control', async () => {
  const onChange = vi.fn();
  mount(
    <Checkbox className="mine" name="platform" onChange={(event) => onChange(event.currentTarget.checked)}>
      Android
    </Checkbox>,
  );
  await page.getByRole('checkbox', { name: 'Android' }).click();
  await page.getByText('Android').click();
  // No checked prop is given, so the input keeps its own state and two clicks turn it on and off
  // again.
  expect(onChange.mock.calls).toEqual([[true], [false]]);
  const outer = document.querySelector('.mine');
  expect(outer?.className).toBe('label label--medium checkbox checkbox--medium mine');
});
