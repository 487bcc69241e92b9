/*
 * Checks in a browser when an alert interrupts a screen reader and how it closes. Time is
 * simulated, so the waits of seconds pass at once and the last millisecond can be tested on its
 * own.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Alert } from '../kit.ts';

// Has to come before an alert is mounted, since its timer must start on the simulated clock.
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Looks the element up at each call, because a closed alert leaves the document.
 */
const alert = () => document.querySelector('.alert');

test.each([
  ['info', true, null],
  ['success', true, null],
  ['warning', true, 'alert'],
  ['error', true, 'alert'],
  ['error', false, null],
] as const)('%s with announce %s has the role %s', (variant, announce, role) => {
  mount(<Alert variant={variant} announce={announce} heading="Saved" />);
  expect(alert()?.getAttribute('role')).toBe(role);
  expect(alert()?.hasAttribute('aria-live')).toBe(role !== null);
});

test('closes itself when its time is up; one that its host keeps open only asks to', async () => {
  const asked = vi.fn();
  mount(<Alert autoDismiss={3000}>Exported</Alert>);
  vi.advanceTimersByTime(2999);
  expect(alert()).not.toBeNull();
  vi.advanceTimersByTime(1);
  await expect.poll(alert).toBeNull();

  const { render } = mount(
    <Alert autoDismiss={3000} open onOpenChange={asked} dismissible>
      Exported
    </Alert>,
  );
  // The host ignores the request, so the alert stays shown, its effect doesn't run again and the
  // single timer asks just once in ten seconds.
  vi.advanceTimersByTime(10_000);
  expect(asked.mock.calls).toEqual([[false]]);
  (page.getByRole('button', { name: 'Dismiss alert' }).element() as HTMLElement).click();
  expect(asked).toHaveBeenCalledTimes(2);
  expect(alert()).not.toBeNull();

  // An alert that is mounted but not open must start no timer, so the count stays at two.
  render(<Alert autoDismiss={3000} open={false} onOpenChange={asked} />);
  vi.advanceTimersByTime(10_000);
  expect(asked).toHaveBeenCalledTimes(2);
});
