import type { CSSProperties } from 'react';
import { flushSync } from 'react-dom';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { STORYBOOK_MISSING, type StorybookEvent, type StorybookState } from '../../../common/canvas/storybook.ts';
import type { PlatformJobNews } from '../../../common/platforms/platform-job.ts';
import { agentRun } from '../../agent/run.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { notice } from '../../workspace/notice.ts';
import { loadPlatforms, platforms } from '../../workspace/platforms.ts';
import { LivePreview } from '../live-preview.tsx';
import { StorybookStatusBar } from '../storybook-status-bar.tsx';

let state: StorybookState;
/** Tells the page of a set-up job's news. */
let report: (event: PlatformJobNews) => void;
/**
 * Hands events to whoever listens to the Storybook server, in the order given.
 */
let send: (...events: StorybookEvent[]) => void;
/**
 * What the bridge's `invoke` returns, by command name. A name without an entry yields undefined.
 */
let answers: Record<string, () => unknown>;
/**
 * Answers the stubbed `fetch`, whatever address is asked for.
 */
let index: () => Response;

beforeEach(() => {
  state = { status: 'stopped', platformId: null, logs: [] };
  answers = { getStorybookStatus: () => state };
  platforms.set({ all: [], conventionsText: '', conventions: {}, conventionsProblem: null });
  // Thrown inside the async stub, this becomes a rejected `fetch`, as when no server listens.
  index = () => {
    throw new TypeError('Failed to fetch');
  };
  const listeners = new Set<typeof send>();
  // `flushSync` makes React render before `send` returns, so a check right after it sees the new
  // state. Several events in one call share one render.
  send = (...events) =>
    flushSync(() => {
      for (const event of events) for (const listener of listeners) listener(event);
    });
  const onStorybookEvent = (listener: typeof send) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  };
  // Being async, it turns an answer that throws into a rejected promise.
  const invoke = vi.fn(async (name: string) => answers[name]?.());
  // Keeps only the listener that was registered last.
  const onPlatformJobEvent = (_: string, listener: typeof report) => {
    report = (event) => flushSync(() => listener(event));
    return () => {};
  };
  standInDesktop({}, { invoke, onStorybookEvent, onPlatformJobEvent });
  vi.stubGlobal('fetch', async () => index());
  // Vitest runs a function returned from `beforeEach` as the clean-up after each test.
  return () => void vi.unstubAllGlobals();
});

const becomes = (status: StorybookState['status'], platformId: string | null = null) =>
  send({ type: 'status', status, platformId });
const button = (name: string) => page.getByRole('button', { name, exact: true });
const frame = page.getByTitle('Component Preview');
const preview = (
  <div style={{ display: 'flex', height: 600 }}>
    <LivePreview componentName="Button" hasComponent storybookBaseUrl="http://localhost:1/" platformId="react" />
  </div>
);
/**
 * The one entry that belongs to `Button`: the frame is expected to open
 * `/story/forms-button--primary` for it.
 */
const INDEX = { entries: { a: { id: 'forms-button--primary', type: 'story', title: 'Forms/Button' } } };

test('the preview says what its server does, and shows the component once that runs', async () => {
  const { host } = mount(preview);
  await expect.element(page.getByText('Storybook isn’t running')).toBeVisible();

  // The status stays `stopped` and the log is empty, so the cover has only the rejection's message
  // to show.
  answers.startStorybookProcess = () => Promise.reject(new Error('No project root configured.'));
  await userEvent.click(button('Start Storybook'));
  await expect.element(page.getByText('No project root configured.')).toBeVisible();

  becomes('starting');
  send({ type: 'log', message: '┌  storybook v10' });
  await expect.element(page.getByText('storybook v10')).toBeVisible();
  send({ type: 'log', message: '\nError: Unable to index Card.stories.tsx\n' });
  becomes('error');
  await expect.element(page.getByText('Error: Unable to index Card.stories.tsx')).toBeVisible();
  expect(await accessibilityFaults(host)).toEqual([]);

  // Set before the status changes, so that the look-up which the change prompts already finds the
  // index.
  index = () => Response.json(INDEX);
  becomes('running', 'react');
  await expect
    .element(frame)
    .toHaveAttribute('src', 'http://localhost:1/?path=/story/forms-button--primary&nav=false&panel=false');
  expect(page.getByText('Storybook couldn’t start').query()).toBeNull();

  // The log still tells of what was mended since.
  index = () => Response.error();
  // Only the status `stopped` empties the log, so the error from the first start is still in it
  // here.
  send({ type: 'log', message: '- Local:   http://localhost:1/\nStorybook exited with code null' });
  becomes('error');
  await expect.element(page.getByText('Storybook has ended')).toBeVisible();
  // The cover for a server that ended shows the last line of the log, not the first error in it.
  expect(page.getByText('Error: Unable to index Card.stories.tsx').query()).toBeNull();
});

