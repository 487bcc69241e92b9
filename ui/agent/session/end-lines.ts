/** The lines in the studio's own words with which a run ends in the conversation. Work orders don't keep them. */
import { failedChecks } from '../checks/audit-items.ts';
import type { AgentRun, ChatMessage } from './session-state.ts';

const line = (text: string): ChatMessage => ({ role: 'studio', text });

const STOPPED = line('You stopped the agent. No files were changed.');
const STOPPED_IN_THE_MIDDLE = line('You stopped the agent. It had already changed files.');

export const lineWhenStopped = ({ hasWritten }: Pick<AgentRun, 'hasWritten'>): ChatMessage =>
  hasWritten ? STOPPED_IN_THE_MIDDLE : STOPPED;

/** A tool that had begun before the stop has written after it. */
export function correctStopLine({ chatMessages }: AgentRun): Pick<AgentRun, 'chatMessages'> {
  const place = chatMessages.lastIndexOf(STOPPED);
  return { chatMessages: place === -1 ? chatMessages : chatMessages.with(place, STOPPED_IN_THE_MIDDLE) };
}

export const lineWhenFailed = ({ hasWritten }: Pick<AgentRun, 'hasWritten'>): ChatMessage =>
  line(`The agent couldn’t finish. ${hasWritten ? 'It had already changed files.' : 'No files were changed.'}`);

/** A model may call its work ready with a check that still fails. */
export function linesWhenDone({ earlierChecks, events }: AgentRun): ChatMessage[] {
  const failed = failedChecks([...earlierChecks, ...events]);
  if (failed.length === 0) return [];
  return [line(`Done, but not everything passed: ${failed.map(({ label }) => label).join(', ')}. See Checks.`)];
}
