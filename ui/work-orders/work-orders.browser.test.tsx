/*
 * Tests the work orders page in a real browser, together with the recording state behind it. A map
 * stands in for the disk and a set of answers for the desktop side, so a test can change what is
 * stored or make a single call fail. Most tests set the stored ids first, since these are read at
 * the start, then open the page, act through the visible controls and check the page, the map and
 * localStorage. Each stops following at its end, so that no subscription reaches into the next
 * test.
 */
import '../shell/theme.css';
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import {
  summarizeWorkOrder,
  type WorkOrder,
  type WorkOrderEvent,
  type WorkOrderPatch,
} from '../../common/project/work-orders.ts';
import { type Answers, standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { WorkOrdersPage as PageWithState } from '../shell/pages/work-orders-page.tsx';
import { settings } from '../workspace/settings.ts';
import { auditEventSummary, countToolCalls } from './page/audit-summary.ts';
import { workOrderTimeAgo } from './page/order-texts.ts';
import { ACTIVE_WORK_ORDER_KEY, BOUND_WORK_ORDER_KEY } from './stored-id.ts';
import {
  beginRecord,
  createOrder,
  endRecord,
  followWorkOrders,
  recordEvent,
  recordedOrderId,
  updateOrder,
  workOrders,
} from './work-orders.ts';

const at = '2027-01-01T10:00:00.000Z';
/**
 * The later spread wins, so `more` can replace any default, including the empty messages and
 * events.
 */
const orderOf = (id: string, more: Partial<WorkOrder> = {}): WorkOrder => ({
  ...{ id, title: `Order ${id}`, status: 'open', createdAt: at, updatedAt: at, messages: [], events: [] },
  ...more,
});

/** What is on disk. */
let disk: Map<string, WorkOrder>;
/**
 * Tests replace single entries of this object after it has been handed to `standInDesktop`, to
 * change an answer midway.
 */
let answers: Answers;
const patches: WorkOrderPatch[] = [];

beforeEach(() => {
  document.documentElement.dataset.surface = 'inverse';
  localStorage.clear();
  // The array is a constant shared by all tests, so it is emptied in place.
  patches.length = 0;
  disk = new Map([orderOf('a'), orderOf('b', { artifactName: 'Card' })].map((order) => [order.id, order]));
  let time = 0;
  // Stores a new object instead of changing the old one, and moves `updatedAt` on by one
  // millisecond per change, so every version is later than the one before. An unknown id gives
  // null.
  const change = (id: string, more: (order: WorkOrder) => Partial<WorkOrder>) => {
    const order = disk.get(id);
    if (!order) return null;
    time += 1;
    disk.set(id, { ...order, ...more(order), updatedAt: new Date(Date.parse(at) + time).toISOString() });
    return disk.get(id);
  };
  answers = {
    listWorkOrders: () => [...disk.values()].map(summarizeWorkOrder),
    getWorkOrder: ({ id }: { id: string }) => disk.get(id) ?? null,
    createWorkOrder: ({ title }: { title: string }) => {
      disk.set('new', orderOf('new', { title }));
      return disk.get('new');
    },
    updateWorkOrder: ({ id, patch }: { id: string; patch: WorkOrderPatch }) => {
      patches.push(patch);
      return change(id, () => patch);
    },
    deleteWorkOrder: ({ id }: { id: string }) => ({ ok: disk.delete(id) }),
    appendWorkOrderEvent: ({ id, event }: { id: string; event: WorkOrderEvent }) => {
      const order = change(id, ({ events }) => ({ events: [...events, event] }));
      // The answer comes without the log. An event that shows up on the page therefore can't have
      // been taken from this reply.
      return order && { ...order, events: [] };
    },
    // Without a `savedTo` the export counts as canceled, which is the default for these tests.
    exportWorkOrderAudit: () => ({ content: '', format: 'markdown', savedTo: null }),
  };
  standInDesktop(answers);
  settings.set({ workOrdersEnabled: true });
});

async function open() {
  const stop = followWorkOrders();
  const { host } = mount(
    <main style={{ display: 'flex', height: 800, width: 1200 }}>
      <PageWithState />
    </main>,
  );
  // The list is read asynchronously; acting earlier would test the loading state instead.
  await vi.waitFor(() => expect(workOrders.get().isRead).toBe(true));
  return { host, stop };
}

const button = (name: string | RegExp) => page.getByRole('button', { name });
/**
 * Active id first, bound id second, as in all the pairs compared below.
 */
const stored = () => [localStorage.getItem(ACTIVE_WORK_ORDER_KEY), localStorage.getItem(BOUND_WORK_ORDER_KEY)];

test('a new order is shown and recorded in, and what is recorded appears', async () => {
  const { stop } = await open();
  // The spaces around the title must be gone in the heading, and creating must both select and
  // bind the order.
  await page.getByRole('textbox', { name: 'New work order title' }).fill(' Cards ');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('heading', { name: 'Cards' })).toBeVisible();
  expect(stored()).toEqual(['new', 'new']);
  expect(await accessibilityFaults(document.body)).toEqual([]);

  const description = page.getByRole('textbox', { name: /Description/ });
  await description.fill('Being typed');
  // The event changes the order while the description is being typed. The new tool badge proves
  // that the change arrived, and the text box must still hold the unsaved text.
  recordEvent(beginRecord(), { kind: 'tool_use', id: '1', name: 'write_file', at });
  await expect.element(page.getByText('write_file ×1')).toBeVisible();
  await expect.element(description).toHaveValue('Being typed');
  await button('Save changes').click();
  // Disabled again means that the sent edit was dropped after saving. The patch below holds the
  // description alone, as no other field was touched.
  await expect.element(button('Save changes')).toBeDisabled();
  expect(patches).toEqual([{ description: 'Being typed' }]);
  stop();
});

