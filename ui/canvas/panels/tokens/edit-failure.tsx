import { useEffect, useRef } from 'react';
import { Button } from '../../../kit/kit.ts';
import type { CanvasTokenTools } from '../../token-edits/token-tools.ts';
import type { EditFailure } from './use-edit.ts';

interface EditFailureNoteProps {
  failure: EditFailure | null;
  askAgent: CanvasTokenTools['askAgent'];
}

export function EditFailureNote({ failure, askAgent }: EditFailureNoteProps) {
  const note = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Below a long list of tokens it would go unseen.
    if (failure) void note.current?.scrollIntoView({ block: 'nearest' });
  }, [failure]);
  if (!failure) return null;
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
          disabled={askAgent === null}
          title={askAgent ? undefined : 'The agent is already working'}
          onClick={() => askAgent?.(agentPrompt)}
        >
          Ask the agent to make this change
        </Button>
      )}
    </div>
  );
}
