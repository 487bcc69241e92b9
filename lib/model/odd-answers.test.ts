import http from 'node:http';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Settings } from '../../common/account/settings.ts';
import type { AgentEvent } from '../../common/agent/agent-events.ts';
import type { AgentStreamFrame } from '../../common/agent/agent-stream.ts';
import type { ModelMessage } from '../../common/agent/model-messages.ts';
import { freshHome } from '../../e2e/harness/project.ts';
import { ModelProvider, type ScriptedAnswer } from '../../stand-ins/model-provider.ts';
import type { Habits, Maker } from '../../stand-ins/strict-forms.ts';
import { type AgentRunOptions, runAgent } from '../../ui/agent/loop/run-agent.ts';
import { type Sight, unknownSight } from '../../ui/agent/loop/sight.ts';
import { questionBody } from '../../ui/agent/stream/model-question.ts';
import { failureOf } from '../../ui/agent/stream/stream-failures.ts';
import { componentAgentTools } from '../../ui/agent/tools/catalogue.ts';
import { standInServices } from '../../ui/agent/tools/stand-in-services.ts';
import { writeSettings } from '../settings/settings-store.ts';
import { startAgentStream } from './model-stream.ts';

/** Refuses what real providers refuse. */
let provider: ModelProvider;
/**
 * Handed to the loop by sightOf in talk, the same object whichever model is asked. What one talk
 * finds out about pictures is thus still known to the next talk of the same test, and several
 * tests below count on that.
 */
let sight: Sight;
beforeEach(async () => {
  sight = unknownSight();
  await freshHome({});
  provider = await new ModelProvider().start();
});
afterEach(() => provider.stop());

const tools = componentAgentTools.map(({ definition }) => definition);
const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
const shown = { storyId: 'card', storyExport: 'Card', state: 'default' as const, screenshot: PNG };
const services = standInServices({
  listComponents: async () => ['Card'],
  runVisualTest: async () => ({ componentName: 'Card', storybookBaseUrl: '', stories: [shown] }),
});

/** From the agent's loop through the services to the provider, and back. */
async function talk(userMessage: string, existingMessages: ModelMessage[] = [], more: Partial<AgentRunOptions> = {}) {
  const events: AgentEvent[] = [];
  const messages = await runAgent(
    {
      system: 'Be brief.',
      userMessage,
      existingMessages,
      tools,
      ...more,
      onEvent: (event) => events.push(event),
      // The parameters hide the outer messages and tools: what is sent is what the loop hands
      // over, which may be less than talk was given.
      createStreamResponse: async (system, messages, tools) => {
        let text = '';
        await new Promise<void>((resolve, reject) => {
          // Takes the place of the window. An error or the done frame settles the promise, and a
          // done after an error changes nothing, since a promise settles only once. The
          // answered_by event comes as a chunk just before done, so it ends up in the text too.
          const send = (_: string, sent: unknown) => {
            const frame = sent as AgentStreamFrame;
            if (frame.type === 'chunk') text += frame.data;
            if (frame.type === 'error') reject(failureOf(frame));
            if (frame.type === 'done') resolve();
          };
          // One id does for all requests because they follow one another; two at a time would
          // overwrite each other in the map of streams.
          const question = { ...questionBody({ system, messages, tools }), streamId: 's' };
          // Only the path of the address is kept, so a host such as models.local is never looked
          // up and the path alone tells the provider which form is spoken. The catch is needed for
          // failures before there is a request, which no frame tells.
          startAgentStream(question, { send }, (address, options) =>
            http.request(new URL(address.pathname, provider.address), options),
          ).catch(reject);
        });
        return new Response(text);
      },
    },
    { services, now: () => 0, sleep: async () => {}, sightOf: () => sight },
  );
  // Undefined when no error was told, which is what most tests expect; otherwise the first error
  // counts.
  const failure = events.find((event) => event.type === 'error')?.error;
  // In said, text before the last text_was_thought is dropped, as it turned out to be a thought.
  // Without such an event findLastIndex gives -1, the slice starts at 0 and all text counts.
  // leftOut keeps the order in which things were left out, and the tests compare that order.
  return {
    messages,
    failure,
    end: events.findLast((event) => event.type === 'turn_complete')?.stop_reason,
    said: events
      .slice(events.findLastIndex(({ type }) => type === 'text_was_thought') + 1)
      .flatMap((event) => (event.type === 'text_delta' ? [event.text] : []))
      .join(''),
    leftOut: events.flatMap((event) => (event.type === 'asked_again' ? [event.without] : [])),
    unseen: events.find((event) => event.type === 'pictures_left_out')?.unseen,
    results: events.flatMap((event) => (event.type === 'tool_result' ? [event.result] : [])),
  };
}

