import { useState } from 'react';
import { failureText } from '../../../../common/text/failure-text.ts';
import { CanvasEditError } from '../../token-edits/token-tools.ts';

export interface EditFailure {
  message: string;
  /** Has the agent make the change instead. */
  agentPrompt: string | null;
}

/** One control's changes to the project's files, one at a time. */
export function useEdit() {
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState<EditFailure | null>(null);
  /** `onDone` is called when it went well. */
  const run = async (edit: () => Promise<void>, onDone: () => void) => {
    setFailure(null);
    setIsBusy(true);
    try {
      await edit();
      onDone();
    } catch (reason) {
      const agentPrompt = reason instanceof CanvasEditError ? reason.agentPrompt : null;
      setFailure({ message: failureText(reason), agentPrompt });
    }
    setIsBusy(false);
  };
  return { isBusy, failure, run, clearFailure: () => setFailure(null) };
}
