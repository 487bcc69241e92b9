/*
 * Feeds the component matrix with the enabled platforms and the conformance flows, and marks it
 * busy while the agent runs or a platform is being set up.
 */
import { useAgentRunning } from '../../agent/run.ts';
import { ComponentMatrix } from '../../components/component-matrix.tsx';
import { useStore } from '../../store/store.ts';
import { isSettingUp, platformJob } from '../../workspace/platform-job.ts';
import { platforms } from '../../workspace/platforms.ts';
import { approveDeviations, portComponent, recordSynced, reviewConformance } from '../flows/conformance.ts';

export function MatrixPage() {
  const enabled = useStore(platforms, (now) => now.enabled);
  const isAgentRunning = useAgentRunning();
  const hasJob = useStore(platformJob, isSettingUp);
  // The title follows the count: none or one enabled platform gives 'Conformance', two or more
  // give 'Component Matrix'.
  return (
    <ComponentMatrix
      platformIds={enabled.map(({ id }) => id)}
      title={enabled.length > 1 ? 'Component Matrix' : 'Conformance'}
      isBusy={isAgentRunning || hasJob}
      onPort={portComponent}
      onRecordSynced={recordSynced}
      onReviewConformance={reviewConformance}
      onApproveDeviations={approveDeviations}
    />
  );
}
