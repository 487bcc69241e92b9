import type { ProjectScript } from '../../../common/project/project-scripts.ts';
import type { TokenMode } from '../../../common/tokens/token-preflight.ts';
import type {
  PlanProposal,
  PlanReviewResult,
  PlanStepUpdate,
  QuestionnaireAnswer,
  QuestionnaireRequest,
  ScriptPermission,
  ScriptPermissionRequest,
} from './questions.ts';

/**
 * What the model has last seen of the things that its tools replace whole, in one conversation. Without it, the model
 * would put back what people, git and other programs have changed since. Also holds the commands that the designer has
 * allowed there, and the name by which other permissions hold for the conversation.
 */
export type KnownFiles = Map<string, unknown>;

/**
 * What one run gives its tools: a way to the screens, and the rules that hold for it. Whatever is left out has no
 * screen behind it. The questions wait for as long as it takes: whoever shows one has to answer it exactly once.
 */
export interface ToolCallbacks {
  /** The texts as written; empty for a file that was left as it is. */
  onComponentWritten?(name: string, tsx: string, css: string, stories: string): void;
  onRecipeWritten?(name: string, tsx: string, css: string, stories: string, spec: string): void;
  /** `followedOn` is the platform whose component has followed the spec up to this change. */
  onSpecUpdated?(name: string, yaml: string, followedOn?: string): void;
  /** The stylesheets are built anew as well. */
  onTokensChanged?(): void;
  /** The repository may have changed. */
  onGitChanged?(): void;

  onQuestionnairePresented?(questionnaire: QuestionnaireRequest, answer: (answer: QuestionnaireAnswer) => void): void;
  onPlanPresented?(plan: PlanProposal, answer: (result: PlanReviewResult) => void): void;
  onScriptPermissionRequested?(request: ScriptPermissionRequest, answer: (permission: ScriptPermission) => void): void;
  /** Answers why the plan on screen can't take the update, or null when it did. */
  onPlanStepUpdated?(update: PlanStepUpdate): string | null;

  /** The platform's declared scripts, which run unasked. */
  scriptWhitelist?: readonly ProjectScript[];
  /** The designer has switched off the questions about commands. */
  runsEveryCommand?(): boolean;
  /** The tools of this run that are audits of the platform. */
  auditIds?: ReadonlySet<string>;
  /** Every other tool is refused. `runAgent` fills it in from the tools that it offers the model. */
  offeredTools?: ReadonlySet<string>;
  /** Aborts when the run is stopped, which ends what its tools have started. `runAgent` hands its own on. */
  signal?: AbortSignal | undefined;
  tokenMode?: TokenMode;
  /** All that the designer has said in this conversation. A host named there may be asked for pictures. */
  designerWords?(): string;
  /** Lasts as long as the conversation. */
  known?: KnownFiles;
}