test('a story that breaks the index of a running Storybook is named', async () => {
  const message = '▲  🚨 Unable to index ./Card.stories.tsx:\n│  SyntaxError: (2:0)\n│  at x\n';
  // One message of several lines. The reason shown joins the first two, without their marks, into
  // `Unable to index ./Card.stories.tsx: SyntaxError: (2:0)`, and drops the stack line.
  state = { status: 'running', platformId: 'react', logs: ['┌  storybook v10\n', message] };
  const lookUp = vi.fn(index);
  index = lookUp;
  // It also looks again by itself, and whoever presses a button then would miss it.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  // Runs after a failed test too. The tests below wait for the preview to look again by itself,
  // which needs the real interval.
  onTestFinished(() => void vi.useRealTimers());
  mount(preview);
  // At first, and once the server is known to run.
  await expect.poll(() => lookUp.mock.calls.length).toBe(2);
  await expect.element(page.getByText('Unable to index ./Card.stories.tsx: SyntaxError: (2:0)')).toBeVisible();
  // The index can now be read but lists nothing, so the cover gives way to the message about a
  // missing story.
  index = () => Response.json({ entries: {} });
  await userEvent.click(button('Try again'));
  await expect.element(page.getByText('No Storybook story found for “Button”')).toBeVisible();
});

test('a component that Storybook lists late is shown by itself', async () => {
  state = { status: 'running', platformId: 'react', logs: [] };
  index = () => Response.json({ entries: {} });
  mount(preview);
  await expect.element(page.getByText('No Storybook story found for “Button”')).toBeVisible();
  // No event and no click follows, so only the preview's own repeated look can find the entry.
  index = () => Response.json(INDEX);
  await expect.element(frame).toHaveAttribute('src', expect.stringContaining('forms-button--primary'));
});

test('the complaint about a broken story goes when the story is mended', async () => {
  state = { status: 'running', platformId: 'react', logs: ['▲  🚨 Unable to index ./Card.stories.tsx:\n'] };
  mount(preview);
  const complaint = page.getByText('Storybook can’t read its stories');
  await expect.element(complaint).toBeVisible();
  // The complaint stays in the log. It must go because the index can be read, not because the log
  // has changed.
  index = () => Response.json(INDEX);
  await expect.poll(() => complaint.query()).toBeNull();
  await expect.element(frame).toHaveAttribute('src', expect.stringContaining('forms-button--primary'));
});

// The two rows differ in `initialized`: a library that is set up only gets an offer when packages
// are missing, while one that isn't gets the offer to set it up.
test.each([
  ['a clone without its packages', true, 'Install packages'],
  ['a library that was never set up', false, 'Set up React'],
])('%s is set up from the preview and from the status bar', async (_, initialized, label) => {
  const react = { id: 'react', name: 'React', framework: 'react', initialized, awaitingSetup: false };
  answers.listPlatforms = () => ({ active: 'react', platforms: [react], enabled: ['react'], enabledDeclared: false });
  answers.getPlatformConventions = () => ({ id: 'react', yaml: 'name: React' });
  // For the first row this line is what brings the offer, since it tells that packages are
  // missing.
  state = { status: 'error', platformId: null, logs: ['x\n', `${STORYBOOK_MISSING}/a. Run "npm install" there.`] };
  await loadPlatforms();
  mount(
    <>
      {preview}
      <StorybookStatusBar />
    </>,
  );
  // One button is in the preview and one in the status bar.
  await expect.poll(() => button(label).elements().length).toBe(2);
  const create = vi.fn(() => ({ ok: true, jobId: 'one' }));
  answers.createPlatform = create;
  // Only the first is pressed. The disabled button checked below shows that the other place
  // follows the same job.
  await userEvent.click(button(label).first());
  await expect.element(page.getByText('Setting up the library…')).toBeVisible();
  await expect.element(button('Setting up…')).toBeDisabled();
  await expect.element(page.getByText('Storybook: Stopped')).toBeVisible();
  expect(create).toHaveBeenCalledOnce();

  // The status and the message arrive as two events, and the sentence expected next needs the
  // message.
  report({ type: 'status', status: 'failed' });
  report({ type: 'error', message: 'npm: no network' });
  await expect
    .element(page.getByText('The set-up has failed: npm: no network. The Agent panel has its log.'))
    .toBeVisible();
  // After a failure the offer returns in both places, so that it can be tried again.
  await expect.poll(() => button(label).elements().length).toBe(2);
});

