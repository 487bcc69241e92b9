/*
 * Drives the platform picker in a browser by role and accessible name, with mocks for its
 * callbacks. `mountPicker` starts it on 'react' and hands back the mocks. Where work has to fail,
 * the test holds its promise, so that it can look at the locked controls first and reject at a
 * moment of its own choosing.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { PlatformSummary } from '../../../common/platforms/platforms.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { PlatformPicker, type PlatformPickerProps } from './platform-picker.tsx';

const platform = (name: string, more: Partial<PlatformSummary> = {}): PlatformSummary => ({
  id: name.toLowerCase(),
  name,
  framework: name,
  initialized: true,
  awaitingSetup: false,
  customElementPrefix: null,
  ...more,
});
/**
 * One platform for each way through the picker: React is active, Vue can be switched to, Svelte
 * can be created at once, and Lit has a declared prefix that has to be confirmed first.
 */
const platforms = [
  platform('React'),
  platform('Vue'),
  platform('Svelte', { initialized: false }),
  platform('Lit', { initialized: false, customElementPrefix: 'ds-' }),
];

function mountPicker(props: Partial<PlatformPickerProps> = {}) {
  const heard = { onSwitch: vi.fn(), onCreate: vi.fn(), onOpen: vi.fn() };
  // Later props win: those of the test replace the mocks, and those of an update replace both.
  const picker = (more: Partial<PlatformPickerProps>) => (
    <main data-surface="inverse" style={{ background: 'var(--color-surface)', minHeight: 700 }}>
      <PlatformPicker activeId="react" platforms={platforms} {...heard} {...props} {...more} />
    </main>
  );
  const { render } = mount(picker({}));
  return { ...heard, update: (more: Partial<PlatformPickerProps>) => render(picker(more)) };
}

const trigger = page.getByRole('button', { name: 'Platform: React' });
/**
 * `exact` keeps the string 'Remove' from matching “Remove from cloud” as well. Regular expressions
 * match as they are written.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const field = page.getByRole('textbox', { name: 'Custom element prefix' });
const alert = page.getByRole('alert');

test('each platform leads where it is: to a switch, a set-up, or nowhere', async () => {
  const { onSwitch, onCreate } = mountPicker();
  for (const name of [/^React/, /^Vue/, /^Svelte/]) {
    await userEvent.click(trigger);
    await userEvent.click(button(name).last());
    // The entry is part of the open list, so its absence shows that the list has closed before the
    // next round opens it.
    await expect.poll(() => button('Vue ready').query()).toBeNull();
  }
  // React is missing from both, as choosing the active platform just closes the list. Svelte is
  // created without a second argument, since it declares no prefix.
  expect([onSwitch.mock.calls, onCreate.mock.calls]).toEqual([[['vue']], [['svelte']]]);
});

test('a switch that fails says why, and a closed list forgets it', async () => {
  const failure = Promise.withResolvers<void>();
  mountPicker({ onSwitch: () => failure.promise });
  await userEvent.click(trigger);
  await userEvent.click(button(/^Vue/));
  await expect.element(trigger).toBeDisabled();
  failure.reject(new Error('Platform "vue" not found'));
  // Choosing Vue had closed the list; the failure has to open it again for the alert to be seen.
  await expect.element(alert).toHaveTextContent('Platform "vue" not found');
  await userEvent.keyboard('{Escape}');
  await userEvent.click(trigger);
  await userEvent.click(trigger);
  expect(alert.query()).toBeNull();
});

test('the list closes once the keyboard has left it', async () => {
  mountPicker();
  // Gives the Tab that leaves the picker something to land on.
  mount(<button type="button">Settings</button>);
  await userEvent.click(trigger);
  // From the trigger, four steps lead past React, Vue and Svelte to Lit, the last entry.
  await userEvent.keyboard('{Tab}{Tab}{Tab}{Tab}');
  await expect.element(button('Lit init')).toHaveFocus();
  await userEvent.keyboard('{Tab}');
  await expect.element(button('Settings')).toHaveFocus();
  expect(button('Lit init').query()).toBeNull();
});

test('a custom-element platform is created only under a valid prefix', async () => {
  const { onCreate } = mountPicker();
  await userEvent.click(trigger);
  await userEvent.click(button(/^Lit/));
  await expect.element(field).toHaveFocus();
  // The declared 'ds-' loses its hyphen on the way into the field.
  await expect.element(field).toHaveValue('ds');
  expect(await accessibilityFaults(document.querySelector('main') as HTMLElement)).toEqual([]);
  // Empty, a digit in front, a double hyphen and an underscore. Enter is pressed on each as well,
  // because it doesn't go through the disabled button.
  for (const refused of ['', '9ds', 'a--b', 'ds_x']) {
    await userEvent.fill(field, refused);
    await expect.element(button('Create')).toBeDisabled();
    await userEvent.keyboard('{Enter}');
  }
  // Escape in the form leads back to the list, so Vue is on show again and Lit can be chosen anew.
  await userEvent.keyboard('{Escape}');
  await expect.element(button(/^Vue/)).toBeVisible();

  await userEvent.click(button(/^Lit/));
  // The space, the capitals and the last hyphen are normalised away, in the preview as in the
  // prefix handed on.
  await userEvent.fill(field, ' ACME-');
  await expect.element(page.getByText('acme-button')).toBeVisible();
  await userEvent.keyboard('{Enter}');
  // A single call, so none of the refused prefixes came through.
  expect(onCreate.mock.calls).toEqual([['lit', 'acme']]);
  expect(field.query()).toBeNull();
});

test('a cloud copy is removed only once confirmed, one at a time, and a failure is told', async () => {
  const cloudOnly = [
    { id: 'flutter', name: 'Flutter' },
    { id: 'compose', name: 'Compose' },
  ];
  const failure = Promise.withResolvers<void>();
  const onRetire = vi.fn(() => failure.promise);
  mountPicker({ cloudOnly, onRetire });
  await userEvent.click(trigger);
  await userEvent.click(button('Remove from cloud').first());
  // Takes the question back, which returns the row to its first button.
  await userEvent.click(button('Keep'));
  expect(onRetire).not.toHaveBeenCalled();

  await userEvent.click(button('Remove from cloud').first());
  await userEvent.click(button('Remove'));
  await expect.element(button('Removing…')).toBeDisabled();
  await expect.element(button('Keep')).toBeDisabled();
  // Flutter's row now shows Keep and “Removing…”, so this is the button of Compose, locked until
  // the first removal has ended.
  await expect.element(button('Remove from cloud')).toBeDisabled();
  await userEvent.keyboard('{Escape}');
  await userEvent.click(trigger);
  await userEvent.click(trigger);
  failure.reject(new Error('The server answered 503.'));
  // The picker counts an error as open, so the alert shows even if the list was closed when the
  // failure came.
  await expect.element(alert).toHaveTextContent('The server answered 503.');
  expect(onRetire.mock.calls).toEqual([['flutter']]);
});
