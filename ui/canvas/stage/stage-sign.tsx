import '../states/preview-state.css';
import { TriangleAlert } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { CanvasStoryEntry } from '../../../common/canvas/protocol.ts';
import { requestChange } from '../../agent/request-change.ts';
import { useAgentRunning } from '../../agent/run.ts';
import { Button, EmptyState, Spinner } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { selectedStory } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import { hangingRequest } from '../requests/problem-requests.ts';

/** What comes sooner needs no sign. */
const SOON_MS = 400;

/** Over the stage while it doesn't show what was asked for: the story before stays there until the next one is ready. */
export function StageSign({ bridge }: { bridge: CanvasBridge }) {
  const story = useStore(bridge.state, selectedStory);
  const heldBack = useStore(bridge.state, (now) => now.heldBack);
  const isSilent = useStore(bridge.state, (now) => now.isSilent);
  const isLoading = useStore(bridge.state, (now) => now.phase === 'loading' && now.board === null);
  const isLate = useStaying(isLoading && heldBack === null, story?.id);
  if (heldBack) return <HeldBack bridge={bridge} story={heldBack.isBoard ? null : story} />;
  const sign = isSilent
    ? 'The canvas doesn’t answer. If that goes on, it starts anew by itself.'
    : isLate && story && `Loading “${story.name}”…`;
  return (
    <div className="canvas-stage__sign" role="status">
      {sign && (
        <p>
          <Spinner size="small" announce={false} /> {sign}
        </p>
      )}
    </div>
  );
}

/** Whether it has been so for a moment, about the same thing. */
function useStaying(isSo: boolean, about: string | undefined): boolean {
  const [staying, setStaying] = useState<string | undefined>();
  useEffect(() => {
    if (!isSo) return;
    const timer = setTimeout(() => setStaying(about), SOON_MS);
    return () => {
      clearTimeout(timer);
      setStaying(undefined);
    };
  }, [isSo, about]);
  return isSo && staying !== undefined;
}

interface HeldBackProps {
  bridge: CanvasBridge;
  /** Null for a board, of which nobody knows which story it was. */
  story: CanvasStoryEntry | null;
}

/** In place of a story that keeps the page from doing anything else. */
function HeldBack({ bridge, story }: HeldBackProps) {
  const isAgentRunning = useAgentRunning();
  return (
    <div className="preview-state preview-state--cover canvas-stage__held">
      <EmptyState
        size="large"
        icon={TriangleAlert}
        title={story ? `“${story.name}” stopped the canvas` : 'The board stopped the canvas'}
        description={`The page stopped answering, so the canvas started anew without ${story ? 'this story' : 'the board'}. A loop that never ends does that. All other stories can be shown.`}
        announce
        actions={
          <>
            <Button variant="secondary" onClick={() => bridge.showHeldBack()}>
              Show it again
            </Button>
            {story && (
              <Button variant="tertiary" disabled={isAgentRunning} onClick={() => requestChange(hangingRequest(story))}>
                Fix me
              </Button>
            )}
          </>
        }
      />
    </div>
  );
}
