/**
 * An errand is one piece of work in a conversation of its own. The designer's conversation stays as it is, and so does what is in
 * hand, unless that is what the errand writes. It asks nobody anything.
 */
import { createStore } from '../store/store.ts';
import { artifact } from '../workspace/artifact.ts';
import { agentRun, followersNow, hold } from './run.ts';
import { createConversation, type Heard, type RunEnd } from './session/conversation.ts';
import { type CurrentRun, until } from './session/current-run.ts';
import { type AgentRun, IDLE } from './session/session-state.ts';
import { studioOptions } from './session/studio-options.ts';

export interface Errand {
  /** All that the model has to know. */
  request: string;
  /** What the studio says while the errand is under way, such as "Combining both versions of Button…". */
  activity: string;
  /** What it has done, in one line for the history of the project. */
  summary: string;
}

const conductInStudio = async (run: CurrentRun): Promise<Heard> =>
  (await import('./session/studio-conductor.ts')).conductor.conduct(run);

export type ErrandEnd = RunEnd | { how: 'wrote nothing' };

/** For an agent that is free. It counts as running until the errand is over, and its "Stop" ends the errand. */
export async function runErrand({ request, activity, summary }: Errand, conduct = conductInStudio): Promise<ErrandEnd> {
  if (agentRun.get().isRunning) return { how: 'failed', reason: 'The agent is already working.' };
  const options = studioOptions({ ...followersNow(), recorder: undefined });
  const conversation = createConversation(() => []);
  const held = hold(activity);
  held.addEventListener('abort', conversation.stop);
  let hasWritten = false;
  const state = createStore<AgentRun>({ ...IDLE, autoApproveCommands: false });
  state.subscribe(() => {
    const { hindrance, retryAt } = state.get();
    if (!held.aborted) agentRun.set({ hindrance, retryAt });
  });
  const end = await conversation.run([], (turn) =>
    conduct({
      ...turn,
      kind: 'iteration',
      text: request,
      isQuiet: true,
      options,
      questions: null,
      state,
      artifact: until(turn.signal, artifact),
      onWritten() {
        hasWritten = true;
      },
    }),
  );
  if (!held.aborted) agentRun.set({ isRunning: false, activityLabel: null, hindrance: null, retryAt: null });
  if (end.how !== 'finished') return end;
  if (!hasWritten) return { how: 'wrote nothing' };
  options.onAgentComplete?.(summary);
  return end;
}
