import { withReasonBehind } from '../../common/agent/provider-errors.ts';
import { jsonRecord } from '../../common/text/json-text.ts';
import { fieldsOf, isRecord, recordsOf } from '../../common/values/records.ts';
import { AnthropicEvents, eventPayloads, type StreamTranslator } from './anthropic-events.ts';
import { MakersFieldsOfAnswer } from './makers-fields.ts';
import { MADE_UP_ID } from './own-answers.ts';
import { ThinkTags } from './think-tags.ts';

/** A piece of the answer. Servers leave out or add what they like. */
interface ChatChunk {
  error?: unknown;
  usage?: {
    prompt_tokens?: unknown;
    input_tokens?: unknown;
    completion_tokens?: unknown;
    output_tokens?: unknown;
    prompt_tokens_details?: { cached_tokens?: unknown };
  };
  choices?: {
    delta?: {
      content?: unknown;
      refusal?: unknown;
      tool_calls?: CallFragment[];
      reasoning_content?: unknown;
      reasoning_details?: unknown;
    };
    finish_reason?: string;
  }[];
}

interface CallFragment {
  index?: unknown;
  id?: string;
  function?: { name?: string; arguments?: unknown };
  extra_content?: unknown;
}

/** A call as far as it has come, or another piece that may belong to it. */
interface CallPiece {
  /** Not every server numbers its calls. */
  place: number | undefined;
  id: string | undefined;
  name: string | undefined;
  json: string;
}

/** Any other goes on as it is: the interface knows what it doesn't know. */
const STOP_REASONS: Record<string, string> = {
  stop: 'end_turn',
  eos: 'end_turn',
  eos_token: 'end_turn',
  function_call: 'end_turn',
  tool_calls: 'tool_use',
  length: 'max_tokens',
  content_filter: 'refusal',
};

export function createOpenAIToAnthropicStreamHandler(write: (event: string) => void): StreamTranslator {
  const answer = new ChatAnswer(new AnthropicEvents(write));
  return { onData: eventPayloads((payload) => answer.take(payload)), onEnd: () => answer.finish() };
}

/**
 * The same for a host that pipes streams: bytes in, bytes out. An error among the pieces is passed over, and an answer
 * that never began has no end.
 */
export function createOpenAIToAnthropicTransformer(): TransformStream<Uint8Array, Uint8Array> {
  const decoder = new TextDecoder();
  const encoder = new TextEncoder();
  let output: TransformStreamDefaultController<Uint8Array>;
  const events = new AnthropicEvents((event) => output.enqueue(encoder.encode(event)));
  const answer = new ChatAnswer(events, () => {});
  const read = eventPayloads((payload) => answer.take(payload));
  return new TransformStream({
    start(controller) {
      output = controller;
    },
    transform: (bytes) => read(decoder.decode(bytes, { stream: true })),
    flush() {
      if (events.hasStarted) answer.finish();
    },
  });
}

class ChatAnswer {
  readonly #events: AnthropicEvents;
  readonly #fail: AnthropicEvents['fail'];
  readonly #words: ThinkTags;
  /** The one under way: each ends where the next begins. */
  #openCall: (CallPiece & { block: number }) | null = null;
  #called = 0;
  #stopReason: string | null = null;
  readonly #makersFields = new MakersFieldsOfAnswer();

  constructor(events: AnthropicEvents, fail: AnthropicEvents['fail'] = (...error) => events.fail(...error)) {
    this.#events = events;
    this.#words = new ThinkTags(events);
    this.#fail = fail;
  }

  /** Answers whether there is more to read. */
  take(payload: string): boolean {
    if (payload === '[DONE]') this.#end(this.#stopReason ?? 'end_turn');
    else if (!this.#events.hasFinished) this.#read(jsonRecord(payload) ?? {});
    return !this.#events.hasFinished;
  }

  #read({ usage, error, choices }: ChatChunk): void {
    if (usage) {
      this.#events.count(
        usage.prompt_tokens ?? usage.input_tokens,
        usage.prompt_tokens_details?.cached_tokens,
        usage.completion_tokens ?? usage.output_tokens,
      );
    }
    if (error) {
      this.#fail(errorText(error), fieldsOf(error));
      return;
    }
    const { delta, finish_reason: reason } = choices?.[0] ?? {};
    if (delta) {
      this.#events.start();
      this.#makersFields.take(delta);
      for (const text of [delta.content, delta.refusal].map(textIn)) if (text) this.#words.take(text);
      const fragments = recordsOf(delta.tool_calls);
      if (fragments.length > 0) this.#closeText();
      for (const fragment of fragments) this.#call(fragment);
    }
    if (reason) {
      this.#closeText();
      this.#closeCalls();
      this.#stopReason = STOP_REASONS[reason] ?? reason;
    }
  }

  /** At the end of the stream. */
  finish(): void {
    this.#end(this.#stopReason);
  }

  #closeText(): void {
    this.#words.flush();
    this.#events.closeText();
  }

  #end(reason: string | null): void {
    if (!this.#events.hasFinished) this.#words.flush();
    const fields = this.#makersFields.all;
    if (fields) this.#events.makersFields(fields);
    if (reason) this.#events.finish(reason);
    else this.#events.breakOff('end_turn');
  }

  #call({ index, id, function: called, extra_content }: CallFragment): void {
    const { name, arguments: sent } = called ?? {};
    const json = isRecord(sent) ? JSON.stringify(sent) : typeof sent === 'string' ? sent : '';
    const place = index !== null && Number.isFinite(Number(index)) ? Number(index) : undefined;
    const piece = { place, id, name, json };
    let call = this.#openCall;
    if (!call || isAnother(call, piece)) {
      // An input that belongs to no call.
      if (place === undefined && !id && !name) return;
      this.#closeCalls();
      const block = this.#events.openTool(id || `${MADE_UP_ID}${Date.now()}_${this.#called}`, name ?? '');
      call = { ...piece, block, json: '' };
      this.#openCall = call;
      this.#called += 1;
    }
    this.#makersFields.takeOfCall(this.#called - 1, extra_content);
    call.json += json;
    if (json) this.#events.toolInput(call.block, json);
  }

  #closeCalls(): void {
    this.#events.closeTools();
    this.#openCall = null;
  }
}

/**
 * Some servers number every call 0, others none. Some give each piece of a call an id of its own, but a name only to the
 * first; some give no ids, and the name to every piece.
 */
function isAnother(call: CallPiece, { place, id, name, json }: CallPiece): boolean {
  if (place === undefined) return id ? id !== call.id : Boolean(name);
  if (place !== call.place) return true;
  if (!name || (id && id === call.id)) return false;
  return Boolean(id) || name !== call.name || (json !== '' && jsonRecord(call.json) !== null);
}

/** Some send a list of parts, among them the model's thoughts. */
function textIn(content: unknown): string {
  if (typeof content === 'string') return content;
  const parts = recordsOf(content);
  return parts.map(({ type, text }) => (type === 'text' && typeof text === 'string' ? text : '')).join('');
}

function errorText(error: unknown): string {
  if (typeof error === 'string') return error;
  const message = isRecord(error) ? error.message : null;
  return typeof message === 'string' && message ? withReasonBehind(message, error) : JSON.stringify(error);
}
