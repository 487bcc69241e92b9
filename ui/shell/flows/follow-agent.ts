import { agentRun, followRuns, prepareAgent } from '../../agent/run.ts';
import { readAhead } from '../../store/lazily.tsx';
import { endRecord } from '../../work-orders/work-orders.ts';
import { commitRun } from './auto-commit.ts';
import { type OrderOfRun, orderOfRun } from './order-of-run.ts';
import { followWrittenArtifact, recorderFor } from './run-recording.ts';

/** What the studio does along with every run of the agent. Answers how to end that. */
export function followAgent(): () => void {
  let order: OrderOfRun | null = null;
  let wasRunning = false;
  const recorder = () => {
    order = orderOfRun();
    return recorderFor(order);
  };
  followRuns({ recorder, onAgentComplete: commitRun });
  // It asks outside services, which nobody has agreed to before the studio is open.
  void readAhead().then(prepareAgent);
  const ends = [
    followWrittenArtifact(() => order),
    agentRun.subscribe(() => {
      const { isRunning } = agentRun.get();
      if (wasRunning && !isRunning) {
        order = null;
        endRecord();
      }
      wasRunning = isRunning;
    }),
  ];
  return () => {
    for (const end of ends) end();
  };
}
