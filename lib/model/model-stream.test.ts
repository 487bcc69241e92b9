import http from 'node:http';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { CLAUDE_MODEL, type Settings } from '../../common/account/settings.ts';
import type { AgentStreamFrame, AgentStreamRequest } from '../../common/agent/agent-stream.ts';
import { SESSION_ENDED } from '../../common/agent/session-ended.ts';
import { saved, startPlugins } from '../../e2e/harness/plugins.ts';
import { answerEvents } from '../../stand-ins/model-answers.ts';
import { ModelProvider, type ScriptedAnswer, type Turn } from '../../stand-ins/model-provider.ts';
import { readMessageStream } from '../../ui/agent/stream/read-message-stream.ts';
import { followClaudeList } from '../settings/default-claude.ts';
import { writeSettings } from '../settings/settings-store.ts';
import { settingsView } from '../settings/settings-view.ts';
import { relayAnswer } from './answer-relay.ts';
import { abortAgentStream, startAgentStream } from './model-stream.ts';
import type { HttpRequest } from './provider-http.ts';

let provider: ModelProvider;
/** Where the requests were meant to go; the stand-in gets them all. */
let addresses: string[];
const request: HttpRequest = (address, options) => {
  addresses.push(address.href);
  return http.request(new URL(address.pathname + address.search, provider.address), options);
};

beforeEach(async () => {
  // `node --print` evaluates the argument, here a string literal, and writes its value with a line
  // break behind it. That is why the expected chunks end in one.
  const program = (says: string) => ({ command: 'node', args: ['--print', JSON.stringify(says)] });
  const http = {
    name: 'Plugin',
    baseUrl: `http://plugin.local/${saved('path')}/`,
    headers: { 'User-Agent': 'Mine', 'X-Team': 't' },
  };
  const aiProviders = [
    { id: 'open', type: 'openai', ...http },
    { id: 'own', type: 'anthropic', ...http },
    { id: 'program', name: 'Program', type: 'command', request: program('data: {"type":"ping"}') },
    { id: 'guarded', name: 'Program', type: 'command', request: program('Sign in first.') },
  ];
  await startPlugins(
    { lab: { id: 'lab', name: 'Lab', aiProviders } },
    { pluginsEnabled: { lab: true }, pluginConfigs: { lab: { path: 'api' } } },
  );
  addresses = [];
  provider = await new ModelProvider().start();
});
afterEach(() => provider.stop());

const QUESTION = { system: 'Be brief.', messages: [{ role: 'user' as const, content: 'Hi' }], streamId: 's' };
const OPENAI: Settings = { provider: 'openai', apiKey: 'k', model: 'm', baseUrl: 'http://models.local/v1' };

/**
 * Nothing is awaited here, so a test can abort at once or look at `frames` while they still come
 * in.
 */
function ask(question: Partial<AgentStreamRequest> = {}) {
  const frames: AgentStreamFrame[] = [];
  const window = { send: (_: string, frame: unknown) => void frames.push(frame as AgentStreamFrame) };
  const started = startAgentStream({ ...QUESTION, ...question }, window, request);
  // Frames go on arriving after `started` has resolved. `done` is the last one, whether the answer
  // went well or not.
  const ended = () => vi.waitFor(() => expect(frames.at(-1)).toEqual({ type: 'done' }));
  return { frames, started, ended };
}

/**
 * Joins only the chunks. An error frame adds nothing, so errors have to be looked for in the
 * frames themselves.
 */
const textOf = (frames: AgentStreamFrame[]) =>
  frames.map((frame) => (frame.type === 'chunk' ? frame.data : '')).join('');

/**
 * Expected on the system text, the last message and the last tool of a question to Anthropic
 * itself. A plugin in the same form gets the plain system text instead.
 */
const MARK = { cache_control: { type: 'ephemeral' } };

