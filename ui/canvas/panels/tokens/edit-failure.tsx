/*
 * Shows why an edit failed and, where the failure carries a prompt, offers to pass the change to
 * the agent. The failure comes from the caller's useEdit, which clears it as the next edit starts,
 * so a second failure in a row scrolls into view again.
 */
import { useEffect, useRef } from 'react';
import { requestChange } from '../../../agent/request-change.ts';
import { useAgentRunning } from '../../../agent/run.ts';
import { Button } from '../../../kit/kit.ts';
import type { EditFailure } from './use-edit.ts';

export function EditFailureNote({ failure }: { failure: EditFailure | null }) {
  const isAgentRunning = useAgentRunning();
  const note = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Below a long list of tokens it would go unseen.
    if (failure) void note.current?.scrollIntoView({ block: 'nearest' });
  }, [failure]);
  if (!failure) return null;
  // The prompt is null for errors other than CanvasEditError, and the message then stands alone.
  const { message, agentPrompt } = failure;
  return (
    <div ref={note} className="edit-failure">
      <p className="canvas-panel__failure" role="alert">
        {message}
      </p>
      {agentPrompt !== null && (
        <Button
          variant="tertiary"
          size="small"
          disabled={isAgentRunning}
          title={isAgentRunning ? 'The agent is already working' : undefined}
          onClick={() => requestChange(agentPrompt)}
        >
          Ask the agent to make this change
        </Button>
      )}
    </div>
  );
}
