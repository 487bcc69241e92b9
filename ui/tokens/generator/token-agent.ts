/*
 * Runs the model on a project's tokens and keeps all that the screen shows of it in one store.
 * Each kind of request ends in `work`, which puts the request into the state, lets `carryOut` do
 * the run and adds a repair where one is due. `carryOut` prepares the prompts inside the
 * conversation's run and merges what the course makes of each event into the state. Generations
 * and imports first restart the conversation; refinements and repairs go on with it.
 */
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ModelImage } from '../../../common/agent/model-images.ts';
import type { FigmaVariableMap } from '../../../common/extensions/figma.ts';
import { isRefusal } from '../../../common/project/project-commands.ts';
import type { PendingInspiration } from '../../../common/project/project-scaffold.ts';
import type { TokenMode } from '../../../common/tokens/token-preflight.ts';
import {
  type ChatMessage,
  createConversation,
  type Heard,
  isSentAgain,
  lineWhenFailed,
  lineWhenStopped,
  type QuestionnaireValue,
  type RunEnd,
  runOnTokens,
  THINKING,
  type TokenRunOptions,
  withMissed,
} from '../../agent/token-run.ts';
import { createStore, type Store } from '../../store/store.ts';
import { measuredPalettesSection } from '../engine/measured-palettes.ts';
import { INITIAL_TOKEN_AGENT_STATE, type TokenAgentState } from './agent-state.ts';
import { createCourse } from './run-course.ts';
import {
  figmaTokenImportPrompt,
  tokenGenerationPrompt,
  tokenRefinePrompt,
  tokenRepairPrompt,
} from './token-prompts.ts';

/** Writes a project's tokens from a description, from images, from Figma, or until they build. One run at a time. */
export interface TokenAgent {
  state: Store<TokenAgentState>;
  /** Begins a new conversation. */
  generate(prompt: string, images?: readonly ModelImage[]): Promise<RunEnd>;
  /** Puts a request into the form, for the designer to send. */
  offer(request: PendingInspiration): void;
  /**
   * Begins a new conversation, like `generate`, but leaves no request behind to be tried again.
   */
  importFromFigma(variables: FigmaVariableMap): Promise<RunEnd>;
  /** Goes on with the conversation. */
  refine(text: string, images?: readonly ModelImage[]): Promise<RunEnd>;
  /** Repairs the tokens until they build; `error` is why they don't. */
  healBuild(error?: string): Promise<RunEnd>;
  stop(): void;
  /**
   * Forgets the conversation, too, where `stop` keeps its messages.
   */
  reset(): void;
  /** Without answers the questions are skipped. */
  submitQuestionnaire(answers: Record<string, QuestionnaireValue> | null): void;
}

interface Surroundings {
  activeBrand(): string;
  /** Tokens were written, and the stylesheets built anew. */
  onTokensChanged(): void;
  /**
   * Left out, this and `measure` fall back to the real run and the real measuring.
   */
  run?(options: TokenRunOptions): Promise<Heard>;
  measure?(images: readonly ModelImage[]): Promise<string>;
}

/**
 * What is sent to the model. `request` can differ from the line that the designer sees in the
 * conversation.
 */
interface Run {
  mode: TokenMode;
  system: string;
  request: string;
}

const ONLY_IMAGES = '(Uploaded images for inspiration)';