/**
 * The keys name the form that is spoken. The two openai entries differ only in baseUrl, and that
 * alone decides between chat/completions and responses.
 */
const FORMS: Record<string, Settings> = {
  messages: { provider: 'anthropic', apiKey: 'k', model: 'm' },
  'chat/completions': { provider: 'openai', apiKey: 'k', model: 'm', baseUrl: 'http://models.local/v1' },
  responses: { provider: 'openai', apiKey: 'k', model: 'm' },
};

const LIST = { name: 'list_components' };
const UNKNOWN = expect.stringMatching(/^Unknown tool: /);

/**
 * Each row gives the answer and the results that the tools must yield, in the order of the calls.
 * An empty list means that no tool may run: the call from a filtered answer is dropped, while the
 * one cut off still gets a result that says it was not executed.
 */
const ODD: [string, ScriptedAnswer, results: unknown[]][] = [
  ['a tool by a name that no provider takes', { calls: [{ name: 'multi_tool_use.parallel' }] }, [UNKNOWN]],
  ['a tool without a name', { calls: [{ name: '' }] }, [UNKNOWN]],
  ['a tool with an endless name', { calls: [{ name: 'x'.repeat(300) }] }, [UNKNOWN]],
  [
    'two calls with one id',
    {
      calls: [
        { ...LIST, id: 'a' },
        { name: 'nothing', id: 'a' },
      ],
    },
    ['["Card"]', UNKNOWN],
  ],
  [
    'calls without ids',
    {
      calls: [
        { ...LIST, id: '' },
        { ...LIST, id: '' },
      ],
    },
    ['["Card"]', '["Card"]'],
  ],
  ['an id of another form', { calls: [{ ...LIST, id: `functions.list:0${'x'.repeat(80)}` }] }, ['["Card"]']],
  [
    'arguments that are no record',
    {
      calls: [
        { ...LIST, json: 'null' },
        { ...LIST, json: '[1]' },
      ],
    },
    ['["Card"]', '["Card"]'],
  ],
  ['arguments that are no JSON', { calls: [{ ...LIST, json: '{"a"' }] }, [expect.stringContaining('no valid JSON')]],
  [
    'a call that is cut off',
    { calls: [{ ...LIST, json: '{"a"' }], stop: 'max_tokens' },
    [expect.stringContaining('NOT executed')],
  ],
  ['a call before an end for an unknown reason', { calls: [LIST], stop: 'insufficient_system_resource' }, ['["Card"]']],
  ['a call from a filtered answer', { calls: [LIST], stop: 'refusal' }, []],
  ['not a word', {}, []],
  ['blanks', { text: ' \n' }, []],
  ['blanks before a call', { text: ' \n', calls: [LIST] }, ['["Card"]']],
  ['half a sentence', { text: 'Half a', breaks: 'end' }, []],
  ['a refusal', { refusal: 'I can’t do that.' }, []],
];

