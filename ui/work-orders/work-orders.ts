/**
 * The project's work orders: the list, the one that is looked at, and the one that the agent's runs are recorded in.
 */

import {
  type AuditExport,
  type AuditFormat,
  type NewWorkOrder,
  summarizeWorkOrder,
  type WorkOrder,
  type WorkOrderArtifact,
  type WorkOrderEvent,
  type WorkOrderMessage,
  type WorkOrderPatch,
  type WorkOrderSummary,
} from '../../common/project/work-orders.ts';
import { failureText } from '../../common/text/failure-text.ts';
import * as bridge from '../bridge/work-orders.ts';
import { createStore, createTurns } from '../store/store.ts';
import { settings } from '../workspace/settings.ts';
import { ACTIVE_WORK_ORDER_KEY, BOUND_WORK_ORDER_KEY, readStoredId, writeStoredId } from './stored-id.ts';

/**
 * A run belongs to the order that was bound when it began, whichever is picked meanwhile. Detaching ends the recording.
 */
export interface RecordedRun {
  /** Null when nothing is recorded. */
  readonly orderId: string | null;
}

const NONE = {
  /** Last changed first. */
  orders: [] as WorkOrderSummary[],
  /** What is shown of the active one; null until it is read. */
  activeOrder: null as WorkOrder | null,
  activeOrderId: null as string | null,
  /** Null in freestyle mode: nothing is recorded. */
  boundOrderId: null as string | null,
  /** Where the run under way is recorded. Null while there is none. */
  run: null as RecordedRun | null,
  /** The list was read, and with it which order is bound. */
  isRead: false,
  loading: false,
  error: null as string | null,
};
export const workOrders = createStore(NONE);

const isEnabled = () => settings.get().workOrdersEnabled;
const startTurn = createTurns();
const orderTurn = createTurns();

/** Begins and ends with the setting. Answers how to end that. */
export function followWorkOrders(): () => void {
  let wasEnabled = false;
  const follow = () => {
    if (isEnabled() === wasEnabled) return;
    wasEnabled = isEnabled();
    if (wasEnabled) void start();
    else stop();
  };
  follow();
  const unsubscribe = settings.subscribe(follow);
  return () => {
    unsubscribe();
    stop();
  };
}

async function start(): Promise<void> {
  const isCurrent = startTurn();
  workOrders.set({ loading: true });
  try {
    const orders = await readList();
    if (!isCurrent()) return;
    const known = (key: string) => {
      const id = readStoredId(key);
      if (orders.some((order) => order.id === id && !(order.fault && key === BOUND_WORK_ORDER_KEY))) return id;
      writeStoredId(key, null);
      return null;
    };
    const activeOrderId = known(ACTIVE_WORK_ORDER_KEY);
    workOrders.set({ orders, activeOrderId, boundOrderId: known(BOUND_WORK_ORDER_KEY), isRead: true, loading: false });
    if (activeOrderId) await loadOrder(activeOrderId);
  } catch (reason) {
    if (isCurrent()) workOrders.set({ error: failureText(reason), isRead: true, loading: false });
  }
}

function stop(): void {
  startTurn();
  orderTurn();
  workOrders.set(NONE);
}

export async function refreshList(): Promise<void> {
  if (!isEnabled()) return;
  const isCurrent = startTurn();
  workOrders.set({ loading: true, error: null });
  try {
    const orders = await readList();
    if (isCurrent()) takeList(orders);
  } catch (reason) {
    if (isCurrent()) workOrders.set({ error: failureText(reason) });
  }
  if (isCurrent()) workOrders.set({ loading: false });
}

/** What was made, changed or deleted here while a list was being read; null for what is gone. */
type ChangedOrders = Map<string, WorkOrderSummary | null>;
const listsBeingRead = new Set<ChangedOrders>();

async function readList(): Promise<WorkOrderSummary[]> {
  const changed: ChangedOrders = new Map();
  listsBeingRead.add(changed);
  try {
    const orders = (await bridge.listWorkOrders()).filter(({ id }) => !changed.has(id));
    return lastChangedFirst([...orders, ...[...changed.values()].filter((order) => order !== null)]);
  } finally {
    listsBeingRead.delete(changed);
  }
}

const lastChangedFirst = (orders: WorkOrderSummary[]) =>
  orders.sort((one, other) => Number(one.updatedAt < other.updatedAt) - Number(one.updatedAt > other.updatedAt));

