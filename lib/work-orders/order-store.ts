/** A file for each work order, in the project. Nothing is kept in memory: others may edit or delete the files. */
import { randomUUID } from 'node:crypto';
import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { inParallel } from '../../common/in-parallel.ts';
import { isRecord } from '../../common/records.ts';
import {
  type NewWorkOrder,
  summarizeWorkOrder,
  type WorkOrder,
  type WorkOrderEvent,
  type WorkOrderMessage,
  type WorkOrderPatch,
  type WorkOrderSummary,
} from '../../common/work-orders.ts';
import { inTurn, updateFile } from '../files/atomic-file.ts';
import { formatJson, writeJson } from '../files/json-file.ts';

type Change = (order: WorkOrder) => void;

const ENDING = '.json';
const FILES_AT_ONCE = 16;

/** Last changed first. A file that holds no order is passed over. */
export async function listWorkOrders(projectRoot: string): Promise<WorkOrderSummary[]> {
  const names = await readdir(ordersFolder(projectRoot)).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return [];
    throw error;
  });
  const ids = names.filter((name) => name.endsWith(ENDING)).map((name) => name.slice(0, -ENDING.length));
  const orders = await inParallel(FILES_AT_ONCE, ids, async (id) => {
    const order = await getWorkOrder(projectRoot, id);
    return order && summarizeWorkOrder(order);
  });
  return orders.filter((order) => order !== null).sort((one, other) => (one.updatedAt < other.updatedAt ? 1 : -1));
}

export async function getWorkOrder(projectRoot: string, id: string): Promise<WorkOrder | null> {
  if (!isOrderId(id)) return null;
  return parseOrder(id, await readFile(orderPath(projectRoot, id), 'utf8').catch(() => null));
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
export function updateWorkOrder(projectRoot: string, id: string, patch: WorkOrderPatch): Promise<WorkOrder | null> {
  return changeOrder(projectRoot, id, (order) => {
    const { title, status, externalRef, artifactKind } = patch;
    if (title?.trim()) order.title = title.trim();
    if (status !== undefined) order.status = status;
    if (externalRef !== undefined) order.externalRef = externalRef;
    if (artifactKind !== undefined) order.artifactKind = artifactKind;
    for (const name of ['description', 'artifactName', 'componentName', 'platformId', 'provider', 'model'] as const) {
      if (patch[name] !== undefined) order[name] = patch[name] || undefined;
    }
  });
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

export function appendEvent(projectRoot: string, id: string, event: WorkOrderEvent): Promise<WorkOrder | null> {
  return append(projectRoot, id, (order) => {
    order.events.push(event);
    if (event.kind === 'turn_start') Object.assign(order, { provider: event.provider, model: event.model });
  });
}

export function appendMessage(projectRoot: string, id: string, message: WorkOrderMessage): Promise<WorkOrder | null> {
  return append(projectRoot, id, (order) => {
    order.messages.push(message);
  });
}

/** What joins the next write of an order. */
interface Batch {
  changes: Change[];
  written: Promise<WorkOrder | null>;
}
const waiting = new Map<string, Batch>();

/** Each write takes the whole order, which a long run makes large: what comes while one is under way shares the next. */
async function append(projectRoot: string, id: string, change: Change): Promise<WorkOrder | null> {
  if (!isOrderId(id)) return null;
  const path = orderPath(projectRoot, id);
  const open = waiting.get(path);
  if (open) {
    open.changes.push(change);
    return open.written;
  }
  const changes = [change];
  const close = () => {
    if (waiting.get(path)?.changes === changes) waiting.delete(path);
  };
  const written = rewrite(path, id, (order) => {
    close();
    for (const each of changes) each(order);
  }).finally(close);
  waiting.set(path, { changes, written });
  return written;
}

async function changeOrder(projectRoot: string, id: string, change: Change): Promise<WorkOrder | null> {
  if (!isOrderId(id)) return null;
  const path = orderPath(projectRoot, id);
  // What is appended after this call comes after its change.
  waiting.delete(path);
  return rewrite(path, id, change);
}

async function rewrite(path: string, id: string, change: Change): Promise<WorkOrder | null> {
  let order: WorkOrder | null = null;
  await updateFile(path, (text) => {
    order = parseOrder(id, text);
    if (!order) return null;
    change(order);
    order.updatedAt = new Date().toISOString();
    return formatJson(order);
  });
  return order;
}

function parseOrder(id: string, text: string | null): WorkOrder | null {
  try {
    const order: unknown = JSON.parse(text ?? '');
    const isOrder =
      isRecord(order) &&
      // A copy that a sync program left beside the order is not a second one.
      order.id === id &&
      [order.title, order.status, order.createdAt, order.updatedAt].every((value) => typeof value === 'string') &&
      Array.isArray(order.messages) &&
      Array.isArray(order.events);
    return isOrder ? (order as unknown as WorkOrder) : null;
  } catch {
    return null;
  }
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