// Every form meets every odd answer: 3 forms by 16 rows make 48 tests.
test.each(Object.keys(FORMS).flatMap((form) => ODD.map((odd) => [form, ...odd] as const)))(
  'in the form of %s, the conversation goes on after %s',
  async (form, _, answer, results) => {
    await writeSettings(FORMS[form] as Settings);
    provider.script.push(answer);
    const first = await talk('Look');
    expect(first).toMatchObject({ results, failure: undefined });
    // An id is only once in a conversation, whatever the provider sends.
    provider.script.push(answer);
    // The same answer is scripted again on top of the first messages, so its ids come up twice in
    // one conversation.
    const second = await talk('Again', first.messages);
    expect(second).toMatchObject({ results, failure: undefined });
    // The designer may change the provider in the middle of it.
    for (const other of Object.values(FORMS)) {
      await writeSettings(other);
      // Each provider gets the same second.messages, not what the one before it has added, so a
      // failure points to one form.
      expect((await talk('And now?', second.messages)).failure).toBeUndefined();
    }
  },
);

// The same break reads differently by its text: 'Half a' has to end as broken_off, but 'A whole
// one.' as end_turn. An unknown stop reason is treated like a break, while max_tokens and refusal
// are passed on as they are.
test.each(
  Object.keys(FORMS).flatMap((form) =>
    [
      [{ text: 'Half a', stop: 'max_tokens' }, 'Half a', 'max_tokens'],
      [{ text: 'Half a', stop: 'refusal' }, 'Half a', 'refusal'],
      [{ text: 'Half a', breaks: 'end' }, 'Half a', 'broken_off'],
      [{ text: 'A whole one.', breaks: 'end' }, 'A whole one.', 'end_turn'],
      [{ text: 'Half a', stop: 'insufficient_system_resource' }, 'Half a', 'broken_off'],
      [{ text: 'A whole one.', stop: 'insufficient_system_resource' }, 'A whole one.', 'end_turn'],
      [{ refusal: 'I can’t help with that.' }, 'I can’t help with that.', expect.stringMatching(/refusal|end_turn/)],
    ].map((odd) => [form, ...odd] as [string, ScriptedAnswer, string, unknown]),
  ),
)('in the form of %s, %j reads as %j and tells how it ended', async (form, answer, said, end) => {
  await writeSettings(FORMS[form] as Settings);
  provider.script.push(answer);
  const heard = await talk('Look');
  expect(heard.end).toEqual(end);
  // toEqual allows exactly one text block, so a refusal has to be kept as plain text and no empty
  // block may slip in.
  expect(heard.messages.at(-1)?.content).toEqual([{ type: 'text', text: said }]);
});

const SIGNED = { calls: [{ extra_content: { google: { thought_signature: 'c2ln' } } }] };

test.each<[string, Maker, ScriptedAnswer['along']]>([
  ['signs its calls', 'google', SIGNED],
  ['thinks aloud', 'deepseek', { message: [{ reasoning_content: 'Which are there?' }] }],
  [
    'signs a call by its id, which it uses again',
    'openrouter',
    { message: [{ reasoning_details: [{ type: 'reasoning.encrypted', id: 'call_1', data: 'c2ln' }] }] },
  ],
  ['has thought nothing', 'deepseek', { message: [{ reasoning_content: '' }] }],
  ['refuses what it has sent itself', 'google', { ...SIGNED, message: [{ reasoning_content: 'Which are there?' }] }],
])('a model that %s gets back what came with its calls, and nobody else does', async (_, maker, along) => {
  const chat = FORMS['chat/completions'] as Settings;
  const answer = { text: 'I look.', calls: [LIST, LIST], along };
  await writeSettings(chat);
  provider.habits = { maker };
  provider.script.push(answer);
  const first = await talk('Look');
  expect(first).toMatchObject({ results: ['["Card"]', '["Card"]'], failure: undefined });
  provider.script.push(answer);
  const second = await talk('Again', first.messages);
  expect(second.failure).toBeUndefined();

  // One differs only in the model, the other only in the address. Either is enough to count as
  // somebody else.
  const others: Settings[] = [
    { ...chat, model: 'n' },
    { ...chat, baseUrl: 'http://others.local/v1' },
  ];
  for (const other of others) {
    await writeSettings(other);
    // Failure is the wanted outcome here. The provider still insists on what its maker sent along,
    // so its complaint shows that nothing of it went to another model or address.
    expect((await talk('And now?', second.messages)).failure).toMatch(/thought_signature|reasoning_content/);
  }
  // Without habits the provider no longer asks for these fields. The same conversation now has to
  // pass, and the body is searched to show that they were left out in the other two forms as well.
  provider.habits = {};
  for (const other of [...others, FORMS.messages as Settings, FORMS.responses as Settings]) {
    await writeSettings(other);
    expect((await talk('And now?', second.messages)).failure).toBeUndefined();
    expect(JSON.stringify(provider.questions.at(-1)?.body)).not.toMatch(/thought_signature|reasoning_|makers/i);
  }
});

