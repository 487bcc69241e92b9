import { ownWords } from '../../../common/agent/own-words.ts';
import type { trackUsageEvent } from '../../bridge/usage-events.ts';
import { type Artifact, NOTHING_IN_HAND } from '../../workspace/artifact.ts';
import { lastChecks } from '../checks/audit-items.ts';
import type { PlanReviewResult, QuestionnaireAnswer, QuestionnaireValue } from '../tools/questions.ts';
import type { RunKind } from '../tools/tool.ts';
import type { CurrentRun, Questions, RunImages, RunManner, RunOutcome, StateOf } from './current-run.ts';
import { openQuestion } from './open-question.ts';
import type { AgentSessionOptions } from './session-options.ts';
import {
  type AgentPlan,
  type AgentRun,
  type ChatMessage,
  failedWith,
  IDLE,
  type SessionSnapshot,
} from './session-state.ts';

export interface SessionSurroundings {
  state: StateOf<AgentRun>;
  artifact: StateOf<Artifact>;
  /** Asked at the start of every run. */
  options(): AgentSessionOptions;
  /** Works until the model is done. Fails when the run was cancelled. */
  conduct(run: CurrentRun): Promise<RunOutcome>;
  trackUsageEvent: typeof trackUsageEvent;
  /** In milliseconds. */
  now(): number;
}

export type AgentSession = ReturnType<typeof createAgentSession>;

/** What the model knows when it is asked next. A run that is broken off leaves it as it was. */
interface Memory extends Pick<CurrentRun, 'history' | 'known'> {
  /** How many messages of the conversation the history covers. */
  heard: number;
}

const emptyMemory = (heard = 0): Memory => ({ history: [], known: new Map(), heard });

/**
 * The studio's hold on the agent: one run at a time, on one component or recipe. A run that was stopped or replaced may
 * still end a tool that it had started, but nothing of it reaches the screens any more.
 */
