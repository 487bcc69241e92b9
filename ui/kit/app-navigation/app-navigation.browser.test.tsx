/*
 * Folds the sidebar in a browser and follows the keyboard into it, to check that an entry without
 * visible text still has a name, a tooltip and its own link attributes.
 */
import { Palette } from 'lucide-react';
import type { ComponentProps } from 'react';
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { AppNavigation } from '../kit.ts';

/**
 * The marker stands before the spread, so it shows which component drew the link while passed
 * props still apply.
 */
const RouterLink = (props: ComponentProps<'a'>) => <a data-router="" {...props} />;

test('folded, an entry is known by its label, which shows as a tooltip, and the footer goes', async () => {
  mount(
    <AppNavigation
      items={[{ label: <em>Tokens</em>, href: '#tokens', icon: Palette, active: true, target: 'main' }]}
      linkComponent={RouterLink}
      teamSlot="Northwind"
    />,
  );
  // The same button stays in place and only changes its label, so it must keep the focus. That
  // makes the first entry the next stop for Tab.
  await userEvent.click(page.getByRole('button', { name: 'Collapse sidebar', expanded: true }));
  await expect.element(page.getByRole('button', { name: 'Expand sidebar', expanded: false })).toHaveFocus();
  await expect.element(page.getByText('Northwind')).not.toBeVisible();

  const link = page.getByRole('link', { name: 'Tokens' });
  await userEvent.keyboard('{Tab}');
  await expect.element(link).toHaveFocus();
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Tokens');
  // Compares the whole dataset: the link comes from `RouterLink`, and no other data attribute has
  // leaked onto it.
  expect({ ...link.element().dataset }).toEqual({ router: '' });
  expect(link.element().getAttribute('target')).toBe('main');
});
