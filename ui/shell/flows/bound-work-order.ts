import type { WorkOrderArtifact, WorkOrderEvent, WorkOrderMessage } from '../../../common/project/work-orders.ts';
import { recordArtifact, recordEvent, recordedOrderId, recordMessage } from '../../work-orders/work-orders.ts';

/** The work order that the agent's runs are written down in. Nothing here fails; without a bound order nothing happens. */
export interface BoundWorkOrder {
  /** Null while no order is bound. */
  id(): string | null;
  recordEvent(event: WorkOrderEvent): void;
  recordMessage(message: WorkOrderMessage): void;
  setArtifact(artifact: WorkOrderArtifact): void;
}

export const boundWorkOrder: BoundWorkOrder = {
  id: recordedOrderId,
  recordEvent,
  recordMessage,
  setArtifact: recordArtifact,
};
