/*
 * Runs the agent with only the tools marked as making tokens, and re-exports conversation,
 * end-line and state helpers beside it. Each event goes through an activity tracker on its way to
 * the caller's handler.
 */
import type { AgentEvent } from '../../common/agent/agent-events.ts';
import type { AgentRunOptions } from './loop/run-agent.ts';
import type { Heard } from './session/conversation.ts';
import type { Activity } from './session/session-state.ts';

export { withMissed } from './prompts/requests.ts';
export { createConversation, type Heard, type RunEnd, type Turn } from './session/conversation.ts';
export {
  isSentAgain,
  lineOfUnseenPictures,
  linesWhenCutOff,
  lineWhenFailed,
  lineWhenStopped,
} from './session/end-lines.ts';
export { type Activity, type ChatMessage, THINKING } from './session/session-state.ts';
export type { QuestionnaireAnswer, QuestionnaireRequest, QuestionnaireValue } from './tools/questions.ts';

export interface TokenRunOptions extends Omit<AgentRunOptions, 'tools' | 'onEvent'> {
  /** With what the event changes of what the agent is said to do. */
  onEvent(event: AgentEvent, activity?: Partial<Activity>): void;
}

/** A run of the agent that can do nothing but work on tokens. */
export async function runOnTokens(options: TokenRunOptions): Promise<Heard> {
  // The static imports of these modules above are types only, so this module itself asks for the
  // loop and the tool catalogue only when a run starts.
  const [{ hearOut }, { runAgent }, { tokenAgentTools }, { createActivity }] = await Promise.all([
    import('./session/hear-out.ts'),
    import('./loop/run-agent.ts'),
    import('./tools/catalogue.ts'),
    import('./session/activity.ts'),
  ]);
  const activityAfter = createActivity();
  const onEvent = (event: AgentEvent) => options.onEvent(event, activityAfter(event));
  // The spread comes first so that the wrapped onEvent replaces the caller's own; the other way
  // round, no activity would be passed on.
  return hearOut(runAgent, { ...options, onEvent, tools: tokenAgentTools });
}
