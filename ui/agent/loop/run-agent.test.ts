import { expect, it, vi } from 'vitest';
import { NO_CREDIT } from '../../../common/agent/account-credit.ts';
import type { AgentEvent } from '../../../common/agent/agent-events.ts';
import type { ModelMessage, ToolResultBlock, ToolUseBlock } from '../../../common/agent/model-messages.ts';
import { answerEvents, type ModelAnswer } from '../../../stand-ins/model-answers.ts';
import { RateLimitError, TransientNetworkError } from '../stream/stream-failures.ts';
import { componentAgentTools } from '../tools/catalogue.ts';
import type { ToolServices } from '../tools/services.ts';
import { standInServices } from '../tools/stand-in-services.ts';
import { type AgentRunOptions, runAgent } from './run-agent.ts';

type Reply = Answer | Error;
/**
 * A call may carry its arguments as raw text in json, so that a test can send text that is cut off
 * or no valid JSON.
 */
type Answer = Omit<ModelAnswer, 'calls'> & { calls?: (ToolUseBlock & { json?: string })[] };

/**
 * Shared by all tests and never reset, so no two calls have the same id.
 */
let callCount = 0;
function call(name: string, input: Record<string, unknown> = {}): ToolUseBlock {
  callCount += 1;
  return { type: 'tool_use', id: `call-${callCount}`, name, input };
}

function streamed(answer: ModelAnswer): Response {
  const { words, end } = answerEvents('messages', answer);
  // Server-sent events: a data line for each, closed by an empty line.
  return new Response([...words, ...end].map((event) => `data: ${JSON.stringify(event)}\n\n`).join(''));
}

/**
 * Whatever is given here replaces the defaults of run, as the options are spread last. The
 * services are taken out first, because they belong to the second argument of runAgent.
 */
interface Around extends Partial<AgentRunOptions> {
  services?: Partial<ToolServices>;
}

/** Plays the replies, and ends the run once there is none left. */
async function run(replies: Reply[], { services, ...options }: Around = {}) {
  const events: AgentEvent[] = [];
  const asked: ModelMessage[][] = [];
  const waits: number[] = [];
  const messages = await runAgent(
    {
      system: 'Be brief.',
      userMessage: 'A button',
      tools: componentAgentTools.map(({ definition }) => definition),
      onEvent: (event) => events.push(event),
      async createStreamResponse(_, messages) {
        // A copy, so that the record shows the question as it was at this moment, even if the list
        // grows afterwards.
        asked.push([...messages]);
        // This takes the reply out of the caller's array, which matters to a test that uses its
        // array twice.
        const reply = replies.shift() ?? { text: 'Done.' };
        if (reply instanceof Error) throw reply;
        return streamed(reply);
      },
      ...options,
    },
    {
      services: standInServices(services),
      now: () => 0,
      async sleep(seconds) {
        waits.push(seconds);
      },
    },
  );
  // The results include the notices of the loop too, since those are sent as tool_result events
  // under a name of their own.
  return { messages, events, asked, waits, results: events.filter((event) => event.type === 'tool_result') };
}

const resultsIn = (message?: ModelMessage) => (message?.content ?? []) as ToolResultBlock[];
const turn = (...calls: ToolUseBlock[]): Answer => ({ calls });

it('works through the calls of a run, and leaves the conversation that it continues as it was', async () => {
  const before: ModelMessage[] = [{ role: 'user', content: 'Hi' }];
  // A deep copy: comparing the history with itself would pass even if the run had changed it.
  const kept = structuredClone(before);
  const listing = call('list_components');
  const { messages, events } = await run([{ text: 'I look around.', calls: [listing] }], {
    services: { listComponents: async () => ['Card'] },
    existingMessages: before,
    images: [{ media_type: 'image/webp', data: 'AAAA' }],
  });
  const image = { type: 'image', source: { type: 'base64', media_type: 'image/webp', data: 'AAAA' } };
  expect(messages).toEqual([
    ...kept,
    { role: 'user', content: [image, { type: 'text', text: 'A button' }] },
    { role: 'assistant', content: [{ type: 'text', text: 'I look around.' }, listing] },
    { role: 'user', content: [{ type: 'tool_result', tool_use_id: listing.id, content: '["Card"]' }] },
    { role: 'assistant', content: [{ type: 'text', text: 'Done.' }] },
  ]);
  expect(before).toEqual(kept);
  expect(events.at(-1)).toEqual({ type: 'turn_complete', stop_reason: 'end_turn' });
});