test('what was bound is bound again, unless it is gone', async () => {
  localStorage.setItem(ACTIVE_WORK_ORDER_KEY, 'b');
  // No order has this id, so opening must clear the binding while the valid active id stays.
  localStorage.setItem(BOUND_WORK_ORDER_KEY, 'gone');
  const { stop } = await open();
  await expect.element(button('Resume')).toBeVisible();
  expect(stored()).toEqual(['b', null]);
  expect(recordedOrderId()).toBeNull();
  await button('Use this order').click();
  expect(recordedOrderId()).toBe('b');

  // Turning the feature off stops recording and empties the list but leaves the stored ids, so the
  // choice isn't lost.
  settings.set({ workOrdersEnabled: false });
  expect([recordedOrderId(), workOrders.get().orders]).toEqual([null, []]);
  expect(stored()).toEqual(['b', 'b']);
  stop();
});

test('a run stays in the order where it began, and one that is made while the list loads stays in the list', async () => {
  localStorage.setItem(BOUND_WORK_ORDER_KEY, 'a');
  // Kept pending by hand, so that a run can begin and an order can be created before the list
  // arrives.
  const list = Promise.withResolvers<unknown>();
  answers.listWorkOrders = () => list.promise;
  const stop = followWorkOrders();
  mount(<PageWithState />);
  const run = beginRecord();
  // Taken before the new order exists. When this outdated list arrives it must not push `Cards`
  // out, and the run must still belong to `a`.
  const before = [...disk.values()].map(summarizeWorkOrder);
  await createOrder({ title: 'Cards' });
  list.resolve(before);
  await expect.element(button(/^Cards.*Next run/)).toBeVisible();
  await expect.element(button(/^Order a.*Recording/)).toBeVisible();
  expect(stored()).toEqual(['new', 'new']);

  const note: WorkOrderEvent = { kind: 'note', text: 'On', at };
  recordEvent(run, note);
  await vi.waitFor(() => expect(disk.get('a')?.events).toEqual([note]));
  // Whoever wants no recording gets none.
  await button(/Freestyle/).click();
  // Neither the old run nor a new one may write after the change to freestyle, so the disk must
  // still hold just the first note.
  recordEvent(run, note);
  recordEvent(beginRecord(), note);
  expect([...disk.values()].flatMap(({ events }) => events)).toEqual([note]);
  stop();
});

