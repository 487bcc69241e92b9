import { expect, onTestFinished, test, vi } from 'vitest';
import type { AgentStreamFrame } from '../common/agent/agent-stream.ts';
import { modelProvider } from '../stand-ins/model-provider.ts';
import { startForTest } from './harness/application.ts';

test('the page hears the model as it speaks, may stop it at once, and knows why it refuses before the question fails', async () => {
  const provider = await modelProvider('k').start();
  onTestFinished(() => provider.stop());
  const { page } = await startForTest({
    provider: 'openai',
    apiKey: 'k',
    model: 'm',
    baseUrl: `${provider.address}/v1`,
  });
  /** Answers what had come when the start was answered, and the failure of one that was refused. */
  const ask = (streamId: string) =>
    page.evaluate(async (streamId) => {
      const frames: AgentStreamFrame[] = [];
      Object.assign(window, { frames });
      window.loomDesk?.onStream(`agent:${streamId}`, (frame) => frames.push(frame));
      const question = { system: 'Be brief.', messages: [{ role: 'user', content: 'Hi' }], streamId };
      const start = window.loomDesk?.invoke('startAgentStream', question);
      const failure = await start?.catch((error: Error) => error.message);
      return { failure, frames: [...frames] };
    }, streamId);
  const heard = () => page.evaluate(() => JSON.stringify(Reflect.get(window, 'frames')));

  provider.script.push({ text: Array.from({ length: 2000 }, (_, word) => `word${word} `), pace: 5 });
  await ask('stopped');
  await vi.waitFor(async () => expect(await heard()).toContain('word20 '));
  expect(provider.open.size).toBe(1);
  await page.evaluate(() => window.loomDesk?.invoke('abortAgentStream', { streamId: 'stopped' }));
  await vi.waitFor(() => expect(provider.open.size).toBe(0));
  expect(await heard()).not.toContain('message_stop');

  provider.script.push({ status: 429, headers: { 'retry-after': '7' }, body: '' });
  const error = 'Rate limit reached for this model/deployment. Try again in about 7 seconds.';
  expect(await ask('refused')).toEqual({
    failure: error,
    frames: [{ type: 'error', error, rateLimited: true, retryAfterSeconds: 7, transient: false }, { type: 'done' }],
  });
});