export function createTokenAgent({
  activeBrand,
  onTokensChanged,
  run = runOnTokens,
  measure = measuredPalettesSection,
}: Surroundings): TokenAgent {
  const state = createStore(INITIAL_TOKEN_AGENT_STATE);
  // Handed over as a function, so that the conversation reads the messages of the moment and not
  // those from the start.
  const conversation = createConversation(() => state.get().messages);
  const { questionnaire } = conversation.questions;

  /** One run of the agent. Answers how it ended, and the failure that it has left behind. */
  async function carryOut(prepare: () => Promise<Run>, images: readonly ModelImage[], isRepaired: boolean) {
    // Each run has a course of its own, so a repair begins without the failure that it is to mend.
    const course = createCourse(isRepaired);
    const end = await conversation.run(images, async ({ signal, missed, history, ...turn }) => {
      const { mode, system, request } = await prepare();
      // Measuring images takes time, in which the run may have been stopped or replaced; the model
      // isn't called then.
      signal.throwIfAborted();
      return run({
        system,
        userMessage: withMissed(request, missed),
        images: turn.images,
        signal,
        existingMessages: history,
        // The message is put together anew with what `startOver` reports as missed. The request is
        // reused, so the images aren't measured twice.
        async withoutHistory(refusal) {
          const { missed, onTaken } = turn.startOver(refusal);
          return { userMessage: withMissed(request, missed), onTaken };
        },
        toolCallbacks: {
          tokenMode: mode,
          known: turn.known,
          onTokensChanged,
          onQuestionnairePresented(pendingQuestionnaire, answer) {
            // Only a generation waits for the designer. Any other run gets its answer at once,
            // since nobody would be shown the questions.
            if (mode !== 'generate' || signal.aborted) return answer({ status: 'skipped' });
            questionnaire.ask(answer);
            state.set({ pendingQuestionnaire, activityLabel: 'Waiting for your answers…' });
          },
        },
        onEvent(event, activity) {
          // Late events of a stopped or replaced run would otherwise write into the state of the
          // next one.
          if (signal.aborted) return;
          // `said` is taken out because it is appended to the messages, while the rest replaces
          // fields of the state.
          const { said = [], ...change } = course.follow(event);
          const { events, messages } = state.get();
          // Nobody is shown the single pieces of an answer, and there are thousands.
          const isPiece = event.type === 'text_delta' || event.type === 'tool_use_input_delta';
          // The course's change is spread after the activity, so its label wins where both set
          // one.
          state.set({
            ...activity,
            ...change,
            ...(!isPiece && { events: [...events, event] }),
            ...(said.length > 0 && { messages: [...messages, ...said] }),
          });
        },
      });
    });
    // A run can end well and still leave a failure, such as a refused write that no build has
    // followed.
    return { end, failure: course.failure() };
  }

  async function work(
    shown: string,
    images: readonly ModelImage[],
    prepare: () => Promise<Run>,
    isRepaired = false,
  ): Promise<RunEnd> {
    // Begun before the state is set: what the conversation reads at its start doesn't hold the new
    // request yet. The messages are fetched afterwards, so that nothing added in between is lost.
    const first = carryOut(prepare, images, isRepaired);
    const { messages } = state.get();
    const request: ChatMessage = { role: 'user', text: shown };
    state.set({
      ...{ isRunning: true, error: null, events: [], pendingQuestionnaire: null },
      ...{ activityLabel: THINKING, hindrance: null, retryAt: null },
      messages: isSentAgain(request, messages) ? messages : [...messages, request],
    });
    let { end, failure } = await first;
    // No repair follows a stop, a refusal, or a run that broke off without reporting a failure
    // through its events.
    if (end.how !== 'stopped' && isRepaired && failure !== null && !isRefusal(failure)) {
      const request = `Heal the current token files. The latest generation/import attempt failed with:\n\n${failure}`;
      // Only `end` is taken over. The failure of the repair isn't looked at, which keeps it to one
      // repair.
      ({ end } = await carryOut(async () => ({ mode: 'repair', system: tokenRepairPrompt(), request }), [], false));
    }
    // Whatever has put an end to the run has left the rest as it shall be.
    if (end.how === 'stopped') return end;
    // Needed after a refusal, for example: the course has announced a repair and left `isRunning`
    // true, but none came.
    state.set({ isRunning: false, activityLabel: null });
    if (end.how === 'failed')
      state.set({ error: end.reason, messages: [...state.get().messages, lineWhenFailed(written())] });
    return end;
  }

  // The events are cleared only when `work` begins, so the writes of a generation still count
  // after its repair.
  const written = () => ({ hasWritten: state.get().events.some(hasWrittenTokens) });

  const withPalettes = async (request: string, images: readonly ModelImage[]) =>
    images.length > 0 ? request + (await measure(images)) : request;

  function begin(
    prompt: string,
    images: readonly ModelImage[],
    system: () => string,
    mode: TokenMode,
  ): Promise<RunEnd> {
    // Restarting comes before the state is emptied, and both before `work` adds the first message.
    conversation.restart();
    const text = prompt.trim();
    // The prompt is kept untrimmed, as it was typed, and the images in an array of their own,
    // which later changes to the caller's don't reach.
    state.set({ ...INITIAL_TOKEN_AGENT_STATE, request: mode === 'generate' ? { prompt, images: [...images] } : null });
    // Called within the run, so the brand is the one that is active then.
    const prepare = async () => ({
      mode,
      system: system(),
      request: await withPalettes(generationRequest(text), images),
    });
    return work(text || ONLY_IMAGES, images, prepare, true);
  }

  return {
    state,
    generate: (prompt, images = []) => begin(prompt, images, () => tokenGenerationPrompt(activeBrand()), 'generate'),
    offer: ({ prompt, images }) => state.set({ ...INITIAL_TOKEN_AGENT_STATE, request: { prompt, images } }),
    importFromFigma: (variables) => begin(importRequest(variables), [], figmaTokenImportPrompt, 'import'),
    // With images alone, the designer sees the fixed line while the model gets a sentence that
    // says what to do with them.
    refine: (text, images = []) =>
      work(text || ONLY_IMAGES, images, async () => ({
        mode: 'refine',
        system: tokenRefinePrompt(),
        request: await withPalettes(text || 'Refine the tokens after the attached images.', images),
      })),
    healBuild(error) {
      const request = error
        ? `Heal the current token files. The latest build failed with:\n\n${error}`
        : 'Heal the current token files by rebuilding them, fixing any token graph or Style Dictionary issues, and retrying until the build passes.';
      return work(request, [], async () => ({ mode: 'repair', system: tokenRepairPrompt(), request }));
    },
    stop() {
      // The line is added only if there was a run to stop, and says whether tokens had been
      // written by then.
      if (conversation.stop()) state.set({ messages: [...state.get().messages, lineWhenStopped(written())] });
      // `work` leaves the state alone after a stop, so it has to come to rest here.
      state.set({ isRunning: false, activityLabel: null, hindrance: null, retryAt: null, pendingQuestionnaire: null });
    },
    reset() {
      conversation.restart();
      state.set(INITIAL_TOKEN_AGENT_STATE);
    },
    submitQuestionnaire(answers) {
      // An empty object still counts as submitted; only null skips the questions.
      questionnaire.answer(answers ? { status: 'submitted', answers } : { status: 'skipped' });
      state.set({ pendingQuestionnaire: null });
    },
  };
}

