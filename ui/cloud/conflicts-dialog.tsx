/*
 * Lists the open conflicts as cards and hands each choice to `decideConflict`. That writes the
 * running choice, the outcome and the remaining conflicts back into `cloudSync`, from which the
 * dialog renders again. For each card it also works out why the agent can't combine the versions
 * at the moment. Closing only changes the store: it clears the open flag and the messages about
 * earlier decisions.
 */
import './conflicts-dialog.css';
import { GitMerge } from 'lucide-react';
import type { ComponentConflict } from '../../common/sync/components.ts';
import { useAgentRunning } from '../agent/run.ts';
import { Alert, bringIntoView, Icon, Modal } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { requestPanel } from '../studio/panel-request.ts';
import { setPage } from '../workspace/page.ts';
import { platforms } from '../workspace/platforms.ts';
import { cloudSync, conflictKey, decideConflict, showConflicts } from './cloud-sync.ts';
import { ConflictCard } from './conflicts/conflict-card.tsx';

/** What this user and a teammate have both changed, for the user to settle. */
export function ConflictsDialog() {
  const { conflicts, resolving, decisionEnds } = useStore(cloudSync, (now) => now);
  // The hook returns a function because hooks can't be called inside the loop over the conflicts,
  // whose length changes.
  const obstacleFor = useRebaseObstacle();
  // Closing doesn't stop the decision, which runs outside the dialog and opens it again when it
  // ends.
  const watch = () => {
    showConflicts(false);
    setPage('components');
    requestPanel('agent');
  };
  return (
    <Modal
      open
      onOpenChange={() => showConflicts(false)}
      closeLabel="Close"
      title={
        <span className="conflicts-dialog__title">
          <Icon icon={GitMerge} />
          Resolve conflicts
        </span>
      }
    >
      <div className="conflicts-dialog">
        <p className="conflicts-dialog__introduction">
          These components were changed by you and a teammate at the same time. Pick how to reconcile each one —
          Corvalen never silently overwrites someone's work.
        </p>
        {decisionEnds.map(({ text, isFailure }) => (
          <Alert key={text} ref={bringIntoView} variant={isFailure ? 'error' : 'success'}>
            {text}
          </Alert>
        ))}
        {conflicts.length === 0 && <p className="conflicts-dialog__introduction">No conflicts to settle.</p>}
        {conflicts.map((conflict) => (
          <ConflictCard
            // Another version of theirs is another thing to look at.
            key={`${conflictKey(conflict)} ${conflict.conflict.currentVersion}`}
            conflict={conflict}
            busyChoice={resolving[conflictKey(conflict)] ?? null}
            rebaseObstacle={obstacleFor(conflict)}
            onResolve={decideConflict}
            onWatch={watch}
          />
        ))}
      </div>
    </Modal>
  );
}

/** Why the agent can't combine the versions of a unit. It writes components and recipes, in the active library. */
function useRebaseObstacle(): (conflict: ComponentConflict) => string | null {
  const isAgentRunning = useAgentRunning();
  // It counts as running only once both versions are there.
  const isRebasing = useStore(cloudSync, (now) => Object.values(now.resolving).includes('rebase'));
  const { active, all } = useStore(platforms, (now) => now);
  return ({ platform, contested, folder }) => {
    // Comes first because neither switching the platform nor waiting would help here. A contested
    // "gap.ts" without a folder stops at this point, while contested files in the folder "Tag" go
    // on to the next checks.
    if (contested && folder === undefined)
      return 'The AI only combines components and recipes — pick one of the versions';
    // The platform's id stands in where the list has no entry for it.
    if (platform !== active) {
      const platformName = all.find(({ id }) => id === platform)?.name ?? platform;
      return `The AI works on the active platform — switch to ${platformName} to combine these`;
    }
    // One combination blocks the button on all cards, also in the time before the agent itself
    // counts as running.
    return isAgentRunning || isRebasing ? 'The AI is busy right now — wait for it to finish' : null;
  };
}