test('what follows a completed order is none of its own, but the run under way is', async () => {
  localStorage.setItem(BOUND_WORK_ORDER_KEY, 'a');
  const { stop } = await open();
  const run = beginRecord();
  // Completing the order ends its binding only when the run does: the note still arrives, and
  // `endRecord` then clears both the recorded id and the stored one.
  await updateOrder('a', { status: 'completed' });
  recordEvent(run, { kind: 'note', text: 'On', at });
  await vi.waitFor(() => expect(disk.get('a')?.events).toHaveLength(1));
  expect(recordedOrderId()).toBe('a');
  endRecord();
  expect([recordedOrderId(), stored()[1]]).toEqual([null, null]);

  // Whoever goes on with it all the same records.
  await button(/Order a/).click();
  await button('Use this order').click();
  // Binding an order that is already completed is allowed and outlasts a run. It takes a fresh
  // change to completed, here by way of open, to release it.
  beginRecord();
  endRecord();
  expect(recordedOrderId()).toBe('a');
  await updateOrder('a', { status: 'open' });
  await updateOrder('a', { status: 'completed' });
  expect(recordedOrderId()).toBeNull();
  stop();
});

test('a damaged order is named with its mistake, and nothing is recorded in it', async () => {
  localStorage.setItem(BOUND_WORK_ORDER_KEY, 'a');
  const fault = 'There is a mistake in line 3 of a.json.';
  // Only the list reports the fault. That alone must keep the bound order from being recorded in.
  answers.listWorkOrders = () => [...disk.values()].map((order) => ({ ...summarizeWorkOrder(order), fault }));
  const { getWorkOrder } = answers;
  answers.getWorkOrder = () => null;
  const { stop } = await open();
  expect(recordedOrderId()).toBeNull();
  await button(/Order a.*Damaged/).click();
  await expect.element(page.getByText(fault)).toBeVisible();
  answers.getWorkOrder = getWorkOrder as never;
  await button('Retry').click();
  // The list would still answer with the fault, so the status in the row has to come from the
  // order that Retry has read.
  await expect.element(button(/Order a.*Open/)).toBeVisible();
  stop();
});

test('deleting leads back to freestyle, and a delete that failed is no success', async () => {
  localStorage.setItem(ACTIVE_WORK_ORDER_KEY, 'a');
  localStorage.setItem(BOUND_WORK_ORDER_KEY, 'a');
  const { stop } = await open();
  const remove = async () => {
    await button('Delete work order').click();
    // The anchors matter: without them the pattern would also match the bin button, whose name is
    // "Delete work order".
    await button(/^Delete$/).click();
  };
  const { deleteWorkOrder } = answers;
  answers.deleteWorkOrder = () => ({ ok: false });
  await remove();
  await expect.element(page.getByText(/could not be deleted/)).toBeVisible();
  // A refused delete must leave the order both selected and bound.
  expect(stored()).toEqual(['a', 'a']);

  answers.deleteWorkOrder = deleteWorkOrder as never;
  await remove();
  await expect.element(page.getByText('Pick or create a work order')).toBeVisible();
  await expect.element(page.getByText('No order — nothing is being recorded')).toBeVisible();
  expect(stored()).toEqual([null, null]);
  stop();
});

test('an order that is deleted on disk is no longer recorded in', async () => {
  localStorage.setItem(BOUND_WORK_ORDER_KEY, 'a');
  const { stop } = await open();
  // Removed behind the page's back, so the row is still there to click. Reading the order finds
  // nothing, and that must end the binding.
  disk.delete('a');
  await button(/Order a/).click();
  await expect.element(page.getByText(/not found on disk/)).toBeVisible();
  await vi.waitFor(() => expect(recordedOrderId()).toBeNull());
  stop();
});

