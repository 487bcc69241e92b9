/*
 * Shows one work order in full: a head with its title, facts and actions, then the edit form, the
 * chat transcript and the audit log. The order comes in through the props and each action goes
 * back out through a callback, mostly with the order's id. The one state kept here is whether the
 * delete dialog is open; edits live in the form and the number of visible messages in the
 * transcript.
 */
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { AuditFormat, WorkOrder } from '../../../common/project/work-orders.ts';
import { Badge, Button, Heading, Icon, ModalDialog } from '../../kit/kit.ts';
import { OrderForm, type OrderFormProps } from './order-form.tsx';
import { AuditLog, Transcript } from './order-history.tsx';
import { formatDateTime, workOrderArtifactLabel, workOrderArtifactName } from './order-texts.ts';

/**
 * `order` and `onUpdate` come from the form's props, so the detail view and the form work on the
 * same order.
 */
export interface WorkOrderDetailProps extends OrderFormProps {
  isBound: boolean;
  onDelete: (id: string) => unknown;
  onExport: (id: string, format: AuditFormat) => void;
  onActivate: (id: string) => void;
  /**
   * Takes the whole order, unlike its neighbours, because resuming needs the saved chat and
   * artifact context and not just the id.
   */
  onResume: (order: WorkOrder) => void;
}

export function WorkOrderDetail(props: WorkOrderDetailProps) {
  const { order, isBound, onUpdate } = props;
  const artifact = workOrderArtifactName(order);
  // Each optional part becomes an empty or undefined value when its source is missing, and the
  // filter drops it. The joined line therefore has no doubled separators. The artifact label is
  // built only when there is a name to put in it.
  const meta = [
    `Created ${formatDateTime(order.createdAt)}`,
    `Updated ${formatDateTime(order.updatedAt)}`,
    artifact && workOrderArtifactLabel(order),
    order.platformId && `Platform: ${order.platformId}`,
    order.model && `Last model: ${order.model}`,
  ].filter(Boolean);
  return (
    <article className="work-orders__detail">
      <header className="work-orders__detail-head">
        <div className="work-orders__detail-title">
          <Heading level="h2" size="subsection">
            {order.title}
          </Heading>
          <p className="work-orders__meta">{meta.join(' · ')}</p>
        </div>
        <Actions {...props} />
      </header>
      <OrderForm order={order} onUpdate={onUpdate} />
      <Transcript messages={order.messages} isBound={isBound} />
      <AuditLog events={order.events} />
    </article>
  );
}

/**
 * Resume depends on the order having an artifact name, and the badge takes the place of the "Use
 * this order" button once the order is bound. Deleting takes two steps: the bin button merely
 * opens the dialog, and its Delete button makes the call.
 */
function Actions({ order, isBound, onDelete, onExport, onActivate, onResume }: WorkOrderDetailProps) {
  const [isAsking, setIsAsking] = useState(false);
  const close = () => setIsAsking(false);
  return (
    <div className="work-orders__actions">
      {workOrderArtifactName(order) && (
        <Button size="small" title="Load this order's saved chat and artifact context" onClick={() => onResume(order)}>
          Resume
        </Button>
      )}
      {isBound ? (
        <Badge variant="success" size="small">
          Active order
        </Badge>
      ) : (
        <Button variant="secondary" size="small" onClick={() => onActivate(order.id)}>
          Use this order
        </Button>
      )}
      <Button
        variant="secondary"
        size="small"
        title="Export audit log as Markdown"
        onClick={() => onExport(order.id, 'markdown')}
      >
        Export MD
      </Button>
      <Button
        variant="secondary"
        size="small"
        title="Export audit log as compact JSON (AI-friendly)"
        onClick={() => onExport(order.id, 'json')}
      >
        Export JSON
      </Button>
      <Button
        variant="danger"
        size="small"
        title="Delete work order"
        aria-label="Delete work order"
        leadingIcon={<Icon icon={Trash2} size="small" />}
        onClick={() => setIsAsking(true)}
      />
      {isAsking && (
        <ModalDialog
          title={`Delete ${order.title}?`}
          width={480}
          onClose={close}
          footer={
            <>
              <Button variant="secondary" size="small" onClick={close}>
                Cancel
              </Button>
              <Button
                variant="danger"
                size="small"
                onClick={() => {
                  // The dialog closes before the delete is started and its result isn't awaited
                  // here. If the delete fails, the order is still on view without the question on
                  // top of it.
                  close();
                  onDelete(order.id);
                }}
              >
                Delete
              </Button>
            </>
          }
        >
          <p>Delete this work order? Its audit log will be removed from disk.</p>
        </ModalDialog>
      )}
    </div>
  );
}
