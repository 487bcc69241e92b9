/*
 * Walks through the menu in a real browser: opening, searching without a match, leaving with
 * Escape, then searching again and choosing a project. One list records both callbacks, so their
 * order is tested as well.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { ProjectMenu } from '../kit.ts';

const KIDS = { id: '2', name: 'Kids', path: '~/kids' };
const trigger = page.getByRole('button', { name: 'Northwind' });
const panel = page.getByRole('region', { name: 'Project menu' });

test('finds a recent project, closes and then tells which one was chosen', async () => {
  const heard: unknown[] = [];
  mount(
    <ProjectMenu
      currentProject={{ name: 'Northwind', path: '~/northwind' }}
      recentProjects={[{ id: '3', name: 'Atelier', path: '~/atelier' }, KIDS]}
      onOpenChange={(open) => heard.push(open)}
      onProjectSelect={(project) => heard.push(project)}
    />,
  );
  await userEvent.click(trigger);
  await userEvent.click(page.getByRole('button', { name: 'Search recent projects' }));
  const field = page.getByRole('searchbox', { name: 'Search recent projects' });
  // The menu focuses the field in an animation frame after the click, so the test has to wait for
  // it.
  await vi.waitFor(() => expect(document.activeElement).toBe(field.element()));
  await userEvent.keyboard('nothing');
  await expect.element(page.getByRole('status')).toHaveTextContent('No projects found.');

  await userEvent.keyboard('{Escape}');
  expect(panel.query()).toBeNull();
  expect(document.activeElement).toBe(trigger.element());

  await userEvent.click(trigger);
  await userEvent.fill(field, ' KIDS');
  await userEvent.click(page.getByRole('button', { name: /Kids/ }));
  // Two openings, each with its closing; the project comes last because the menu closes before it
  // reports the choice.
  expect(heard).toEqual([true, false, true, false, KIDS]);
  expect(panel.query()).toBeNull();
});
