/*
 * Follows a scripted run of the agent into the work order file that records it. One order is bound
 * when the run begins, and a second one is made while the run is still going. The run must end up
 * whole in the first file and leave the second without messages or events. Finally the second file
 * is deleted, and the page must fall back to recording nothing.
 */
import { rm } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import type { WorkOrder } from '../common/project/work-orders.ts';
import { freshProject } from './harness/project.ts';
import { startWithModel } from './harness/scripted-model.ts';

test('a run of the agent is written down in the order that was bound when it began, until that is gone', async () => {
  const project = await freshProject({ 'tokens/brands.json': { active: 'default', brands: ['default'] } });
  // The path of 5000 characters is there to exceed what an order stores of an input. The last
  // reply is slowed down, so that the second order can be made before the run ends.
  const script = [
    { text: 'CONTEXT BRIEF: nothing like it yet.' },
    { text: 'I look around.', calls: [{ name: 'list_directory', input: { path: 'x'.repeat(5000) } }] },
    { text: 'There is nothing to build on.', pace: 500 },
  ];
  const { page, ask } = await startWithModel(project, script, { workOrdersEnabled: true, model: 'advanced' });

  await page.getByRole('tab', { name: 'Work Orders' }).click();
  await page.getByRole('textbox', { name: 'New work order title' }).fill('Order status');
  await page.keyboard.press('Enter');
  await page.getByText('Active order').waitFor();
  await page.getByRole('tab', { name: 'Components' }).click();
  await page.getByText('Recording to Order status').waitFor();
  await ask('Tell customers how far their order is');

  // Only one order exists at this point, so the first file is the one of "Order status". Its name
  // is needed later to tell the two apart.
  const [file = ''] = await project.files('.corvalen/work-orders');
  const path = `.corvalen/work-orders/${file}`;
  await page.getByRole('tab', { name: 'Work Orders' }).click();
  await page.getByRole('textbox', { name: 'New work order title' }).fill('Returns');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: /^Returns.*Next run/ }).waitFor();
  await page.getByRole('tab', { name: 'Components' }).click();
  await page.getByText('Recording to Order status, and the next run to Returns').waitFor();
  const kindsOf = ({ events }: WorkOrder) => events.map(({ kind }) => kind);
  // The file grows during the run, so it is read again until the end of the turn and all three
  // messages are in it.
  const order: WorkOrder = await vi.waitFor(
    async () => {
      const stored = await project.json(path);
      expect(kindsOf(stored)).toContain('turn_end');
      expect(stored.messages).toHaveLength(3);
      return stored;
    },
    { timeout: 30_000, interval: 200 },
  );
  expect(order.events[0]).toMatchObject({ kind: 'turn_start', provider: 'corvalen', model: 'advanced' });
  expect(kindsOf(order)).toEqual(expect.arrayContaining(['tool_use', 'tool_result', 'usage', 'turn_end']));
  const result = order.events.find((event) => event.kind === 'tool_result');
  // Of the 5000 characters, 4000 are kept, followed by an ellipsis.
  expect(result).toMatchObject({ input: { truncated: expect.stringMatching(/^.{4000}…$/) } });
  expect(order.messages[0]).toMatchObject({ role: 'user', text: 'Tell customers how far their order is' });

  const [other = ''] = (await project.files('.corvalen/work-orders')).filter((name) => name !== file);
  expect(await project.json(`.corvalen/work-orders/${other}`)).toMatchObject({ messages: [], events: [] });
  await rm(project.at(`.corvalen/work-orders/${other}`));
  await page.reload();
  await page.getByText('Freestyle mode — turns are not recorded.').waitFor();
  // The deleted order has not been written again by the reloaded page.
  expect(await project.files('.corvalen/work-orders')).toEqual([file]);
});
