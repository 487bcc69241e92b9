/*
 * Runs the order store against files on disk, each test in a project of its own. Beside the
 * answers, the tests look at the files themselves, since the store keeps no orders in memory and
 * the file is what the next call reads. They cover emptied fields, calls made at once, failing
 * writes, damaged or foreign files, and the quick path that copies lists without parsing them.
 */
import { readFile, rm } from 'node:fs/promises';
import { expect, test } from 'vitest';
import type { WorkOrderEvent } from '../../common/project/work-orders.ts';
import { freshProject } from '../../e2e/harness/project.ts';
import {
  appendEvent,
  appendMessage,
  createWorkOrder,
  deleteWorkOrder,
  getWorkOrder,
  listWorkOrders,
  updateWorkOrder,
} from './order-store.ts';

const at = '2027-01-01T00:00:00.000Z';
const note = (text: string): WorkOrderEvent => ({ kind: 'note', text, at });

test('an order keeps what it is given and drops what is emptied', async () => {
  const { root } = await freshProject();
  expect(await listWorkOrders(root)).toEqual([]);
  // A blank title gets the default one, and a blank description is left out of the file
  // altogether.
  const { id } = await createWorkOrder(root, { title: ' ', description: '  ' });
  expect(await getWorkOrder(root, id)).toEqual({
    ...{ id, title: 'Untitled work order', status: 'open', messages: [], events: [] },
    ...{ createdAt: expect.stringMatching(/Z$/), updatedAt: expect.any(String) },
  });
  await updateWorkOrder(root, id, { title: ' Cards ', description: 'All', status: 'completed', platformId: 'react' });
  // Blank means two things here: the title stays “Cards”, as an order must have one, while an
  // empty description removes the old one.
  const changed = await updateWorkOrder(root, id, { title: ' ', description: '' });
  expect(changed).toMatchObject({ title: 'Cards', status: 'completed', platformId: 'react' });
  expect(changed).toEqual(expect.not.objectContaining({ description: expect.anything() }));
  const turn = { kind: 'turn_start', role: 'user', text: 'A card', at } as const;
  await appendEvent(root, id, { ...turn, provider: 'anthropic', model: 'large' });
  expect(await listWorkOrders(root)).toMatchObject([{ id, provider: 'anthropic', model: 'large' }]);
  // A turn sets provider and model together. This one names no model, so “large” must go rather
  // than stay beside a provider it doesn't belong to.
  await appendEvent(root, id, { ...turn, provider: 'own' } as never);
  const [summary] = await listWorkOrders(root);
  expect(summary).not.toHaveProperty('model');
  expect(summary).not.toHaveProperty('events');
});

test('appends at once all arrive, in their order, and a reader never meets a part', async () => {
  const project = await freshProject();
  const { id } = await createWorkOrder(project.root, { title: 'Cards' });
  const path = project.at(`.corvalen/work-orders/${id}.json`);
  const texts = Array.from({ length: 200 }, (_, index) => `${index}`);

  let isWriting = true;
  let reads = 0;
  // Reads the file over and over while the writes run. A half-written one would fail to parse, and
  // the error would surface where the reader is awaited.
  const reader = (async () => {
    while (isWriting) {
      JSON.parse(await readFile(path, 'utf8'));
      reads += 1;
    }
  })();
  // None of the calls waits for the one before. An append puts its change into a batch before it
  // first waits, so the order of the calls is the order in the file. The update takes the open
  // batch out of the map, so the last note can't join one from before the new title.
  const answers = await Promise.all([
    ...texts.map((text) => appendEvent(project.root, id, note(text))),
    appendMessage(project.root, id, { role: 'user', text: 'Hi', at }),
    updateWorkOrder(project.root, id, { title: 'Tiles' }),
    appendEvent(project.root, id, note('last')),
  ]);
  isWriting = false;
  await reader;

  const order = await getWorkOrder(project.root, id);
  expect(order?.events).toEqual([...texts, 'last'].map(note));
  expect(order).toMatchObject({ title: 'Tiles', messages: [{ text: 'Hi' }] });
  expect(answers.every((answer) => answer?.id === id)).toBe(true);
  // Without a single read the check for half-written files would have proved nothing.
  expect(reads).toBeGreaterThan(0);
  // No temporary file may stay beside the order.
  expect(await project.files('.corvalen')).toEqual([`work-orders/${id}.json`]);
});

test('nothing is recorded in an order that is deleted, however close the calls', async () => {
  const { root } = await freshProject();
  const { id } = await createWorkOrder(root, { title: 'Cards' });
  // The deletion also detaches the open batch. The late event thus opens another, which finds no
  // file and answers null instead of bringing the order back.
  const calls = [
    appendEvent(root, id, note('in time')),
    deleteWorkOrder(root, id),
    appendEvent(root, id, note('late')),
  ];
  expect(await Promise.all(calls)).toMatchObject([{ events: [note('in time')] }, true, null]);
  expect(await deleteWorkOrder(root, id)).toBe(false);
  expect(await listWorkOrders(root)).toEqual([]);
});