// All cases ask with `model: 'fast'`, but only the hosted service follows that, in place of its
// stored `balanced`; the others get their stored `m`. The streamed question goes to Anthropic's
// own address even though the settings name another one.
test.each<[string, Settings, address: string, headers: object, body: object]>([
  [
    'Anthropic',
    { apiKey: 'k', model: 'm', baseUrl: 'http://elsewhere.local' },
    'https://api.anthropic.com/v1/messages',
    { 'x-api-key': 'k', 'anthropic-version': '2023-06-01', 'user-agent': 'Corvalen' },
    {
      model: 'm',
      max_tokens: 16384,
      stream: true,
      system: [{ type: 'text', text: 'Be brief.', ...MARK }],
      messages: [{ role: 'user', content: [{ type: 'text', text: 'Hi', ...MARK }] }],
      tools: [{ name: 'read_file', ...MARK }],
    },
  ],
  [
    'the hosted service',
    { provider: 'corvalen', corvalenSessionToken: 't', model: 'balanced', baseUrl: 'http://hosted.local/' },
    'http://hosted.local/v1/messages',
    { authorization: 'Bearer t', 'user-agent': 'Corvalen' },
    { model: 'fast', reasoning_effort: 'none', system: 'Be brief.', messages: QUESTION.messages },
  ],
  [
    'an OpenAI-compatible server',
    OPENAI,
    'http://models.local/v1/chat/completions',
    { authorization: 'Bearer k' },
    { model: 'm', max_completion_tokens: 16384, stream_options: { include_usage: true } },
  ],
  [
    'OpenAI itself',
    { ...OPENAI, baseUrl: '' },
    'https://api.openai.com/v1/responses',
    { authorization: 'Bearer k' },
    { model: 'm', max_output_tokens: 16384, instructions: 'Be brief.', store: false },
  ],
  [
    'a plugin with an OpenAI-compatible server',
    { provider: 'plugin:lab:open', model: 'm' },
    'http://plugin.local/api/chat/completions',
    { 'user-agent': 'Mine', 'x-team': 't' },
    { model: 'm' },
  ],
  [
    'a plugin in Anthropic’s form',
    { provider: 'plugin:lab:own', model: 'm' },
    'http://plugin.local/api/messages',
    { 'user-agent': 'Mine', 'anthropic-version': '2023-06-01' },
    { model: 'm', system: 'Be brief.' },
  ],
])(
  '%s gets the question in its own form, and the answer reads the same',
  async (_, settings, address, headers, body) => {
    await writeSettings(settings);
    // Seven bytes at a time cut through events, and may cut through `ü` and `€`, which take two
    // and three bytes. The second call has no input and has to read as an empty object.
    provider.script.push({
      text: ['Grün', ' €'],
      calls: [
        { id: 'c1', name: 'read_file', input: { path: 'a.ts' } },
        { id: 'c2', name: 'list_components' },
      ],
      usage: { input: 1200, cached: 1000, output: 50 },
      bytesAtOnce: 7,
    });
    const tools = [{ name: 'read_file', description: 'Reads.', input_schema: { type: 'object' } }];
    const { frames, started, ended } = ask({ tools, model: 'fast', reasoning_effort: 'none' });
    // Resolves once the answer has begun; its text is complete only after `ended`.
    await started;
    await ended();

    const [received] = provider.questions;
    expect(addresses).toEqual([address]);
    expect(received?.headers).toMatchObject(headers);
    expect(received?.body).toMatchObject(body);
    // The matching above lets additional fields pass, so the absence of this one needs a check of
    // its own.
    if (settings.provider !== 'corvalen') expect(received?.body).not.toHaveProperty('reasoning_effort');
    // Read with the interface's own reader, so that all providers are compared by what it makes of
    // them. The 1200 input tokens include the 1000 from the cache, which leaves 200.
    expect(await readMessageStream(new Response(textOf(frames)), () => {})).toMatchObject({
      content: [
        { type: 'text', text: 'Grün €' },
        { type: 'tool_use', id: 'c1', name: 'read_file', input: { path: 'a.ts' } },
        { type: 'tool_use', id: 'c2', name: 'list_components', input: {} },
      ],
      stop_reason: 'tool_use',
      inputTokens: 200,
      outputTokens: 50,
      cacheReadInputTokens: 1000,
    });
  },
);