const picture = { media_type: 'image/png', data: PNG };
const SHOT = { name: 'screenshot_component', input: { componentName: 'Card' } };
const shoot = { calls: [SHOT] };
/**
 * Counts the pictures in each request by their data URLs: a body with two splits into three parts,
 * less one is 2. Requests without pictures are dropped, so the list is shorter than the number of
 * requests.
 */
const picturesSent = () =>
  provider.questions
    .map(({ body }) => JSON.stringify(body).split('data:image').length - 1)
    .filter((count) => count > 0);

// With no pictures taken, 3 and then 1 are refused, and all later requests go without. With one
// taken, 3 are refused and 1 passes; the request after the screenshot and the second talk then
// send 1 at once, hence [3, 1, 1, 1].
test.each<[string, Habits, sent: number[], unseen: number | undefined]>([
  ['sees nothing', { pictures: 0 }, [3, 1], 2],
  ['takes one picture', { pictures: 1 }, [3, 1, 1, 1], 1],
])('a model that %s is asked with what it takes, from then on at once', async (_, habits, sent, unseen) => {
  await writeSettings(FORMS['chat/completions'] as Settings);
  provider.habits = habits;
  provider.script.push(shoot, { text: 'Done.' }, { text: 'Done.' });
  const images = [picture, picture, { ...picture, isCanvas: true as const }];
  const first = await talk('As in these', [], { images });
  expect(first).toMatchObject({ failure: undefined, unseen });
  expect((await talk('Again', first.messages, { images: [{ ...picture, isCanvas: true }] })).failure).toBeUndefined();
  expect(picturesSent()).toEqual(sent);
  expect(JSON.stringify(provider.questions.at(-1)?.body)).toContain('query_dom tells in words');
});

test('a model that has taken pictures is shown the next ones, also after one that it could not read', async () => {
  await writeSettings(FORMS['chat/completions'] as Settings);
  // This talk has to come first: it is where the model shows that it takes pictures. Only then can
  // the refusal of a broken one be put down to that picture and not to the model.
  const first = await talk('Look', [], { images: [picture] });
  const broken = await talk('And here', first.messages, { images: [{ ...picture, data: 'AAAA' }] });
  expect(broken).toMatchObject({ failure: undefined, leftOut: ['older pictures', 'pictures'], unseen: 1 });
  expect((await talk('Once more', broken.messages, { images: [picture] })).leftOut).toEqual([]);
});

test('of the canvas only the newest picture goes along, beside all that the designer attached', async () => {
  await writeSettings(FORMS['chat/completions'] as Settings);
  const images = [picture, { ...picture, isCanvas: true as const }];
  const first = await talk('As in this', [], { images });
  await talk('Again', first.messages, { images });
  // First the attached picture and the canvas make 2. Then there are two attached ones and the new
  // canvas, 3 and not 4, because the canvas of the first turn stays behind.
  expect(picturesSent()).toEqual([2, 3]);
});

