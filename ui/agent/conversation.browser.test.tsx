/*
 * Mounts the agent's chat in a real browser at a fixed size and checks what a designer sees, types
 * and presses there. All but the test of a plan's progress go through show, which passes spies as
 * handlers and returns an update for new props. The rest of the state reaches the chat through
 * shared stores, such as agentRun, settings and the draft. These outlast a single test, so the
 * draft is emptied before each one, and the tests of the figures and of the growing answer clear
 * agentRun at their end. Stores and layout settle a little later than the code that changes them,
 * which is why many expectations poll.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ADDITION } from '../../common/agent/own-words.ts';
import { DISCONNECTED_PLUGIN } from '../../common/extensions/figma.ts';
import { standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { pictureFile } from '../kit/foundation/picture-file.ts';
import { panelRequest } from '../studio/panel-request.ts';
import { takeDraft } from '../workspace/request-draft.ts';
import { settings } from '../workspace/settings.ts';
import { AgentChat, type AgentChatProps, PlanProgress } from './conversation.tsx';
import { agentRun } from './run.ts';
import type { AgentPlan, ChatMessage, CommandRequest } from './session/session-state.ts';

beforeEach(() => void takeDraft());

const says = (text: string): ChatMessage => ({ role: 'assistant', text });
/**
 * A pending request by default. afterMessage is the number of messages that stand before it, so 2
 * puts it between the second and the third.
 */
const command = (id: string, afterMessage: number, more: Partial<CommandRequest> = {}): CommandRequest => ({
  id,
  request: { command: 'npm', args: ['run', id] },
  status: 'pending',
  autoApproved: false,
  afterMessage,
  ...more,
});

/**
 * An update is laid over the props of the first call, not over those of an earlier update, so
 * whatever has to stay changed must be passed again.
 */
function show(more: Partial<AgentChatProps> = {}) {
  const handlers = {
    onSend: vi.fn(),
    onResolveCommand: vi.fn(),
    onAutoApproveCommandsChange: vi.fn(),
  };
  // The size is fixed because some tests measure the layout: how much height the conversation
  // keeps, and whether anything is wider than the panel.
  const chat = (props: Partial<AgentChatProps>) => (
    <div
      data-surface="inverse"
      style={{ display: 'flex', width: 316, height: 564, background: 'var(--color-surface)' }}
    >
      <AgentChat
        messages={[]}
        commandRequests={[]}
        commandAwaitingApproval={false}
        activity={null}
        mode="generate"
        autoApproveCommands={false}
        {...handlers}
        {...props}
      />
    </div>
  );
  const { render, host } = mount(chat(more));
  return { ...handlers, host, update: (props: Partial<AgentChatProps>) => render(chat({ ...more, ...props })) };
}

const entries = () => page.getByRole('list', { name: 'Conversation' }).element().children;
const feed = () => document.querySelector('.agent-panel__feed') as HTMLElement;

test('a message is a line or paragraphs, and nothing in it runs or loads', async () => {
  // The flag sits on window because an inline handler or script in the message could only reach a
  // global.
  Object.assign(window, { wasRun: false });
  const messages = [
    'One *line*',
    'Two\nlines',
    '<img src="x" onerror="wasRun = true"><script>wasRun = true</script>Hi',
  ];
  show({ messages: messages.map(says) });
  const shown = [...document.querySelectorAll('.said-text')].map(({ innerHTML }) => innerHTML.trim());
  expect(shown).toEqual(['One <em>line</em>', '<p>Two<br>lines</p>', 'Hi']);
  // A picture that fails to load reports its error later, so the flag is read only after a short
  // wait. Read at once, it would still be false even if the handler were alive.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(window).toMatchObject({ wasRun: false });
});

