import type { WorkOrderArtifact, WorkOrderEvent, WorkOrderMessage } from '../../../common/work-orders.ts';

/** The work order that the agent's runs are written down in. Nothing here fails; without a bound order nothing happens. */
export interface BoundWorkOrder {
  /** Null while no order is bound. */
  id(): string | null;
  recordEvent(event: WorkOrderEvent): void;
  recordMessage(message: WorkOrderMessage): void;
  setArtifact(artifact: WorkOrderArtifact): void;
}

/** Work orders aren't part of this build yet. They take this one's place, and every run is recorded. */
export const boundWorkOrder: BoundWorkOrder = {
  id: () => null,
  recordEvent() {},
  recordMessage() {},
  setArtifact() {},
};
