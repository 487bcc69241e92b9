import type {
  AuditExport,
  AuditFormat,
  NewWorkOrder,
  WorkOrder,
  WorkOrderEvent,
  WorkOrderMessage,
  WorkOrderPatch,
  WorkOrderSummary,
} from '../project/work-orders.ts';
import { type ErrorForm, type FallbackRequest, family, operation, outside } from './operation.ts';
import { anyRecord, flag, oneOf, optional, record, text } from './shapes.ts';

const at =
  (rest = '') =>
  ({ id }: { id: string }) =>
    `/api/work-orders/${encodeURIComponent(id)}${rest}`;

const orNull: FallbackRequest['otherwise'] = ({ status }) => (status === 404 ? { answer: null } : null);
const fixed: ErrorForm = 'fixed';

/** An append answers the whole order, or without what was recorded before, which may be megabytes. */
interface Append {
  id: string;
  brief?: boolean;
}

export const workOrders = family({
  listWorkOrders: operation<void, WorkOrderSummary[]>(
    outside.get('/api/work-orders', fixed, 'Failed to list work orders'),
  ),
  getWorkOrder: operation<{ id: string }, WorkOrder | null>(
    outside.get(at(), fixed, 'Failed to get work order', { otherwise: orNull }),
    record({ id: text }),
  ),
  createWorkOrder: operation<NewWorkOrder, WorkOrder>(
    outside.post('/api/work-orders', 'readable', 'Failed to create work order'),
    record({ title: text, description: optional(text), externalRef: optional(anyRecord()) }),
  ),
  updateWorkOrder: operation<{ id: string; patch: WorkOrderPatch }, WorkOrder | null>(
    outside.patch(at(), fixed, 'Failed to update work order', {
      body: ({ patch }: { patch: WorkOrderPatch }) => patch,
      otherwise: orNull,
    }),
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
  deleteWorkOrder: operation<{ id: string }, { ok: boolean }>(
    outside.delete(at(), fixed, 'Failed to delete work order'),
    record({ id: text }),
  ),
  appendWorkOrderEvent: operation<Append & { event: WorkOrderEvent }, WorkOrder | null>(
    outside.post(at('/events'), fixed, 'Failed to append work order event', {
      body: ({ event }: { event: WorkOrderEvent }) => event,
      otherwise: orNull,
    }),
    record({ id: text, event: anyRecord<WorkOrderEvent>(), brief: optional(flag) }),
  ),
  appendWorkOrderMessage: operation<Append & { message: WorkOrderMessage }, WorkOrder | null>(
    outside.post(at('/messages'), fixed, 'Failed to append work order message', {
      body: ({ message }: { message: WorkOrderMessage }) => message,
      otherwise: orNull,
    }),
    record({ id: text, message: anyRecord<WorkOrderMessage>(), brief: optional(flag) }),
  ),
  exportWorkOrderAudit: operation<{ id: string; save: boolean; format: AuditFormat }, AuditExport>(
    outside.post(at('/export'), 'readable', 'Failed to export audit log', {
      body: ({ save, format }: { save: boolean; format: AuditFormat }) => ({ save, format }),
    }),
    record({ id: text, save: flag, format: oneOf('markdown', 'json') }),
  ),
});