// `localhost:11434/v1` looks like an address, but a URL parser takes `localhost:` for its scheme,
// so it needs a message that names the two allowed beginnings.
test.each<[Settings, Partial<AgentStreamRequest>, string]>([
  [{}, {}, 'No API key configured. Open Settings to add your API key.'],
  [{ ...OPENAI, provider: 'another' }, {}, 'Unknown AI provider "another". Open Settings to choose another one.'],
  [{ ...OPENAI, model: '' }, {}, 'No model selected. Open Settings to choose a model.'],
  [{ provider: 'plugin:lab:own' }, {}, 'No model selected. Open Settings to choose a model.'],
  [OPENAI, { messages: [] }, 'system and messages are required'],
  [OPENAI, { system: '' }, 'system and messages are required'],
  [{ provider: 'plugin:a', model: 'm' }, {}, 'Unknown AI provider "plugin:a"'],
  [{ ...OPENAI, baseUrl: 'localhost:11434/v1' }, {}, 'has to begin with http:// or https://'],
])('with %j the question %j is not sent', async (settings, question, message) => {
  await writeSettings(settings);
  const { frames, started } = ask(question);
  await expect(started).rejects.toThrow(message);
  // What is wrong before sending is told by the rejection alone: no frame is sent and no request
  // is made.
  expect([frames, addresses]).toEqual([[], []]);
});

const LIMIT = 'Rate limit reached for this model/deployment. Try again in';

// A status of 429 isn't always a limit that passes. With a code or a text about credit or quota,
// it counts as an account without credit, and so do such texts with status 400 and any 402.
// Waiting doesn't help there, so `rateLimited` and `transient` are both false. A server in trouble
// and a broken connection are transient.
test.each<[string, Turn, object]>([
  [
    'a limit with its wait',
    { status: 429, headers: { 'retry-after': '7' }, body: { error: { message: 'Slow down' } } },
    { error: `${LIMIT} about 7 seconds. Slow down`, rateLimited: true, retryAfterSeconds: 7, transient: false },
  ],
  [
    'a limit without one',
    { status: 429, body: '' },
    { error: `${LIMIT} a little while.`, rateLimited: true, transient: false },
  ],
  ...[
    { status: 429, body: { error: { message: 'Check your plan.', code: 'insufficient_quota' } } },
    { status: 400, body: { error: { message: 'Your credit balance is too low.' } } },
    { status: 400, body: { error: { message: 'You have reached your specified API usage limits.' } } },
    { status: 429, body: { error: { message: 'You exceeded your monthly quota.' } } },
    { status: 402, body: { error: { message: 'Pay first.' } } },
  ].map((turn): [string, Turn, object] => [
    `an account without credit (${turn.status})`,
    turn,
    {
      error: `API error: The account at the AI provider has no credit. ${turn.body.error.message}`,
      rateLimited: false,
      transient: false,
    },
  ]),
  [
    'a server in trouble',
    { status: 503, body: 'down' },
    { error: 'API error 503: down', rateLimited: false, transient: true },
  ],
  ['a broken connection', { status: 0 }, { error: 'Proxy error: read ECONNRESET', transient: true }],
])('%s is told by a frame before the start fails', async (_, turn, error) => {
  await writeSettings(OPENAI);
  provider.script.push(turn);
  const { frames, started } = ask();
  // The frames are copied at the moment of the rejection. Comparing them later would also pass if
  // they came after it.
  const failure = await started.catch(({ message }) => ({ message, frames: [...frames] }));
  expect(failure).toMatchObject({ frames: [{ type: 'error', ...error }, { type: 'done' }] });
});

test('an ended session is told as what it is, and shows in the settings until the next login', async () => {
  // Each call stores another token, which is what a login comes down to here.
  const signIn = (corvalenSessionToken: string) => writeSettings({ provider: 'corvalen', corvalenSessionToken });
  const hasEnded = async () => (await settingsView([])).corvalenSessionEnded;
  await signIn('old');
  provider.script.push({ status: 401, body: { error: { message: 'Unauthorized' } } });
  const { frames, started } = ask();
  // The provider's own "Unauthorized" is replaced, since only a new login helps.
  await expect(started).rejects.toThrow(SESSION_ENDED);
  expect(frames[0]).toMatchObject({ type: 'error', error: SESSION_ENDED });
  expect(await hasEnded()).toBe(true);
  await signIn('new');
  // The mark belongs to the old token: storing a new one is enough to clear it, without another
  // question.
  expect(await hasEnded()).toBe(false);
});

