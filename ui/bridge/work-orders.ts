/*
 * Reads, changes and exports work orders through calls that turn positional arguments into one
 * request object, mostly keyed by the id.
 */
import { workOrders } from '../../common/contract/work-orders.ts';
import type {
  AuditFormat,
  WorkOrderEvent,
  WorkOrderMessage,
  WorkOrderPatch,
} from '../../common/project/work-orders.ts';
import { client } from './client.ts';

const byId = (id: string) => ({ id });

export const listWorkOrders = client(workOrders.listWorkOrders);
export const getWorkOrder = client(workOrders.getWorkOrder, byId);
export const createWorkOrder = client(workOrders.createWorkOrder);
export const updateWorkOrder = client(workOrders.updateWorkOrder, (id: string, patch: WorkOrderPatch) => ({
  id,
  patch,
}));
export const deleteWorkOrder = client(workOrders.deleteWorkOrder, byId);
/**
 * A `brief` that isn't given is still a key of the request, with the value undefined.
 */
export const appendWorkOrderEvent = client(
  workOrders.appendWorkOrderEvent,
  (id: string, event: WorkOrderEvent, brief?: boolean) => ({ id, event, brief }),
);
export const appendWorkOrderMessage = client(
  workOrders.appendWorkOrderMessage,
  (id: string, message: WorkOrderMessage, brief?: boolean) => ({ id, message, brief }),
);
/**
 * With the id alone the request is `{ id, save: false, format: 'markdown' }`, so `save` is a
 * boolean even when the caller gives none.
 */
export const exportWorkOrderAudit = client(
  workOrders.exportWorkOrderAudit,
  (id: string, save?: boolean, format: AuditFormat = 'markdown') => ({ id, save: Boolean(save), format }),
);
