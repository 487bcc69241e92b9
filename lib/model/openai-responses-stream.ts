/*
 * Turns the events of an OpenAI Responses stream into Anthropic's events, written through the
 * callback that the caller gives. Each payload is parsed, then read() sorts it by type and drives
 * one AnthropicEvents, which also knows whether the answer has finished. The map of open calls and
 * the flag beside it last for one answer, so each answer needs a handler of its own. After the
 * finish nothing more is read.
 */
import { jsonRecord } from '../../common/text/json-text.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { AnthropicEvents, eventPayloads, type StreamTranslator } from './anthropic-events.ts';

/** An event as the Responses API sends it. */
interface ResponsesEvent {
  type?: string;
  item?: { type?: string; id?: string; call_id?: string; name?: string };
  item_id?: string;
  delta?: unknown;
  response?: {
    usage?: { input_tokens?: unknown; output_tokens?: unknown; input_tokens_details?: { cached_tokens?: unknown } };
    incomplete_details?: { reason?: string };
    error?: unknown;
  };
  error?: unknown;
}

const CUT_REASONS: Record<string, string> = { max_output_tokens: 'max_tokens', content_filter: 'refusal' };

export function createOpenAIResponsesToAnthropicStreamHandler(write: (event: string) => void): StreamTranslator {
  const events = new AnthropicEvents(write);
  /** The blocks of the calls under way, by their item. */
  const calls = new Map<string, number>();
  // Stays true once set: finished calls leave the map, so the map can't tell at the end whether
  // there was one.
  let hasCalled = false;
  const doneReason = () => (hasCalled ? 'tool_use' : 'end_turn');

  const startCall = ({ id, call_id, name = '' }: NonNullable<ResponsesEvent['item']>) => {
    const key = id ?? call_id ?? `item_${events.blocks}`;
    hasCalled = true;
    // An answer to the call names it by its call id, not by the item's.
    calls.set(key, events.openTool(call_id ?? key, name));
  };

  const failWith = (error: unknown) => events.fail(failureText(error), fieldsOf(error));

  const read = (event: ResponsesEvent) => {
    const { item, delta, response } = event;
    switch (event.type) {
      case 'response.output_item.added':
        if (item?.type === 'function_call') startCall(item);
        break;
      case 'response.output_text.delta':
      case 'response.refusal.delta':
        if (typeof delta === 'string' && delta) events.text(delta);
        break;
      case 'response.function_call_arguments.delta': {
        // Arguments for an item that never started as a function call find no block and are
        // dropped.
        const block = calls.get(event.item_id ?? '');
        if (block !== undefined && typeof delta === 'string' && delta) events.toolInput(block, delta);
        break;
      }
      case 'response.output_item.done': {
        const id = item?.id ?? '';
        const block = calls.get(id);
        if (block !== undefined) events.closeTool(block);
        else if (item?.type === 'message') events.closeText();
        calls.delete(id);
        break;
      }
      case 'response.completed':
      case 'response.cancelled':
      case 'response.incomplete': {
        const { usage, incomplete_details: cut } = response ?? {};
        events.count(usage?.input_tokens, usage?.input_tokens_details?.cached_tokens, usage?.output_tokens);
        const isDone = event.type === 'response.completed';
        // An incomplete answer cut by max_output_tokens ends with 'max_tokens'. A reason that the
        // table lacks, or none, ends with the event's own type, such as 'response.cancelled'.
        events.finish(isDone ? doneReason() : (CUT_REASONS[cut?.reason ?? ''] ?? event.type));
        break;
      }
      case 'response.failed':
      case 'error':
        // An error may sit in the response, in the event, or be the event itself. In the last case
        // its type is blanked, so that it isn't passed on as the error's type.
        failWith(response?.error ?? event.error ?? { ...event, type: undefined });
        break;
    }
  };

  return {
    onData: eventPayloads((payload) => {
      const event: ResponsesEvent | null = jsonRecord(payload);
      if (event && !events.hasFinished) read(event);
      return !events.hasFinished;
    }),
    onEnd: () => events.breakOff(doneReason()),
  };
}

/**
 * Takes the first that is a non-empty string: an empty message with the code 'server_error' gives
 * 'server_error'.
 */
function failureText(error: unknown): string {
  const { message, code } = fieldsOf(error);
  const said = [message, code].find((text) => typeof text === 'string' && text);
  return typeof said === 'string' ? said : 'The provider reported a mid-stream failure.';
}
