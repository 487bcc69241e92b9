/*
 * Draws the side column of the work orders page: a form for a new order, a row for working without
 * one, and the list of orders. It tells apart the order being looked at, the one that is bound and
 * the one the current run is recorded in, since these can be three different orders. The rows hold
 * no state and report clicks through the callbacks; only the create form keeps something, its
 * title and whether a request is under way.
 */
import { Plus, RotateCw } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { WorkOrderSummary } from '../../../common/project/work-orders.ts';
import { Badge, Button, Heading, Icon, LongList, TextInput } from '../../kit/kit.ts';
import type { RecordedRun } from '../work-orders.ts';
import {
  workOrderArtifactLabel,
  workOrderArtifactName,
  workOrderStatusBadge,
  workOrderStatusLabel,
  workOrderTimeAgo,
} from './order-texts.ts';

export interface OrderListProps {
  orders: WorkOrderSummary[];
  /**
   * The order opened for viewing. Selecting a row changes this one and leaves the binding alone.
   */
  activeOrderId: string | null;
  /**
   * The order that runs are recorded in from the next one on; null stands for freestyle.
   */
  boundOrderId: string | null;
  /** What is recorded of the agent's run that is under way. */
  run: RecordedRun | null;
  /**
   * Holds back the "No work orders yet" text while an empty list may still be filling.
   */
  loading: boolean;
  onSelect: (id: string | null) => void;
  onUnbind: () => void;
  /**
   * A truthy result counts as success and empties the title box.
   */
  onCreate: (order: { title: string }) => Promise<unknown>;
  onRefresh: () => void;
}

export function OrderList(props: OrderListProps) {
  const { orders, activeOrderId, boundOrderId, run, loading, onSelect, onUnbind, onCreate, onRefresh } = props;
  // A run stays with the order it was begun in, even if another has been bound since. With a run
  // in `a` and `b` bound, `a` gets the Recording badge and `b` gets Next run. With no run, the
  // bound order itself is marked as recording and no row is next.
  const recordedId = run ? run.orderId : boundOrderId;
  return (
    <section className="work-orders__sidebar" aria-label="Work orders">
      <header className="work-orders__sidebar-head">
        <Heading level="h1" size="subsection">
          Work orders
        </Heading>
        <Button
          variant="ghost"
          size="small"
          title="Refresh list from disk"
          aria-label="Refresh work orders"
          leadingIcon={<Icon icon={RotateCw} size="small" />}
          onClick={onRefresh}
        />
      </header>
      <CreateForm onCreate={onCreate} />
      <FreestyleRow
        isSelected={activeOrderId === null && boundOrderId === null}
        isInEffect={boundOrderId === null}
        onClick={() => {
          // Both are needed: the first closes the order on view, the second ends the binding. With
          // only the first, later runs would still be recorded.
          onSelect(null);
          onUnbind();
        }}
      />
      <p className="work-orders__count">{`Orders (${orders.length})`}</p>
      {orders.length === 0 && !loading && <p className="work-orders__none">No work orders yet.</p>}
      <LongList className="work-orders__list" aria-label="Work orders" rows={orders} rowHeight={60}>
        {(order) => (
          <li key={order.id}>
            <OrderRow
              order={order}
              isActive={order.id === activeOrderId}
              isRecording={order.id === recordedId}
              isNext={order.id === boundOrderId && order.id !== recordedId}
              onClick={() => onSelect(order.id)}
            />
          </li>
        )}
      </LongList>
    </section>
  );
}

function CreateForm({ onCreate }: Pick<OrderListProps, 'onCreate'>) {
  const [title, setTitle] = useState('');
  const [isCreating, setIsCreating] = useState(false);
  const create = async (event: FormEvent) => {
    event.preventDefault();
    // Enter submits the form as well as the button, so blank titles and a second submit during a
    // running request are also stopped here.
    if (!title.trim() || isCreating) return;
    setIsCreating(true);
    // The title stays in the box when nothing was created, so it can be sent again without
    // retyping.
    if (await onCreate({ title: title.trim() })) setTitle('');
    setIsCreating(false);
  };
  return (
    <form className="work-orders__create" onSubmit={create}>
      <TextInput
        size="small"
        aria-label="New work order title"
        placeholder="New work order title…"
        value={title}
        onChange={(event) => setTitle(event.currentTarget.value)}
      />
      <Button
        type="submit"
        size="small"
        aria-label="Create work order"
        disabled={!title.trim() || isCreating}
        leadingIcon={<Icon icon={Plus} size="small" />}
      />
    </form>
  );
}

/**
 * The two flags can differ: with an order open but none bound, freestyle is in effect although its
 * row isn't the selected one.
 */
interface FreestyleRowProps {
  isSelected: boolean;
  isInEffect: boolean;
  onClick: () => void;
}

function FreestyleRow({ isSelected, isInEffect, onClick }: FreestyleRowProps) {
  // `aria-current` is left out altogether when the row isn't selected, because `false ||
  // undefined` gives undefined.
  return (
    <button type="button" className="work-orders__row" aria-current={isSelected || undefined} onClick={onClick}>
      <span className="work-orders__row-head">
        <span className="work-orders__row-title">Freestyle</span>
      </span>
      <span className="work-orders__row-about">
        {isInEffect ? 'No order — nothing is being recorded' : 'Click to stop recording and work freely'}
      </span>
    </button>
  );
}

interface OrderRowProps {
  order: WorkOrderSummary;
  isActive: boolean;
  isRecording: boolean;
  /** From the agent's next run on. */
  isNext: boolean;
  onClick: () => void;
}

/**
 * A fault takes the place of the status badge, so a damaged order shows no status. The artifact is
 * shown only if it has a name, which `workOrderArtifactLabel` relies on.
 */
function OrderRow({ order, isActive, isRecording, isNext, onClick }: OrderRowProps) {
  return (
    <button type="button" className="work-orders__row" aria-current={isActive || undefined} onClick={onClick}>
      <span className="work-orders__row-head">
        <span className="work-orders__row-title" title={order.title}>
          {order.title}
        </span>
        {isRecording && <Recording />}
        {isNext && (
          <Badge size="xx-small" variant="neutral">
            Next run
          </Badge>
        )}
      </span>
      <span className="work-orders__row-about">
        {order.fault ? (
          <Badge size="xx-small" variant="error">
            Damaged
          </Badge>
        ) : (
          <Badge size="xx-small" variant={workOrderStatusBadge(order.status)}>
            {workOrderStatusLabel(order.status)}
          </Badge>
        )}
        {workOrderArtifactName(order) && (
          <span className="work-orders__row-artifact">{workOrderArtifactLabel(order)}</span>
        )}
        <span className="work-orders__row-time">{workOrderTimeAgo(order.updatedAt)}</span>
      </span>
    </button>
  );
}

const Recording = () => (
  <Badge size="xx-small" variant="success">
    Recording
  </Badge>
);
