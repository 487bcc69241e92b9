import type { WorkOrderArtifact, WorkOrderEvent, WorkOrderMessage } from '../../../common/project/work-orders.ts';
import { beginRecord, recordArtifact, recordEvent, recordMessage } from '../../work-orders/work-orders.ts';

/** The work order that a run of the agent is written down in. Nothing here fails; without an order nothing happens. */
export interface OrderOfRun {
  /** Null where nothing is recorded. */
  id: string | null;
  recordEvent(event: WorkOrderEvent): void;
  recordMessage(message: WorkOrderMessage): void;
  setArtifact(artifact: WorkOrderArtifact): void;
}

/** For a run that begins. */
export function orderOfRun(): OrderOfRun {
  const run = beginRecord();
  return {
    id: run.orderId,
    recordEvent: (event) => recordEvent(run, event),
    recordMessage: (message) => recordMessage(run, message),
    setArtifact: (artifact) => recordArtifact(run, artifact),
  };
}
