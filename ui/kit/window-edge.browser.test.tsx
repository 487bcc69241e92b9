/*
 * Opens four kinds of dropdown, each pinned to the left or right edge of the window, and measures
 * that the panel keeps 8 pixels away from both sides.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from './foundation/mount.ts';
import { Breadcrumbs, ComponentSelector, ProjectMenu, UserMenu, UserMenuItem } from './kit.ts';

const project = { name: 'Northwind', path: '~/northwind' };
/**
 * Three crumbs against a maxVisibleItems of 2, so the trail is longer than what may be shown.
 */
const trail = ['Northwind', 'Forms', 'Date picker'].map((label) => ({ label, href: '#' }));

test.for([
  {
    side: 'left',
    menu: (
      <UserMenu name="Ana">
        <UserMenuItem>Sign out</UserMenuItem>
      </UserMenu>
    ),
  },
  { side: 'left', menu: <ProjectMenu currentProject={project} recentProjects={[]} placement="bottom-end" /> },
  { side: 'right', menu: <ComponentSelector components={[{ id: 'a', name: 'Badge' }]} /> },
  { side: 'right', menu: <Breadcrumbs items={trail} maxVisibleItems={2} /> },
])('$menu.type.displayName opens within the window at its $side edge', async ({ side, menu }) => {
  // The computed key pins the wrapper to one side: 'left' gives left: 0.
  mount(<div style={{ position: 'fixed', top: 0, [side]: 0 }}>{menu}</div>);
  const button = page.getByRole('button').first();
  await userEvent.click(button);
  // Looked up after the click, because a panel such as the user menu's isn't in the document
  // before it opens.
  const panel = document.getElementById(button.element().getAttribute('aria-controls') ?? '') as HTMLElement;
  const { left, right } = panel.getBoundingClientRect();
  expect(left).toBeGreaterThanOrEqual(8);
  expect(right).toBeLessThanOrEqual(window.innerWidth - 8);
});