function takeList(orders: WorkOrderSummary[]): void {
  const { orders: before, boundOrderId } = workOrders.get();
  if (before.length > 0 && orders.length === 0) {
    console.warn(`[work-orders] list went from ${before.length} to 0 — check project root / disk state`);
  }
  workOrders.set({ orders });
  // The project's folder may be the cause of an empty list.
  if (boundOrderId && orders.length > 0 && !orders.some(({ id, fault }) => id === boundOrderId && !fault))
    bindOrder(null);
}

export async function selectOrder(id: string | null): Promise<void> {
  if (!isEnabled()) return;
  writeStoredId(ACTIVE_WORK_ORDER_KEY, id);
  workOrders.set({ activeOrderId: id, activeOrder: null, error: null });
  if (id) await loadOrder(id);
  else orderTurn();
}

export async function retryActive(): Promise<void> {
  const { activeOrderId } = workOrders.get();
  if (activeOrderId) await loadOrder(activeOrderId);
}

async function loadOrder(id: string): Promise<void> {
  const isNewest = orderTurn();
  workOrders.set({ loading: true, error: null });
  try {
    const order = await bridge.getWorkOrder(id);
    if (!isNewest()) return;
    workOrders.set({ activeOrder: order });
    const faultIn = (orders: WorkOrderSummary[]) => orders.find((one) => one.id === id)?.fault;
    if (order) {
      // Somebody has mended its file.
      if (faultIn(workOrders.get().orders)) takeOrder(order);
    } else {
      console.warn('[work-orders] getWorkOrder returned null for id', id);
      const lost = 'Work order not found on disk. It may have been deleted or moved.';
      workOrders.set({ error: faultIn(workOrders.get().orders) ?? lost });
      void readList().then((orders) => {
        if (orders.length === 0 || !isEnabled()) return;
        takeList(orders);
        if (isNewest()) workOrders.set({ error: faultIn(orders) ?? lost });
      }, ignore);
    }
  } catch (reason) {
    if (isNewest()) workOrders.set({ error: failureText(reason) });
  }
  if (isNewest()) workOrders.set({ loading: false });
}

export function bindOrder(id: string | null): void {
  writeStoredId(BOUND_WORK_ORDER_KEY, id);
  workOrders.set({ boundOrderId: id });
  if (id === null) detachRun();
}

/** The new order is shown, and recorded in, at once. */
export async function createOrder(wanted: NewWorkOrder): Promise<WorkOrder | null> {
  if (!isEnabled()) return null;
  workOrders.set({ error: null });
  try {
    const order = await bridge.createWorkOrder(wanted);
    takeOrder(order);
    orderTurn();
    writeStoredId(ACTIVE_WORK_ORDER_KEY, order.id);
    workOrders.set({ activeOrder: order, activeOrderId: order.id, loading: false });
    bindOrder(order.id);
    return order;
  } catch (reason) {
    workOrders.set({ error: failureText(reason) });
    return null;
  }
}

export async function updateOrder(id: string, patch: WorkOrderPatch): Promise<WorkOrder | null> {
  if (!isEnabled()) return null;
  workOrders.set({ error: null });
  const before = workOrders.get().orders.find((order) => order.id === id)?.status;
  try {
    const order = await bridge.updateWorkOrder(id, patch);
    if (order) {
      takeOrder(order);
      if (order.status !== before) followStatus(order);
      if (workOrders.get().activeOrderId === id) workOrders.set({ activeOrder: order });
    } else if (workOrders.get().activeOrderId === id) {
      await loadOrder(id);
    }
    return order;
  } catch (reason) {
    workOrders.set({ error: failureText(reason) });
    return null;
  }
}

export async function removeOrder(id: string): Promise<boolean> {
  if (!isEnabled()) return false;
  workOrders.set({ error: null });
  try {
    const { ok } = await bridge.deleteWorkOrder(id);
    // It answers no reason: an order that somebody else has deleted already is gone as well.
    if (!ok && (await readList()).some((order) => order.id === id)) {
      throw new Error(
        'The work order could not be deleted. Check that you may change the files in .corvalen/work-orders/.',
      );
    }
    forget(id);
    return true;
  } catch (reason) {
    workOrders.set({ error: failureText(reason) });
    return false;
  }
}

export function exportAudit(
  id: string,
  { save = true, format = 'markdown' }: { save?: boolean; format?: AuditFormat } = {},
): Promise<AuditExport> {
  return bridge.exportWorkOrderAudit(id, save, format);
}

/** Where the next run goes: until the list is read, what was bound when the window was last open. */
export function recordedOrderId(): string | null {
  if (!isEnabled()) return null;
  const { isRead, boundOrderId } = workOrders.get();
  return isRead ? boundOrderId : readStoredId(BOUND_WORK_ORDER_KEY);
}