it('writes the tokens of one layer at once, reads side by side, and answers in the order of the calls', async () => {
  const token = { $value: '{color.blue}' };
  const done: string[] = [];
  // Logs a start and an end with a timer between them. Calls that run side by side show up as two
  // starts in a row, those that run in turn as start, end, start, end.
  const slowly =
    <Answer>(name: string, answer: Answer) =>
    async () => {
      done.push(`${name} starts`);
      await new Promise((resolve) => setTimeout(resolve, 1));
      done.push(`${name} ends`);
      return answer;
    };
  const files = {
    layers: { primitive: { color: { blue: { $value: '#00f' } } }, theme: {} },
    layout: { layers: [] },
  };
  const { results, asked } = await run(
    [
      turn(
        call('write_token', { layer: 'theme', path: 'a', token }),
        call('write_token', { layer: 'theme', path: 'b', token }),
        call('write_token', { layer: 'primitive', path: 'c', token: { $value: '1px' } }),
        call('read_platform_conventions'),
        call('read_file', { path: 'package.json' }),
        call('write_component', { name: 'Card', tsx: 'source' }),
      ),
    ],
    {
      services: {
        readTokenFiles: async () => files as never,
        listBrands: async () => ({ active: 'default', brands: ['default'], locked: false }),
        saveTokens: async ({ changes }) => {
          // One save with two changes makes one entry joined by "and", so the log tells a batch
          // from two separate saves.
          done.push(changes.map(({ layer, path }) => `${layer} ${path}`).join(' and '));
          return { ok: true, now: { layers: {} } };
        },
        rebuildTokens: slowly('build', { ok: true as const }),
        getPlatformConventions: slowly('conventions', { id: 'react', yaml: 'name: React' }),
        readFile: slowly('file', { path: 'package.json', content: '{}' }),
        writeComponentFiles: slowly('component', { ok: true as const, path: 'Card' }),
      },
    },
  );
  // The two theme tokens share one save and one build, and the primitive token gets its own. Both
  // reads start before either ends, and the component is written only after both are done.
  expect(done.join(', ')).toBe(
    'theme a and theme b, build starts, build ends, primitive c, build starts, build ends, ' +
      'conventions starts, file starts, conventions ends, file ends, component starts, component ends',
  );
  expect(results.map(({ result }) => result)).toEqual([
    'Token "a" written to theme layer in batched token update and rebuilt successfully. Its custom property is --a.',
    'Token "b" written to theme layer in batched token update and rebuilt successfully. Its custom property is --b.',
    'Token "c" written to primitive layer and rebuilt successfully. Its custom property is --c.',
    'name: React',
    '{}',
    'Component written to Card',
  ]);
  // The text above fixes the order of the events; this ties the answers in the next question to
  // the same order by their ids.
  expect(resultsIn(asked[1]?.at(-1)).map(({ tool_use_id }) => tool_use_id)).toEqual(results.map(({ id }) => id));
});

it('carries out no call of an answer that was cut off', async () => {
  // The second call is refused as well, although the cut-off text belongs to the first.
  const calls = [call('write_component', { name: 'Card', tsx: 'sour' }), call('list_components')];
  const { results, asked } = await run([{ calls, stop: 'max_tokens' }]);
  expect(results).toMatchObject(calls.map(({ id, name }) => ({ id, name, is_error: true })));
  expect(resultsIn(asked[1]?.at(-1)).map(({ content }) => content)).toEqual([
    expect.stringContaining('was NOT executed'),
    expect.stringContaining('was NOT executed'),
  ]);
});

