/*
 * Draws the strip that says where the agent's turns are recorded and offers to open the orders
 * page or detach. It has no state: the bound order decides between recording and freestyle, and
 * `runOrder` refines the wording while a run belongs somewhere else.
 */
import './work-order-banner.css';
import { X } from 'lucide-react';
import type { WorkOrderSummary } from '../../common/project/work-orders.ts';
import { Button, Icon } from '../kit/kit.ts';

type Order = Pick<WorkOrderSummary, 'title'>;

export interface WorkOrderBannerProps {
  boundOrder: Order | null;
  /** Where the agent's run under way is recorded, when that isn't the bound order. */
  runOrder?: Order | 'none' | undefined;
  onOpenPage: () => void;
  onDetach: () => void;
}

/** Says above the studio whether what is done there is being recorded. */
export function WorkOrderBanner({ boundOrder, runOrder, onOpenPage, onDetach }: WorkOrderBannerProps) {
  return (
    <div className="work-order-banner" data-recording={boundOrder !== null}>
      <span className="work-order-banner__text" title={boundOrder?.title}>
        {boundOrder ? (
          <>
            Recording to <strong>{runOrder && runOrder !== 'none' ? runOrder.title : boundOrder.title}</strong>
            {runOrder === 'none' && ', from the next run on'}
            {runOrder && runOrder !== 'none' && (
              <>
                , and the next run to <strong>{boundOrder.title}</strong>
              </>
            )}
          </>
        ) : (
          'Freestyle mode — turns are not recorded.'
        )}
      </span>
      <Button variant="ghost" size="small" onClick={onOpenPage}>
        {boundOrder ? 'Open order' : 'Pick a work order'}
      </Button>
      {boundOrder && (
        <Button
          variant="ghost"
          size="small"
          title="Detach from this order"
          aria-label="Detach from this order"
          leadingIcon={<Icon icon={X} size="small" />}
          onClick={onDetach}
        />
      )}
    </div>
  );
}
