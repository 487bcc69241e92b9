/** A file for each work order, in the project. Nothing is kept in memory: others may edit or delete the files. */
import { randomUUID } from 'node:crypto';
import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import {
  type NewWorkOrder,
  summarizeWorkOrder,
  type WorkOrder,
  type WorkOrderEvent,
  type WorkOrderMessage,
  type WorkOrderPatch,
  type WorkOrderSummary,
} from '../../common/project/work-orders.ts';
import { jsonMistakeLine, jsonRecord } from '../../common/text/json-text.ts';
import { inParallel } from '../../common/values/in-parallel.ts';
import { inTurn, updateBytes } from '../files/atomic-file.ts';
import { passOver } from '../files/expected-failure.ts';
import { rm } from '../files/held-files.ts';
import { writeJson } from '../files/json-file.ts';
import { portableRelative } from '../files/portable-path.ts';
import { formatOrder, openOrder, parseOrder } from './order-text.ts';

/** May add to the order's lists; what they hold already it may not have before it. */
type Change = (order: WorkOrder) => void;

const ENDING = '.json';
const FILES_AT_ONCE = 16;

/** Last changed first. One whose file is damaged is named with its mistake. */
export async function listWorkOrders(projectRoot: string): Promise<WorkOrderSummary[]> {
  const names = (await readdir(ordersFolder(projectRoot)).catch(passOver('ENOENT'))) ?? [];
  const ids = names.filter((name) => name.endsWith(ENDING)).map((name) => name.slice(0, -ENDING.length));
  const orders = await inParallel(FILES_AT_ONCE, ids, async (id) => {
    if (!isOrderId(id)) return null;
    const bytes = await readOrder(projectRoot, id);
    const opened = openOrder(id, bytes);
    return opened ? summarizeWorkOrder(opened.order) : damagedOrder(projectRoot, id, bytes);
  });
  return orders.filter((order) => order !== null).sort((one, other) => (one.updatedAt < other.updatedAt ? 1 : -1));
}

/** Null for a file that is gone, and for one that holds another order: sync programs leave copies. */
async function damagedOrder(projectRoot: string, id: string, bytes: Buffer | null): Promise<WorkOrderSummary | null> {
  const path = orderPath(projectRoot, id);
  const changedAt = (await stat(path).catch(() => null))?.mtime.toISOString();
  if (!bytes || !changedAt) return null;
  const text = String(bytes);
  const line = jsonMistakeLine(text);
  if (line === null && jsonRecord(text)?.id !== id) return null;
  const file = portableRelative(projectRoot, path);
  const mistake =
    line === null ? `${file} lacks a part that every order has` : `there is a mistake in line ${line} of ${file}`;
  return {
    id,
    title: /^ {2}"title": "([^"\\]+)"/m.exec(text)?.[1] ?? `${id}${ENDING}`,
    status: 'open',
    createdAt: changedAt,
    updatedAt: changedAt,
    fault: `This work order can’t be read: ${mistake}. Mend it there, or delete the file.`,
  };
}

export async function getWorkOrder(projectRoot: string, id: string): Promise<WorkOrder | null> {
  return isOrderId(id) ? parseOrder(id, await readOrder(projectRoot, id)) : null;
}

function readOrder(projectRoot: string, id: string): Promise<Buffer | null> {
  return readFile(orderPath(projectRoot, id)).catch(() => null);
}

export async function createWorkOrder(projectRoot: string, wanted: NewWorkOrder): Promise<WorkOrder> {
  const now = new Date().toISOString();
  const description = wanted.description?.trim();
  const order: WorkOrder = {
    id: randomUUID(),
    title: wanted.title?.trim() || 'Untitled work order',
    ...(description && { description }),
    status: 'open',
    createdAt: now,
    updatedAt: now,
    ...(wanted.externalRef && { externalRef: wanted.externalRef }),
    messages: [],
    events: [],
  };
  await writeJson(orderPath(projectRoot, order.id), order);
  return order;
}

