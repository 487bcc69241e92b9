import { expect, test } from 'vitest';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ContentBlock, ModelMessage } from '../../../common/agent/model-messages.ts';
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
    expect(JSON.stringify(history[asked.length - 1])).toMatch(
      /^(?!.*(Bad|Here|AAAA)).*Left out: the provider's filter/,
    );
  }
});

test.each([
  ['API error 413: Payload Too Large', /No pictures were sent/],
  ['API error 400: Function call is missing a thought_signature in functionCall parts.', /thought_signature/],
  ['API error 400: The `reasoning_content` in the thinking mode must be passed back to the API.', /passed back/],
  ['API error 400: prompt is too long', /too long/],
  ['API error 400: The input token count (1200000) exceeds the maximum number of tokens allowed.', /exceeds/],
  ["API error 400: This model's maximum prompt length is 131072 but the request contains 537812 tokens.", /537812/],
  ['API error 400: Please reduce the length of the messages or completion.', /reduce/],
  ['API error 400: the request exceeds the available context size, try increasing it', /available/],
  ['API error 400: Your request exceeded model token limit: 262144', /limit/],
])('after "%s" the next request starts from what was said', async (error, told) => {
  const heard = await hearOut(
    async ({ onEvent }) => {
      onEvent({ type: 'error', error });
      return [{ role: 'user', content: 'Look' }, said, { role: 'user', content: 'Go on' }];
    },
    { system: '', tools: [], onEvent: () => {} },
  );
  expect(heard).toEqual({ history: [], error: expect.stringMatching(told) });
});

test.each<[string, error: string, before: ModelMessage[], picturesLeft: number[]]>([
  [
    'a request that is too large with its pictures',
    'API error 413: too large',
    [shot('a'), said, shot('b')],
    [1, 0, 0],
  ],
  [
    'a picture that the provider can’t read',
    'API error 400: Could not process image',
    [shot('a'), said, shot('b')],
    [1, 0, 0],
  ],
  [
    'a model that sees none',
    'API error 400: no image input',
    [shot('a'), said, { role: 'user', content: 'Go on' }],
    [0, 0, 0],
  ],
  ['a busy server', 'API error 529: overloaded', [shot('a'), said, { role: 'user', content: 'Go on' }], [1, 0, 0]],
])('after %s, the next request goes without what was refused', async (_, error, before, left) => {
  const { history } = await hearOut(
    async ({ onEvent }) => {
      onEvent({ type: 'error', error });
      return before;
    },
    { system: '', tools: [], onEvent: () => {} },
  );
  expect(history.map((message) => JSON.stringify(message).split('"type":"image"').length - 1)).toEqual(left);
});