test('a local server that calls its blindness a fault of its own is asked at once without pictures', async () => {
  await writeSettings(FORMS['chat/completions'] as Settings);
  const message = 'image input is not supported - hint: if this is unexpected, you may need to provide the mmproj';
  // A status of 500 would by itself look like a passing fault, worth the same request again. The
  // message has to win over the status, so pictures are the only thing left out.
  provider.script.push({ status: 500, body: { error: { code: 500, message, type: 'server_error' } } });
  expect(await talk('Look', [], { images: [picture] })).toMatchObject({ failure: undefined, leftOut: ['pictures'] });
});

test('thoughts go back between the calls of a run, and nowhere else', async () => {
  await writeSettings(FORMS.messages as Settings);
  const think = { thought: 'Which?', text: 'I look.', calls: [LIST] };
  // The second thought is empty but must still go back as a block of its own, which is why the
  // last request of the run holds 2.
  provider.script.push(think, { ...think, thought: '' });
  const first = await talk('Look');
  expect(first).toMatchObject({ failure: undefined, leftOut: [] });
  const thoughts = () => JSON.stringify(provider.questions.at(-1)?.body).split('"type":"thinking"').length - 1;
  expect(thoughts()).toBe(2);
  await talk('Again', first.messages);
  // A new message of the user starts a new run, and the thoughts of the run before no longer go
  // along.
  expect(thoughts()).toBe(0);
});

test.each([
  [['<thi', 'nk>Which?</th', 'ink>I look.']],
  // The question ended in the first tag.
  [['Which', '?</th', 'ink>I look.']],
])('thoughts in the text %j are hidden, and go back to the model between its calls', async (text) => {
  await writeSettings(FORMS['chat/completions'] as Settings);
  provider.script.push({ text, calls: [LIST] });
  const { failure, said } = await talk('Look');
  // Only the beginning is compared, since the text of the answer after the tool call follows in
  // the same run.
  expect({ failure, said }).toEqual({ failure: undefined, said: expect.stringMatching(/^I look\./) });
  // The history gets both tags even in the second row, where the model sent only the closing one.
  expect(JSON.stringify(provider.questions.at(-1)?.body)).toContain('<think>Which?</think>I look.');
});

test('thoughts that the model doesn’t take back are left out', async () => {
  await writeSettings(FORMS.messages as Settings);
  provider.script.push({ thought: 'Which?', signature: 'of another conversation', calls: [LIST] });
  expect(await talk('Look')).toMatchObject({ failure: undefined, leftOut: ['thoughts'] });
});

test('a model that knows only turns takes the conversation of another, with pictures and interrupted requests', async () => {
  await writeSettings(FORMS.messages as Settings);
  provider.script.push({ calls: [{ ...LIST, id: 'toolu_01' }, SHOT] });
  const { messages } = await talk('Look');
  await writeSettings(FORMS['chat/completions'] as Settings);
  provider.habits = { maker: 'mistral' };
  provider.script.push({ calls: [{ ...LIST, id: 'functions.list:0' }] });
  // The server that it runs on may give its calls no ids.
  provider.script.push({ calls: [{ ...LIST, id: '' }] });
  // A message that was never answered, so that two of the user's stand in a row once 'Go on'
  // follows. An empty leftOut shows that the history was taken whole, not dropped after a refusal.
  const unheard: ModelMessage = { role: 'user', content: 'Wait' };
  expect(await talk('Go on', [...messages, unheard])).toMatchObject({ failure: undefined, leftOut: [] });
});