it('gives up on a call that is cut off twice in a row, but not on smaller ones', async () => {
  const cut = (json: string): Answer => ({ calls: [{ ...call('write_component'), json }], stop: 'max_tokens' });
  // Both cuts are for Card, though one breaks off in tsx and the other in css. That is enough to
  // end the run after two questions, so the third reply is never played.
  const again = await run([cut('{"name": "Card", "tsx": "a'), cut('{"name":"Card","css":"b'), turn(look())]);
  expect(again.asked).toHaveLength(2);
  expect(again.events.at(-1)).toEqual({
    type: 'error',
    error: expect.stringMatching(/too long for it again.{1,120}\n.*write_comp/),
  });
  expect(resultsIn(again.messages.at(-1))).toMatchObject([{ type: 'tool_result', is_error: true }]);
  // What never arrived whole isn't sent again with each question.
  expect(JSON.stringify(again.messages)).not.toContain('Card');

  // Others in between don't help it either.
  const inTurn = Array.from({ length: 9 }, (_, turn) => cut(`{"name": "${turn % 2 ? 'Card' : 'Menu'}"`));
  // Menu comes at turns 0, 2 and 4, so the run stops when Menu is cut for the third time, after
  // five of the nine replies.
  const { asked, events } = await run(inTurn);
  expect([asked.length, events.at(-1)?.type]).toEqual([5, 'error']);

  // CardBody begins with Card but counts as another component, so the model may go on.
  const others = await run([cut('{"name": "Card", "tsx": "a'), cut('{"name": "CardBody", "tsx": "a')]);
  expect(others.events.at(-1)?.type).toBe('turn_complete');
});

it('shows the model where its arguments stopped being JSON', async () => {
  // The quotes around x are not escaped, so the string ends at the quote at position 43, and the x
  // at position 44 is the first character that doesn't fit.
  const json = '{"path": "a.css", "content": "a { content: "x" }"}';
  const { messages, results } = await run([{ calls: [{ ...call('write_file'), json }] }]);
  // Counted from the end: "Done.", the failed result, then the turn with the call. Its raw text is
  // kept under not_valid_json.
  expect(messages.at(-3)?.content).toMatchObject([{ input: { not_valid_json: json } }]);
  expect(results).toMatchObject([
    { is_error: true, result: expect.stringMatching(/^Error: the arguments.*no valid JSON.*position 44/) },
  ]);
});

// Each row gives the replies, the exact waits in seconds and the last event. Broken connections
// wait 2, 4 and 8, and the fourth failure ends the run; an answer in between starts the count
// again at 2. Rate limits wait 30 times the attempt, up to 300 from the tenth on, and don't end
// the run. A stated wait is followed, but 0 becomes 1. Missing credit and a plain refusal end it
// without a wait.
it.each<[string, Reply[], waits: number[], end: AgentEvent]>([
  [
    'a connection that breaks in every attempt',
    Array.from({ length: 4 }, () => new TransientNetworkError('socket hang up')),
    [2, 4, 8],
    { type: 'error', error: 'API error: socket hang up' },
  ],
  [
    'breaks in two turns',
    [new Error('read ECONNRESET'), turn(call('read_spec_schema')), new Error('Connection closed')],
    [2, 2],
    { type: 'turn_complete', stop_reason: 'end_turn' },
  ],
  [
    'rate limits without a stated wait',
    Array.from({ length: 12 }, () => new RateLimitError('Slow down')),
    [30, 60, 90, 120, 150, 180, 210, 240, 270, 300, 300, 300],
    { type: 'turn_complete', stop_reason: 'end_turn' },
  ],
  [
    'stated waits',
    [
      new RateLimitError('Slow down', 45),
      new RateLimitError('Slow down', 0),
      new Error('Quota exceeded. Try again in about 2 minutes.'),
      new RateLimitError('Retry after 1 hour'),
    ],
    [45, 1, 120, 3600],
    { type: 'turn_complete', stop_reason: 'end_turn' },
  ],
  [
    'an account without credit',
    [new Error(`${NO_CREDIT} You exceeded your current quota.`)],
    [],
    { type: 'error', error: `${NO_CREDIT} You exceeded your current quota.` },
  ],
  ['a refusal', [new Error('API error 400: bad request')], [], { type: 'error', error: 'API error 400: bad request' }],
])('meets %s', async (_, replies, expected, end) => {
  const { waits, events } = await run(replies);
  expect(waits).toEqual(expected);
  expect(events.at(-1)).toEqual(end);
});