// A broken connection is found by the relay and gets an error frame. An error that the provider
// writes into its stream is part of the answer and arrives as a chunk.
test.each<[string, Settings, ScriptedAnswer['breaks'], last: object, text: string]>([
  ['a connection that breaks', OPENAI, 'reset', { type: 'error', transient: true }, '"text":"One"'],
  ['an error in the chat form', OPENAI, { error: 'Overloaded' }, { type: 'chunk' }, '"message":"Overloaded"'],
  [
    'an error in the Responses form',
    { ...OPENAI, baseUrl: '' },
    { error: 'Overloaded' },
    { type: 'chunk' },
    '"message":"Overloaded"',
  ],
])('%s in mid-answer ends it there', async (_, settings, breaks, last, text) => {
  await writeSettings(settings);
  provider.script.push({ text: 'One', breaks });
  const { frames, started, ended } = ask();
  // The start succeeds in all three cases, because the answer had already begun when it broke.
  await started;
  await ended();
  expect(frames.at(-2)).toMatchObject(last);
  expect(textOf(frames)).toContain(text);
  // With `message_stop`, half an answer would look like a finished one.
  expect(textOf(frames)).not.toContain('message_stop');
});

test('a server that refuses fields which it doesn’t know is asked without them, from then on at once', async () => {
  await writeSettings(OPENAI);
  const refusal = (field: string) => ({ status: 422, body: { detail: `Extra inputs are not permitted: ${field}` } });
  // The first two refusals each cost one more attempt, with the field left out or renamed. Nothing
  // can replace `messages`, so the third is final.
  provider.script.push(refusal('stream_options'), refusal('max_completion_tokens'), refusal('messages'));
  const { frames, started } = ask();
  await expect(started).rejects.toThrow('API error 422');
  expect(frames).toMatchObject([{ type: 'error' }, { type: 'done' }]);
  // What hasn't helped isn't remembered.
  provider.script.push(refusal('max_completion_tokens'));
  // Begins with both fields again and is refused once. The attempt with `max_tokens` succeeds, and
  // that is remembered.
  await ask().started;
  // Uses `max_tokens` in its first request, so this question needs only one.
  await ask().started;
  const fields = provider.questions.map(({ body }) => Object.keys(body).filter((name) => /max|options/.test(name)));
  // Three requests for the first question, two for the second and one for the third. The fourth
  // row shows that the failed question left nothing behind.
  expect(fields).toEqual([
    ['stream_options', 'max_completion_tokens'],
    ['max_completion_tokens'],
    ['max_tokens'],
    ['stream_options', 'max_completion_tokens'],
    ['stream_options', 'max_tokens'],
    ['stream_options', 'max_tokens'],
  ]);
});

// Three wordings of the same refusal. The second names no field, only a sum: 20000 and 16384 make
// 36384.
test.each([
  [OPENAI, 'max_tokens is too large: 16384. This model supports at most 4096 completion tokens.'],
  [OPENAI, 'You requested 36384 tokens (20000 in the messages, 16384 in the completion).'],
  [{ ...OPENAI, baseUrl: '' }, "Invalid 'max_output_tokens': integer above maximum value."],
])('a model that can’t write as much as it may is asked without a limit: %j %s', async (settings, message) => {
  // The message also serves as the model's name, which makes it a different model in each case.
  await writeSettings({ ...settings, model: message });
  provider.script.push({ status: 400, body: { error: { message } } });
  await ask().started;
  // The first request has a limit under one name or another, and the second has none at all.
  expect(provider.questions.map(({ body }) => Object.keys(body).some((name) => /^max_/.test(name)))).toEqual([
    true,
    false,
  ]);
});

test('half a character, as cut text ends in, is not sent', async () => {
  await writeSettings(OPENAI);
  await ask({ messages: [{ role: 'user', content: 'Look \ud83d' }] }).started;
  // Looks at the bytes, because the parsed body wouldn't tell an escaped half from one that was
  // replaced.
  expect(String(provider.questions[0]?.bytes)).toContain('"Look \ufffd"');
});

const NO_STREAM = 'API error: the provider sent no stream of events. Check its address in Settings. It sent:';

