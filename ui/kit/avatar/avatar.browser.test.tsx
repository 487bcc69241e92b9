/*
 * Checks how initials are picked from a name, and in a browser that an avatar falls back to them
 * and recovers.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { Avatar } from '../kit.ts';
import { initialsOf } from './initials.ts';

// Covers surplus spaces, a middle name, a single name, characters that take two UTF-16 units and
// must not be cut in half, and a blank name.
test.for([
  ['  ines   maria carvalho ', 'IC'],
  ['amara', 'A'],
  ['𝒵oe 🦊', '𝒵🦊'],
  ['   ', ''],
])('the initials of "%s" are "%s"', ([name, initials]) => {
  expect(initialsOf(name as string)).toBe(initials);
});

test('a missing image gives way to the initials, and another image is tried', async () => {
  const { render } = mount(<Avatar src="data:image/png,broken" alt="Ines" name="Ines Carvalho" />);
  await expect.element(page.getByRole('img', { name: 'Ines' })).toHaveTextContent('IC');
  const portrait = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';
  // Renders into the same mounted avatar, so the earlier failure has to be forgotten.
  render(<Avatar src={portrait} alt="Ines" name="Ines Carvalho" />);
  await expect.element(page.getByRole('img', { name: 'Ines' })).toHaveAttribute('src', portrait);
});
