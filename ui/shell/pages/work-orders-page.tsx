/*
 * Connects the work-order store to the page that draws it: the whole state is spread into props,
 * and the page's callbacks go back to the store's functions.
 */
import { useEffect } from 'react';
import { useStore } from '../../store/store.ts';
import {
  bindOrder,
  createOrder,
  exportAudit,
  refreshList,
  removeOrder,
  retryActive,
  selectOrder,
  updateOrder,
  watchActiveOrder,
  workOrders,
} from '../../work-orders/work-orders.ts';
import { WorkOrdersPage as Page } from '../../work-orders/work-orders-page.tsx';
import { resumeWorkOrder } from '../flows/resume-work-order.ts';

export function WorkOrdersPage() {
  // The empty dependency list starts the watch on mount, and a function it returns is run by React
  // on unmount.
  useEffect(watchActiveOrder, []);
  return (
    <Page
      {...useStore(workOrders, (now) => now)}
      onSelect={selectOrder}
      onCreate={createOrder}
      onUpdate={updateOrder}
      onDelete={removeOrder}
      onExport={exportAudit}
      onActivate={bindOrder}
      onUnbind={() => bindOrder(null)}
      onResume={(order) => resumeWorkOrder(order, () => bindOrder(order.id))}
      onRetry={retryActive}
      onRefresh={refreshList}
    />
  );
}
