/*
 * Declares how work orders are listed, read, created, changed, deleted and exported, each as an
 * HTTP request. Operations that take an argument pair it with the shape it must have. For a single
 * order the id goes into the path, and a body function picks out what else is sent. Reading,
 * updating and appending answer null when the server replies 404.
 */
import type {
  AuditExport,
  AuditFormat,
  WorkOrder,
  WorkOrderEvent,
  WorkOrderMessage,
  WorkOrderPatch,
  WorkOrderSummary,
} from '../project/work-orders.ts';
import { type ErrorForm, type FallbackRequest, family, operation, outside } from './operation.ts';
import { anyRecord, flag, oneOf, optional, record, text } from './shapes.ts';

/**
 * Answers a function, so the path is built from the argument of each call. Encoding keeps an id
 * within one path segment: `at('/events')` with the id "a/b" gives
 * "/api/work-orders/a%2Fb/events".
 */
const at =
  (rest = '') =>
  ({ id }: { id: string }) =>
    `/api/work-orders/${encodeURIComponent(id)}${rest}`;

/**
 * The answer null is wrapped in an object to tell it from the bare null that any other status
 * gets, which offers no substitute answer.
 */
const orNull: FallbackRequest['otherwise'] = ({ status }) => (status === 404 ? { answer: null } : null);
const fixed: ErrorForm = 'fixed';

/** An append answers the whole order, or without what was recorded before, which may be megabytes. */
const append = { id: text, brief: optional(flag) };

export const workOrders = family({
  listWorkOrders: operation<WorkOrderSummary[]>(outside.get('/api/work-orders', fixed, 'Failed to list work orders')),
  getWorkOrder: operation<WorkOrder | null>(
    outside.get(at(), fixed, 'Failed to get work order', { otherwise: orNull }),
  ).taking(record({ id: text })),
  createWorkOrder: operation<WorkOrder>(
    outside.post('/api/work-orders', 'readable', 'Failed to create work order'),
  ).taking(record({ title: text, description: optional(text), externalRef: optional(anyRecord()) })),
  updateWorkOrder: operation<WorkOrder | null>(
    outside.patch(at(), fixed, 'Failed to update work order', {
      // The patch is the whole body, not nested under a `patch` key; the id is already in the
      // path.
      body: ({ patch }: { patch: WorkOrderPatch }) => patch,
      otherwise: orNull,
    }),
  ).taking(
    record({
      id: text,
      patch: record<WorkOrderPatch>({
        title: optional(text),
        description: optional(text),
        status: optional(text),
        externalRef: optional(anyRecord()),
        artifactKind: optional(oneOf('component', 'recipe')),
        artifactName: optional(text),
        componentName: optional(text),
        platformId: optional(text),
        provider: optional(text),
        model: optional(text),
      }),
    }),
  ),
  /** `ok` is false when nothing was removed, whatever the reason. */
  deleteWorkOrder: operation<{ ok: boolean }>(outside.delete(at(), fixed, 'Failed to delete work order')).taking(
    record({ id: text }),
  ),
  appendWorkOrderEvent: operation<WorkOrder | null>(
    outside.post(at('/events'), fixed, 'Failed to append work order event', {
      body: ({ event }: { event: WorkOrderEvent }) => event,
      otherwise: orNull,
    }),
  ).taking(record({ ...append, event: anyRecord<WorkOrderEvent>() })),
  appendWorkOrderMessage: operation<WorkOrder | null>(
    outside.post(at('/messages'), fixed, 'Failed to append work order message', {
      body: ({ message }: { message: WorkOrderMessage }) => message,
      otherwise: orNull,
    }),
  ).taking(record({ ...append, message: anyRecord<WorkOrderMessage>() })),
  exportWorkOrderAudit: operation<AuditExport>(
    outside.post(at('/export'), 'readable', 'Failed to export audit log', {
      // Leaves out the id, which the path carries.
      body: ({ save, format }: { save: boolean; format: AuditFormat }) => ({ save, format }),
    }),
  ).taking(record({ id: text, save: flag, format: oneOf('markdown', 'json') })),
});