/** Null when there is no such order, as for the appends. */
export async function updateWorkOrder(
  projectRoot: string,
  id: string,
  patch: WorkOrderPatch,
): Promise<WorkOrder | null> {
  if (!isOrderId(id)) return null;
  const path = orderPath(projectRoot, id);
  // What is appended after this call comes after its change.
  waiting.delete(path);
  const written = await rewrite(path, id, (order) => {
    const { title, status, externalRef, artifactKind } = patch;
    if (title?.trim()) order.title = title.trim();
    if (status !== undefined) order.status = status;
    if (externalRef !== undefined) order.externalRef = externalRef;
    if (artifactKind !== undefined) order.artifactKind = artifactKind;
    for (const name of ['description', 'artifactName', 'componentName', 'platformId', 'provider', 'model'] as const) {
      if (patch[name] !== undefined) order[name] = patch[name] || undefined;
    }
  });
  return written && parseOrder(id, written.bytes);
}

/** False when nothing was removed, whatever the reason. */
export async function deleteWorkOrder(projectRoot: string, id: string): Promise<boolean> {
  if (!isOrderId(id)) return false;
  const path = orderPath(projectRoot, id);
  waiting.delete(path);
  return inTurn(path, () =>
    rm(path).then(
      () => true,
      () => false,
    ),
  );
}

/** A `brief` answer leaves out what was said and done, as for a message. */
export function appendEvent(
  projectRoot: string,
  id: string,
  event: WorkOrderEvent,
  brief = false,
): Promise<WorkOrder | null> {
  return append(projectRoot, id, brief, (order) => {
    order.events.push(event);
    if (event.kind === 'turn_start') Object.assign(order, { provider: event.provider, model: event.model });
  });
}

export function appendMessage(
  projectRoot: string,
  id: string,
  message: WorkOrderMessage,
  brief = false,
): Promise<WorkOrder | null> {
  return append(projectRoot, id, brief, (order) => {
    order.messages.push(message);
  });
}

interface Written {
  bytes: Buffer;
  /** Without its messages and events. */
  brief: WorkOrder;
}

/** What joins the next write of an order. */
interface Batch {
  changes: Change[];
  written: Promise<Written | null>;
}
const waiting = new Map<string, Batch>();

/** Each write takes the whole order, which a long run makes large: what comes while one is under way shares the next. */
async function append(projectRoot: string, id: string, brief: boolean, change: Change): Promise<WorkOrder | null> {
  if (!isOrderId(id)) return null;
  const path = orderPath(projectRoot, id);
  const batch = waiting.get(path) ?? openBatch(path, id);
  batch.changes.push(change);
  const written = await batch.written;
  return written && (brief ? written.brief : parseOrder(id, written.bytes));
}

function openBatch(path: string, id: string): Batch {
  const changes: Change[] = [];
  const close = () => {
    if (waiting.get(path)?.changes === changes) waiting.delete(path);
  };
  const written = rewrite(path, id, (order) => {
    close();
    for (const change of changes) change(order);
  }).finally(close);
  const batch = { changes, written };
  waiting.set(path, batch);
  return batch;
}

async function rewrite(path: string, id: string, change: Change): Promise<Written | null> {
  let written: Written | null = null;
  await updateBytes(path, (current) => {
    const opened = openOrder(id, current);
    if (!opened) return null;
    change(opened.order);
    opened.order.updatedAt = new Date().toISOString();
    const bytes = formatOrder(opened);
    written = { bytes, brief: { ...opened.order, messages: [], events: [] } };
    return bytes;
  });
  return written;
}

function isOrderId(id: string): boolean {
  return /^[A-Za-z0-9-]+$/.test(id);
}

function orderPath(projectRoot: string, id: string): string {
  return join(ordersFolder(projectRoot), id + ENDING);
}

function ordersFolder(projectRoot: string): string {
  return join(projectRoot, '.corvalen', 'work-orders');
}