// The figures stand beside the activity, so one has to be set for them to show at all. Until the
// first usage event there are none.
test('the figures of a run change with each answer, and say when the provider counts none', async () => {
  const counted = { type: 'usage', inputTokens: 1000, outputTokens: 90, durationMs: 2000 } as const;
  const usage = { ...counted, cacheCreationInputTokens: 0, cacheReadInputTokens: 500 };
  agentRun.set({ events: [] });
  show({ activity: 'Thinking…' });
  const figures = () => document.querySelector('.agent-chat__figures')?.textContent;
  expect(figures()).toBeUndefined();
  agentRun.set({ events: [usage] });
  // 90 output tokens in 2 s make 45.0 a second. The total is 1,000 + 90 + 500 = 1,590, so cached
  // tokens count towards it.
  await expect.poll(figures).toBe('45.0 tokens/s · 1,590 total · 500 cached · 1 turn');
  agentRun.set({ events: [usage, { ...usage, durationMs: 1000 }] });
  // The rate is that of the last answer alone, 90 tokens in 1 s, while total, cached tokens and
  // turns add up over both. A rate over the whole run would be 180 in 3 s, or 60.0.
  await expect.poll(figures).toBe('90.0 tokens/s · 3,180 total · 1,000 cached · 2 turns');
  agentRun.set({ events: [{ type: 'usage_unavailable', durationMs: 1000 }] });
  await expect.poll(figures).toBe('Token usage unavailable · 1 turn');
  settings.set({ usageStatsEnabled: false });
  await expect.poll(figures).toBeUndefined();
  // Both stores are shared with the tests that follow, so the figures are switched on again and
  // the events cleared.
  settings.set({ usageStatsEnabled: true });
  agentRun.set({ events: [] });
});

// ADDITION parts the designer's own words from what the studio adds for the agent. Only the part
// before it may show, even when a long request is unfolded.
test('a request shows what the designer has said, and the studio’s lines lead where they point', async () => {
  const said = (text: string): ChatMessage => ({ role: 'user', text });
  // Twelve lines are enough for the request to be folded. The short one is not, so there is a
  // single "Show all" to press.
  const long = 'A wish for every line.\n'.repeat(12);
  const line: ChatMessage = { role: 'studio', text: 'Done, but not everything passed: CSS. See Checks.' };
  show({ messages: [said(`Calmer${ADDITION}Story: "Primary"`), said(`${long}${ADDITION}For the agent`), line] });
  await userEvent.click(page.getByRole('button', { name: 'Show all' }));
  expect(entries()[0]?.textContent).toMatch(/Calmer$/);
  expect(entries()[1]?.textContent).not.toContain('For the agent');
  // The word "Checks" within the studio's sentence is itself a button, and pressing it asks for
  // that panel through the panelRequest store.
  await userEvent.click(page.getByRole('button', { name: 'Checks' }));
  expect(panelRequest.get().latest?.panel).toBe('checks');
});

test('a long draft leaves the conversation its room', async () => {
  show({ messages: ['One', 'Two'].map(says) });
  await page.getByRole('textbox').fill('A wish for every line.\n'.repeat(60));
  // However long the draft, the field may not push the conversation below a quarter of the panel,
  // here 141 px.
  await expect.poll(() => feed().clientHeight).toBeGreaterThan(564 / 4);
});

// Both requests are pending, but only the newest pending one can be waiting for an answer. The
// older one is therefore shown as rejected, although its status still says pending.
test('a command stands where it was asked about, and only the one that waits can be answered', async () => {
  const { update, onResolveCommand } = show({
    messages: ['One', 'Two', 'Three'].map(says),
    commandRequests: [command('stale', 2), command('waiting', 3)],
    commandAwaitingApproval: true,
  });
  const texts = [...entries()].map(
    ({ textContent }) => /One|Two|Three|npm run \w+|Rejected|Needs approval/.exec(textContent)?.[0],
  );
  expect(texts).toEqual(['One', 'Two', 'Rejected', 'Three', 'Needs approval']);
  await expect.poll(() => page.getByRole('button', { name: 'Allow command' }).all().length).toBe(1);
  await page.getByRole('button', { name: 'Allow command' }).click();
  expect(onResolveCommand).toHaveBeenCalledExactlyOnceWith(true);
  // With nothing awaiting approval, the second request loses its buttons too, and both now read as
  // rejected without any change to their status.
  update({ commandAwaitingApproval: false });
  await expect.poll(() => page.getByText('Rejected').all().length).toBe(2);
});

