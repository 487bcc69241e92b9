import type { CorvalenHostedModel } from '../../../common/account/settings.ts';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ReasoningEffort } from '../../../common/agent/agent-stream.ts';
import type { ModelImage } from '../../../common/agent/model-images.ts';
import type {
  ModelMessage,
  ToolDefinition,
  ToolResultBlock,
  ToolUseBlock,
} from '../../../common/agent/model-messages.ts';
import type { ModelQuestion } from '../stream/model-question.ts';
import type { MessageStreamResult } from '../stream/read-message-stream.ts';
import { abortFailure } from '../stream/stream-failures.ts';
import { type ToolServices, toolServices } from '../tools/services.ts';
import { imageBlock, textBlock } from '../tools/tool.ts';
import type { ToolCallbacks } from '../tools/tool-callbacks.ts';
import { askModel, openModelStream } from './ask-model.ts';
import { createCourse } from './course.ts';
import { pruneOldScreenshots, withoutThoughts } from './pictures.ts';
import type { StartAnew } from './refused-questions.ts';
import { type Sight, sightInUse, unknownSight } from './sight.ts';
import { createStandstill, REPEATING } from './standstill.ts';
import { runToolCalls, UNREADABLE_TEXT } from './tool-calls.ts';
import { abortableSleep } from './waiting.ts';

export interface AgentRunOptions {
  system: string;
  /** The new turn of the user. Without it the conversation goes on as it stands. */
  userMessage?: string;
  /** For the user's turn. */
  images?: readonly ModelImage[];
  tools: readonly ToolDefinition[];
  onEvent(event: AgentEvent): void;
  toolCallbacks?: ToolCallbacks;
  signal?: AbortSignal;
  /** The conversation to go on with. It is never changed. */
  existingMessages?: readonly ModelMessage[];
  maxTurns?: number;
  /** Only the hosted provider has tiers and efforts. */
  model?: CorvalenHostedModel;
  reasoningEffort?: ReasoningEffort;
  /** Words the request anew, for a model that refuses it with `existingMessages`. */
  withoutHistory?(refusal: string): Promise<{ userMessage: string; onTaken(): void }>;
  /** Takes the place of the bridge and of the development server. */
  createStreamResponse?(
    system: string,
    messages: readonly ModelMessage[],
    tools: readonly ToolDefinition[],
    signal?: AbortSignal,
  ): Promise<Response>;
}

/** What a run reaches beyond itself. Tests bring their own. */
export interface Surroundings {
  services: ToolServices;
  /** In milliseconds. */
  now(): number;
  /** Fails with the "AbortError" as soon as the signal aborts. */
  sleep(seconds: number, signal?: AbortSignal): Promise<void>;
  /** What is known of the model that is asked. */
  sightOf?(tier?: CorvalenHostedModel): Sight;
}

const APPLICATION: Surroundings = {
  services: toolServices,
  now: Date.now,
  sleep: abortableSleep,
  sightOf: sightInUse,
};

const MAX_AGENT_TURNS = 250;

const TRUNCATED_CALL =
  'Error: your response hit the maximum output token limit, so this tool call arrived truncated and was NOT executed. Produce smaller outputs and try again: one file per tool call, one write_token call per token, patch_component instead of rewriting whole files, and no large inline assets (put big SVG markup into a file of its own with write_file and reference it from the TSX).';

/** The model's own limit, or that of all it can take in. */
const CUT_OFF: ReadonlySet<string> = new Set(['max_tokens', 'model_context_window_exceeded']);

/**
 * Works until the model has nothing left to do and answers the whole conversation, also after a failure, which comes
 * as an "error" event. Fails only with the "AbortError" of a cancelled run.
 */
