/*
 * Connects the work order banner to the stores: it passes on the bound order and the order of a
 * run, and lets the user open the page or detach the order.
 */
import { useStore } from '../../store/store.ts';
import { WorkOrderBanner } from '../../work-orders/work-order-banner.tsx';
import { bindOrder, workOrders } from '../../work-orders/work-orders.ts';
import { setPage } from '../../workspace/page.ts';
import { settings } from '../../workspace/settings.ts';

/** Above the studio, once it is known which order is bound. */
export function RecordingBanner() {
  const isThere = useStore(settings, (now) => now.workOrdersEnabled);
  const isRead = useStore(workOrders, (now) => now.isRead);
  const boundOrder = useStore(workOrders, (now) => now.orders.find(({ id }) => id === now.boundOrderId) ?? null);
  // Undefined unless a run belongs to another order than the bound one. With 'b' bound and a run
  // for 'a', it is order 'a', or 'none' if the list has no such order.
  const runOrder = useStore(workOrders, ({ run, boundOrderId, orders }) =>
    run && run.orderId !== boundOrderId ? (orders.find(({ id }) => id === run.orderId) ?? 'none') : undefined,
  );
  if (!isThere || !isRead) return null;
  return (
    <WorkOrderBanner
      boundOrder={boundOrder}
      runOrder={runOrder}
      onOpenPage={() => setPage('work-orders')}
      onDetach={() => bindOrder(null)}
    />
  );
}
