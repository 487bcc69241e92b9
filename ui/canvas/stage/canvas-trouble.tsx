import '../states/preview-state.css';
import { TriangleAlert } from 'lucide-react';
import type { CanvasServerState } from '../../../common/canvas/server-state.ts';
import { Button, EmptyState } from '../../kit/kit.ts';
import { ServerOutput } from './server-output.tsx';

interface CanvasTroubleProps {
  server: CanvasServerState;
  onRetry: () => void;
  onUseStorybook: () => void;
}

/** In place of a canvas that has no server. */
export function CanvasTrouble({ server, onRetry, onUseStorybook }: CanvasTroubleProps) {
  const { status, reason, logs } = server;
  return (
    <div className="preview-state">
      <EmptyState
        size="large"
        icon={TriangleAlert}
        title={status === 'error' ? 'The canvas couldn’t start' : 'The canvas isn’t running'}
        description={reason}
        announce
        actions={
          <>
            <Button variant="secondary" onClick={onRetry}>
              Try again
            </Button>
            <Button variant="tertiary" onClick={onUseStorybook}>
              Use the Storybook view
            </Button>
          </>
        }
      />
      <ServerOutput lines={logs} />
    </div>
  );
}
