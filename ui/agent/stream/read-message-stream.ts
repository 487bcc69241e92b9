import type { AgentEvent, TokenUsage } from '../../../common/agent/agent-events.ts';
import type { TextBlock, ToolUseBlock } from '../../../common/agent/model-messages.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import { jsonRecord } from '../../../common/text/json-text.ts';
import { isRecord } from '../../../common/values/records.ts';
import { textLines } from './text-lines.ts';

export interface UnreadableInput {
  text: string;
  /** Where it stops being JSON. */
  fault: string;
}

export interface MessageStreamResult extends TokenUsage {
  /** In the order in which the blocks were finished. */
  content: (TextBlock | ToolUseBlock)[];
  /** By the ids of their calls, whose input is empty then. */
  unreadable: ReadonlyMap<string, UnreadableInput>;
  /** "end_turn" when the answer names none. */
  stop_reason: string;
  durationMs: number;
}

type Emit = (event: AgentEvent) => void;

/** Reads an answer to its end. What can't be read in it is skipped: only the connection and the provider fail. */
export async function readMessageStream(
  response: Response,
  onEvent: Emit,
  signal?: AbortSignal,
  startedAt: number = Date.now(),
  now: () => number = Date.now,
): Promise<MessageStreamResult> {
  const answer = new Answer(onEvent);
  for await (const line of textLines(response, signal)) {
    const event = line.startsWith('data: ') ? jsonRecord(line.slice('data: '.length)) : null;
    if (event) answer.take(event);
  }
  answer.finishOpenBlocks();

  const { content, stopReason, usage, unreadable } = answer;
  const durationMs = now() - startedAt;
  const isCounted = Object.values(usage).some((count) => count !== 0);
  onEvent(isCounted ? { type: 'usage', ...usage, durationMs } : { type: 'usage_unavailable', durationMs });
  return { content, unreadable, stop_reason: stopReason, ...usage, durationMs };
}

/** An event as providers send it. Any member may be missing or of another type. */
interface StreamEvent {
  type?: unknown;
  index?: unknown;
  message?: { usage?: unknown };
  content_block?: { type?: string; id: string; name: string };
  delta?: { type?: string; text?: unknown; partial_json?: unknown; stop_reason?: unknown };
  usage?: unknown;
  error?: { message?: unknown; type?: unknown };
}

interface OpenBlock {
  /** Without one it is text. */
  call?: { id: string; name: string };
  pieces: string[];
}

/** What has been read of one answer. */
class Answer {
  readonly content: MessageStreamResult['content'] = [];
  readonly unreadable = new Map<string, UnreadableInput>();
  stopReason = 'end_turn';
  readonly usage: TokenUsage = {
    inputTokens: 0,
    outputTokens: 0,
    cacheCreationInputTokens: 0,
    cacheReadInputTokens: 0,
  };
  readonly #emit: Emit;
  readonly #open = new Map<number, OpenBlock>();
  #current = -1;

  constructor(emit: Emit) {
    this.#emit = emit;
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
      case 'message_delta':
        if (event.delta?.stop_reason) this.stopReason = String(event.delta.stop_reason);
        this.#count(event.usage);
        break;
      case 'error':
        throw new Error(`API error: ${reasonOf(event.error)}`);
    }
  }

  finishOpenBlocks(): void {
    for (const index of [...this.#open.keys()].sort((one, other) => one - other)) this.#finish(index);
  }

  #start(block: StreamEvent['content_block']): void {
    if (block?.type === 'text') this.#open.set(this.#current, { pieces: [] });
    if (block?.type !== 'tool_use') return;
    const { id, name } = block;
    this.#open.set(this.#current, { call: { id, name }, pieces: [] });
    this.#emit({ type: 'tool_use_start', id, name });
  }

  #continue(block: OpenBlock | undefined, delta: StreamEvent['delta']): void {
    if (!block || !delta) return;
    const { call, pieces } = block;
    if (call && delta.type === 'input_json_delta' && typeof delta.partial_json === 'string') {
      pieces.push(delta.partial_json);
      this.#emit({ type: 'tool_use_input_delta', id: call.id, delta: delta.partial_json });
    } else if (!call && delta.type === 'text_delta' && typeof delta.text === 'string') {
      pieces.push(delta.text);
      this.#emit({ type: 'text_delta', text: delta.text });
    }
  }

  #finish(index: number): void {
    const block = this.#open.get(index);
    if (!block) return;
    this.#open.delete(index);
    const text = block.pieces.join('');
    if (block.call) this.content.push({ type: 'tool_use', ...block.call, input: this.#readInput(block.call.id, text) });
    else if (block.pieces.length > 0) this.content.push({ type: 'text', text });
  }

  #readInput(id: string, text: string): Record<string, unknown> {
    try {
      const input = JSON.parse(text || '{}');
      // Some servers send null or a list for a tool without input; tools and providers take only a record.
      return isRecord(input) ? input : {};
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

function reasonOf(error: StreamEvent['error']): string {
  const said = [error?.message, error?.type].find((text) => typeof text === 'string' && text !== '');
  return typeof said === 'string' ? said : 'The provider reported a mid-stream error.';
}
