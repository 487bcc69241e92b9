import type { AgentEvent, TokenUsage } from '../../../common/agent/agent-events.ts';
import {
  callIdAt,
  type MakersFields,
  type TextBlock,
  type ThoughtBlock,
  type ToolUseBlock,
} from '../../../common/agent/model-messages.ts';
import { refusalInStream } from '../../../common/agent/provider-errors.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import { jsonRecord } from '../../../common/text/json-text.ts';
import { fieldsOf, isRecord } from '../../../common/values/records.ts';
import { failureOf } from './stream-failures.ts';
import { textLines } from './text-lines.ts';

export interface UnreadableInput {
  text: string;
  /** Where it stops being JSON. */
  fault: string;
}

export interface MessageStreamResult extends TokenUsage {
  /** In the order in which the blocks were finished. */
  content: (TextBlock | ToolUseBlock | ThoughtBlock)[];
  /** Who has answered: the address and the model. */
  from?: string;
  makersFields?: MakersFields;
  /** By the ids of their calls, whose input is empty then. */
  unreadable: ReadonlyMap<string, UnreadableInput>;
  /** What the answer names, else "end_turn", or `BROKEN_OFF`. */
  stop_reason: string;
  durationMs: number;
}

/** For an answer that ends in the middle of a sentence, without a word on its end. Some servers never say why they end. */
export const BROKEN_OFF = 'broken_off';
/** What providers say of an end that they mean. Any other word says as little as none. */
const KNOWN_ENDS: ReadonlySet<string> = new Set([
  'end_turn',
  'tool_use',
  'stop_sequence',
  'pause_turn',
  'max_tokens',
  'model_context_window_exceeded',
  'refusal',
  'content_filter',
]);
/** With closing quotes, brackets and marks of Markdown. */
const SENTENCE_END = /[.!?…:;。！？][\s"'”’»)\]}>*_`|]*$/;

type Emit = (event: AgentEvent) => void;

/**
 * Reads an answer to its end. What can't be read in it is skipped: only the connection and the provider fail. The calls in
 * it get ids that none of the earlier ones has, and names that every provider takes back.
 */
export async function readMessageStream(
  response: Response,
  onEvent: Emit,
  signal?: AbortSignal,
  startedAt: number = Date.now(),
  now: () => number = Date.now,
  earlierCalls: Iterable<string> = [],
): Promise<MessageStreamResult> {
  const answer = new Answer(onEvent, new Set(earlierCalls));
  for await (const line of textLines(response, signal)) {
    // Few servers leave out the blank that follows.
    const event = line.startsWith('data:') ? jsonRecord(line.slice('data:'.length)) : null;
    if (event) answer.take(event);
  }
  answer.finishOpenBlocks();

  const { content, stopReason, usage, unreadable, from, makersFields } = answer;
  const durationMs = now() - startedAt;
  const isCounted = Object.values(usage).some((count) => count !== 0);
  onEvent(isCounted ? { type: 'usage', ...usage, durationMs } : { type: 'usage_unavailable', durationMs });
  const origin = { ...(from && { from }), ...(makersFields && { makersFields }) };
  return { content, unreadable, stop_reason: stopReason, ...usage, durationMs, ...origin };
}

/** An event as providers send it. Any member may be missing or of another type. */
interface StreamEvent {
  type?: unknown;
  index?: unknown;
  message?: { usage?: unknown };
  content_block?: { type?: string; id?: unknown; name?: unknown; input?: unknown } | ThoughtBlock;
  delta?: {
    type?: string;
    text?: unknown;
    partial_json?: unknown;
    thinking?: unknown;
    signature?: unknown;
    stop_reason?: unknown;
    stop_details?: { explanation?: unknown } | null;
  };
  usage?: unknown;
  error?: unknown;
  fields?: unknown;
  from?: unknown;
}

interface OpenBlock {
  /** With neither it is text. */
  call?: { id: string; name: string };
  thought?: ThoughtBlock;
  /** Some gateways send a call's input whole, where it begins. */
  input?: unknown;
  pieces: string[];
}

/** What has been read of one answer. */
class Answer {
  readonly content: MessageStreamResult['content'] = [];
  readonly unreadable = new Map<string, UnreadableInput>();
  makersFields: MakersFields | undefined;
  from: string | undefined;
  readonly usage: TokenUsage = {
    inputTokens: 0,
    outputTokens: 0,
    cacheCreationInputTokens: 0,
    cacheReadInputTokens: 0,
  };
  readonly #emit: Emit;
  readonly #open = new Map<number, OpenBlock>();
  readonly #calls: Set<string>;
  /** What the calls of this answer are called here, by the ids that came with them. */
  readonly #ids = new Map<unknown, string>();
  #current = -1;
  #stopReason: string | null = null;

  constructor(emit: Emit, earlierCalls: Set<string>) {
    this.#emit = emit;
    this.#calls = earlierCalls;
  }

  get stopReason(): string {
    const last = this.content.at(-1);
    const isWhole = last?.type !== 'text' || last.text.trim() === '' || SENTENCE_END.test(last.text);
    return this.#stopReason ?? (isWhole ? 'end_turn' : BROKEN_OFF);
  }

  take(event: StreamEvent): void {
    const index = typeof event.index === 'number' ? event.index : this.#current;
    switch (event.type) {
      case 'message_start':
        this.#count(event.message?.usage);
        break;
      case 'content_block_start':
        this.#current = typeof event.index === 'number' ? event.index : this.#current + 1;
        this.#start(event.content_block);
        break;
      case 'content_block_delta':
        this.#continue(this.#open.get(index), event.delta);
        break;
      case 'content_block_stop':
        this.#finish(index);
        break;
      case 'text_was_thought':
        this.#takeBack(this.#open.get(index));
        break;
      case 'message_delta':
        if (KNOWN_ENDS.has(String(event.delta?.stop_reason))) this.#stopReason = String(event.delta?.stop_reason);
        this.#explain(event.delta?.stop_details?.explanation);
        this.#count(event.usage);
        break;
      case 'makers_fields':
        this.makersFields = this.#withOwnIds(event.fields as MakersFields);
        break;
      case 'answered_by':
        if (typeof event.from === 'string') this.from = event.from;
        break;
      case 'error':
        throw failureOf(refusalInStream(event.error));
    }
  }

  finishOpenBlocks(): void {
    for (const index of [...this.#open.keys()].sort((one, other) => one - other)) {
      // Half a thought has no signature yet, and its maker would refuse it.
      if (this.#open.get(index)?.thought) this.#open.delete(index);
      this.#finish(index);
    }
  }

  #start(block: StreamEvent['content_block']): void {
    if (block?.type === 'text') this.#open.set(this.#current, { pieces: [] });
    if (block?.type === 'thinking' || block?.type === 'redacted_thinking') {
      this.#open.set(this.#current, { thought: { ...(block as ThoughtBlock) }, pieces: [] });
    }
    if (block?.type !== 'tool_use') return;
    const call = { id: this.#ownId(block.id), name: takenName(block.name) };
    this.#open.set(this.#current, { call, input: block.input, pieces: [] });
    this.#emit({ type: 'tool_use_start', ...call });
  }

  /** One that two calls have makes a provider refuse every later request. */
  #ownId(sent: unknown): string {
    let id = typeof sent === 'string' ? sent : '';
    for (let place = this.#calls.size + 1; !id || this.#calls.has(id); place += 1) id = callIdAt(place);
    this.#calls.add(id);
    if (!this.#ids.has(sent)) this.#ids.set(sent, id);
    return id;
  }

  /** Some details name the call that they belong to, and a maker misses those that name none. */
  #withOwnIds(fields: MakersFields): MakersFields {
    const details = fields.reasoning_details?.map((detail) => {
      const id = isRecord(detail) && this.#ids.get(detail.id);
      return id ? { ...detail, id } : detail;
    });
    return details ? { ...fields, reasoning_details: details } : fields;
  }

  /** Why the model refuses, which not every provider has among its words. */
  #explain(reason: unknown): void {
    if (typeof reason !== 'string' || !reason.trim()) return;
    this.finishOpenBlocks();
    this.content.push({ type: 'text', text: reason });
    this.#emit({ type: 'text_delta', text: reason });
  }

  #continue(block: OpenBlock | undefined, delta: StreamEvent['delta']): void {
    if (!block || !delta) return;
    const { call, thought, pieces } = block;
    if (thought) {
      if (thought.type === 'thinking') continueThought(thought, delta);
    } else if (call && delta.type === 'input_json_delta' && typeof delta.partial_json === 'string') {
      pieces.push(delta.partial_json);
      this.#emit({ type: 'tool_use_input_delta', id: call.id, delta: delta.partial_json });
    } else if (!call && delta.type === 'text_delta' && typeof delta.text === 'string') {
      pieces.push(delta.text);
      this.#emit({ type: 'text_delta', text: delta.text });
    }
  }

  #takeBack(block: OpenBlock | undefined): void {
    if (!block) return;
    block.thought = { type: 'thinking', thinking: block.pieces.splice(0).join('') };
    this.#emit({ type: 'text_was_thought' });
  }

  #finish(index: number): void {
    const block = this.#open.get(index);
    if (!block) return;
    this.#open.delete(index);
    const text = block.pieces.join('');
    const { call, thought, input } = block;
    if (thought) this.content.push(thought);
    const whole = !text && isRecord(input) ? input : null;
    if (call) this.content.push({ type: 'tool_use', ...call, input: whole ?? this.#readInput(call.id, text) });
    else if (block.pieces.length > 0) this.content.push({ type: 'text', text });
  }

  #readInput(id: string, text: string): Record<string, unknown> {
    try {
      const input = JSON.parse(text || '{}');
      // Some servers send null or a list for a tool without input; tools and providers take only a record.
      return fieldsOf(input);
    } catch (reason) {
      this.unreadable.set(id, { text, fault: failureText(reason) });
      return {};
    }
  }

  /** A later report replaces an earlier one, except by nothing. */
  #count(report: unknown): void {
    if (!isRecord(report)) return;
    const counts: TokenUsage = {
      inputTokens: Number(report.input_tokens ?? report.prompt_tokens),
      outputTokens: Number(report.output_tokens ?? report.completion_tokens),
      cacheCreationInputTokens: Number(report.cache_creation_input_tokens),
      cacheReadInputTokens: Number(report.cache_read_input_tokens),
    };
    for (const [name, count] of Object.entries(counts)) if (count) this.usage[name as keyof TokenUsage] = count;
  }
}

/** Providers refuse any other in a request, also where their own model has made it up. No tool is offered under the new one. */
function takenName(sent: unknown): string {
  return (typeof sent === 'string' ? sent : '').replace(/[^\w-]/g, '-').slice(0, 64) || 'nameless';
}

function continueThought(
  thought: ThoughtBlock & { type: 'thinking' },
  { thinking, signature }: object & StreamEvent['delta'],
) {
  if (typeof thinking === 'string') thought.thinking = (thought.thinking ?? '') + thinking;
  if (typeof signature === 'string') thought.signature = (thought.signature ?? '') + signature;
}
