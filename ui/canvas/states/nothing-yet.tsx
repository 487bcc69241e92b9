import { agentRun, THINKING, useAgentRunning } from '../../agent/run.ts';
import { useStore } from '../../store/store.ts';
import { PreviewPlaceholder } from '../preview-placeholder.tsx';
import { Waiting } from './waiting.tsx';

/** In the place of a component that isn't written yet: what the agent does, or how to begin. */
export function NothingYet({ description }: { description: string }) {
  const isAgentRunning = useAgentRunning();
  const activity = useStore(agentRun, (now) => now.activityLabel);
  if (!isAgentRunning) return <PreviewPlaceholder description={description} />;
  return <Waiting label={activity ?? THINKING} />;
}