test('a failed write is its own call’s alone', async () => {
  const project = await freshProject();
  const { id } = await createWorkOrder(project.root, { title: 'Cards' });
  // A folder with something in it takes the name of the temporary file, so the write must fail
  // until it is removed.
  const obstacle = `.corvalen/work-orders/${id}.json.corvalen.tmp`;
  await project.lay({ [`${obstacle}/held`]: '' });
  await expect(appendEvent(project.root, id, note('lost'))).rejects.toThrow();
  await rm(project.at(obstacle), { recursive: true });
  // The failed batch must have left the map, or this call would share its error. The lost event
  // was added to a copy in memory, so it doesn't turn up here.
  expect(await appendEvent(project.root, id, note('kept'))).toMatchObject({ events: [note('kept')] });
});

test('a list passes over what is no order and names what is damaged, and an id leads nowhere else', async () => {
  const project = await freshProject();
  const { id } = await createWorkOrder(project.root, { title: 'Cards' });
  const order = await project.json(`.corvalen/work-orders/${id}.json`);
  // The id matches the path that leads from the orders' folder to this file, so the check of the
  // id's characters is what keeps it out of reach.
  const secret = { ...order, id: '../x' };
  await project.lay({
    '.corvalen/x.json': secret,
    '.corvalen/work-orders/a.b.json': { ...order, id: 'a.b' },
    '.corvalen/work-orders/broken.json': '{\n  "title": "Forms",\n<<<<<<< HEAD\n  "status": "open"\n}',
    '.corvalen/work-orders/null.json': 'null',
    [`.corvalen/work-orders/${id} (conflicted copy).json`]: order,
    [`.corvalen/work-orders/${id}.json.tmp`]: '{',
    '.corvalen/work-orders/twin.json': { ...order, id: 'twin' },
  });
  const before = await project.files('.corvalen');
  const listed = await listWorkOrders(project.root);
  // The twin counts because its id equals its file name. The conflicted copy has a name that can't
  // be an id, and “null” is sound JSON but no order, so neither is listed, not even as damaged.
  expect(listed.map((entry) => entry.id).sort()).toEqual([id, 'broken', 'twin'].sort());
  expect(listed.filter(({ fault }) => fault)).toMatchObject([
    { title: 'Forms', fault: expect.stringContaining('in line 3 of .corvalen/work-orders/broken.json') },
  ]);
  // The last one is a proper id with an unreadable file: it too answers null, and an append must
  // not replace what someone may still mend.
  for (const strange of ['../x', 'a.b', '..\\x', '', 'broken']) {
    expect(await getWorkOrder(project.root, strange)).toBeNull();
    expect(await appendEvent(project.root, strange, note('x'))).toBeNull();
  }
  expect(await deleteWorkOrder(project.root, '../x')).toBe(false);
  expect(await project.files('.corvalen')).toEqual(before);
  await appendEvent(project.root, 'twin', note('later'));
  // The twin was copied with the same time of change as the first order; the append renews it and
  // moves it to the top.
  expect((await listWorkOrders(project.root))[0]?.id).toBe('twin');
});

test('a file reads the same whether its lists were passed over or not', async () => {
  const project = await freshProject();
  const { id } = await createWorkOrder(project.root, { title: 'Cards' });
  const path = `.corvalen/work-orders/${id}.json`;
  // Texts that could mislead a search for the lists: characters of several bytes, look-alikes of a
  // list's start and end, and patterns that a text replacement would expand. As JSON escapes line
  // breaks, none of them can form a line of the order's own.
  const texts = ['Größe – 日本', '], "events": [', 'one\n  ]\n}', '$& $1', '\n  "events": []'];
  const tricky = (text: string): WorkOrderEvent => ({
    ...{ kind: 'tool_result', id: '1', name: 'read', result: text, isError: false, at },
    input: { events: [], messages: [{ text }] },
  });
  for (const text of texts) {
    // The brief answer has no events although the event was written, as the reading of the file
    // below shows.
    expect(await appendEvent(project.root, id, tricky(text), true)).toMatchObject({ title: 'Cards', events: [] });
    await appendMessage(project.root, id, { role: 'user', text, at });
    const order = await project.json(path);
    expect(await project.text(path)).toBe(`${JSON.stringify(order, null, 2)}\n`);
  }
  // As another program may have laid it out.
  const order = await project.json(path);
  await project.lay({ [path]: order });
  expect(await appendEvent(project.root, id, note('last'))).toEqual({
    ...order,
    events: [...texts.map(tricky), note('last')],
    updatedAt: expect.any(String),
  });
});
