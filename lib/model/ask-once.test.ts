import http from 'node:http';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Settings } from '../../common/account/settings.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { ModelProvider, type Turn } from '../../stand-ins/model-provider.ts';
import { writeSettings } from '../settings/settings-store.ts';
import { askSingleShotLLM, extractUrlWithLLM } from './ask-once.ts';
import type { HttpRequest } from './provider-http.ts';

let provider: ModelProvider;
const request: HttpRequest = (address, options) =>
  http.request(new URL(address.pathname, provider.address), {
    ...options,
    headers: { ...options.headers, host: address.host },
  });

beforeEach(async () => {
  await freshHome();
  provider = await new ModelProvider().start();
});
afterEach(() => provider.stop());

const OPENAI: Settings = { provider: 'openai', apiKey: 'k', model: 'm', baseUrl: 'http://models.local/v1/' };
const system = { role: 'system', content: 'Be brief.' };
const user = { role: 'user', content: 'Which?' };

test.each<[Settings, host: string, path: string, body: object]>([
  [
    { apiKey: 'k', model: 'm', baseUrl: 'http://proxy.local' },
    'proxy.local',
    '/messages',
    { model: 'm', max_tokens: 256, system: 'Be brief.', messages: [user] },
  ],
  [OPENAI, 'models.local', '/v1/chat/completions', { model: 'm', max_tokens: 256, messages: [system, user] }],
  [
    { ...OPENAI, baseUrl: '' },
    'api.openai.com',
    '/v1/chat/completions',
    { model: 'm', max_completion_tokens: 256, messages: [system, user] },
  ],
])('a short question goes to the provider of %j', async (settings, host, path, body) => {
  await writeSettings(settings);
  provider.script.push({ text: 'That one' });
  expect(await askSingleShotLLM('Be brief.', 'Which?', request)).toBe('That one');
  expect(provider.questions).toMatchObject([{ path, headers: { host }, body }]);
  // `toMatchObject` lets more fields pass. Only this comparison notices one too many, such as both
  // names of the token limit at once.
  expect(provider.questions[0]?.body).toEqual(body);
});

// In turn: a provider paid by session, one that is a plugin's, no model, and no key. The empty
// list of questions shows that the refusal comes before any request.
test.each<[Settings]>([
  [{ provider: 'corvalen', corvalenSessionToken: 't' }],
  [{ provider: 'plugin:a:b', apiKey: 'k', model: 'm' }],
  [{ ...OPENAI, model: '' }],
  [{}],
])('with %j nothing is asked', async (settings) => {
  await writeSettings(settings);
  expect(await askSingleShotLLM('', 'Which?', request)).toBeNull();
  expect(provider.questions).toEqual([]);
});

// A refusal, a broken connection and a page instead of JSON all throw inside, while an empty text
// is turned into null at the end.
test.each<[Turn]>([
  [{ status: 401 }],
  [{ status: 0 }],
  [{ status: 200, body: '<html>' }],
  [{ status: 200 }],
  [{ text: '' }],
])('%j is no answer', async (turn) => {
  await writeSettings(OPENAI);
  provider.script.push(turn);
  expect(await askSingleShotLLM('', 'Which?', request)).toBeNull();
});

// The first answer loses its line break and backticks, and parsing puts its host in lower case,
// which the list needs. A subdomain isn't on the list, since hosts are compared whole.
test.each([
  ['`https://IMG.example/a.png`\n', 'https://img.example/a.png'],
  ['NONE', null],
  ['http://img.example/a.png', null],
  ['https://cdn.img.example/a.png', null],
  ['It is https://img.example/a.png', null],
])('of the answer %j the address %j is taken', async (text, url) => {
  await writeSettings(OPENAI);
  provider.script.push({ text });
  const options = { description: 'screenshot', hostAllowlist: new Set(['img.example']) };
  expect(await extractUrlWithLLM('Two links', options, request)).toBe(url);
});