test('a dialog that is closed saves nothing, and says so', async () => {
  const { stop } = await open();
  await button(/Order a/).click();
  await button('Export MD').click();
  await expect.element(page.getByText('Export canceled.')).toBeVisible();
  answers.exportWorkOrderAudit = () => ({ content: '', format: 'json', savedTo: '/tmp/audit.json' });
  await button('Export JSON').click();
  await expect.element(page.getByText('Exported JSON to /tmp/audit.json')).toBeVisible();
  // A rejected export has to show its own reason, unlike the canceled one above, which is no
  // error.
  answers.exportWorkOrderAudit = () => Promise.reject(new Error('Read-only folder'));
  await button('Export MD').click();
  await expect.element(page.getByText('Read-only folder')).toBeVisible();
  stop();
});

test('a thousand orders and twenty thousand events are there at once', async () => {
  const events = Array.from({ length: 20_000 }, (_, index): WorkOrderEvent => ({ kind: 'note', text: `${index}`, at }));
  for (let index = 0; index < 1000; index += 1) disk.set(`o${index}`, orderOf(`o${index}`));
  disk.set('a', orderOf('a', { events }));
  const { host, stop } = await open();
  await button(/Order a/).click();
  await expect.element(page.getByText('Audit log (20000 events)')).toBeVisible();
  // There are 1002 orders and 20,000 events, so a limit of 1000 elements for the whole page holds
  // only if rows out of view aren't drawn.
  expect(host.querySelectorAll('*').length).toBeLessThan(1000);
  const log = page.getByRole('list', { name: 'Audit log' }).element();
  // Jumping to the end must bring the last event, numbered 19999 as counting starts at 0, into the
  // page.
  log.scrollTop = log.scrollHeight;
  await expect.element(page.getByText('19999')).toBeVisible();
  stop();
});

test.each<[seconds: number, text: string]>([
  [-60, 'just now'],
  [20, 'just now'],
  [40, '1m ago'],
  [90 * 60, '2h ago'],
  [36 * 3600, '2d ago'],
])('%i seconds ago is %s', (seconds, text) => {
  // Passes a fixed `now`, so the result doesn't hang on the clock. The first row lies a minute in
  // the future, the others test rounding: 20 seconds go down to 0 minutes, 40 go up to 1.
  expect(workOrderTimeAgo(at, Date.parse(at) + seconds * 1000)).toBe(text);
});

test('the log in single lines', () => {
  const use = (name: string): WorkOrderEvent => ({ kind: 'tool_use', id: '1', name, at });
  // `write` and `list` both occur twice, and `write` comes first because it was called first;
  // `read` was called before both but has the lower count.
  expect(countToolCalls(['read', 'write', 'list', 'write', 'list'].map(use))).toEqual([
    ['write', 2],
    ['list', 2],
    ['read', 1],
  ]);
  // The text is one character over the limit of 200, so it is cut and gets an ellipsis. For the
  // usage, 1000 + 30 + 5 gives 1,035 tokens, and 30 output tokens in 4 seconds give 7.5 per
  // second.
  const lines: WorkOrderEvent[] = [
    { kind: 'turn_start', role: 'user', text: 'x'.repeat(201), imageCount: 1, provider: 'own', model: 'large', at },
    { kind: 'usage', inputTokens: 1000, outputTokens: 30, cacheReadInputTokens: 5, durationMs: 4000, at },
    { kind: 'tool_result', id: '1', name: 'read', result: 'no', isError: true, at },
  ];
  expect(lines.map(auditEventSummary)).toEqual([
    `own/large — ${'x'.repeat(200)}… (+1 img)`,
    '1,035 tokens · 7.5 tok/s · 4.0s · 5 cached',
    'read · ERROR — no',
  ]);
});
