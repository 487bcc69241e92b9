/*
 * Chooses which cover, if any, stands over a Storybook frame. The checks run from top to bottom
 * and the first that fits wins, so their order is the rule: awaited programs, a running server, a
 * starting one, a library to set up, a failed server, and at last the offer to start one. Starts
 * and set-ups go through the same `attempt`, so either kind of failure arrives in `failure`.
 * `Trouble` draws the covers that give a reason and a button.
 */
import { BookOpen, Package, TriangleAlert } from 'lucide-react';
import { endedAtWork, failureReason, indexProblem, lastLine } from '../../../common/canvas/storybook-log.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import { Button, EmptyState, type IconComponent } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { programs } from '../../workspace/programs.ts';
import { ProgramsWait } from '../states/programs-wait.tsx';
import { Waiting } from '../states/waiting.tsx';
import { useLibrarySetUp } from './use-library-set-up.ts';
import type { FollowedStorybook } from './use-storybook-status.ts';

interface StorybookAwayProps {
  storybook: FollowedStorybook;
  /** Looks for the index again. */
  onRetry: () => void;
}

/**
 * Covers the frame of a Storybook that has no index to give. There the browser's own error page would stand, or a
 * spinner of Storybook's that never ends.
 */
export function StorybookAway({ storybook, onRetry }: StorybookAwayProps) {
  // The hooks stand before the first return, because React needs the same ones in the same order
  // at each render.
  const { status, logs, start } = storybook;
  const { error: failure, attempt } = useAttempt();
  const restart = () => attempt(start);
  const setUp = useLibrarySetUp(storybook);
  const areWaiting = useStore(programs, (now) => now.areWaiting);
  if (!isDesktopShell()) return null;
  if (areWaiting) return <ProgramsWait isCover />;
  // A running server never reaches the offers below: either its log names a problem with the
  // index, or nothing is covered.
  if (status === 'running') {
    const reason = indexProblem(logs);
    return (
      reason && <Trouble title="Storybook can’t read its stories" reason={reason} action="Try again" onAct={onRetry} />
    );
  }
  if (status === 'starting') {
    return (
      <Waiting label="Starting Storybook…" isCover>
        <p className="live-preview__progress">{lastLine(logs) ?? 'Bringing the tokens up to date'}</p>
      </Waiting>
    );
  }
  // Comes before the offer, so that its button is gone while a set-up runs and can't begin a
  // second one.
  if (setUp?.isUnderWay) return <Waiting label="Setting up the library…" isCover />;
  if (setUp) {
    const { label, reason, begin } = setUp;
    // What stopped the latest press goes before the failure of an earlier set-up job. While both
    // are null the cover is a plain offer with the package icon.
    const problem = failure ?? setUp.failure;
    return (
      <Trouble
        title="Storybook isn’t ready"
        advice={reason}
        reason={problem}
        action={label}
        icon={problem === null ? Package : TriangleAlert}
        onAct={() => attempt(begin)}
      />
    );
  }
  // A failed restart sets `failure` and so falls through to the next case, which says that
  // Storybook couldn't start.
  if (status === 'error' && failure === null && endedAtWork(logs)) {
    const advice = 'Its log in the status bar may say why.';
    const reason = lastLine(logs) ?? '';
    return <Trouble title="Storybook has ended" advice={advice} reason={reason} action="Restart" onAct={restart} />;
  }
  if (status === 'error' || failure !== null) {
    // The log outranks the thrown message, which shows only while the log is empty, as when the
    // start is refused before any output.
    const reason = logs.length > 0 ? failureReason(logs) : (failure ?? '');
    return <Trouble title="Storybook couldn’t start" reason={reason} action="Restart" onAct={restart} />;
  }
  return (
    <EmptyState
      className="preview-state preview-state--cover"
      icon={BookOpen}
      title="Storybook isn’t running"
      description="It shows this component as your library renders it."
      actions={
        <Button variant="secondary" size="small" onClick={restart}>
          Start Storybook
        </Button>
      }
    />
  );
}

interface TroubleProps {
  title: string;
  advice?: string;
  /**
   * With null the output block is left out and the advice stands alone.
   */
  reason: string | null;
  action: string;
  icon?: IconComponent;
  onAct: () => void;
}

export function Trouble({
  title,
  advice = 'Put this right, then try it again.',
  reason,
  action,
  icon = TriangleAlert,
  onAct,
}: TroubleProps) {
  return (
    <EmptyState
      className="preview-state preview-state--cover"
      icon={icon}
      title={title}
      description={
        <>
          {advice}
          {reason !== null && <pre className="preview-state__output">{reason}</pre>}
        </>
      }
      actions={
        <Button variant="secondary" size="small" onClick={onAct}>
          {action}
        </Button>
      }
    />
  );
}
