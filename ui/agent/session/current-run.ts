import type { ModelMessage } from '../../../common/agent/model-messages.ts';
import type { Store } from '../../store/store.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import type { AgentRunOptions } from '../loop/run-agent.ts';
import type { PlanReviewResult, QuestionnaireAnswer, ScriptPermission } from '../tools/questions.ts';
import type { RunKind } from '../tools/tool.ts';
import type { KnownFiles } from '../tools/tool-callbacks.ts';
import type { OpenQuestion } from './open-question.ts';
import type { AgentSessionOptions } from './session-options.ts';
import type { AgentRun, ChatMessage } from './session-state.ts';

export type RunImages = AgentRunOptions['images'];

/** What else is asked of a run. */
export interface RunManner {
  /** What the designer has said, where the request is the studio's wording of it. The project's history names it. */
  words?: string | undefined;
  /** Leaves on the screen what is there, whatever else it writes. */
  isQuiet?: boolean | undefined;
  /** Awaited before the model is asked. Nothing else can come into hand by then. */
  prepare?: (() => Promise<unknown>) | undefined;
}

/** One run, and what it has of the session. */
export interface CurrentRun {
  kind: RunKind;
  text: string;
  /** What was said since the model was last heard out: requests that were broken off, and how far they came. */
  missed: readonly ChatMessage[];
  /** Also those of what it missed. */
  images: RunImages;
  isQuiet: boolean;
  options: AgentSessionOptions;
  /** The conversation with the model, as the run before left it. */
  history: readonly ModelMessage[];
  /** What the model has seen in it. */
  known: KnownFiles;
  signal: AbortSignal;
  /** False once the run was stopped or replaced: a tool that it had started still ends, and tells of it. */
  isCurrent(): boolean;
  /** These two can't be changed by a run that isn't current any more. */
  state: StateOf<AgentRun>;
  artifact: StateOf<Artifact>;
  questions: Questions;
  nextCommandId(): string;
}

export type StateOf<Values extends object> = Pick<Store<Values>, 'get' | 'set'>;

export interface Questions {
  questionnaire: OpenQuestion<QuestionnaireAnswer>;
  plan: OpenQuestion<PlanReviewResult>;
  permission: OpenQuestion<ScriptPermission>;
}

export interface RunOutcome {
  /** The conversation with the model, to go on from. */
  history: readonly ModelMessage[];
  hasFailed: boolean;
}
