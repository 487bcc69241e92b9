/*
 * Chooses between three views of a canvas without a server: a wait for programs, a wait for the
 * library's setup, or an explanation with buttons that fit the cause. All hooks run before the
 * first early return. Two of them watch a wait and call onRetry once it ends, so the canvas gets a
 * new try without a click.
 */
import '../states/preview-state.css';
import { Package, TriangleAlert } from 'lucide-react';
import { useEffect, useRef } from 'react';
import type { CanvasServerState } from '../../../common/canvas/server-state.ts';
import { Button, EmptyState } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { useStore } from '../../store/store.ts';
import { isSettingUp, platformJob } from '../../workspace/platform-job.ts';
import { programs } from '../../workspace/programs.ts';
import { ProgramsWait } from '../states/programs-wait.tsx';
import { Waiting } from '../states/waiting.tsx';
import { useLibrarySetUp } from '../storybook/use-library-set-up.ts';
import { useStorybookStatus } from '../storybook/use-storybook-status.ts';
import { ServerOutput } from './server-output.tsx';

interface CanvasTroubleProps {
  server: CanvasServerState;
  onRetry: () => void;
  onUseStorybook: () => void;
}

/** In place of a canvas that has no server. */
export function CanvasTrouble({ server, onRetry, onUseStorybook }: CanvasTroubleProps) {
  const { status, reason, lacksPackages, logs } = server;
  const setUp = useLibrarySetUp(useStorybookStatus(), lacksPackages);
  const { error: refusal, attempt } = useAttempt();
  useEnd(useStore(platformJob, isSettingUp), onRetry);
  const areWaiting = useStore(programs, (now) => now.areWaiting);
  // Has to stand above the return for ProgramsWait: the hook must run while that view is shown, or
  // it wouldn't see the flag drop from true to false.
  useEnd(areWaiting, onRetry);
  if (areWaiting) return <ProgramsWait />;
  if (setUp?.isUnderWay) return <Waiting label="Setting up the library…" />;
  // A refused attempt goes before the failure that the setup itself reports. Without a setup there
  // is no problem text, only the server's reason.
  const problem = setUp && (refusal ?? setUp.failure);
  // Nothing has failed in a fresh clone.
  const isFailure = status === 'error' && (setUp === null || problem !== null);
  return (
    <div className="preview-state">
      <EmptyState
        size="large"
        icon={setUp && !isFailure ? Package : TriangleAlert}
        title={isFailure ? 'The canvas couldn’t start' : 'The canvas isn’t running'}
        description={
          <>
            {setUp?.reason ?? plainReason(reason)}
            {problem && <pre className="preview-state__output">{problem}</pre>}
          </>
        }
        announce
        actions={
          setUp ? (
            <Button variant="secondary" onClick={() => attempt(setUp.begin)}>
              {setUp.label}
            </Button>
          ) : (
            <>
              <Button variant="secondary" onClick={onRetry}>
                Try again
              </Button>
              <Button variant="tertiary" onClick={onUseStorybook}>
                Use the Storybook view
              </Button>
            </>
          )
        }
      />
      <ServerOutput lines={logs} />
    </div>
  );
}

/** What the library lacks stands at the end of the server's last lines, which follow it here in full. */
const plainReason = (reason: string | null) => reason?.match(/The canvas needs .+/)?.[0] ?? reason;

/** For what kept the canvas from starting, wherever it was begun. */
function useEnd(isUnderWay: boolean, onEnd: () => void): void {
  // Starts with the first value, so a mount in the middle of a wait still notices its end, and a
  // mount after it calls nothing.
  const wasUnderWay = useRef(isUnderWay);
  useEffect(() => {
    // Only the step from true to false counts. The ref is updated after this check, so a rerun for
    // a new onEnd finds false in both places: true, false, false calls onEnd once.
    if (wasUnderWay.current && !isUnderWay) onEnd();
    wasUnderWay.current = isUnderWay;
  }, [isUnderWay, onEnd]);
}
