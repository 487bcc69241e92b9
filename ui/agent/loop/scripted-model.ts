/** For tests: a model that says what it is told to say, one answer a question. */
import type { ToolUseBlock } from '../../../common/agent/model-messages.ts';

export interface ScriptedAnswer {
  text?: string;
  calls?: ToolUseBlock[];
  stopReason?: string;
}

/**
 * Never reset while the module stays loaded, so ids stay distinct across the tests that share it:
 * first call-1, then call-2. Results are matched to calls by these ids.
 */
let calls = 0;

export function call(name: string, input: Record<string, unknown> = {}): ToolUseBlock {
  calls += 1;
  return { type: 'tool_use', id: `call-${calls}`, name, input };
}

/** The answer as a provider streams it. */
export function streamed({ text, calls = [], stopReason }: ScriptedAnswer): Response {
  // Text comes before the calls, and only undefined leaves its block out. Each input travels
  // whole, as a single piece of JSON.
  const blocks = [
    ...(text === undefined ? [] : [{ open: { type: 'text' }, delta: { type: 'text_delta', text } }]),
    ...calls.map(({ id, name, input }) => ({
      open: { type: 'tool_use', id, name },
      delta: { type: 'input_json_delta', partial_json: JSON.stringify(input) },
    })),
  ];
  // Without a stopReason the calls decide: one or more give tool_use, none gives end_turn.
  const events = [
    ...blocks.flatMap(({ open, delta }, index) => [
      { type: 'content_block_start', index, content_block: open },
      { type: 'content_block_delta', index, delta },
      { type: 'content_block_stop', index },
    ]),
    { type: 'message_delta', delta: { stop_reason: stopReason ?? (calls.length > 0 ? 'tool_use' : 'end_turn') } },
  ];
  return new Response(events.map((event) => `data: ${JSON.stringify(event)}\n\n`).join(''));
}
