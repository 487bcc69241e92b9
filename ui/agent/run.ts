import { createStore } from '../store/store.ts';
import { requestPanel } from '../studio/panel-request.ts';
import { type Artifact, artifact, NOTHING_IN_HAND } from '../workspace/artifact.ts';

/** The agent's work on the artifact in hand, and the conversation about it. */
export interface AgentRun {
  isRunning: boolean;
  /** One line of progress. */
  activityLabel: string | null;
  /** Why the last run failed. */
  error: string | null;
  chatMessages: { role: 'user' | 'assistant'; text: string }[];
}

/** An artifact that is on disk, with what was said about it. */
export type SessionSnapshot = Omit<Artifact, 'componentWritten'> & Pick<AgentRun, 'chatMessages'>;

const IDLE: AgentRun = { isRunning: false, activityLabel: null, error: null, chatMessages: [] };

export const agentRun = createStore(IDLE);

/** Makes something new. Answers, when the run is over, whether it went well. */
export const generate = (text: string): Promise<boolean> => start({ mode: 'generate', text });

/** Changes what is in hand. */
export async function iterate(text: string): Promise<void> {
  await start({ mode: 'iterate', text });
}

/** Every run begins here. What drives it is read at the first one: `await import('./loop/…')`. */
async function start(_request: { mode: 'generate' | 'iterate'; text: string }): Promise<boolean> {
  requestPanel('agent');
  agentRun.set({ error: 'The agent isn’t part of this build yet, so nothing was changed.' });
  return false;
}

export function stop(): void {
  agentRun.set({ isRunning: false, activityLabel: null });
}

/** Back to nothing in hand and nothing said. */
export function reset(): void {
  agentRun.set(IDLE);
  artifact.set(NOTHING_IN_HAND);
}

export function restoreSession({ chatMessages, ...held }: SessionSnapshot): void {
  agentRun.set({ ...IDLE, chatMessages });
  artifact.set({ ...held, componentWritten: true });
}