it('begins anew also where the program of a plugin refuses the history in words of its own', async () => {
  const withoutHistory = async () => ({ userMessage: 'Anew', onTaken() {} });
  // This history holds neither thoughts nor pictures, so nothing smaller can be left out and only
  // a fresh start remains. The last question then has one message instead of two.
  const existingMessages: ModelMessage[] = [{ role: 'user', content: 'Hi' }];
  const { asked, events } = await run([new Error('Too much to chew')], { existingMessages, withoutHistory });
  expect([asked.at(-1)?.length, events.at(-1)?.type]).toEqual([1, 'turn_complete']);
  // Three retries and a fourth failure: a server that can't be reached is no refusal, so the
  // history isn't given up for it and the run ends with an error.
  const offline = Array.from({ length: 4 }, () => new Error('Proxy error: connect ECONNREFUSED'));
  const { events: left } = await run(offline, { existingMessages, withoutHistory });
  expect(left.at(-1)?.type).toBe('error');
});

it('ends in the middle of a wait when it is cancelled, without an error', async () => {
  const onEvent = vi.fn();
  const stopping = new AbortController();
  // Called without the second argument, so the wait is a real one. At 10 ** 7 seconds, more than
  // 115 days, only the abort can end it within the test.
  const running = runAgent({
    system: '',
    userMessage: 'A button',
    tools: [],
    onEvent,
    signal: stopping.signal,
    createStreamResponse: () => Promise.reject(new RateLimitError('Slow down', 10 ** 7)),
  });
  // Aborting before this event would test a run that hasn't begun to wait.
  await vi.waitFor(() => expect(onEvent).toHaveBeenCalled());
  stopping.abort();
  await expect(running).rejects.toMatchObject({ name: 'AbortError', message: 'Aborted' });
  // The rate limit stays the only event: cancelling adds no error.
  expect(onEvent.mock.calls).toMatchObject([[{ type: 'rate_limit', retryAfterSeconds: 10 ** 7, attempt: 1 }]]);
});

it('starts no further call once it is cancelled', async () => {
  const stopping = new AbortController();
  const written: string[] = [];
  const running = run(
    [
      turn(
        call('write_file', { path: 'src/a.ts', content: '' }),
        call('write_file', { path: 'src/b.ts', content: '' }),
      ),
    ],
    {
      signal: stopping.signal,
      services: {
        writeFile: async (path) => {
          written.push(path);
          // Aborts while the first write is still under way. That write finishes, and the second
          // must not start.
          stopping.abort();
          return { ok: true, path };
        },
      },
    },
  );
  await expect(running).rejects.toMatchObject({ name: 'AbortError' });
  expect(written).toEqual(['src/a.ts']);
});

