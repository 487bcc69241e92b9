import { BookOpen, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { isDesktopShell } from '../../bridge/shell.ts';
import { Button, EmptyState, Spinner } from '../../kit/kit.ts';
import { failureReason, lastLine } from './storybook-log.ts';
import type { FollowedStorybook } from './use-storybook-status.ts';

/** Covers the frame of a Storybook that doesn't answer, where the browser's own error page would stand. */
export function StorybookAway({ storybook }: { storybook: FollowedStorybook }) {
  const { status, logs, start } = storybook;
  const [refusal, setRefusal] = useState<string | null>(null);
  if (status === 'running' || !isDesktopShell()) return null;

  if (status === 'starting') {
    return (
      <div className="live-preview__state live-preview__state--cover">
        <Spinner size="large" announce={false} />
        <p role="status">Starting Storybook…</p>
        <p className="live-preview__progress">{lastLine(logs) ?? 'Bringing the tokens up to date'}</p>
      </div>
    );
  }

  const tryToStart = async () => {
    setRefusal(null);
    await start().catch((error: Error) => setRefusal(error.message));
  };
  const hasFailed = status === 'error' || refusal !== null;
  return (
    <EmptyState
      className="live-preview__state live-preview__state--cover"
      icon={hasFailed ? TriangleAlert : BookOpen}
      title={hasFailed ? 'Storybook couldn’t start' : 'Storybook isn’t running'}
      description={
        hasFailed ? (
          <>
            Put this right, then start it again.
            <pre className="live-preview__reason">{refusal ?? failureReason(logs)}</pre>
          </>
        ) : (
          'It shows this component as your library renders it.'
        )
      }
      actions={
        <Button variant="secondary" size="small" onClick={tryToStart}>
          {hasFailed ? 'Restart' : 'Start Storybook'}
        </Button>
      }
    />
  );
}
