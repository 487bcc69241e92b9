/*
 * Drives `hearOut` with fake agents that send one event and return a finished conversation. The
 * first test checks that only the last user message is replaced after a filter's stop, the second
 * when an error about size gets `WITHOUT_HISTORY` added.
 */
import { expect, test } from 'vitest';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ContentBlock, ModelMessage } from '../../../common/agent/model-messages.ts';
import { WITHOUT_HISTORY } from '../checks/agent-error.ts';
import { hearOut } from './hear-out.ts';

const image: ContentBlock = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AAAA' } };
const shot = (id: string): ModelMessage => ({
  role: 'user',
  content: [{ type: 'tool_result', tool_use_id: id, content: [{ type: 'text', text: 'Here' }, image] }],
});
const said: ModelMessage = { role: 'assistant', content: 'So' };

test.each<[string, AgentEvent, ModelMessage[]]>([
  ['its answer', { type: 'turn_complete', stop_reason: 'refusal' }, [said]],
  [
    'the question',
    { type: 'error', error: 'API error 400: The response was filtered by the content management policy' },
    [],
  ],
])('after a filter that stopped %s, the next request goes without what it stopped', async (_, end, answer) => {
  const calls: ModelMessage[] = [{ role: 'user', content: 'Look' }, said, shot('a')];
  // Both conversations end with a user message, once a tool result with text and an image, once
  // plain text, so the message to be replaced is at `asked.length - 1`.
  for (const asked of [calls, [...calls, said, { role: 'user', content: 'Bad' } as const]]) {
    const { history } = await hearOut(
      async ({ onEvent }) => {
        onEvent(end);
        return [...asked, ...answer];
      },
      { system: '', tools: [], onEvent: () => {} },
    );
    expect(history).toHaveLength(asked.length + answer.length);
    expect(history.slice(0, asked.length - 1)).toEqual(asked.slice(0, -1));
    // The lookahead fails if any of the stopped content is left, also what was nested in the tool
    // result.
    expect(JSON.stringify(history[asked.length - 1])).toMatch(
      /^(?!.*(Bad|Here|AAAA)).*Left out: the provider's filter/,
    );
  }
});

// The same "prompt is too long" counts as the request's own fault with 0 earlier messages, but not
// with 1, where the history may be to blame.
test.each([
  ['API error 400: prompt is too long', 0, true],
  ['API error 413: Payload Too Large', 0, true],
  ['API error 429: Request too large for m: Limit 30000, Requested 41000.', 0, true],
  ['API error 400: prompt is too long', 1, false],
  ['API error 400: Unexpected role', 0, false],
])(
  'of "%s" after %i earlier messages it is known whether the request alone was too large',
  async (error, earlier, isAlone) => {
    const heard = await hearOut(
      async ({ onEvent }) => {
        onEvent({ type: 'error', error });
        return [said];
      },
      { system: '', tools: [], onEvent: () => {}, existingMessages: new Array(earlier).fill(said) },
    );
    expect(heard).toEqual({ history: [said], error: isAlone ? `${error} ${WITHOUT_HISTORY}` : error });
  },
);