it('changes a file twice in one turn one after the other, also one that may ask', async () => {
  const paths = ['src/a.ts', 'vite.config.ts'];
  const texts = new Map(paths.map((path) => [path, 'one two']));
  // Two patches for each path, the first for "one" and the second for "two", all in one turn.
  const calls = paths.flatMap((path) =>
    ['one', 'two'].map((word) => call('patch_file', { path, operations: [{ search: word, replace: `${word}!` }] })),
  );
  await run([turn(...calls)], {
    services: {
      readFile: async (path) => ({ path, content: texts.get(path) ?? '' }),
      writeFile: async (path, content) => {
        // The delay exposes patches that overlap: if both had read "one two", the later write
        // would leave "one two!" and lose the first change.
        await new Promise((resolve) => setTimeout(resolve, 1));
        texts.set(path, content);
        return { ok: true, path };
      },
    },
  });
  expect([...texts.values()]).toEqual(['one! two!', 'one! two!']);
});

it('stops at its last turn, with what the tools answered', async () => {
  const { messages, events } = await run([turn(call('read_spec_schema'))], { maxTurns: 1 });
  // The conversation ends with the results of the tools, so the work of the last turn isn't lost
  // to whoever goes on from it.
  expect(messages.at(-1)?.role).toBe('user');
  expect(events.at(-1)).toEqual({ type: 'error', error: 'Max turns reached without completion' });
});

const patch = (name?: string) => call('patch_component', { name, patches: [] });
const look = () => call('read_component', { name: 'Card' });
const fail = () => call('read_file', { path: 'none' });
/**
 * With these services a patch succeeds, so a row about edits doesn't also build up a streak of
 * failures.
 */
const patching: Partial<ToolServices> = {
  readComponent: async (name) => ({ name, tsx: '', css: '', stories: '', spec: '', template: '', schema: '' }),
  writeComponentFiles: async () => ({ ok: true, path: 'Card' }),
};

// Both streaks are judged once a turn, after all its calls. Four failures at once are therefore
// told as 4, two more make 6, only 2 past that notice, and the seventh makes 3 past it. An edit
// streak is told of once, so the fourth edit of Card adds nothing. Another target, another failing
// tool, a look or a success breaks the streak it concerns.
it.each<[string, notices: string[], ToolUseBlock[][]]>([
  ['four edits, one a turn', ['3 edits to Card'], [[patch('Card')], [patch('Card')], [patch('Card')], [patch('Card')]]],
  ['three edits in one turn', ['3 edits to Card'], [[patch('Card'), patch('Card'), patch('Card')]]],
  ['a look at the component', [], [[patch('Card'), patch('Card')], [patch('Card'), look()], [patch('Card')]]],
  ['edits of two components in turn', [], [[patch('Card'), patch('Card'), patch('Menu')], [patch('Card')]]],
  ['edits of nothing in particular', [], [[patch(), patch()], [look(), patch()], [patch()]]],
  ['seven failures, one a turn', ['3 read_file', '6 read_file'], Array.from({ length: 7 }, () => [fail()])],
  [
    'four failures at once',
    ['4 read_file', '7 read_file'],
    [[fail(), fail(), fail(), fail()], [fail(), fail()], [fail()]],
  ],
  ['a success between failures', [], [[fail(), fail()], [look(), fail()], [fail()]]],
  [
    'two tools that fail in turn',
    [],
    [
      [fail(), call('none')],
      [fail(), call('none')],
      [fail(), call('none')],
    ],
  ],
])('after %s, the model is told of %o', async (_, notices, turns) => {
  const { results } = await run(
    turns.map((calls) => ({ calls })),
    { services: patching },
  );
  const heard = results.filter(({ name }) => name === '__agent_loop_notice').map(({ result }) => result);
  // Takes the count and the subject out of either notice: "3 consecutive edits to Card without"
  // becomes "3 edits to Card". The count is matched as a single digit, so a row must stay below
  // ten.
  const subject = /^Heuristic notice: (\d) consecutive (.*?) (?:without|calls)/;
  expect(heard.map((notice) => subject.exec(notice)?.slice(1).join(' '))).toEqual(notices);
});

