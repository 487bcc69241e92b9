import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import { formatProviderError } from '../../common/agent/provider-errors.ts';
import { startPlugins } from '../../e2e/harness/plugins.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { writeSettings } from '../settings/settings-store.ts';
import { fetchModels } from './model-list.ts';

let server: StandInServer;
let baseUrl: string;
let answer: { status: number; body: string };

beforeEach(async () => {
  await freshHome();
  answer = { status: 200, body: '{"data":[{"id":"m"}],"more":true}' };
  // The route reads `answer` at each request, so a test can assign another one after the server
  // has started.
  server = await new StandInServer().on('GET', /./, () => answer).start();
  baseUrl = `${server.address}/v1`;
});

afterEach(() => server.stop());

test.each([
  ['anthropic', { 'x-api-key': 'k', 'anthropic-version': '2023-06-01', 'user-agent': 'Corvalen' }],
  ['openai', { authorization: 'Bearer k', 'user-agent': 'Corvalen' }],
])('the models of %s are those that its endpoint lists', async (provider, headers) => {
  // The two slashes at the end have to vanish: what arrives is `/v1/models`, not `/v1///models`.
  await writeSettings({ provider, apiKey: 'k', baseUrl: `${baseUrl}//` });
  // `more` is no field that the code knows. It shows that the provider's object is handed on
  // whole.
  expect(await fetchModels()).toEqual({ data: [{ id: 'm' }], more: true });
  expect(server.received).toMatchObject([{ path: '/v1/models', headers }]);
});

test.each(['anthropic', 'openai'])('the key of %s goes to no other host than its own', async (provider) => {
  // Two servers that run at once differ at least in their port, and the comparison of hosts
  // includes it.
  const other = await new StandInServer().on('GET', /./, () => answer).start();
  onTestFinished(() => other.stop());
  await writeSettings({ provider, apiKey: 'k', baseUrl });
  server.on('GET', '/v1/models', () => ({ status: 308, headers: { location: `${other.address}/v1/models` } }));
  await expect(fetchModels()).rejects.toThrow(`leads on to ${other.address}, which gets no key.`);
  // The error alone wouldn't prove that the key stayed at home; that nothing arrived here does.
  expect(other.received).toEqual([]);
  // A redirect within the same host is followed, relative as it is. `/v2/models` has no route of
  // its own and gets the general answer.
  server.on('GET', '/v1/models', () => ({ status: 308, headers: { location: '/v2/models' } }));
  expect(await fetchModels()).toMatchObject({ data: [{ id: 'm' }] });
});

// A bare list is wrapped, and null becomes an empty list. An error that comes with status 200 is
// still told in the server's words, and anything else is an invalid response.
test.each<[body: unknown, outcome: unknown]>([
  [[{ id: 'm' }], { data: [{ id: 'm' }] }],
  [{ object: 'list', data: null }, { data: [] }],
  [{ error: 'Unexpected endpoint. (GET /models)' }, 'API error: Unexpected endpoint. (GET /models)'],
  [{ models: [] }, 'Invalid response from models endpoint'],
])('a server that answers %j is understood', async (body, outcome) => {
  await writeSettings({ provider: 'openai', apiKey: 'k', baseUrl });
  answer = { status: 200, body: JSON.stringify(body) };
  // Taking the message of a failure as the outcome lets one table hold both lists and errors.
  expect(await fetchModels().catch(({ message }) => message)).toEqual(outcome);
});

test('a key that can’t be sent is told without the key', async () => {
  await writeSettings({ provider: 'openai', apiKey: 'sk-secret\nsk-other', baseUrl });
  // Should the list arrive against expectation, the message is "listed", and the next check fails.
  const { message } = await fetchModels().then(
    () => new Error('listed'),
    (error: Error) => error,
  );
  expect(message).toMatch(/^Failed to fetch models: The stored key holds a line break/);
  expect(message).not.toContain('secret');
});

// The header made from the address is `Basic` with `ada:p w`, its blank decoded from `%20`. With a
// key, the `Bearer` header takes its place, as it is spread in later.
test.each([
  ['openai', 'Bearer k'],
  ['plugin:a:p0', 'Basic YWRhOnAgdw=='],
])('a password in the address of %s is a header, unless there is a key', async (provider, authorization) => {
  const address = baseUrl.replace('//', '//ada:p%20w@');
  await usePlugin({ baseUrl: address });
  await writeSettings({ provider, apiKey: 'k', baseUrl: address });
  expect(await fetchModels()).toMatchObject({ data: [{ id: 'm' }] });
  expect(server.received).toMatchObject([{ headers: { authorization } }]);
});

test('the hosted provider offers its tier in effect, once signed in', async () => {
  await writeSettings({ provider: 'corvalen', apiKey: '', model: 'fast', baseUrl });
  await expect(fetchModels()).rejects.toThrow('No API key configured');
  // This names only the token; the provider and the model from the first write stay in effect.
  await writeSettings({ corvalenSessionToken: 't' });
  expect(await fetchModels()).toEqual({ data: [{ id: 'fast' }] });
  // The tier comes from the settings, so no server is asked even when signed in.
  expect(server.received).toEqual([]);
});