// Pressing a button while the field has the focus takes the focus away in the middle of the press,
// and the chat's look depends on whether somebody is writing. The button must still get its click,
// just as when the focus had left before.
test.each(['from the field', 'from elsewhere'])('a button in the conversation hears a press %s', async (from) => {
  // Twelve lines and a context 80 px high fill the panel, so the button stands close to the
  // composer, where a change of layout would move it.
  const { onResolveCommand } = show({
    messages: Array.from({ length: 12 }, (_, number) => says(`Line ${number}`)),
    commandRequests: [command('waiting', 12)],
    commandAwaitingApproval: true,
    context: <div className="canvas-context" style={{ height: 80 }} />,
  });
  const field = page.getByRole('textbox', { name: 'Reply to agent' });
  await userEvent.type(field, 'Build it');
  await userEvent.clear(field);
  if (from === 'from elsewhere') (field.element() as HTMLElement).blur();
  await userEvent.click(page.getByRole('button', { name: 'Allow command' }));
  expect(onResolveCommand).toHaveBeenCalledExactlyOnceWith(true);
});

test('what was typed and attached goes out once, and stays while the agent works', async () => {
  const { host, update, onSend } = show();
  const field = page.getByRole('textbox', { name: 'Reply to agent' });
  const pasted = new DataTransfer();
  pasted.items.add(await pictureFile('card.png'));
  // The paste has to bubble, because the handler sits on the element around the whole chat and not
  // on the field.
  field.element().dispatchEvent(new ClipboardEvent('paste', { clipboardData: pasted, bubbles: true }));
  await expect.element(page.getByRole('img', { name: 'card.png' })).toBeVisible();
  await userEvent.type(field, 'Like https://www.figma.com/design/abc');
  await expect.element(page.getByText(/^Figma design detected/)).toBeVisible();
  expect(await accessibilityFaults(host)).toEqual([]);
  // While there is an activity the panel gets no onSend, which disables the button. The field
  // stays open, and the draft must survive the change.
  update({ activity: 'Thinking…' });
  await expect.element(field).toHaveValue('Like https://www.figma.com/design/abc');
  await expect.element(page.getByRole('button', { name: 'Send' })).toBeDisabled();
  update({ activity: null });
  await page.getByRole('button', { name: 'Send' }).click();
  // Called without a request, which means that what is written is to be sent. The chat doesn't
  // hand over the text itself; the receiver fetches it with takeDraft.
  expect(onSend).toHaveBeenCalledExactlyOnceWith();
  // Taking the draft returns text and pictures together and empties the store, so the field and
  // the picture vanish and nothing can go out twice.
  expect(takeDraft()).toEqual({
    text: 'Like https://www.figma.com/design/abc',
    images: [{ name: 'card.png', dataUrl: expect.stringMatching(/^data:image\/png/) }],
    addition: '',
  });
  await expect.element(field).toHaveValue('');
  expect(page.getByRole('img', { name: 'card.png' }).query()).toBeNull();
});

test('Figma’s selection can be built from while the plugin is connected', async () => {
  let plugin = { ...DISCONNECTED_PLUGIN, connected: true };
  let tell = () => {};
  standInDesktop(
    { figmaAuthStatus: () => ({ plugin }) },
    {
      onStream: (_: string, listener: () => void) => {
        tell = listener;
        return () => {};
      },
    },
  );
  const { onSend } = show({ mode: 'iterate' });
  const none = page.getByRole('button', { name: 'No Figma selection' });
  await expect.element(none).toBeDisabled();
  await expect.element(none).toHaveAttribute('title', 'Select a frame in Figma (connected file) first');
  // Two frames are selected, but only the first is used, so "Other" appears in neither the title
  // nor the request.
  plugin = { ...plugin, selection: [{ name: 'Card' }, { name: 'Other' }] };
  tell();
  await userEvent.type(page.getByRole('textbox', { name: 'Reply to agent' }), ' Softer ');
  const match = page.getByRole('button', { name: 'Match Figma selection' });
  await expect.element(match).toHaveAttribute('title', 'Match "Card" — your text goes along as extra context');
  await match.click();
  // The draft is trimmed before use: " Softer " becomes "Softer", both in the prompt for the agent
  // and in the words that stand for it in the conversation.
  expect(onSend).toHaveBeenCalledWith({
    text: expect.stringMatching(/^Update the .*"Card".*\n\nAdditional context: Softer$/),
    words: 'Match my Figma selection “Card”. Softer',
  });
});