export async function runAgent(
  options: AgentRunOptions,
  surroundings: Surroundings = APPLICATION,
): Promise<ModelMessage[]> {
  const { system, tools, onEvent, signal, model, reasoningEffort, createStreamResponse } = options;
  const { maxTurns = MAX_AGENT_TURNS, toolCallbacks } = options;
  const callbacks = { ...toolCallbacks, offeredTools: new Set(tools.map(({ name }) => name)), signal };
  const attempts = {
    ...surroundings,
    onEvent,
    openStream: createStreamResponse
      ? ({ messages }: ModelQuestion) => createStreamResponse(system, messages, tools, signal)
      : openModelStream,
  };
  const { sightOf = unknownSight } = surroundings;
  const course = createCourse(onEvent);
  const history = withoutThoughts(options.existingMessages ?? []);
  let messages = pruneOldScreenshots([...history, ...userTurn(options)]);

  const { withoutHistory, images } = options;
  const startAnew: StartAnew | undefined =
    withoutHistory &&
    (async (refusal) => {
      const { userMessage, onTaken } = await withoutHistory(refusal);
      return { messages: userTurn({ userMessage, images }), onTaken };
    });
  const standstill = createStandstill();
  const giveUp = (error: string) => {
    onEvent({ type: 'error', error });
    return messages;
  };

  for (let turn = 0; turn < maxTurns; turn++) {
    if (signal?.aborted) throw abortFailure();
    const answered = await askModel(
      { system, messages, tools, signal, model, reasoningEffort },
      { ...attempts, sight: sightOf(model) },
      turn === 0 && history.length > 0 ? startAnew : undefined,
    );
    if (!answered) return messages;
    const { answer, asked } = answered;
    const isCutOff = CUT_OFF.has(answer.stop_reason);
    // What was cut off would only lengthen every question to come.
    const content = isCutOff ? answer.content : withUnreadableTexts(soundPart(answer));
    const { from, makersFields } = answer;
    messages = [...asked, { role: 'assistant', content, ...(from && { from }), ...(makersFields && { makersFields }) }];
    const calls = content.filter((block) => block.type === 'tool_use');
    if (calls.length === 0) {
      onEvent({ type: 'turn_complete', stop_reason: answer.stop_reason });
      return messages;
    }
    if (isCutOff) {
      messages.push({ role: 'user', content: calls.map((call) => refuseTruncated(call, onEvent)) });
      const last = calls.at(-1) as ToolUseBlock;
      standstill.followCut(last, answer.unreadable.get(last.id)?.text);
      const end = standstill.end();
      if (end) return giveUp(end);
      continue;
    }
    const results = await runToolCalls(
      calls,
      { ...surroundings, callbacks, onEvent, unreadable: answer.unreadable },
      signal,
    );
    const isRepeating = standstill.follow(calls, results);
    const noticed = course.check(calls, results, isRepeating ? [REPEATING] : []);
    messages = pruneOldScreenshots([...messages, { role: 'user', content: noticed }]);
    const end = standstill.end();
    if (end) return giveUp(end);
  }
  return giveUp('Max turns reached without completion');
}

function userTurn({ userMessage, images = [] }: Pick<AgentRunOptions, 'userMessage' | 'images'>): ModelMessage[] {
  if (!userMessage) return [];
  // What the designer has attached stands last: a model that takes only one picture gets the newest.
  const canvas = images.findLast(({ isCanvas }) => isCanvas);
  const shown = [...(canvas ? [canvas] : []), ...images.filter(({ isCanvas }) => !isCanvas)];
  const content = [...shown.map(({ data, media_type }) => imageBlock(data, media_type)), textBlock(userMessage)];
  return [{ role: 'user', content, ...(canvas && { showsCanvas: true }) }];
}

function refuseTruncated({ id, name }: ToolUseBlock, onEvent: AgentRunOptions['onEvent']): ToolResultBlock {
  onEvent({ type: 'tool_result', id, name, result: TRUNCATED_CALL, is_error: true });
  return { type: 'tool_result', tool_use_id: id, content: TRUNCATED_CALL, is_error: true };
}

/** Nobody knows what a filter has left of a call. */
function soundPart(answer: MessageStreamResult): MessageStreamResult {
  if (answer.stop_reason !== 'refusal') return answer;
  return { ...answer, content: answer.content.filter(({ type }) => type === 'text') };
}

function withUnreadableTexts({ content, unreadable }: MessageStreamResult): MessageStreamResult['content'] {
  return content.map((block) => {
    const broken = block.type === 'tool_use' && unreadable.get(block.id);
    return broken ? { ...block, input: { [UNREADABLE_TEXT]: broken.text } } : block;
  });
}