export function createAgentSession({ state, artifact, trackUsageEvent, now, ...around }: SessionSurroundings) {
  const questions: Questions = {
    questionnaire: openQuestion({ status: 'skipped' }),
    plan: openQuestion({ status: 'cancelled' }),
    permission: openQuestion({ status: 'denied' }),
  };
  let memory = emptyMemory();
  /** What the conversation is about was not there before, and no run on it has come to its end yet. */
  let isNew = true;
  /** Came with requests that were broken off since. */
  let unseenImages: NonNullable<RunImages> = [];
  /** Of the run that has hold of the session. */
  let current: AbortController | null = null;
  let recorder: AgentSessionOptions['recorder'];
  let commandCount = 0;

  function release(): void {
    // Tools that wait for the designer don't watch the signal.
    for (const question of Object.values(questions)) question.abandon();
    current?.abort();
    current = null;
  }

  /** The screens start no second run from here on. */
  function begin(kind: RunKind, request: ChatMessage): void {
    const { chatMessages, commandRequests, earlierChecks, events } = state.get();
    state.set({
      ...IDLE,
      earlierChecks: lastChecks([...earlierChecks, ...events]),
      isRunning: true,
      activityLabel: `Starting ${kind}...`,
      chatMessages: [...chatMessages, request],
      commandRequests,
    });
  }

  async function run(
    kind: RunKind,
    text: string,
    images: RunImages = [],
    { words = text, isQuiet = false, prepare }: RunManner = {},
  ): Promise<boolean> {
    release();
    const controller = new AbortController();
    current = controller;
    const isCurrent = () => current === controller;
    const whileCurrent = <Values extends object>({ get, set }: StateOf<Values>): StateOf<Values> => ({
      get,
      set: (change) => {
        if (isCurrent()) set(change);
      },
    });
    const startedAt = now();
    const report = (end: 'completed' | 'failed' | 'cancelled') =>
      trackUsageEvent(`generation_${end}`, { workflow: 'component', durationMs: now() - startedAt });
    trackUsageEvent('generation_started', { workflow: 'component' });

    const options = around.options();
    const request: ChatMessage = { role: 'user', text };
    const missed = state.get().chatMessages.slice(memory.heard);
    begin(kind, request);
    recorder = options.recorder;
    recorder?.onUserTurn?.({ text, ...(images.length > 0 && { imageCount: images.length }) });
    recorder?.onChatMessage?.(request);
    const known = new Map(memory.known);
    unseenImages = [...unseenImages, ...images];
    try {
      await prepare?.();
      controller.signal.throwIfAborted();
      const outcome = await around.conduct({
        kind,
        text,
        missed,
        images: unseenImages,
        isQuiet,
        options,
        history: memory.history,
        known,
        signal: controller.signal,
        isCurrent,
        state: whileCurrent(state),
        artifact: whileCurrent(artifact),
        questions,
        nextCommandId: () => `cmd-${++commandCount}`,
      });
      controller.signal.throwIfAborted();
      const { history } = outcome;
      memory = history.length > 0 ? { history, known, heard: state.get().chatMessages.length } : emptyMemory();
      unseenImages = [];
      state.set({ isRunning: false, activityLabel: null });
      report(outcome.hasFailed ? 'failed' : 'completed');
      const inHand = artifact.get();
      if (outcome.hasFailed) return false;
      if (inHand.componentName) {
        options.onAgentComplete?.(summaryOf(kind, isNew, inHand, words));
        isNew = false;
      }
      return true;
    } catch (failure) {
      const wasCancelled = controller.signal.aborted;
      report(wasCancelled ? 'cancelled' : 'failed');
      // Whatever cancelled the run has left the rest as it shall be.
      if (isCurrent()) state.set(wasCancelled ? { activityLabel: null } : failedWith((failure as Error).message));
      return false;
    }
  }

  function open(inHand: Artifact, chatMessages: AgentRun['chatMessages']): void {
    release();
    memory = emptyMemory(chatMessages.length);
    unseenImages = [];
    isNew = !inHand.componentWritten;
    state.set({ ...IDLE, chatMessages });
    artifact.set(inHand);
  }

  return {
    // Both answer, when the run is over, whether it went well.
    /** Begins a conversation, and makes something new unless there is something that it is about. */
    generate(text: string, images?: RunImages, about = NOTHING_IN_HAND): Promise<boolean> {
      open(about, []);
      return run('generation', text, images);
    },
    /** Goes on with the conversation, and changes what is in hand. */
    iterate(text: string, images?: RunImages, manner?: RunManner): Promise<boolean> {
      // What has come to nothing yet is still about something new.
      return run(artifact.get().componentWritten ? 'iteration' : 'generation', text, images, manner);
    },
    /** Whoever still puts a request together has the screens keep what it is about. Stopped then, there is no request. */
    hold: (): void => state.set({ isRunning: true, activityLabel: 'Starting...' }),
    stop(): void {
      release();
      const { events, earlierChecks, error, chatMessages, commandRequests, answer } = state.get();
      const said: ChatMessage[] = answer.trim() ? [{ role: 'assistant', text: answer.trim() }] : [];
      state.set({ ...IDLE, events, earlierChecks, error, chatMessages: [...chatMessages, ...said], commandRequests });
    },
    /** Back to nothing in hand and nothing said. */
    reset: (): void => open(NOTHING_IN_HAND, []),
    restoreSession: ({ chatMessages, ...inHand }: SessionSnapshot): void =>
      open({ ...inHand, componentWritten: true }, chatMessages),

    /** Without answers the questions are skipped. */
    submitQuestionnaire(answers: Record<string, QuestionnaireValue> | null): void {
      const answer: QuestionnaireAnswer = answers ? { status: 'submitted', answers } : { status: 'skipped' };
      const wasAsked = questions.questionnaire.answer(answer);
      if (wasAsked) recorder?.onQuestionnaire?.(answers ? 'answered' : 'skipped');
      state.set({ pendingQuestionnaire: null });
    },
    submitPlan(result: PlanReviewResult): void {
      if (!questions.plan.answer(result)) return;
      const { activePlan, chatMessages } = state.get();
      if (result.status === 'cancelled') {
        // The model gets no further turn: it could only go on without the designer's consent.
        current?.abort();
        const said: ChatMessage[] = activePlan ? [{ role: 'assistant', text: rejectionOf(activePlan) }] : [];
        for (const message of said) recorder?.onChatMessage?.(message);
        state.set({
          activePlan: null,
          isRunning: false,
          activityLabel: null,
          chatMessages: [...chatMessages, ...said],
        });
      } else if (activePlan) {
        state.set({ activePlan: { ...activePlan, phase: 'running' } });
      }
    },
    submitScriptPermission(isAllowed: boolean): void {
      if (!questions.permission.answer({ status: isAllowed ? 'allowed' : 'denied' })) return;
      const { commandRequests } = state.get();
      const newest = commandRequests.findLast(({ status }) => status === 'pending');
      const status = isAllowed ? 'approved' : 'rejected';
      state.set({
        pendingScriptPermission: null,
        activityLabel: null,
        commandRequests: commandRequests.map((one) => (one === newest ? { ...one, status } : one)),
      });
    },
    /** A request that waits already still wants its answer. */
    setAutoApproveCommands: (autoApproveCommands: boolean): void => state.set({ autoApproveCommands }),
  };
}

/** Asks in the model's place, and tells it later what it had planned. */
function rejectionOf({ title, steps }: AgentPlan): string {
  const listed = steps.map((step, index) => `${index + 1}. ${step.title}`);
  return [`You rejected this plan: **${title}**`, '', ...listed, '', 'What should be different?'].join('\n');
}

const LONGEST_REQUEST = 60;

/** One line, for the history of the project. */
function summaryOf(kind: RunKind, isNew: boolean, { artifactKind, componentName }: Artifact, text: string): string {
  if (isNew) return `Create ${artifactKind === 'recipe' ? 'recipe ' : ''}${componentName}`;
  // The request is worded by the studio then.
  if (kind === 'generation') return `Update ${componentName}`;
  const request = ownWords(text).replace(/\s*\n\s*/g, ' ');
  const cut = request.length > LONGEST_REQUEST ? `${request.slice(0, LONGEST_REQUEST)}...` : request;
  return `Update ${componentName}: ${cut}`;
}
