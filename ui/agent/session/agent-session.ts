import { ADDITION } from '../../../common/agent/own-words.ts';
import type { trackUsageEvent } from '../../bridge/usage-events.ts';
import { type Artifact, NOTHING_IN_HAND } from '../../workspace/artifact.ts';
import { lastChecks } from '../checks/audit-items.ts';
import type { RunKind } from '../tools/tool.ts';
import { designerAnswers } from './answers.ts';
import { createConversation, emptyMemory, type Heard, type Memory, type RunEnd } from './conversation.ts';
import { type CurrentRun, type RunImages, type RunManner, type StateOf, until } from './current-run.ts';
import { correctStopLine, isSentAgain, linesWhenDone, lineWhenFailed, lineWhenStopped } from './end-lines.ts';
import type { AgentRunRecorder, AgentSessionOptions } from './session-options.ts';
import { type AgentRun, type ChatMessage, failedWith, IDLE, type SessionSnapshot, THINKING } from './session-state.ts';
import { summaryOf } from './summary-line.ts';

export interface SessionSurroundings {
  state: StateOf<AgentRun>;
  artifact: StateOf<Artifact>;
  /** Asked at the start of every run. */
  options(): AgentSessionOptions;
  /** Works until the model is done. Fails when the run was cancelled. */
  conduct(run: CurrentRun): Promise<Heard>;
  trackUsageEvent: typeof trackUsageEvent;
  /** In milliseconds. */
  now(): number;
}

/** What is written for the agent stands below what the designer has said. */
const asShown = (text: string, words = text) => (words === text ? text : words + ADDITION + text);

/** A conversation that waits while the designer looks at something else. */
export interface KeptConversation {
  memory: Memory;
  shown: Partial<AgentRun>;
}

export type AgentSession = ReturnType<typeof createAgentSession>;

const REPORTS = { finished: 'completed', failed: 'failed', stopped: 'cancelled' } as const;

/**
 * The designer's conversation with the agent about one component or recipe. A run that was stopped or replaced may still
 * end a tool that it had started, but nothing of it reaches the screens any more.
 */
export function createAgentSession({ state, artifact, trackUsageEvent, now, ...around }: SessionSurroundings) {
  const conversation = createConversation(() => state.get().chatMessages);
  /** What the conversation is about was not there before, and no run on it has come to its end yet. */
  let isNew = true;
  /** The newest run's recorder: its questions are the ones that are answered. */
  let recorder: AgentRunRecorder | undefined;

  async function run(kind: RunKind, text: string, images: RunImages = [], manner: RunManner = {}): Promise<RunEnd> {
    const options = around.options();
    const startedAt = now();
    const report = (end: 'started' | (typeof REPORTS)[RunEnd['how']], more = {}) =>
      trackUsageEvent(`generation_${end}`, { workflow: 'component', ...more });
    report('started');
    const end = await conversation.run(images, async (turn) => {
      begin({ role: 'user', text: asShown(text, manner.words) }, images.length, options);
      await manner.prepare?.();
      turn.signal.throwIfAborted();
      const { signal } = turn;
      const stores = { state: until(signal, state), artifact: until(signal, artifact) };
      const { questions } = conversation;
      const onWritten = () => state.set(signal.aborted ? correctStopLine(state.get()) : { hasWritten: true });
      const { isQuiet = false, specs } = manner;
      return around.conduct({ ...turn, ...stores, kind, text, specs, isQuiet, options, questions, onWritten });
    });
    report(REPORTS[end.how], { durationMs: now() - startedAt });
    // Whatever has stopped the run has left the rest as it shall be.
    if (end.how === 'stopped') return end;
    if (end.how === 'failed') {
      state.set(failedWith(end.reason));
      say(lineWhenFailed(state.get()));
      return end;
    }
    state.set({ isRunning: false, activityLabel: null });
    const inHand = artifact.get();
    say(...linesWhenDone(state.get(), inHand));
    if (inHand.componentName) {
      options.onAgentComplete?.(summaryOf(kind, isNew, inHand, manner.words ?? text));
      isNew = false;
    }
    return end;
  }

  const say = (...lines: ChatMessage[]) => state.set({ chatMessages: [...state.get().chatMessages, ...lines] });

  /** The screens start no second run from here on. */
  function begin(request: ChatMessage, imageCount: number, options: AgentSessionOptions): void {
    recorder = options.recorder;
    const { chatMessages, commandRequests, earlierChecks, events } = state.get();
    const isNewRequest = !isSentAgain(request, chatMessages);
    state.set({
      ...IDLE,
      earlierChecks: lastChecks([...earlierChecks, ...events]),
      isRunning: true,
      activityLabel: THINKING,
      chatMessages: isNewRequest ? [...chatMessages, request] : chatMessages,
      commandRequests,
    });
    recorder?.onUserTurn?.({ text: request.text, ...(imageCount > 0 && { imageCount }) });
    if (isNewRequest) recorder?.onChatMessage?.(request);
  }

  function open(inHand: Artifact, said: ChatMessage[] | KeptConversation): void {
    const kept = Array.isArray(said) ? { memory: emptyMemory(), shown: { chatMessages: said } } : said;
    conversation.restart(kept.memory);
    isNew = !inHand.componentWritten;
    state.set({ ...IDLE, ...kept.shown });
    artifact.set(inHand);
  }

  return {
    /** Begins a conversation, and makes something new unless there is something that it is about. */
    generate(text: string, images?: RunImages, about = NOTHING_IN_HAND, manner?: RunManner): Promise<RunEnd> {
      open(about, []);
      return run('generation', text, images, manner);
    },
    /** Goes on with the conversation, and changes what is in hand. */
    iterate(text: string, images?: RunImages, manner?: RunManner): Promise<RunEnd> {
      // What has come to nothing yet is still about something new.
      return run(artifact.get().componentWritten ? 'iteration' : 'generation', text, images, manner);
    },
    /**
     * Keeps the agent for work that isn't a run of this conversation, or not yet. The signal aborts when it is stopped,
     * or when something else begins.
     */
    hold(activityLabel = THINKING): AbortSignal {
      const signal = conversation.hold();
      state.set({ isRunning: true, activityLabel });
      return signal;
    },
    stop(): void {
      const wasRunning = conversation.stop();
      const { events, earlierChecks, error, chatMessages, commandRequests, answer } = state.get();
      const said: ChatMessage[] = answer.trim() ? [{ role: 'assistant', text: answer.trim() }] : [];
      if (wasRunning) said.push(lineWhenStopped(state.get()));
      state.set({ ...IDLE, events, earlierChecks, error, chatMessages: [...chatMessages, ...said], commandRequests });
    },
    /** Back to nothing in hand and nothing said. */
    reset: (): void => open(NOTHING_IN_HAND, []),
    /** Takes an artifact in hand, with what was said about it. */
    restoreSession: ({ chatMessages, ...inHand }: SessionSnapshot, kept?: KeptConversation): void =>
      open({ ...inHand, componentWritten: true }, kept ?? [...chatMessages]),
    /** To go on from later. */
    conversationNow(): KeptConversation {
      const { chatMessages, commandRequests, earlierChecks, events, error, cutOff } = state.get();
      const shown = { chatMessages, commandRequests, earlierChecks, events, error, cutOff };
      return { memory: conversation.memory(), shown };
    },
    ...designerAnswers(state, conversation, () => recorder),
  };
}