// Where the body holds an error, its text is told; otherwise the body is quoted, up to 200
// characters. In the last case 25 stand before the dots, so 175 of the 200 dots remain, and the
// word behind them is left out.
test.each<[string, Settings, body: unknown, error: string]>([
  [
    'a wrong path that is answered all the same',
    OPENAI,
    { error: 'Unexpected endpoint or method.' },
    'API error: Unexpected endpoint or method.',
  ],
  [
    'a page to sign in on',
    { apiKey: 'k', model: 'm' },
    '<html>\nSign in</html>',
    `${NO_STREAM} <html>\nSign in</html>`,
  ],
  [
    'an answer in one piece',
    OPENAI,
    `{"choices":[],"padding":"${'.'.repeat(200)}capacity"}`,
    `${NO_STREAM} {"choices":[],"padding":"${'.'.repeat(175)}`,
  ],
])('%s is no answer, whatever its status', async (_, settings, body, error) => {
  await writeSettings(settings);
  provider.script.push({ status: 200, body });
  const { frames, started, ended } = ask();
  // Status 200 lets the start succeed. That no events come shows only later, so the failure is
  // told by a frame.
  await started;
  await ended();
  expect(frames.at(-2)).toMatchObject({ type: 'error', error, transient: false });
  expect(textOf(frames)).not.toContain('message_stop');
});

// The text itself contains `data:`, which must not be taken for the beginning of a line of data.
test.each(['chat/completions', 'messages'] as const)(
  'an answer in the form of %s is read without the blank that few gateways leave out',
  async (form) => {
    await writeSettings(form === 'messages' ? { apiKey: 'k', model: 'm' } : OPENAI);
    async function* pieces() {
      for (const event of answerEvents(form, { text: ['data:', ' Hi'] }).words) {
        // The name of the field comes in three pieces and nothing follows the colon, so a line can
        // be judged only once it is whole.
        for (const piece of ['da', 'ta', ':', JSON.stringify(event), '\n\n']) yield piece;
      }
    }
    provider.script.push({ status: 200, body: pieces() });
    const { frames, started, ended } = ask();
    await started;
    await ended();
    const { content } = await readMessageStream(new Response(textOf(frames)), () => {});
    // The blank before "Hi" is inside the JSON and has to survive, although blanks around the
    // payload don't matter.
    expect(content).toEqual([{ type: 'text', text: 'data: Hi' }]);
  },
);

// Two separate limits: `idleMs` for a connection on which nothing comes, and `stallMs` for one
// that is kept busy by comments but brings no output. The messages round 1400 ms to 1 s and to 0
// min.
test.each<[ScriptedAnswer['breaks'], object, string]>([
  ['silence', { idleMs: 1400 }, 'Proxy error: no data from the provider for 1s — connection timed out'],
  ['comments', { stallMs: 1400 }, 'Proxy error: no output from the provider for 0 min — the model stalled'],
])('an answer that ends in %s is given up', async (breaks, limits, error) => {
  provider.script.push({ text: 'One', breaks });
  const frames: AgentStreamFrame[] = [];
  const question = {
    address: new URL('/v1/messages', provider.address),
    headers: {},
    body: { ...QUESTION, model: 'm', max_tokens: 1, stream: true },
  };
  // Called directly, since the limits are given here; a question through `ask` has no place for
  // them.
  await relayAnswer(question, (frame) => frames.push(frame), { signal: new AbortController().signal, ...limits });
  // The limits alone take 1.4 s, longer than `waitFor` waits by itself, hence the 10 s.
  await vi.waitFor(
    () => expect(frames.slice(-2)).toEqual([{ type: 'error', error, transient: true }, { type: 'done' }]),
    10_000,
  );
  // Telling the window isn't enough: the connection has to be closed too, or the provider would
  // keep it.
  await vi.waitFor(() => expect(provider.open.size).toBe(0));
});

test('an abort closes the connection at once, in the middle of an answer and before there is one', async () => {
  await writeSettings(OPENAI);
  provider.script.push({ text: 'One', breaks: 'silence' });
  const speaking = ask({ streamId: 'speaking' });
  await speaking.started;
  // Makes sure that the first stream is in the middle of its answer; an abort before that would
  // test the same as the second.
  await vi.waitFor(() => expect(textOf(speaking.frames)).toContain('One'));
  // From here on the provider accepts requests and says nothing, so `waiting.started` stays
  // pending until the abort.
  provider.mood = { kind: 'silent' };
  const waiting = ask({ streamId: 'waiting' });
  // Both connections have to be open first, or the count of 0 at the end would prove nothing.
  await vi.waitFor(() => expect(provider.open.size).toBe(2));

  abortAgentStream('speaking');
  abortAgentStream('waiting');
  // Without an answer the start can't succeed, so the abort has to reject it. The stream that was
  // already speaking had resolved long before.
  await expect(waiting.started).rejects.toThrow();
  await vi.waitFor(() => expect(provider.open.size).toBe(0));
});

