import { expect, test } from 'vitest';
import type { ContentBlock, ModelMessage } from '../../../common/agent/model-messages.ts';
import { hearOut } from './hear-out.ts';

const image: ContentBlock = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: 'AAAA' } };
const shot = (id: string): ModelMessage => ({
  role: 'user',
  content: [{ type: 'tool_result', tool_use_id: id, content: [{ type: 'text', text: 'Here' }, image] }],
});
const said: ModelMessage = { role: 'assistant', content: 'So' };

test.each<[string, error: string, before: ModelMessage[], picturesLeft: number[]]>([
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
