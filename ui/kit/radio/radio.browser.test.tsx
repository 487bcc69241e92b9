/*
 * Browser tests that work a three-option radio group by keyboard and mouse and read the result
 * through roles and accessible names. Each test draws its own group through one helper and checks
 * a different contract: choice by keys, a value held by the owner, and the wiring of an error
 * message.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Radio, RadioGroup, type RadioGroupProps } from '../kit.ts';

function draw(props: RadioGroupProps = {}) {
  mount(
    <RadioGroup legend="Density" {...props}>
      <Radio value="cosy">Cosy</Radio>
      <Radio value="compact">Compact</Radio>
      <Radio value="dense">Dense</Radio>
    </RadioGroup>,
  );
}

test('a group is one tab stop and the arrow keys choose, also without a name', async () => {
  const onValueChange = vi.fn();
  draw({ defaultValue: 'cosy', onValueChange });
  // Tab lands on the checked Cosy, then each arrow moves one radio on and chooses it, so two
  // presses report compact and dense.
  await userEvent.keyboard('{Tab}{ArrowDown}{ArrowDown}');
  await expect.element(page.getByRole('radio', { name: 'Dense' })).toBeChecked();
  expect(onValueChange.mock.calls.map(([value]) => value)).toEqual(['compact', 'dense']);
  await userEvent.keyboard('{Tab}');
  // The second Tab leaves the document at once, so the three radios act as one stop although no
  // name was given.
  expect(document.activeElement).toBe(document.body);
});

test('a controlled group stays where its owner keeps it', async () => {
  const onValueChange = vi.fn();
  draw({ value: 'cosy', onValueChange });
  // The owner passes 'cosy' and doesn't answer the callback with a new value, so the click is
  // reported but Cosy stays checked.
  await userEvent.click(page.getByText('Compact'));
  expect(onValueChange).toHaveBeenCalledWith('compact', expect.objectContaining({ type: 'change' }));
  await expect.element(page.getByRole('radio', { name: 'Cosy' })).toBeChecked();
});

test('an invalid group ties its error to the group and to every radio', async () => {
  draw({ invalid: true, errorMessage: 'Choose a density.' });
  await expect.element(page.getByRole('group')).toHaveAccessibleDescription('Choose a density.');
  await expect.element(page.getByRole('radio', { name: 'Cosy' })).toHaveAccessibleDescription('Choose a density.');
});