test('an abort that comes before the request keeps it from being made', async () => {
  await writeSettings(OPENAI);
  const { started } = ask();
  // Comes in the same turn as `ask`, before the start has got past its first wait. The stream has
  // to be known by its id from the very beginning for this to work.
  abortAgentStream('s');
  await expect(started).rejects.toThrow();
  expect(addresses).toEqual([]);
  // An id that no stream has is ignored; throwing here would fail the test.
  abortAgentStream('unknown');
});

// What a program writes is handed on as it comes, so even the text that turns out to be no answer
// appears as a chunk first. The error then repeats it without the line break.
test.each<[string, AgentStreamFrame[]]>([
  ['program', [{ type: 'chunk', data: 'data: {"type":"ping"}\n' }]],
  [
    'guarded',
    [
      { type: 'chunk', data: 'Sign in first.\n' },
      { type: 'error', error: 'Sign in first.' },
    ],
  ],
])('the plugin’s %s answers with what it writes, if that is an answer', async (program, said) => {
  await writeSettings({ provider: `plugin:lab:${program}`, model: 'm' });
  const { frames, started, ended } = ask();
  await started;
  await ended();
  const isAnswer = said.every(({ type }) => type === 'chunk');
  // After a real answer one more chunk names the provider and the model that gave it. A failed one
  // gets none.
  const who = { type: 'chunk', data: expect.stringContaining(`"from":"plugin:lab:${program} m"`) };
  expect(frames).toEqual([...said, ...(isAnswer ? [who] : []), { type: 'done' }]);
});

test('a default Claude that is given up makes room for the newest Sonnet, and one that the user has chosen stays', async () => {
  // The default is kept in the module, not in the settings, so it would carry over into other
  // tests. A list with only the usual model brings it back.
  onTestFinished(() => followClaudeList([{ id: CLAUDE_MODEL }]));
  const listed = (id: string, created_at: string, more = {}) => ({ id, created_at, lifecycle: 'active', ...more });
  // Just one entry fits. The Opus is newer but of another line, `claude-sonnet-8` is older, and
  // the default itself is deprecated.
  const data = [
    listed('claude-opus-9', '2029-03-01T00:00:00Z', { line: 'opus' }),
    listed('claude-sonnet-8', '2028-01-01T00:00:00Z', { line: 'sonnet' }),
    listed('claude-sonnet-9', '2029-01-01T00:00:00Z', { line: 'sonnet' }),
    listed(CLAUDE_MODEL, '2026-12-21T00:00:00Z', { line: 'sonnet', lifecycle: 'deprecated' }),
  ];
  provider.on('GET', /models$/, () => ({ body: { data } }));
  const gone: Turn = { status: 404, body: { error: { type: 'not_found_error', message: 'model: gone' } } };
  const asked = () => provider.questions.map(({ body }) => body.model);
  const settings: Settings = { provider: 'anthropic', apiKey: 'k', baseUrl: `${provider.address}/v1` };

  await writeSettings({ ...settings, model: 'claude-sonnet-4' });
  provider.script.push(gone);
  // A model that the user has chosen is not exchanged: its 404 is told, and no second request
  // follows.
  await expect(ask().started).rejects.toThrow('API error 404: model: gone');
  // An empty model means the default for this provider, while an OpenAI-compatible one refuses to
  // ask without a model.
  await writeSettings({ ...settings, model: '' });
  // The first turn refuses the default, and the second answers the attempt with its successor.
  provider.script.push(gone, { text: 'Hi' });
  const first = ask();
  await first.ended();
  // The end of the answer names the model that really gave it, not the one that was asked first.
  expect(textOf(first.frames)).toContain('claude-sonnet-9"}');
  await ask().ended();
  // One request for the chosen model, two for the question that had to change over, and one for
  // the last, which goes to the new default at once.
  expect(asked()).toEqual(['claude-sonnet-4', CLAUDE_MODEL, 'claude-sonnet-9', 'claude-sonnet-9']);
});
