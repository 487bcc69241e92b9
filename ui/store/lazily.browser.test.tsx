/*
 * Checks `lazily` both ways: rendered before its code has come, and after `readAhead` has fetched
 * it.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { mount } from '../kit/foundation/mount.ts';
import { lazily, readAhead } from './lazily.tsx';

test('a part comes with its code, and without a gap once that was read ahead', async () => {
  const code = Promise.withResolvers<() => string>();
  const Settings = lazily(() => code.promise);
  const { render } = mount(<Settings />);
  expect(document.body.textContent).not.toContain('Settings');
  code.resolve(() => 'Settings');
  await expect.element(page.getByText('Settings')).toBeVisible();

  const Tokens = lazily(async () => () => 'Tokens');
  await readAhead();
  render(<Tokens />);
  // No polling here: the code was read before the first render, so the text is there at once.
  expect(document.body.textContent).toContain('Tokens');
});