test('an answer grows at its end, with the reader at the end and the rest left alone', async () => {
  const { update } = show({ messages: [{ role: 'user', text: 'A card' }], isAnswering: true });
  const said: string[] = [];
  const say = async (text: string) => {
    said.push(text);
    // The store holds the whole answer so far and not just the newest piece, so the pieces are
    // joined each time.
    agentRun.set({ answer: said.join('') });
    await expect.poll(() => feed().textContent).toContain(text.trim().slice(-3));
  };
  // The code block has a blank line inside. If the answer were cut into blocks at every blank
  // line, it would fall into two, hence the count of one pre below.
  await say('First **this**.\n\n```\na\n\nb\n```\n\n1. one\n\n2. two\n\n');
  const [first] = document.querySelectorAll('[aria-busy] p');
  for (let line = 0; line < 30; line++) await say(`Line ${line} of a long answer to a short question.\n\n`);
  // The same DOM node must still be there after thirty more paragraphs: finished blocks are kept
  // and not drawn anew with each piece.
  expect(first?.isConnected).toBe(true);
  expect(document.querySelectorAll('[aria-busy] pre')).toHaveLength(1);
  // How far the reader is from the end, rounded because scrollTop can be a fraction. 0 means that
  // the feed has followed the answer.
  const fromEnd = () => Math.round(feed().scrollHeight - feed().clientHeight - feed().scrollTop);
  await expect.poll(fromEnd).toBe(0);
  const entry = entries()[1];
  update({ messages: [{ role: 'user', text: 'A card' }, says(said.join(''))], isAnswering: false });
  // The running answer takes the id of the place it will fill. With one message before it that is
  // place 1, where the finished message then lands, so the entry stays the same element.
  expect(entries()[1]).toBe(entry);
  await expect.poll(fromEnd).toBe(0);
  agentRun.set({ answer: '' });
});

test('a long conversation opens at its end, and nothing in it is wider than the panel', async () => {
  // One word without a place to break, three times over, so that it is wider than the panel in
  // each of the four kinds of message.
  const word = 'Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft'.repeat(3);
  const table = `| ${'a column | '.repeat(9)}\n|${'-|'.repeat(9)}\n| ${`${'`a.long.token.name`'} | `.repeat(9)}`;
  const kinds = [word, `\`\`\`\n${word}\n\`\`\``, table, `https://a.test/${word}\n- ${word}`];
  show({ messages: Array.from({ length: 300 }, (_, index) => says(kinds[index % 4] as string)) });
  await expect.poll(() => Math.round(feed().scrollHeight - feed().clientHeight - feed().scrollTop)).toBe(0);
  // Equal widths mean that the feed itself can't be scrolled sideways. Wide code and tables have
  // to wrap or scroll within their own boxes.
  expect(feed().scrollWidth).toBe(feed().clientWidth);
});

// Each row gives the statuses of Spec, Draw and Check in that order. The step named is the one
// that runs or has failed, here the second; once all are completed, their number is named instead.
test.each([
  ['completed running pending', 'Step 2 of 3: Draw', ''],
  ['completed error pending', 'Step 2 of 3: Draw', 'Error'],
  ['completed completed completed', 'All 3 steps done', 'Success'],
])('progress on a plan: %s', async (statuses, step, tone) => {
  const titles = ['Spec', 'Draw', 'Check'];
  const steps = statuses.split(' ').map((status, index) => ({ title: titles[index], detail: '', status }));
  const onView = vi.fn();
  mount(<PlanProgress plan={{ phase: 'running', title: 'A card', steps } as AgentPlan} onView={onView} />);
  await expect.element(page.getByText(step)).toBeVisible();
  const bar = page.getByRole('progressbar', { name: 'Plan progress: A card' });
  expect(bar.element().getAttribute('aria-valuetext')).toMatch(new RegExp(`^${tone}`));
  await page.getByRole('button', { name: step }).click();
  expect(onView).toHaveBeenCalledOnce();
});
