import type { ModelImage } from '../../../common/agent/model-images.ts';
import type { ModelMessage } from '../../../common/agent/model-messages.ts';
import type { FigmaVariableMap } from '../../../common/extensions/figma.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import type { TokenMode } from '../../../common/tokens/token-preflight.ts';
import {
  type QuestionnaireAnswer,
  type QuestionnaireValue,
  runOnTokens,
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
  generate(prompt: string, images?: readonly ModelImage[]): Promise<void>;
  importFromFigma(variables: FigmaVariableMap): Promise<void>;
  /** Goes on with the conversation. */
  refine(text: string, images?: readonly ModelImage[]): Promise<void>;
  /** Repairs the tokens until they build; `error` is why they don't. */
  healBuild(error?: string): Promise<void>;
  stop(): void;
  reset(): void;
  /** Without answers the questions are skipped. */
  submitQuestionnaire(answers: Record<string, QuestionnaireValue> | null): void;
}

interface Surroundings {
  activeBrand(): string;
  /** Tokens were written, and the stylesheets built anew. */
  onTokensChanged(): void;
  run?(options: TokenRunOptions): Promise<ModelMessage[]>;
  measure?(images: readonly ModelImage[]): Promise<string>;
}

interface Run {
  mode: TokenMode;
  system: string;
  request: string;
  images: readonly ModelImage[];
}

const ONLY_IMAGES = '(Uploaded images for inspiration)';

export function createTokenAgent({
  activeBrand,
  onTokensChanged,
  run = runOnTokens,
  measure = measuredPalettesSection,
}: Surroundings): TokenAgent {
  const state = createStore(INITIAL_TOKEN_AGENT_STATE);
  let current: AbortController | null = null;
  let conversation: ModelMessage[] = [];
  /** What the model has seen of the token files in it. */
  let known = new Map<string, unknown>();
  /** How many of the shown messages it covers. */
  let heard = 0;
  let answerQuestions: ((answer: QuestionnaireAnswer) => void) | null = null;

  function release(): void {
    // The tool that asked doesn't watch the signal.
    answerQuestions?.({ status: 'skipped' });
    answerQuestions = null;
    current?.abort();
    current = null;
  }

  function forget(): void {
    conversation = [];
    known = new Map();
    heard = 0;
  }

  /** One run of the agent. Answers the failure that it has left behind. */
  async function carryOut({ mode, system, request, images }: Run, signal: AbortSignal, isRepaired: boolean) {
    const course = createCourse(isRepaired);
    const seen = new Map(known);
    const messages = await run({
      system,
      userMessage: request,
      images,
      signal,
      existingMessages: conversation,
      toolCallbacks: {
        tokenMode: mode,
        known: seen,
        onTokensChanged,
        onQuestionnairePresented(questionnaire, answer) {
          if (mode !== 'generate' || signal.aborted) return answer({ status: 'skipped' });
          answerQuestions = answer;
          state.set({ pendingQuestionnaire: questionnaire, activityLabel: 'Waiting for your input...' });
        },
      },
      onEvent(event) {
        if (signal.aborted) return;
        const { said = [], ...change } = course.follow(event);
        const { events, messages } = state.get();
        // Nobody is shown the single pieces of an answer, and there are thousands.
        const isPiece = event.type === 'text_delta' || event.type === 'tool_use_input_delta';
        state.set({
          ...change,
          ...(!isPiece && { events: [...events, event] }),
          ...(said.length > 0 && { messages: [...messages, ...said] }),
        });
      },
    });
    signal.throwIfAborted();
    conversation = messages;
    known = messages.length > 0 ? seen : new Map();
    heard = messages.length > 0 ? state.get().messages.length : 0;
    return course.failure();
  }

  async function work(label: string, shown: string, prepare: () => Promise<Run>, isRepaired = false): Promise<void> {
    release();
    const controller = new AbortController();
    current = controller;
    const { signal } = controller;
    const missed = state.get().messages.slice(heard);
    state.set({
      isRunning: true,
      error: null,
      activityLabel: label,
      events: [],
      pendingQuestionnaire: null,
      messages: [...state.get().messages, { role: 'user', text: shown }],
    });
    try {
      const first = await prepare();
      signal.throwIfAborted();
      const request = withMissed(first.request, missed);
      const failure = await carryOut({ ...first, request }, signal, isRepaired);
      if (isRepaired && failure !== null) {
        const request = `Heal the current token files. The latest generation/import attempt failed with:\n\n${failure}`;
        await carryOut({ mode: 'repair', system: tokenRepairPrompt(), request, images: [] }, signal, false);
      }
      state.set({ isRunning: false, activityLabel: null });
    } catch (reason) {
      // Whatever has put an end to the run has left the rest as it shall be.
      if (!signal.aborted) state.set({ isRunning: false, activityLabel: null, error: failureText(reason) });
    }
  }

  const withPalettes = async (request: string, images: readonly ModelImage[]) =>
    images.length > 0 ? request + (await measure(images)) : request;

  function begin(prompt: string, images: readonly ModelImage[], system: () => string, mode: TokenMode): Promise<void> {
    release();
    forget();
    const text = prompt.trim();
    state.set({ ...INITIAL_TOKEN_AGENT_STATE, request: mode === 'generate' ? { prompt, images: [...images] } : null });
    const prepare = async () => ({
      mode,
      system: system(),
      request: await withPalettes(generationRequest(text), images),
      images,
    });
    return work('Starting generation...', text || ONLY_IMAGES, prepare, true);
  }

  return {
    state,
    generate: (prompt, images = []) => begin(prompt, images, () => tokenGenerationPrompt(activeBrand()), 'generate'),
    importFromFigma: (variables) => begin(importRequest(variables), [], figmaTokenImportPrompt, 'import'),
    refine: (text, images = []) =>
      work('Starting refinement...', text || ONLY_IMAGES, async () => ({
        mode: 'refine',
        system: tokenRefinePrompt(),
        request: await withPalettes(text || 'Refine the tokens after the attached images.', images),
        images,
      })),
    healBuild(error) {
      const request = error
        ? `Heal the current token files. The latest build failed with:\n\n${error}`
        : 'Heal the current token files by rebuilding them, fixing any token graph or Style Dictionary issues, and retrying until the build passes.';
      const repair: Run = { mode: 'repair', system: tokenRepairPrompt(), request, images: [] };
      return work('Starting token repair...', request, async () => repair);
    },
    stop() {
      release();
      state.set({ isRunning: false, activityLabel: null, pendingQuestionnaire: null });
    },
    reset() {
      release();
      forget();
      state.set(INITIAL_TOKEN_AGENT_STATE);
    },
    submitQuestionnaire(answers) {
      answerQuestions?.(answers ? { status: 'submitted', answers } : { status: 'skipped' });
      answerQuestions = null;
      state.set({ pendingQuestionnaire: null });
    },
  };
}

function generationRequest(prompt: string): string {
  return prompt
    ? `Generate design tokens based on the following description: ${prompt}\n\nIf images are attached, analyze them for color palette, typography feel, spacing density, and overall aesthetic to inform the token values.`
    : 'Generate design tokens by analyzing the attached images. Extract color palettes, typography feel, spacing density, border radius character, and shadow depth from the visual reference.';
}

function importRequest(variables: FigmaVariableMap): string {
  const lines = Object.entries(variables).map(([name, { value, resolvedType, collection, description }]) => {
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