/**
 * The pattern covers `write_token_layer` through its beginning, but not `rebuild_tokens`, which
 * changes no token itself.
 */
const hasWrittenTokens = (event: AgentEvent) =>
  event.type === 'tool_result' && !event.is_error && /^(write|delete)_token/.test(event.name);

function generationRequest(prompt: string): string {
  return prompt
    ? `Generate design tokens based on the following description: ${prompt}\n\nIf images are attached, analyze them for color palette, typography feel, spacing density, and overall aesthetic to inform the token values.`
    : 'Generate design tokens by analyzing the attached images. Extract color palettes, typography feel, spacing density, border radius character, and shadow depth from the visual reference.';
}

function importRequest(variables: FigmaVariableMap): string {
  const lines = Object.entries(variables).map(([name, { value, resolvedType, collection, description }]) => {
    // Missing or empty details drop out, so a variable without a collection reads "- Blue / 500:
    // #00f (type: COLOR, description: Brand)".
    const more = [collection && `, collection: ${collection}`, description && `, description: ${description}`];
    return `- ${name}: ${value} (type: ${resolvedType}${more.filter(Boolean).join('')})`;
  });
  return [
    'Import the following Figma variables as design tokens into the three-layer DTCG structure.',
    '',
    `Figma Variables (${lines.length} total):`,
    ...lines,
  ].join('\n');
}