/** Declares one provider for each test of it, and chooses the first. */
async function usePlugin(...declared: object[]) {
  // The declared fields come last and replace the defaults, as the provider of type `command`
  // needs. The ids follow the order: `p0`, `p1` and so on.
  const aiProviders = declared.map((provider, index) => ({ id: `p${index}`, name: 'P', type: 'openai', ...provider }));
  await startPlugins(
    { a: { id: 'a', name: 'A', aiProviders } },
    { provider: 'plugin:a:p0', pluginsEnabled: { a: true } },
  );
}

test('a plugin provider lists its own models or asks its endpoint', async () => {
  await usePlugin(
    { models: ['m1', 'm2'] },
    { models: [], baseUrl },
    { type: 'command', request: { command: 'x' } },
    {},
    { baseUrl, headers: { 'User-Agent': 'Mine', 'X-Team': 't' } },
  );
  expect(await fetchModels()).toEqual({ data: [{ id: 'm1' }, { id: 'm2' }] });
  // An empty list of models is a declaration too, so `p1` isn't asked although it has an address.
  // `p2` is a command and has no endpoint to ask.
  for (const provider of ['plugin:a:p1', 'plugin:a:p2']) {
    await writeSettings({ provider });
    expect(await fetchModels()).toEqual({ data: [] });
  }
  await writeSettings({ provider: 'plugin:a:p3' });
  await expect(fetchModels()).rejects.toThrow('AI provider "plugin:a:p3" does not declare a baseUrl or static models');
  await writeSettings({ provider: 'plugin:a' });
  await expect(fetchModels()).rejects.toThrow('Unknown AI provider "plugin:a"');
  await writeSettings({ provider: 'plugin:a:p4' });
  await fetchModels();
  // Five providers were tried, and just one request arrived: that of `p4`. Its own user agent
  // replaces the usual one.
  expect(server.received).toMatchObject([{ path: '/v1/models', headers: { 'user-agent': 'Mine', 'x-team': 't' } }]);
});

test.each(['openai', 'plugin:a:p0'])('%s reports a refusal, a strange answer and no answer', async (provider) => {
  await usePlugin({ baseUrl });
  await writeSettings({ provider, apiKey: 'k', baseUrl });
  answer = { status: 401, body: '{"error":{"message":"bad key"}}' };
  await expect(fetchModels()).rejects.toThrow('API error 401: bad key');
  answer = { status: 200, body: '<html>' };
  await expect(fetchModels()).rejects.toThrow('Invalid response from models endpoint');
  // With the server gone, the connection is refused. The expected message holds the cause, since
  // `fetch` itself says only that it failed.
  await server.stop();
  await expect(fetchModels()).rejects.toThrow(/^Failed to fetch models: .*ECONNREFUSED/);
});

const LIMIT = 'Rate limit reached for this model/deployment.';
const soon = `${LIMIT} Try again in a little while.`;

// Waits are rounded up to the larger unit: 61 seconds are 2 minutes, 3541 are 60 minutes and so 1
// hour, and 3601 are 2 hours. A date that has passed means 0 seconds, while a negative or empty
// value names no wait at all. Of several headers the first counts. A text about a quota with a
// wait in it is a limit even with status 400.
test.each<[status: number | undefined, body: string, retryAfter: string | string[] | undefined, message: string]>([
  [429, '{"error":{"message":"Slow down"}}', '30', `${LIMIT} Try again in about 30 seconds. Slow down`],
  [429, '', ['1', '9'], `${LIMIT} Try again in about 1 second.`],
  [429, '', '-5', soon],
  [429, '', '', soon],
  [429, '', new Date(Date.now() - 5000).toUTCString(), `${LIMIT} Try again in about 0 seconds.`],
  [
    400,
    'Quota exceeded, retry after 59 minutes',
    undefined,
    `${LIMIT} Try again in about 59 minutes. Quota exceeded, retry after 59 minutes`,
  ],
  [429, '', '60', `${LIMIT} Try again in about 1 minute.`],
  [429, '', '61', `${LIMIT} Try again in about 2 minutes.`],
  [429, '', '3541', `${LIMIT} Try again in about 1 hour.`],
  [429, '', '3601', `${LIMIT} Try again in about 2 hours.`],
  [500, '{"error":{"code":"overloaded"},"message":"later"}', undefined, 'API error 500: overloaded'],
  [500, '{"error":"down"}', undefined, 'API error 500: down'],
  [500, '{"error":{},"message":"m"}', undefined, 'API error 500: m'],
  [502, ' <html> ', undefined, 'API error 502: <html>'],
  [500, '[1]', undefined, 'API error 500: [1]'],
  [404, '[{"error":{"code":404,"message":"no such model"}}]', undefined, 'API error 404: no such model'],
  [
    400,
    JSON.stringify({ error: { message: 'Provider returned error', metadata: { raw: '{"error":{"message":"Why"}}' } } }),
    undefined,
    'API error 400: Provider returned error: Why',
  ],
  [undefined, '', undefined, 'API error'],
])('status %s with the body %j and the wait %j', (status, body, retryAfter, message) => {
  // The name is written with capitals here, while `fetch` hands out headers in lower case; both
  // spellings have to be found.
  expect(formatProviderError(status, body, { 'Retry-After': retryAfter }).message).toBe(message);
});