it('tells a model that only repeats itself, and ends the run when that doesn’t help', async () => {
  // Two reads by turns, with the same arguments and the same answers each time. From the third
  // round on, nothing new is learnt.
  const rounds = Array.from({ length: 50 }, (_, turn) => ({ calls: [turn % 2 ? look() : call('list_components')] }));
  const services = { ...patching, listComponents: async () => ['Card'] };
  const { asked, results, events } = await run(rounds, { services });
  expect(results.filter(({ name }) => name === '__agent_loop_notice').map(({ result }) => result)).toEqual([
    expect.stringContaining('only repeated earlier calls'),
  ]);
  // Ten of the fifty replies are played: one notice on the way, then the error.
  expect(asked).toHaveLength(10);
  expect(events.at(-1)).toEqual({ type: 'error', error: expect.stringContaining('went in circles') });

  // What has changed between two looks was worth the second one.
  let count = 0;
  // The same call now answers differently each time, so repeating it counts as progress.
  const listComponents = async () => {
    count += 1;
    return [`Card${count}`];
  };
  const changing = { ...services, listComponents };
  // The first run took ten replies out of rounds, which leaves forty. The slice copies thirty of
  // them, enough to pass the point where the unchanging case ended.
  const { events: fine } = await run(rounds.slice(0, 30), { services: changing });
  expect(fine.at(-1)?.type).toBe('turn_complete');
});

it('puts a notice about edits before what the tools answered, and one about failures behind it', async () => {
  const { asked } = await run([turn(patch('Card')), turn(patch('Card')), turn(patch('Card'))]);
  // The turn has a single result, which is both its first and its last, so both notices land in
  // this one block.
  const [result] = resultsIn(asked.at(-1)?.at(-1));
  expect(result?.content).toMatchObject([
    { text: expect.stringContaining('3 consecutive edits to Card') },
    { text: expect.stringContaining('Error patching component') },
    { text: expect.stringContaining('3 consecutive patch_component calls have failed') },
  ]);
});

it('sends every picture once, and keeps the six newest and whatever the user attached', async () => {
  const png = 'iVBORw0KGgoAAAANSUhEUg==';
  const shoot = () => call('screenshot_component', { componentName: 'Button' });
  const stories = Array.from({ length: 11 }, (_, index) => ({
    storyExport: `Story ${index + 1}`,
    storyId: `button--${index}`,
    state: 'default' as const,
    screenshot: png,
  }));
  const { asked } = await run([turn(shoot()), turn(shoot()), turn(look())], {
    images: [{ media_type: 'image/png', data: png }],
    services: {
      ...patching,
      runVisualTest: async (request) => ({ ...request, storybookBaseUrl: 'http://localhost:6006', stories }),
    },
  });
  // Counts the pictures in each user message of each question by searching its JSON, which also
  // finds those nested in tool results.
  const pictures = asked.map((messages) =>
    messages
      .filter(({ role }) => role === 'user')
      .map(({ content }) => JSON.stringify(content).split('"type":"image"').length - 1),
  );
  // One number for each user message, starting with the attached picture, which stays throughout.
  // The first eleven screenshots go out whole and then shrink to six, while the next eleven are
  // new and go out whole. Once those are sent too, the six newest all come from the second call
  // and the first keeps none. The last 0 is the answer to the look.
  expect(pictures).toEqual([[1], [1, 11], [1, 6, 11], [1, 0, 6, 0]]);
});

it('refuses a tool that the model was not offered, also where it would write tokens in one go', async () => {
  // Two writes to one layer would normally be saved together, so this checks that the batch
  // doesn't bypass the list of offered tools. Each call gets its own refusal.
  const write = () => call('write_token', { layer: 'semantic', path: 'a', token: { $value: '1px' } });
  const { results } = await run([turn(write(), write())], { tools: [] });
  expect(results.map(({ result }) => result)).toEqual(['Unknown tool: write_token', 'Unknown tool: write_token']);
});
