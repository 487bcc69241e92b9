import { followRuns, stop } from '../../agent/run.ts';
import { commitRun } from './auto-commit.ts';
import { boundWorkOrder } from './bound-work-order.ts';
import { followWrittenArtifact, recorderFor } from './run-recording.ts';

/** What the studio does along with every run of the agent. Answers how to end that. */
export function followAgent(): () => void {
  followRuns({ recorder: recorderFor(boundWorkOrder), onAgentComplete: commitRun });
  // Another project loads the page anew, and the model would go on answering a page that is gone.
  window.addEventListener('pagehide', stop);
  const stopFollowing = followWrittenArtifact(boundWorkOrder);
  return () => {
    window.removeEventListener('pagehide', stop);
    stopFollowing();
  };
}
