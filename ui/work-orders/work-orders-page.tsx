/*
 * Puts the order list beside the details of the selected order, with notices for errors and
 * exports above them. Orders and most callbacks pass straight through from the props; the page
 * itself only keeps the outcome of the last export. The detail view is keyed by the order's id, so
 * half-typed edits, an open delete dialog and the number of messages on view don't carry over to
 * another order.
 */
import './work-orders-page.css';
import { ClipboardList } from 'lucide-react';
import { useState } from 'react';
import type { AuditExport, AuditFormat, WorkOrder } from '../../common/project/work-orders.ts';
import { failureText } from '../../common/text/failure-text.ts';
import { Alert, Button, EmptyState, Spinner } from '../kit/kit.ts';
import { WorkOrderDetail, type WorkOrderDetailProps } from './page/order-detail.tsx';
import { OrderList, type OrderListProps } from './page/order-list.tsx';

export interface WorkOrdersPageProps
  extends OrderListProps,
    Pick<WorkOrderDetailProps, 'onUpdate' | 'onDelete' | 'onActivate' | 'onResume'> {
  /**
   * Can be null while `activeOrderId` is set, as during loading; the page then shows the spinner
   * instead of the invitation to pick an order.
   */
  activeOrder: WorkOrder | null;
  error: string | null;
  onExport: (id: string, options: { format: AuditFormat }) => Promise<AuditExport>;
  onRetry: () => void;
}

export function WorkOrdersPage(props: WorkOrdersPageProps) {
  const { activeOrder, activeOrderId, boundOrderId, loading, error, onExport, onRetry } = props;
  // A `savedTo` without a value means that the save was canceled, which is shown as a notice and
  // not as an error.
  const [exported, setExported] = useState<Pick<AuditExport, 'format' | 'savedTo'> | null>(null);
  // Keeps the id with the reason, so the message shows only while the order it concerns is
  // selected.
  const [failedExport, setFailedExport] = useState<{ id: string; reason: string } | null>(null);
  const exportOrder = async (id: string, format: AuditFormat) => {
    // Both old outcomes go before the new export starts, so a success and a failure from different
    // attempts never stand side by side.
    setExported(null);
    setFailedExport(null);
    try {
      const { savedTo } = await onExport(id, { format });
      setExported({ format, savedTo });
    } catch (reason) {
      setFailedExport({ id, reason: failureText(reason) });
    }
  };
  // An error from the props comes before a failed export. Retry is tied to `error` alone, so a
  // failed export shows its reason without that button; it is repeated with the export buttons.
  const failure = error ?? (failedExport?.id === activeOrderId && failedExport?.reason);
  return (
    <div className="work-orders">
      <OrderList {...props} />
      <div className="work-orders__main">
        <div className="work-orders__notes">
          {failure && (
            <Alert
              variant="error"
              action={
                error &&
                activeOrderId && (
                  <Button variant="secondary" size="small" onClick={onRetry}>
                    Retry
                  </Button>
                )
              }
            >
              {failure}
            </Alert>
          )}
          {exported && (
            <Alert variant={exported.savedTo ? 'success' : 'info'} dismissible onOpenChange={() => setExported(null)}>
              {exported.savedTo
                ? `Exported ${exported.format === 'json' ? 'JSON' : 'Markdown'} to ${exported.savedTo}`
                : 'Export canceled.'}
            </Alert>
          )}
        </div>
        {activeOrder ? (
          <WorkOrderDetail
            {...props}
            key={activeOrder.id}
            order={activeOrder}
            isBound={activeOrder.id === boundOrderId}
            onExport={exportOrder}
          />
        ) : activeOrderId && loading ? (
          <p className="work-orders__loading">
            <Spinner size="small" announce={false} />
            Loading the work order…
          </p>
        ) : (
          <EmptyState
            className="work-orders__empty"
            icon={ClipboardList}
            title="Pick or create a work order"
            description={
              <>
                Each order keeps its own chat log and records every human/AI exchange along with the model used. You can
                still work in <strong>Freestyle</strong> mode without any order bound.
              </>
            }
          />
        )}
      </div>
    </div>
  );
}
