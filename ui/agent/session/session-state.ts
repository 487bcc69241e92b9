import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import type { QuestionnaireRequest, ScriptPermissionRequest } from '../tools/questions.ts';
import type { CutOff } from './cut-off.ts';

export interface Activity {
  /** What the agent does now, in a designer's words. */
  activityLabel: string | null;
  /** Why it waits before it asks the model again, as the provider or the network said it, and until when. */
  hindrance: string | null;
  /** In milliseconds. */
  retryAt: number | null;
}

export const THINKING = 'Thinking…';

/** The agent's work on the artifact in hand, and the conversation about it. */
export interface AgentRun extends Activity {
  /** A run that waits for the designer counts as running. */
  isRunning: boolean;
  /**
   * What happened in the current run, in the order in which it came. Pieces of text and of a tool's input are held back until
   * something else happens: a long answer has thousands.
   */
  events: readonly AgentEvent[];
  /** What the checks of earlier runs have last found: a run that mends one issue leaves the others to be mended. */
  earlierChecks: readonly AgentEvent[];
  /** The run has changed files of the project. */
  hasWritten: boolean;
  /** Why the last run failed. */
  error: string | null;
  /** The last answer isn't whole. */
  cutOff: CutOff | null;
  pendingQuestionnaire: QuestionnaireRequest | null;
  activePlan: AgentPlan | null;
  pendingScriptPermission: ScriptPermissionRequest | null;
  /** Every request of the conversation. */
  commandRequests: readonly CommandRequest[];
  /** Commands run without being asked about. The switch outlives the conversation. */
  autoApproveCommands: boolean;
  chatMessages: readonly ChatMessage[];
  /** What the model says right now. It becomes a message once something else follows. */
  answer: string;
}

export interface ChatMessage {
  /** The studio tells how a run has ended. */
  role: 'user' | 'assistant' | 'studio';
  text: string;
}

export interface AgentPlan {
  /** The model still writes it; the designer reads it; it was approved. */
  phase: 'drafting' | 'review' | 'running';
  title: string;
  steps: readonly AgentPlanStep[];
}

export interface AgentPlanStep {
  title: string;
  detail: string;
  status: 'pending' | 'running' | 'completed' | 'error';
  result?: string;
  error?: string;
}

export interface CommandRequest {
  id: string;
  request: ScriptPermissionRequest;
  /** Only the newest pending one can be answered; one that a stop left open stays pending. */
  status: 'pending' | 'approved' | 'rejected';
  autoApproved: boolean;
  /** How many messages the conversation had: the request stands behind them. */
  afterMessage: number;
}

/** An artifact that is on disk, with what was said about it. */
export type SessionSnapshot = Omit<Artifact, 'componentWritten'> & Pick<AgentRun, 'chatMessages'>;

/** Nothing is being done and nothing was said. */
export const IDLE: Omit<AgentRun, 'autoApproveCommands'> = {
  isRunning: false,
  events: [],
  hasWritten: false,
  earlierChecks: [],
  error: null,
  cutOff: null,
  activityLabel: null,
  hindrance: null,
  retryAt: null,
  pendingQuestionnaire: null,
  activePlan: null,
  pendingScriptPermission: null,
  commandRequests: [],
  chatMessages: [],
  answer: '',
};

export const failedWith = (error: string): Partial<AgentRun> => ({
  error,
  isRunning: false,
  activityLabel: null,
  pendingQuestionnaire: null,
  pendingScriptPermission: null,
});
