/*
 * Connects the window's work-order requests to the order store, with `inProject` supplying the
 * project root. The plain handlers only unpack a request into the store's arguments. The audit
 * export does more: it loads the order, formats it, and on request asks for a place and writes the
 * file there.
 */
import { writeFile } from 'node:fs/promises';
import { workOrders } from '../common/contract/work-orders.ts';
import type { AuditExport, AuditFormat, WorkOrder } from '../common/project/work-orders.ts';
import { auditFileName, formatAudit } from '../lib/work-orders/audit-export.ts';
import {
  appendEvent,
  appendMessage,
  createWorkOrder,
  deleteWorkOrder,
  getWorkOrder,
  listWorkOrders,
  updateWorkOrder,
} from '../lib/work-orders/order-store.ts';
import { type Desktop, inProject, serve } from './serve.ts';

export const registerWorkOrderHandlers = ({ shell, window }: Desktop) => {
  // The filter's extension also ends the suggested name, so the two can't disagree: `json` gives a
  // name ending in `.json`, and any other format one ending in `.md`.
  const pickPlace = (projectRoot: string, order: WorkOrder, format: AuditFormat) => {
    const filter =
      format === 'json' ? { name: 'JSON', extensions: ['json'] } : { name: 'Markdown', extensions: ['md'] };
    return shell.pickSavePath(
      {
        title: 'Export Work Order Audit Log',
        startIn: projectRoot,
        suggestedName: `${auditFileName(order)}.${filter.extensions[0]}`,
        filters: [filter],
      },
      window,
    );
  };

  return serve(workOrders, {
    listWorkOrders: inProject(listWorkOrders),
    getWorkOrder: inProject((projectRoot, { id }) => getWorkOrder(projectRoot, id)),
    createWorkOrder: inProject(createWorkOrder),
    updateWorkOrder: inProject((projectRoot, { id, patch }) => updateWorkOrder(projectRoot, id, patch)),
    deleteWorkOrder: inProject(async (projectRoot, { id }) => ({ ok: await deleteWorkOrder(projectRoot, id) })),
    appendWorkOrderEvent: inProject((projectRoot, { id, event, brief }) => appendEvent(projectRoot, id, event, brief)),
    appendWorkOrderMessage: inProject((projectRoot, { id, message, brief }) =>
      appendMessage(projectRoot, id, message, brief),
    ),
    exportWorkOrderAudit: inProject(async (projectRoot, { id, save, format }): Promise<AuditExport> => {
      const order = await getWorkOrder(projectRoot, id);
      // Thrown before the dialog opens, so nobody picks a place for an order that isn't there.
      if (!order) throw new Error(`Work order not found: ${id}`);
      const content = formatAudit(order, format);
      // Without `save` no dialog opens. Without a path nothing is written and `savedTo` is null,
      // but the content is still answered.
      const savedTo = save ? await pickPlace(projectRoot, order, format) : null;
      if (savedTo) await writeFile(savedTo, content, { flush: true });
      return { content, format, savedTo: savedTo || null };
    }),
  });
};
