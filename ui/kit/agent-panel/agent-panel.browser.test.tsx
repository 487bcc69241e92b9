/*
 * Checks in a real browser where the conversation scrolls to as it grows, how often its entries
 * are drawn and which id each button reports. The scroll tests draw into one mounted panel step by
 * step, and each step relies on the scroll position that the one before it left.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { mount } from '../foundation/mount.ts';
import { AgentPanel, type AgentPanelItem } from '../kit.ts';

/**
 * Even ids are the user's and odd ones the agent's, so message 39 is an answer.
 */
const message = (id: number, text = 'A line of the conversation.'): AgentPanelItem => ({
  id: `message-${id}`,
  type: 'message',
  author: id % 2 === 0 ? 'user' : 'agent',
  content: <p>{text}</p>,
});
const messages = (count: number) => Array.from({ length: count }, (_, id) => message(id));
const feed = () => document.querySelector('.agent-panel__feed') as HTMLElement;
/**
 * Pixels still hidden below: a height of 2000 with 600 in view and scrolled by 1400 gives 0.
 * Rounded, as scroll positions can be fractions.
 */
const fromEnd = () => Math.round(feed().scrollHeight - feed().clientHeight - feed().scrollTop);
/**
 * The fixed height is what makes a long conversation overflow and scroll.
 */
const panel = (items: AgentPanelItem[]) => (
  <div style={{ width: 400, height: 700 }}>
    <AgentPanel items={items} />
  </div>
);

test('the conversation stays at its end while the reader is there, and still while the reader is above', async () => {
  const items = messages(2);
  const { render } = mount(panel(items));
  for (const count of [20, 40]) {
    render(panel([...items, ...messages(count).slice(2)]));
    await expect.poll(fromEnd).toBe(0);
  }
  // The ids stay the same and the last text grows, so the end moves without a new entry.
  const grown = messages(40).with(39, message(39, 'Word by word the answer gets longer. '.repeat(30)));
  render(panel(grown));
  await expect.poll(fromEnd).toBe(0);

  feed().scrollTop -= 200;
  // The browser sends the scroll event later than the assignment. Without the wait the panel would
  // be drawn before it knew that the reader had moved.
  await new Promise((resolve) => feed().addEventListener('scroll', resolve, { once: true }));
  const place = feed().scrollTop;
  render(panel([...grown, message(40)]));
  // Leaves a frame in which an unwanted scroll could happen; polling would pass at once.
  await new Promise(requestAnimationFrame);
  expect(feed().scrollTop).toBe(place);

  // The browser caps this at the lowest position, from where following starts again.
  feed().scrollTop = feed().scrollHeight;
  await new Promise((resolve) => feed().addEventListener('scroll', resolve, { once: true }));
  render(panel([...grown, message(40), message(41)]));
  await expect.poll(fromEnd).toBe(0);
});

test('a command that is higher than the conversation comes into sight with its beginning', async () => {
  const asked: AgentPanelItem = {
    id: 'command',
    type: 'command_confirmation',
    request: { command: 'npm test\n'.repeat(60), workingDirectory: 'Project root', expectedChanges: [] },
  };
  const { render } = mount(panel(messages(20)));
  await expect.poll(fromEnd).toBe(0);
  render(panel([...messages(20), asked]));
  // The whole heading has to be visible. Scrolling to the very end, as for a message, would push
  // it out at the top.
  await expect.element(page.getByRole('heading', { name: 'Shell command approval' })).toBeInViewport({ ratio: 1 });
  render(panel([...messages(20), asked, message(21)]));
  await expect.poll(fromEnd).toBe(0);
});

const drawn = vi.fn();

function Content() {
  drawn();
  return 'Hello';
}

/**
 * Made once outside `Host`, so the item and its content are the same objects at each draw.
 */
const one: AgentPanelItem[] = [{ id: 'a', type: 'message', author: 'agent', content: <Content /> }];

/**
 * Each letter changes the draft and draws this again, with a new `onRetry` each time.
 */
function Host() {
  const [draft, setDraft] = useState('');
  return <AgentPanel items={one} draft={draft} onDraftChange={setDraft} onRetry={() => {}} />;
}

test('typing does not draw the conversation again', async () => {
  mount(<Host />);
  await userEvent.type(page.getByRole('textbox', { name: 'Reply to agent' }), 'Hi');
  await expect.element(page.getByRole('textbox')).toHaveValue('Hi');
  expect(drawn).toHaveBeenCalledOnce();
});

test('each entry answers with its own id', async () => {
  const events = { onApproveCommand: vi.fn(), onRejectCommand: vi.fn(), onRetry: vi.fn(), onDismiss: vi.fn() };
  // U+202E turns the reading order around and must appear written out. "dist" comes twice, as
  // expected changes may repeat.
  const request = { command: 'rm -rf \u202edist', workingDirectory: '.', expectedChanges: ['dist', 'dist'] };
  const items: AgentPanelItem[] = [
    { id: 'plan', type: 'plan', plan: { title: 'Tidy up', steps: [] } },
    { id: 'mine', type: 'message', author: 'user', status: 'error', content: 'Go' },
    { id: 'failed', type: 'message', author: 'agent', status: 'error', content: 'No answer' },
    { id: 'command', type: 'command_confirmation', request },
    { id: 'done', type: 'command_confirmation', request: { ...request, status: 'approved' } },
  ];
  mount(<AgentPanel items={items} {...events} />);
  await expect.element(page.getByText('You · Failed')).toBeInTheDocument();
  expect(page.getByRole('figure', { name: 'Full shell command' }).first().element().textContent).toBe(
    'rm -rf \\u202edist',
  );
  // Each name has to fit a single button: the user's failed message offers no Retry, and the
  // approved request has no buttons.
  for (const name of ['Dismiss plan', 'Retry', 'Reject', 'Allow command'])
    await page.getByRole('button', { name }).click();
  // In the order of the keys in `events`, not of the clicks.
  expect(Object.values(events).map((event) => event.mock.calls)).toEqual([
    [['command']],
    [['command']],
    [['failed']],
    [['plan']],
  ]);
});