test.each<[string, Habits, leftOut: string[]]>([
  ['in words that nobody knows', { window: 60_000 }, ['history']],
  ['for a limit that is smaller', { perMinute: 60_000 }, ['history']],
  ['for foreign calls', { maker: 'google' }, ['history']],
  ['for foreign calls, and sees nothing', { maker: 'google', pictures: 0 }, ['pictures', 'history', 'pictures']],
])(
  'a model that refuses the history %s gets the request anew, and the conversation goes on from there',
  async (_, habits, leftOut) => {
    await writeSettings(FORMS['chat/completions'] as Settings);
    provider.script.push({ calls: [LIST] });
    // The long message marks the old history: any 'xxx' in the later messages would show that some
    // of it came along.
    const { messages } = await talk('x'.repeat(40_000));
    provider.habits = habits;
    // Only the last row brings a picture. There the pictures go first, then the history, with the
    // pictures tried again beside the new message and left out once more.
    const images = leftOut.length > 1 ? [picture] : [];
    const withoutHistory = async () => ({ userMessage: 'From what was said', onTaken: () => {} });
    const heard = await talk('Go on', messages, { images, withoutHistory });
    expect(heard).toMatchObject({ failure: undefined, leftOut });
    expect(JSON.stringify(heard.messages)).not.toContain('xxx');
    expect((await talk('And now?', heard.messages)).leftOut).toEqual([]);
    // A single refusal without a usable reason. The last row still expects no step for pictures,
    // as it is known by now that the model takes none.
    const once = { status: 400, body: { error: { message: 'No' } } };
    provider.script.push(once);
    // What it has shown that it takes holds also for what begins anew.
    expect((await talk('Once more', heard.messages, { images, withoutHistory })).leftOut).toEqual(['history']);
  },
);

test('a request that is refused anew, too, leaves the history as it was', async () => {
  await writeSettings(FORMS['chat/completions'] as Settings);
  const { messages } = await talk('Look');
  provider.habits = { window: 100 };
  const onTaken = vi.fn();
  const heard = await talk('Go on', messages, { withoutHistory: async () => ({ userMessage: 'Anew', onTaken }) });
  // The empty object matches any message, but the length of the array is compared too: exactly one
  // message is added to the old ones.
  expect(heard).toMatchObject({ failure: expect.stringContaining('cache of 100'), messages: [...messages, {}] });
  // onTaken may be called only once the provider has accepted the request without history; here
  // that one is refused as well.
  expect(onTaken).not.toHaveBeenCalled();
});

// No list of things to leave out means that the refusal names a cause which a shorter request
// can't cure, such as the key, the credit or missing support for tools. Where the words leave the
// cause open, pictures go first and then the history. Flagged input goes straight to the history.
test.each<[status: number, message: string, leftOut: string[]]>([
  [400, 'API key not valid. Please pass a valid API key.', []],
  [400, 'API key expired. Please renew the API key.', []],
  [400, 'Incorrect API key provided: ab***yz.', []],
  [400, 'registry.ollama.ai/library/gemma2:2b does not support tools', []],
  [400, '"auto" tool choice requires --enable-auto-tool-choice and --tool-call-parser to be set', []],
  [404, 'No endpoints found that support tool use.', []],
  [400, 'credit balance is too low', []],
  [404, 'model "m" not found, try pulling it first', ['pictures', 'history', 'pictures']],
  [400, 'No.', ['pictures', 'history', 'pictures']],
  [
    400,
    'The response was filtered due to the prompt triggering content management policy',
    ['pictures', 'history', 'pictures'],
  ],
  [400, 'This model only supports single tool-calls at once!', ['pictures', 'history', 'pictures']],
  [403, 'Your input was flagged', ['history']],
])('a provider that answers %i: %s to everything is asked again without %j', async (status, message, leftOut) => {
  await writeSettings(FORMS['chat/completions'] as Settings);
  const { messages } = await talk('Look');
  // Set only after the first talk, which needs a normal answer to build a history. From here on
  // each attempt is refused alike, so the list shows the whole order of attempts and the
  // provider's own message must reach the user at the end.
  provider.otherwise = () => ({ status, body: { error: { message } } });
  const withoutHistory = async () => ({ userMessage: 'From what was said', onTaken: () => {} });
  const heard = await talk('Go on', messages, { images: [picture], withoutHistory });
  expect(heard).toMatchObject({ leftOut, failure: expect.stringContaining(message) });
});
