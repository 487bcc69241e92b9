import { followRuns } from '../../agent/run.ts';
import { commitRun } from './auto-commit.ts';
import { boundWorkOrder } from './bound-work-order.ts';
import { followWrittenArtifact, recorderFor } from './run-recording.ts';

/** What the studio does along with every run of the agent. Answers how to end that. */
export function followAgent(): () => void {
  followRuns({ recorder: recorderFor(boundWorkOrder), onAgentComplete: commitRun });
  return followWrittenArtifact(boundWorkOrder);
}
