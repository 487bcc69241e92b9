/*
 * Checks both ways that `client` can take: requests to a local server when there is no desktop
 * shell, and the bridge's `invoke` when there is one. The tests share one server, whose record of
 * requests is emptied before each test and whose mood is reset after it. The desktop is stood in
 * for only in the last test.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ErrorForm, operation, outside } from '../../common/contract/operation.ts';
import { anything } from '../../common/contract/shapes.ts';
import { StandInServer } from '../../stand-ins/stand-in-server.ts';
import { client } from './client.ts';
import { standInDesktop } from './stand-in-desktop.ts';

/** Stands for the development server that serves the page in an ordinary browser. */
const server = new StandInServer();

beforeAll(async () => {
  await server.start();
  // The real function is kept before the stub takes its place; otherwise the stub would call
  // itself. It puts the server's address in front, because the operations name only a path.
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', (route: string, request: RequestInit) => fetch(server.address + route, request));
});

beforeEach(() => {
  server.received.length = 0;
});

afterEach(() => {
  server.mood = { kind: 'normal' };
});

afterAll(async () => {
  vi.unstubAllGlobals();
  await server.stop();
});

// The form decides what a refusal's body may contribute to the message. With "fixed" it counts for
// nothing, "readable" and "error" use its error text unless that is blank or empty, and "text"
// takes the body as it stands. For a body that isn't JSON, "error" lets the parser's own failure
// through, where "lenient" falls back to the given message.
test.each<[form: ErrorForm, body: unknown, message: string]>([
  ['fixed', { error: 'It is locked.' }, 'Failed to save'],
  ['readable', { error: 'It is locked.' }, 'It is locked.'],
  ['readable', { error: '  ' }, 'Failed to save'],
  ['readable', '<html>', 'Failed to save'],
  ['error', { error: 'It is locked.' }, 'It is locked.'],
  ['error', { error: '' }, 'Failed to save'],
  ['error', '<html>', 'not valid JSON'],
  ['lenient', '<html>', 'Failed to save'],
  ['text', '<html>', '<html>'],
  ['text', '', 'Failed to save'],
])('outside the desktop a refusal in the form "%s" with the body %j fails with "%s"', async (form, body, message) => {
  server.mood = { kind: 'refusing', answer: { status: 500, body } };
  const save = client(operation<void>(outside.post('/api/save', form, 'Failed to save')));
  await expect(save()).rejects.toThrow(message);
});

test('outside the desktop an operation is a request with its argument, or none at all', async () => {
  server
    .on('GET', '/api/file', ({ query }) => ({ body: query }))
    .on('POST', '/api/file', ({ body }) => ({ body: { got: body } }));
  // Encoded, as the "&" in the path would otherwise begin another parameter.
  const route = ({ path }: { path: string }) => `/api/file?path=${encodeURIComponent(path)}`;
  const read = client(operation(outside.get(route, 'fixed', 'no')).taking(anything<{ path: string }>()));
  const write = client(
    operation(outside.post('/api/file', 'fixed', 'no')).taking(anything<{ path: string } | undefined>()),
  );
  expect(await read({ path: 'a&b c' })).toEqual({ path: 'a&b c' });
  expect(await write({ path: 'a' })).toEqual({ got: { path: 'a' } });
  // Without an argument the request has no body, and so no content type either, as the list of
  // headers below shows.
  expect(await write()).toEqual({ got: '' });
  expect(server.received.map(({ headers }) => headers['content-type'])).toEqual([
    undefined,
    'application/json',
    undefined,
  ]);

  await expect(client(operation<void>(outside.fails('Only in the desktop app.')))()).rejects.toThrow('Only in');
  await expect(client(operation<void>(outside.bridgeOnly))()).rejects.toThrow('desktop bridge is not available');
  expect(await client(operation<unknown>(outside.answers([])))()).toEqual([]);
  // Still the three from above: the operations that fail, need the bridge or have a fixed answer
  // send no request.
  expect(server.received).toHaveLength(3);
});

test('a refusal or an unreachable server can be an answer', async () => {
  // Null means that the refusal stays a failure; a record turns it into a reply. So 404 resolves
  // to 404, and 500 throws.
  const otherwise = ({ status }: { status: number }) => (status === 500 ? null : { answer: status });
  const find = client(
    operation<unknown>(
      outside.get('/api/find', 'fixed', 'Failed to find', { otherwise, answersWhenUnreachable: true }),
    ),
  );
  // No route is registered for this path, so the server answers 404.
  expect(await find()).toBe(404);
  server.mood = { kind: 'refusing', answer: { status: 500 } };
  await expect(find()).rejects.toThrow('Failed to find');
  // Only the next call fails this way. An unreachable server counts as status 0, which `otherwise`
  // turns into the answer 0.
  vi.spyOn(globalThis, 'fetch').mockRejectedValueOnce(new TypeError('fetch failed'));
  expect(await find()).toBe(0);
});

test('in the desktop an operation gets its one argument, or none', async () => {
  const invoke = vi.fn(async () => ({ names: ['a'] }));
  standInDesktop({}, { invoke });
  // The name is set by hand here, because `invoke` is called with it.
  const list = client(
    {
      ...operation<{ names: string[] }>(outside.bridgeOnly).taking(anything<{ path: string } | undefined>()),
      name: 'list',
    },
    (path?: string) => (path ? { path } : undefined),
    (reply) => reply.names,
  );
  expect(await list()).toEqual(['a']);
  await list('b');
  // Without an argument `invoke` gets the name alone, not an undefined beside it.
  expect(invoke.mock.calls).toEqual([['list'], ['list', { path: 'b' }]]);
});
