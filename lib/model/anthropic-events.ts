/** Event text in Anthropic's streaming form, as the interface reads it, whoever answers. */
import type { MakersFields } from '../../common/agent/model-messages.ts';

/** Turns a provider's answer into event text, piece by piece. */
export interface StreamTranslator {
  onData(text: string): void;
  onEnd(): void;
}

/** Writes one answer. Each event is one text. */
export class AnthropicEvents {
  hasStarted = false;
  /** Nothing is written any more. */
  hasFinished = false;
  /** How many were opened. */
  blocks = 0;
  readonly #write: (event: string) => void;
  readonly #usage = { input_tokens: 0, output_tokens: 0, cache_read_input_tokens: 0 };
  readonly #openTools = new Set<number>();
  #openWords: { type: 'text' | 'thinking'; index: number } | null = null;
  #endsWithText = false;

  constructor(write: (event: string) => void) {
    this.#write = write;
  }

  start(): void {
    if (this.hasStarted) return;
    this.hasStarted = true;
    const usage = { ...this.#usage, output_tokens: 0 };
    const message = {
      id: `msg_openai_${Date.now()}`,
      type: 'message',
      role: 'assistant',
      content: [],
      model: 'openai',
    };
    this.#event('message_start', { message: { ...message, stop_reason: null, usage } });
  }

  text(text: string): void {
    this.#words('text', text);
    this.#endsWithText = true;
  }

  thought(text: string): void {
    this.#words('thinking', text);
  }

  /** Anthropic's form has no way to say that of what is told already. */
  textWasThought(): void {
    if (this.#openWords?.type === 'text') this.#event('text_was_thought', { index: this.#openWords.index });
    this.#endsWithText = false;
    this.closeText();
  }

  closeText(): void {
    if (this.#openWords === null) return;
    this.#event('content_block_stop', { index: this.#openWords.index });
    this.#openWords = null;
  }

  /** Answers the block's index. */
  openTool(id: string, name: string): number {
    this.start();
    this.closeText();
    const index = this.#openBlock({ type: 'tool_use', id, name, input: {} });
    this.#openTools.add(index);
    this.#endsWithText = false;
    return index;
  }

  toolInput(index: number, json: string): void {
    this.#event('content_block_delta', { index, delta: { type: 'input_json_delta', partial_json: json } });
  }

  closeTool(index: number): void {
    if (this.#openTools.delete(index)) this.#event('content_block_stop', { index });
  }

  closeTools(): void {
    for (const index of [...this.#openTools]) this.closeTool(index);
  }

  /** Both OpenAI forms count what was read from the cache as input; Anthropic's doesn't. What is 0 or absent changes nothing. */
  count(prompt: unknown, cached: unknown, output: unknown): void {
    const usage = this.#usage;
    usage.cache_read_input_tokens = Number(cached) || usage.cache_read_input_tokens;
    if (Number(prompt)) usage.input_tokens = Math.max(0, Number(prompt) - usage.cache_read_input_tokens);
    usage.output_tokens = Number(output) || usage.output_tokens;
  }

  /** Anthropic's form has no place for these. */
  makersFields(fields: MakersFields): void {
    if (this.hasFinished) return;
    this.#event('makers_fields', { fields });
  }

  /** For a stream that ends without a word on it. After a text, nobody knows whether there was more to come. */
  breakOff(stopReason: string): void {
    this.finish(this.#endsWithText ? null : stopReason);
  }

  finish(stopReason: string | null): void {
    if (this.hasFinished) return;
    this.closeText();
    this.closeTools();
    this.start();
    this.#event('message_delta', { delta: { stop_reason: stopReason }, usage: this.#usage });
    this.#event('message_stop', {});
    this.hasFinished = true;
  }

  /** With what the provider calls the error: that decides whether the question is worth another try. */
  fail(message: string, { type, code }: Record<string, unknown> = {}): void {
    if (this.hasFinished) return;
    this.#event('error', { error: { type, code, message } });
    this.hasFinished = true;
  }

  #words(type: 'text' | 'thinking', text: string): void {
    this.start();
    if (this.#openWords?.type !== type) {
      this.closeText();
      this.#openWords = { type, index: this.#openBlock({ type, [type]: '' }) };
    }
    this.#event('content_block_delta', {
      index: this.#openWords.index,
      delta: { type: `${type}_delta`, [type]: text },
    });
  }

  #openBlock(content_block: object): number {
    const index = this.blocks;
    this.blocks += 1;
    this.#event('content_block_start', { index, content_block });
    return index;
  }

  #event(type: string, fields: object): void {
    this.#write(eventText(type, fields));
  }
}

export const eventText = (type: string, fields: object): string =>
  `event: ${type}\ndata: ${JSON.stringify({ type, ...fields })}\n\n`;

/**
 * Hands on the payload of every whole line of data; few servers leave out the blank behind "data:". `take` answers whether to
 * go on with the lines that are there.
 */
export function eventPayloads(take: (payload: string) => boolean): (text: string) => void {
  let rest = '';
  return (text) => {
    const lines = (rest + text).split('\n');
    rest = lines.pop() ?? '';
    for (const line of lines) if (line.startsWith('data:') && !take(line.slice('data:'.length).trim())) return;
  };
}