test('restoring the preview reads the address afresh, and a mistake in there is told and changes none', async () => {
  const mistake = 'platforms/react/platform.yml has a mistake in line 2.';
  const listed = { active: 'react', platforms: [], enabled: [], enabledDeclared: false };
  answers.listPlatforms = () => listed;
  answers.getPlatformConventions = () => ({ id: 'react', yaml: '', problem: mistake });
  index = () => Response.json(INDEX);
  await loadPlatforms();
  mount(preview);
  // No address has been read yet, so the mistake takes the place of the frame.
  await expect.element(page.getByText(mistake)).toBeVisible();
  expect(frame.query()).toBeNull();

  answers.getPlatformConventions = () => ({ id: 'react', yaml: 'name: React' });
  await userEvent.click(button('Try again'));
  await expect.element(frame).toBeVisible();

  // This time a good address is known from the read before. The mistake goes into a notice, and
  // the frame keeps what it had.
  answers.getPlatformConventions = () => ({ id: 'react', yaml: '', problem: mistake });
  await userEvent.click(button('Restore preview'));
  await expect.poll(() => notice.get().text).toContain(mistake);
  await expect.element(frame).toBeVisible();
});

test("another project's stories are never shown", async () => {
  const reason = 'Port 1 is taken by node (process 4). Close it.';
  state = { status: 'error', platformId: null, logs: [reason] };
  // The port does answer with an index that lists a fitting story, yet the status `error` has to
  // keep the frame away.
  index = () => Response.json(INDEX);
  mount(preview);
  await expect.element(page.getByText(reason)).toBeVisible();
  expect(frame.query()).toBeNull();
});

test("another platform's stories are never shown", async () => {
  // The server runs for `vue` while the preview asks for `react`. Its index would match by
  // component name alone, so the platform must decide.
  state = { status: 'running', platformId: 'vue', logs: [] };
  index = () => Response.json(INDEX);
  mount(preview);
  await expect.element(page.getByText('Starting Storybook for react…')).toBeVisible();
  expect(frame.query()).toBeNull();
  becomes('running', 'react');
  await expect.element(frame).toBeVisible();
});

test('the first value is told once something is rendered, and not while the agent writes', async () => {
  const told = vi.fn();
  window.addEventListener('corvalen:first-value', told);
  index = () => Response.json(INDEX);
  answers.observePreview = () => 'ready';
  // Set before mounting, so that the effect returns early and starts no timer.
  agentRun.set({ isRunning: true });
  mount(<LivePreview componentName="Button" hasComponent />);
  await expect.element(frame).toBeVisible();
  // Longer than the 500 ms that `useFirstValue` waits, so an event sent in spite of the running
  // agent would have arrived by now.
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(told).not.toHaveBeenCalled();
  // The end of the run is a dependency of the effect, which starts its delay afresh. The event
  // comes about 500 ms later.
  agentRun.set({ isRunning: false });
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce());
  // The window outlives the test, so the listener has to be taken off.
  window.removeEventListener('corvalen:first-value', told);
});

test('the status bar starts, stops and tells', async () => {
  // The cast is needed because `CSSProperties` knows no custom properties.
  const place = { position: 'fixed', bottom: 0, '--app-status-bar-height': '32px' } as CSSProperties;
  const { host } = mount(
    <footer style={place}>
      <StorybookStatusBar />
    </footer>,
  );
  const toggle = page.getByTitle('Toggle Storybook logs');
  await userEvent.click(toggle);
  const log = page.getByRole('region', { name: 'Storybook log' });
  // An empty log reads differently by status: not running here, waiting for output once the server
  // starts.
  await expect.element(log).toHaveTextContent('Storybook is not running.');
  becomes('starting');
  await expect.element(log).toHaveTextContent('Waiting for output...');
  await expect.element(button('Start')).toBeDisabled();

  send(...Array.from({ length: 600 }, (_, line) => ({ type: 'log' as const, message: `${line + 1}\n` })));
  becomes('running', 'react');
  // Of 600 lines the newest 500 are kept, 101 to 600. Each ends in a line break, so splitting
  // gives 500 pieces and an empty last one.
  expect(log.element().textContent?.split('\n')).toHaveLength(501);
  expect(log.element().textContent).toMatch(/^101\n/);
  // The log has followed its newest line when nothing is left below the visible part. Less than 1
  // allows for fractional scroll positions.
  const { scrollTop, scrollHeight, clientHeight } = log.element();
  expect(scrollHeight - scrollTop - clientHeight).toBeLessThan(1);
  expect(await accessibilityFaults(host)).toEqual([]);
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => log.query()).toBeNull();
  // Opened again, because the failed start at the end is read from the log.
  await userEvent.click(toggle);

  answers.stopStorybookProcess = () => becomes('stopped');
  await userEvent.click(button('Stop Storybook'));
  await expect.element(toggle).toHaveTextContent('Storybook: Stopped');
  answers.startStorybookProcess = () => Promise.reject(new Error('No project root configured.'));
  await userEvent.click(button('Start'));
  await expect.element(log).toHaveTextContent('No project root configured.');
});
