import type { Store } from '../../store/store.ts';
import type { Artifact } from '../../workspace/artifact.ts';
import type { AgentRunOptions } from '../loop/run-agent.ts';
import type { RunKind } from '../tools/tool.ts';
import type { Questions, Turn } from './conversation.ts';
import type { AgentSessionOptions } from './session-options.ts';
import type { AgentRun } from './session-state.ts';

export type RunImages = AgentRunOptions['images'];

/** What else is asked of a run. */
export interface RunManner {
  /**
   * What the designer has said, where the request is the studio's wording of it: the conversation and the project's
   * history show that.
   */
  words?: string | undefined;
  /** The specs that the request goes by, by component. The model is told what they say. */
  specs?: Readonly<Record<string, string>> | undefined;
  /** Leaves on the screen what is there, whatever else it writes. */
  isQuiet?: boolean | undefined;
  /** Awaited before the model is asked. Nothing else can come into hand by then. */
  prepare?: (() => Promise<unknown>) | undefined;
}

/**
 * A run, and what it has of the session. Once its signal has aborted it can change neither state: a tool that it had
 * started still ends, and tells of it.
 */
export interface CurrentRun extends Turn, Pick<RunManner, 'specs'> {
  kind: RunKind;
  text: string;
  isQuiet: boolean;
  options: AgentSessionOptions;
  state: StateOf<AgentRun>;
  artifact: StateOf<Artifact>;
  /** Null for an errand: it asks nobody anything, and its request says all that the model has to know. */
  questions: Questions | null;
  /** Files of the project were changed, also by a tool that ended after the run was stopped. */
  onWritten(): void;
}

export type StateOf<Values extends object> = Pick<Store<Values>, 'get' | 'set'>;

/** Changes nothing any more once the signal has aborted. */
export function until<Values extends object>(signal: AbortSignal, { get, set }: StateOf<Values>): StateOf<Values> {
  return {
    get,
    set: (change) => {
      if (!signal.aborted) set(change);
    },
  };
}
