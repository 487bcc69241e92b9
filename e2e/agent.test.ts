/*
 * Follows two requests to the agent through the whole application, with a scripted model in place
 * of a real one. The first has a component written and the second patches it. After each, the test
 * looks at what the user sees on the canvas or in Storybook, and then at the project's files, the
 * git history and the messages the model was sent. The steps build on each other, so their order
 * can't be changed.
 */
import { expect, test, vi } from 'vitest';
import { parse } from 'yaml';
import { freePort } from './harness/ports.ts';
import { putUnderGit } from './harness/repository.ts';
import { startWithModel } from './harness/scripted-model.ts';
import { copyOfSharedProject } from './harness/shared-project.ts';

const CONVENTIONS = 'platforms/react/platform.yml';
const LIBRARY = 'platforms/react/ds-lib';
const SOURCE = `import { forwardRef, type HTMLAttributes } from 'react';
import './OrderStatus.css';

export interface OrderStatusProps extends HTMLAttributes<HTMLSpanElement> {}

export const OrderStatus = forwardRef<HTMLSpanElement, OrderStatusProps>(({ children, ...rest }, ref) => (
  <span {...rest} ref={ref} className="order-status">Order: {children}</span>
));
OrderStatus.displayName = 'OrderStatus';
`;
/**
 * The story's child 'shipped' makes the component read 'Order: shipped', the text that the waits
 * below look for.
 */
const STORIES = `import type { Meta, StoryObj } from '@storybook/react-vite';
import { OrderStatus } from './OrderStatus';

const meta: Meta<typeof OrderStatus> = { title: 'Components/OrderStatus', component: OrderStatus, tags: ['autodocs'] };
export default meta;
export const Shipped: StoryObj<typeof OrderStatus> = { args: { children: 'shipped' } };
`;
const SPEC = 'specVersion: 1\nname: OrderStatus\ndescription: Tells how far an order is.\n';

test('a sentence becomes a component on the canvas and in the project’s own Storybook, and the next one changes it', async () => {
  const project = await copyOfSharedProject();
  const conventions = await project.text(CONVENTIONS);
  // The library's Storybook gets a free port in place of 6006, so that it can't collide with
  // another one running on the machine.
  await project.lay({
    [CONVENTIONS]: conventions.replace(':6006', `:${await freePort()}`),
    '.corvalen/git.json': { mode: 'enabled' },
    '.gitignore': 'node_modules/\n.corvalen/\n',
  });
  const repository = await putUnderGit(project);
  // The answers the model gives, one for each question. The brief answers a question of its own:
  // it doesn't appear in the conversation checked at the end.
  const { page, model, ask } = await startWithModel(project, [
    { text: 'CONTEXT BRIEF: nothing like it yet.' },
    { text: 'I look around first.', calls: [{ name: 'list_components' }, { name: 'read_platform_conventions' }] },
    {
      calls: [
        { name: 'update_spec', input: { name: 'OrderStatus', yaml: SPEC } },
        {
          name: 'write_component',
          input: { name: 'OrderStatus', tsx: SOURCE, css: '.order-status { color: inherit; }\n', stories: STORIES },
        },
      ],
    },
    { text: 'There it is.' },
  ]);
  // The library's first start compiles its packages, which a busy machine takes its time for.
  page.setDefaultTimeout(120_000);
  await ask('Tell customers how far their order is');
  await page.getByRole('tab', { name: 'OrderStatus', selected: true }).waitFor();
  await page.getByRole('treeitem', { name: 'OrderStatus' }).waitFor();
  await page.frameLocator('[title="Component canvas"]').getByText('Order: shipped').waitFor();
  await page.getByRole('button', { name: 'Storybook', exact: true }).click();
  // Storybook shows its stories in a frame within its own page, so two frames have to be passed to
  // reach the component.
  const preview = page.frameLocator('[title="Component Preview"]').frameLocator('#storybook-preview-iframe');
  await preview.getByText('Order: shipped').waitFor();
  // The spec's file name is the component's name in lower case, while the name inside keeps its
  // capitals.
  expect(parse(await project.text('specs/orderstatus.spec.yaml'))).toMatchObject({ name: 'OrderStatus' });
  expect(await project.text(`${LIBRARY}/src/components/OrderStatus/OrderStatus.stories.tsx`)).toBe(STORIES);
  expect(await project.text(`${LIBRARY}/src/index.ts`)).toMatch(/^export \* from '.\/components\/OrderStatus';?$/m);

  // 'Order: ' with colon and space occurs once in the source, so 'Order: {children}' becomes 'Your
  // order: {children}'. The old page can't satisfy the wait for 'Your order: shipped', so that
  // wait proves the update.
  const patch = { file: 'tsx', operations: [{ search: 'Order: ', replace: 'Your order: ' }] };
  model.script.push({ calls: [{ name: 'patch_component', input: { name: 'OrderStatus', patches: [patch] } }] });
  await ask('Address the customer');
  await preview.getByText('Your order: shipped').waitFor();
  // The commit may come after the component is already on show, hence the retries. %S prints the
  // ref by which git reached a commit, here the branch for all three, newest first, including the
  // one it grew from.
  await vi.waitFor(async () =>
    expect((await repository.run('log', '--format=%S: %s', 'component/orderstatus')).split('\n')).toEqual([
      'component/orderstatus: Update OrderStatus: Address the customer',
      'component/orderstatus: Create OrderStatus',
      'component/orderstatus: First',
    ]),
  );
  // The component's commits stay on its own branch; main keeps its single first commit.
  expect(await repository.run('rev-list', '--count', 'main')).toBe('1');
  // The last question holds the conversation of both requests. Each message is reduced to its role
  // and the first value of each block, which is the type, so 'assistant: text,tool_use,tool_use'
  // is one answer with two calls. Every tool_use has to be followed by as many tool_results.
  const conversation = model.questions.at(-1)?.body.messages as { role: string; content: object[] }[];
  expect(
    conversation.map(({ role, content }) => `${role}: ${content.map((block) => Object.values(block)[0])}`),
  ).toEqual([
    'user: text',
    'assistant: text,tool_use,tool_use',
    'user: tool_result,tool_result',
    'assistant: tool_use,tool_use',
    'user: tool_result,tool_result',
    'assistant: text',
    'user: text',
    'assistant: tool_use',
    'user: tool_result',
  ]);
}, 300_000);
