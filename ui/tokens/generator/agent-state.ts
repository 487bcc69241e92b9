import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { PendingInspiration } from '../../../common/project/project-scaffold.ts';
import type { Activity, ChatMessage, QuestionnaireRequest } from '../../agent/token-run.ts';

export interface TokenAgentState extends Activity {
  isRunning: boolean;
  /** What happened in the current run, in the order in which it came. */
  events: readonly AgentEvent[];
  error: string | null;
  pendingQuestionnaire: QuestionnaireRequest | null;
  messages: readonly ChatMessage[];
  /** A run has come to its end since the conversation began. */
  hasGenerated: boolean;
  /** What the designer asked for, to be tried again when it was stopped or couldn't begin. */
  request: PendingInspiration | null;
}

export const INITIAL_TOKEN_AGENT_STATE: TokenAgentState = {
  isRunning: false,
  events: [],
  error: null,
  activityLabel: null,
  hindrance: null,
  retryAt: null,
  pendingQuestionnaire: null,
  messages: [],
  hasGenerated: false,
  request: null,
};