export function beginRecord(): RecordedRun {
  const run = { orderId: recordedOrderId() };
  workOrders.set({ run });
  return run;
}

export function endRecord(): void {
  workOrders.set({ run: null });
  if (finished && finished === workOrders.get().boundOrderId) bindOrder(null);
  finished = null;
}

/** The order that ends with the run under way. */
let finished: string | null = null;

/** The work that comes after a completed order is none of its own. A run under way is still written down whole. */
function followStatus({ id, status }: WorkOrder): void {
  const isOver = status === 'completed' || status === 'archived';
  const { run, boundOrderId } = workOrders.get();
  if (run) finished = isOver ? id : finished === id ? null : finished;
  else if (isOver && id === boundOrderId) bindOrder(null);
}

const detached = new WeakSet<RecordedRun>();

function detachRun(): void {
  const { run } = workOrders.get();
  if (!run) return;
  detached.add(run);
  workOrders.set({ run: { orderId: null } });
}

export function recordEvent(run: RecordedRun, event: WorkOrderEvent): void {
  record(run, (id) => bridge.appendWorkOrderEvent(id, event, true));
}

export function recordMessage(run: RecordedRun, message: WorkOrderMessage): void {
  record(run, (id) => bridge.appendWorkOrderMessage(id, message, true));
}

/** What the runs have made is what the order can be resumed with. */
export function recordArtifact(run: RecordedRun, artifact: WorkOrderArtifact): void {
  const order = workOrders.get().orders.find((one) => one.id === run.orderId);
  const names = Object.keys(artifact) as (keyof WorkOrderArtifact)[];
  if (order && names.every((name) => (order[name] ?? '') === artifact[name])) return;
  record(run, (id) => bridge.updateWorkOrder(id, artifact));
}

/** Never disturbs the run: a failure stays without a word. */
function record(run: RecordedRun, append: (id: string) => Promise<WorkOrder | null>): void {
  const { orderId: id } = run;
  if (id === null || detached.has(run) || !isEnabled()) return;
  append(id).then((order) => {
    if (!isEnabled()) return;
    // Somebody has deleted or damaged the file: the banner must not go on saying that it records.
    if (!order) {
      forget(id);
      return void refreshList();
    }
    takeOrder(order);
    if (workOrders.get().activeOrderId === id) void followActive();
  }, ignore);
}

const FOLLOW_EVERY = 500;
let isFollowing = false;
let isBehind = false;

/** Shows what was recorded in the active order. A long one is megabytes, so it isn't read for every event. */
async function followActive(): Promise<void> {
  isBehind = true;
  if (isFollowing) return;
  isFollowing = true;
  while (isBehind) {
    isBehind = false;
    const { activeOrderId, activeOrder } = workOrders.get();
    if (!activeOrderId || !isWatched) break;
    const order = await bridge.getWorkOrder(activeOrderId).catch(() => null);
    // What was shown or saved meanwhile is newer.
    if (order && workOrders.get().activeOrder === activeOrder) workOrders.set({ activeOrder: order });
    await new Promise((resolve) => setTimeout(resolve, FOLLOW_EVERY));
  }
  isFollowing = false;
}

let isWatched = false;

/** For as long as the page shows them. Answers how to end that. */
export function watchActiveOrder(): () => void {
  isWatched = true;
  if (workOrders.get().activeOrder) void followActive();
  return () => {
    isWatched = false;
  };
}

function takeOrder(order: WorkOrder): void {
  const summary = summarizeWorkOrder(order);
  for (const changed of listsBeingRead) changed.set(order.id, summary);
  const others = workOrders.get().orders.filter(({ id }) => id !== order.id);
  workOrders.set({ orders: lastChangedFirst([summary, ...others]) });
}

function forget(id: string): void {
  const { orders, activeOrderId, boundOrderId } = workOrders.get();
  for (const changed of listsBeingRead) changed.set(id, null);
  workOrders.set({ orders: orders.filter((order) => order.id !== id) });
  if (activeOrderId === id) {
    orderTurn();
    writeStoredId(ACTIVE_WORK_ORDER_KEY, null);
    workOrders.set({ activeOrder: null, activeOrderId: null, loading: false });
  }
  if (workOrders.get().run?.orderId === id) detachRun();
  if (boundOrderId === id || readStoredId(BOUND_WORK_ORDER_KEY) === id) bindOrder(null);
}

const ignore = () => {};
