import { createStore } from '../../store/store.ts';
import type { OpenDoc } from '../../studio/studio.tsx';
import { requestPanel } from './panel-request.ts';

/** What the studio works on: one component or recipe, and the agent's work on it. */
export interface Session {
  artifactKind: OpenDoc['kind'];
  /** Empty when there is nothing in hand. */
  componentName: string;
  component: { tsx: string; css: string; stories: string } | null;
  spec: string;
  /** The artifact is on disk. */
  componentWritten: boolean;
  chatMessages: { role: 'user' | 'assistant'; text: string }[];
  isRunning: boolean;
  activityLabel: string | null;
  /** Why the last run failed. */
  error: string | null;
}

export type SessionSnapshot = Pick<Session, 'artifactKind' | 'componentName' | 'component' | 'spec' | 'chatMessages'>;

const NOTHING: Session = {
  artifactKind: 'component',
  componentName: '',
  component: null,
  spec: '',
  componentWritten: false,
  chatMessages: [],
  isRunning: false,
  activityLabel: null,
  error: null,
};

export const session = createStore(NOTHING);

export const resetSession = () => session.set(NOTHING);
export const restoreSession = (snapshot: SessionSnapshot) =>
  session.set({ ...NOTHING, ...snapshot, componentWritten: true });

/** "generate" begins something new, "iterate" changes what is in hand. */
export interface AgentRequest {
  mode: 'generate' | 'iterate';
  text: string;
}

/** Everything that is asked of the agent comes through here. Answers, when the run is over, whether it went well. */
export async function askAgent(_request: AgentRequest): Promise<boolean> {
  requestPanel('agent');
  session.set({ error: 'The agent isn’t part of this build yet, so nothing was changed.' });
  return false;
}

export function stopAgent(): void {
  session.set({ isRunning: false, activityLabel: null });
}
