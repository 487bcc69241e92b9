import { flushSync } from 'react-dom';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { CanvasHostMessage, CanvasRuntimeMessage } from '../../common/canvas/protocol.ts';
import type { CanvasServerState } from '../../common/canvas/server-state.ts';
import type { Rectangle } from '../../common/desktop/desktop-shell.ts';
import type { PlatformJobNews } from '../../common/platforms/platform-job.ts';
import { agentRun, reset } from '../agent/run.ts';
import { type Answers, standInDesktop } from '../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../kit/foundation/accessibility-faults.ts';
import { mount } from '../kit/foundation/mount.ts';
import { StudioShell } from '../studio/studio-shell.tsx';
import { documents } from '../workspace/documents.ts';
import { platforms } from '../workspace/platforms.ts';
import { canvasContext } from './context.ts';
import { indexOf, standInCanvas } from './frame/stand-in-canvas.ts';
import { standInStory } from './frame/stand-in-story.ts';
import { PreviewSwitch, type PreviewSwitchProps } from './preview.tsx';
import { canvasSession } from './stage/canvas-session.ts';

/**
 * A running server without an address. Tests spread it and add url: canvas.url, or override the
 * status to make it fail.
 */
const STATE: CanvasServerState = { status: 'running', platformId: 'react', url: null, reason: null, logs: [] };
/**
 * The boolean arg is what gives the board its rows for “Primary by disabled”.
 */
const primary = standInStory('Primary', { args: { disabled: false } });
/**
 * The one story here with a play function, so the button that runs it should appear with this
 * story and not with Primary.
 */
const ghost = standInStory('Ghost', { hasPlay: true });
/**
 * Belongs to Card and stands first in the default list, so a test that gets Primary for Button
 * shows that the choice goes by component and not by position.
 */
const plain = standInStory('Plain', { componentName: 'Card' });
const THEME = {
  name: 'theme',
  title: 'Theme',
  items: [
    { value: 'light', title: 'Light' },
    { value: 'dark', title: 'Dark' },
  ],
};

/**
 * Looks the iframe up at each call, because a restart or a hanging story puts another element in
 * its place.
 */
const frame = () => document.querySelector<HTMLIFrameElement>('iframe[title="Component canvas"]');
const canvas = standInCanvas(frame);
/**
 * Read through a closure at the time of the call, so a test can replace it between two starts. It
 * has to do so before the action that triggers the next start.
 */
let start: () => CanvasServerState | Promise<CanvasServerState>;
let report: (state: Partial<CanvasServerState>) => void;
/** What the services answer. */
let answers: Answers;
/**
 * Part of the platformKey. What is done on a canvas is kept under that key beyond a single mount,
 * so a number used twice would carry notes and chosen stories from one test into the next.
 */
let libraries = 0;

beforeEach(() => {
  reset();
  libraries += 1;
  unread = [];
  start = () => ({ ...STATE, url: canvas.url });
  const listeners = new Set<(state: CanvasServerState) => void>();
  // Fills the given fields up from STATE, and flushes, so that the render is done when report
  // returns and the next line can query the page without polling.
  report = (state) => flushSync(() => listeners.forEach((listener) => void listener({ ...STATE, ...state })));
  const onCanvasEvent = (listener: (state: CanvasServerState) => void) => {
    listeners.add(listener);
    return () => listeners.delete(listener);
  };
  answers = {
    startCanvas: () => start(),
    // A stopped Storybook, for the parts of the studio that ask about it while the canvas is
    // tested.
    getStorybookStatus: () => ({ status: 'stopped', platformId: null, logs: [] }),
  };
  standInDesktop(answers, { onCanvasEvent, onStorybookEvent: () => () => {} });
});

/**
 * The given props come last and win over the defaults. A second render with other props therefore
 * stands for a user who opens another component, or another library with its own platformKey.
 */
function Studio(props: Partial<PreviewSwitchProps>) {
  const stage = (
    <PreviewSwitch
      componentName="Button"
      hasComponent
      isShown
      platformKey={`library ${libraries}`}
      platformId="react"
      platformName="React"
      storybookBaseUrl="http://localhost:1"
      storyPrefix="components"
      refreshKey={0}
      onOpenElsewhere={() => {}}
      {...props}
    />
  );
  return (
    <div style={{ width: 1180, height: 700, display: 'flex' }}>
      <StudioShell library="" agent="" docBar={null} stage={stage} taskbar={null} />
    </div>
  );
}

/**
 * For a string, exact keeps “Storybook” from also matching a longer name that contains it. A
 * regular expression matches as it is written.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
const option = (name: string) => page.getByRole('option', { name, exact: true });

/** What the agent was asked since the test began. */
const asked = () => agentRun.get().chatMessages.flatMap(({ role, text }) => (role === 'user' ? [text] : []));

/**
 * Undefined while there is no context, which is how the tests see that no story is on show.
 */
const shownStory = () => canvasContext.get().context?.story.id;

/** Lets the canvas list its stories, as soon as it is there. */
async function list(
  more: Partial<Extract<CanvasRuntimeMessage, { type: 'index' }>> = {},
  stories = [plain, primary, ghost],
) {
  // A message said before the page is open would reach nobody, so this waits first. After a
  // restart it has to be called again, since the new page has listed nothing yet.
  await expect.poll(canvas.isOpen).toBe(true);
  canvas.say(indexOf(stories, more));
}
/** What the canvas has heard and no test has looked at yet. */
let unread: CanvasHostMessage[] = [];
/**
 * Moves what has arrived into unread and leaves it there, so looking for one type loses no message
 * of another.
 */
const allOf = (type: CanvasHostMessage['type']) => {
  unread.push(...canvas.heard());
  return unread.filter((message) => message.type === type);
};
/** The last message of that kind since the test looked for one. */
async function hears<Type extends CanvasHostMessage['type']>(type: Type) {
  // Waits for at least one message of the type, takes the newest and drops the others of that
  // type. With two selects waiting, the first is never returned, and the next call waits for a
  // third. Other types stay unread.
  await expect.poll(() => allOf(type)).not.toEqual([]);
  const last = allOf(type).at(-1);
  unread = unread.filter((message) => message.type !== type);
  return last as Extract<CanvasHostMessage, { type: Type }>;
}

test('a component shows its first story, and the one that the library asked for once there is one', async () => {
  const { render } = mount(<Studio />);
  await list();
  // Plain comes first in the index but belongs to Card, so Button starts with Primary.
  expect(await hears('select')).toMatchObject({ storyId: primary.id });
  await expect.poll(shownStory).toBe(primary.id);
  expect(canvasContext.get().stories).toEqual([plain, primary, ghost]);

  // A page that loads again lists this component's first.
  await list({ hasMore: true }, [primary, ghost]);
  expect(await hears('select')).toMatchObject({ storyId: primary.id });
  // An index with hasMore is a part: Plain is missing from it and must still be among the three
  // known stories.
  expect(canvasContext.get().stories).toHaveLength(3);
  await list();

  // No story has this id yet. The request has to survive a change of component and back, with the
  // usual first stories shown meanwhile, until an index brings the story; then it is used up.
  documents.set({ requestedStoryId: 'button--new' });
  render(<Studio componentName="Card" />);
  expect(await hears('select')).toMatchObject({ storyId: plain.id });
  render(<Studio />);
  expect(await hears('select')).toMatchObject({ storyId: primary.id });
  expect(documents.get().requestedStoryId).toBe('button--new');
  await list({}, [primary, standInStory('New')]);
  await expect.poll(shownStory).toBe('button--new');
  expect(documents.get().requestedStoryId).toBeNull();
});

test('a request gets a picture of the canvas without the panel that lies over it', async () => {
  let pictured: Rectangle | null = null;
  // Keeps the area it was asked for, which is what this test is about; the picture itself is a
  // fixed string.
  answers.captureCanvas = (area: Rectangle) => {
    pictured = area;
    return 'data:image/png;base64,AA';
  };
  mount(<Studio />);
  await list();
  await expect.poll(shownStory).toBe(primary.id);
  const take = () => canvasContext.get().context?.capture?.();
  // The expected area runs from the frame's left edge to the left edge of end, or to the frame's
  // own right edge without one. With a frame from 200 to 1000 and a panel at 700, the width is 500
  // instead of 800.
  const seen = (end: Element | null) => {
    const { x, y, right, height } = (frame() as Element).getBoundingClientRect();
    return { x, y, width: (end?.getBoundingClientRect().x ?? right) - x, height };
  };
  expect(await take()).toEqual({
    dataUrl: 'data:image/png;base64,AA',
    name: 'canvas.png',
    isCanvas: true,
  });
  expect(pictured).toEqual(seen(null));
  await userEvent.click(button('Agent'));
  // The panel moves in.
  await vi.waitFor(async () => {
    // The panel's edge changes while it moves, so a picture is taken again on each try until both
    // measurements agree.
    await take();
    expect(pictured).toEqual(seen(page.getByRole('region', { name: 'Panel', exact: true }).element()));
  });
});

test('a component without stories doesn’t show another one’s, but a board of all', async () => {
  const onOpenElsewhere = vi.fn();
  const { render } = mount(<Studio />);
  await list();
  await hears('select');
  render(<Studio componentName="Chip" onOpenElsewhere={onOpenElsewhere} />);
  await userEvent.click(button('Write stories'));
  // Exactly one message, so a single click asks the agent once.
  expect(asked()).toEqual([expect.stringContaining('Chip has no Storybook stories')]);
  expect(shownStory()).toBeUndefined();
  await expect.element(frame()).not.toBeVisible();
  await userEvent.keyboard('b');
  // Chip has no stories of its own, so the board lays out the three of the whole library.
  expect((await hears('board')).board?.rows).toHaveLength(3);
  await expect.element(frame()).toBeVisible();
  // Ghost isn't one of Chip's stories, so the studio is asked to open its component, and gets the
  // whole entry rather than the id.
  canvas.say({ type: 'open-story', storyId: ghost.id });
  await expect.poll(() => onOpenElsewhere.mock.calls).toEqual([[ghost]]);
});

test('the rail holds the project’s own switches, and a key for each tool', async () => {
  const brand = {
    name: 'brand',
    title: 'Brand',
    items: [
      { value: 'a', title: 'A' },
      { value: 'b', title: 'B' },
    ],
  };
  const { host } = mount(<Studio />);
  // The theme has its own button on the rail while brand gets a general one, which is why the
  // index needs both and a starting value for each.
  await list({ toolbar: [THEME, brand], initialGlobals: { theme: 'light', brand: 'a' } });
  await userEvent.click(button('Brand: A'));
  await expect.element(option('A')).toHaveFocus();
  await userEvent.keyboard('{ArrowDown}{Enter}');
  // The message holds all the globals and not just the changed one, so theme has to come along
  // untouched.
  expect(await hears('globals')).toMatchObject({ globals: { theme: 'light', brand: 'b' } });
  await expect.element(button('Brand: B')).toHaveFocus();
  // Were the theme also listed among the project's own switches, there would be two.
  expect(button(/^Theme: /).elements()).toHaveLength(1);
  await userEvent.keyboard('x');
  expect(await hears('globals')).toMatchObject({ globals: { theme: 'dark', brand: 'b' } });
  await expect.element(button('Theme: dark. Swap')).toBeVisible();
  // Undo goes back one step at a time across switches: first the theme returns to light, then
  // brand to a. The second step comes as a message from the page, for keys pressed while the focus
  // is inside the iframe, and works on the same history.
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(await hears('globals')).toMatchObject({ globals: { theme: 'light', brand: 'b' } });
  canvas.say({ type: 'undo' });
  expect(await hears('globals')).toMatchObject({ globals: { theme: 'light', brand: 'a' } });

  await userEvent.keyboard('k');
  await userEvent.click(option('Dark'));
  expect(await hears('backdrop')).toMatchObject({ backdrop: 'dark' });
  await userEvent.keyboard('w');
  await userEvent.click(option('Mobile · 375'));
  expect(frame()?.getBoundingClientRect().width).toBe(375);

  expect(button('Run the play function').query()).toBeNull();
  canvas.say({ type: 'open-story', storyId: ghost.id });
  await expect.element(button('Run the play function')).toBeVisible();
  await userEvent.keyboard('p');
  expect(await hears('play')).toBeDefined();
  // Nothing has reported the end of the run, so a second one can't be started.
  await expect.element(button('Run the play function')).toBeDisabled();
  expect(await accessibilityFaults(host)).toEqual([]);
});

test('the keys for 100 % and for all of it work wherever the focus is', async () => {
  mount(<Studio />);
  await list();
  await hears('select');
  await userEvent.click(button(/^Backdrop/));
  // Pressed by key code, because with Shift the typed character is no longer the digit on many
  // keyboards. Escape first closes the list and leaves the focus on a control of the rail.
  await userEvent.keyboard('{Escape}{Shift>}[Digit1]{/Shift}');
  expect((await hears('zoom')).zoom).toBe('fit');
  await userEvent.keyboard('{Shift>}[Digit0]{/Shift}');
  expect((await hears('zoom')).zoom).toBe(1);
});

test('a board lies all stories out, or one by an arg, until a story is picked from it', async () => {
  mount(<Studio />);
  await list();
  await hears('select');
  await userEvent.keyboard('b');
  const rows = async () => (await hears('board')).board?.rows.map(({ label }) => label);
  // Plain is left out: for a component that has stories, the board shows its own.
  expect(await rows()).toEqual(['Primary', 'Ghost']);
  await userEvent.click(button('States'));
  expect((await hears('board')).board?.states).toEqual(['hover', 'focus', 'active', 'disabled']);
  await userEvent.click(button('Rows: Every story'));
  await userEvent.click(option('Primary by disabled'));
  // A boolean arg has two values to lay out, so one story becomes two rows.
  expect(await rows()).toEqual(['disabled: false', 'disabled: true']);

  // An index with the same stories renders nothing twice.
  await hears('pins');
  await list();
  await hears('pins');
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(allOf('board')).toHaveLength(1);
  // Takes the board that was just counted, or the next look for a board could find it instead of
  // the null that closes the board.
  await hears('board');

  canvas.say({ type: 'open-story', storyId: ghost.id });
  expect(await hears('board')).toMatchObject({ board: null });
  await expect.poll(shownStory).toBe(ghost.id);
  await expect.element(button('View: Single story')).toBeVisible();
});

test('a canvas that can’t start says why and starts again', async () => {
  const log = Array.from({ length: 50 }, (_, line) => `line ${line}.`);
  // A start that rejects and one that answers with an error status are different paths, and both
  // have to end in a readable reason.
  start = () => Promise.reject(new Error('No project root configured.'));
  mount(<Studio />);
  await expect.element(page.getByText('No project root configured.')).toBeVisible();
  start = () => ({ ...STATE, status: 'error', reason: 'Port 6011 is taken.', logs: log });
  await userEvent.click(button('Try again'));
  await expect.element(page.getByText('Port 6011 is taken.')).toBeVisible();
  await userEvent.click(page.getByText('Server output'));
  expect(document.querySelector('pre')?.textContent).toBe(log.slice(-40).join('\n'));

  const missing = 'The canvas needs @vitejs/plugin-react installed in the component library.';
  // The message is matched exactly, so the exit code and the word “Error:” before it must have
  // been cut away.
  start = () => ({ ...STATE, status: 'error', reason: `The canvas server stopped (exit code 1). Error: ${missing}` });
  await userEvent.click(button('Try again'));
  await expect.element(page.getByText(missing, { exact: true })).toBeVisible();

  start = () => ({ ...STATE, url: canvas.url });
  await userEvent.click(button('Try again'));
  await list();
  await hears('select');
  // Set before the report, because the death of a running server brings on another start by
  // itself. That start fails too, and its reason is the one to be seen rather than “Killed”.
  start = () => ({ ...STATE, status: 'error', reason: 'The canvas server stopped.' });
  report({ status: 'error', reason: 'Killed' });
  await expect.element(page.getByText('The canvas server stopped.')).toBeVisible();
  expect(frame()).toBeNull();
});

test('a canvas without the library’s packages has them installed, and then starts', async () => {
  const react = {
    id: 'react',
    name: 'React',
    framework: 'react',
    initialized: true,
    awaitingSetup: false,
    customElementPrefix: null,
  };
  platforms.set({ all: [react], conventions: {} });
  // The store outlives the test, so the platform is taken out again.
  onTestFinished(() => platforms.set({ all: [] }));
  // Hides the outer report within this test: this one carries news of the install job, not server
  // states.
  let report: (event: PlatformJobNews) => void = () => {};
  const onPlatformJobEvent = (_: string, listener: typeof report) => {
    report = (event) => flushSync(() => listener(event));
    return () => {};
  };
  answers.createPlatform = () => ({ ok: true, jobId: 'one' });
  answers.listPlatforms = () => ({ active: 'react', platforms: [react], enabled: [], enabledDeclared: false });
  // Stands the desktop in again to add the job events. The canvas listeners now go nowhere, so
  // here the canvas changes by what start answers.
  standInDesktop(answers, { onPlatformJobEvent, onCanvasEvent: () => () => {}, onStorybookEvent: () => () => {} });
  start = () => ({ ...STATE, status: 'error', lacksPackages: true });
  mount(<Studio />);
  await expect.element(page.getByText('The canvas isn’t running')).toBeVisible();
  await userEvent.click(button('Install packages'));
  await expect.element(page.getByText('Setting up the library…')).toBeVisible();
  // Has to be in place before the job reports success, since that is what makes the canvas start
  // again.
  start = () => ({ ...STATE, url: canvas.url });
  report({ type: 'status', status: 'success' });
  await list();
});

test('a canvas page that stays silent lets the server speak, and starts anew', async () => {
  const stop = vi.fn();
  const logs = ['Failed to resolve import "react-dom"'];
  Object.assign(answers, { getCanvasState: () => ({ ...STATE, logs }), stopCanvas: stop });
  // Just the timeouts are faked, so the wait for a silent page can be skipped. They are real again
  // before the page has to load and list its stories.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  mount(<Studio />);
  await expect.element(page.getByText('Loading stories…')).toBeVisible();
  // Nothing was listed in this time, so the loading text gives way to the server's log.
  await vi.advanceTimersByTimeAsync(15_000);
  vi.useRealTimers();
  await expect.element(page.getByText(logs[0] ?? '')).toBeVisible();
  await userEvent.click(page.getByText('Reload the canvas'));
  await list();
  await expect.poll(() => page.getByText('Loading stories…').query()).toBeNull();
  // The reload stops the server once and starts it again, instead of loading just the page.
  expect(stop).toHaveBeenCalledOnce();
});

test('a story that keeps the page busy for good gives way to a new page, and waits until somebody asks for it', async () => {
  // The watch over a busy page runs on an interval, so that is what is faked here; timeouts go on
  // as usual.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
  mount(<Studio />);
  await list();
  expect((await hears('select')).storyId).toBe(primary.id);
  const before = frame();
  canvas.hang();
  vi.advanceTimersByTime(25_000);
  // Compares the elements themselves: a page that hangs can't be talked to, so a new iframe has to
  // replace it.
  await expect.poll(frame).not.toBe(before);
  // Forgets what the old page was sent, or its select for Primary would count against the new page
  // below.
  unread = [];
  await list();
  await expect.element(page.getByText(`“${primary.name}” stopped the canvas`)).toBeVisible();
  // Once the pins have arrived the new page has been served, so a missing select means that
  // Primary was held back and not that it is late.
  await hears('pins');
  expect(allOf('select')).toEqual([]);

  // The others go on.
  documents.set({ requestedStoryId: ghost.id });
  expect((await hears('select')).storyId).toBe(ghost.id);
  await expect.poll(() => page.getByText('stopped the canvas').query()).toBeNull();
  // A request for the held back story by its id counts as asking for it, so it is selected again.
  documents.set({ requestedStoryId: primary.id });
  expect((await hears('select')).storyId).toBe(primary.id);
});

test('a canvas whose server dies starts again by itself, once', async () => {
  // Counts the starts: the first for the mount, the second after the first death. The second death
  // must leave it at 2 and show its reason.
  const starts = vi.fn(() => ({ ...STATE, url: canvas.url }));
  start = starts;
  mount(<Studio />);
  await list();
  report({ status: 'error', reason: 'Killed' });
  await expect.poll(() => starts.mock.calls.length).toBe(2);
  await list();
  report({ status: 'error', reason: 'Killed again' });
  await expect.element(page.getByText('Killed again')).toBeVisible();
  expect(starts).toHaveBeenCalledTimes(2);
});

test('outside the desktop shell a canvas that starts is asked until it runs', async () => {
  globalThis.loomDesk = undefined;
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (address: string) => {
    // Other addresses get an error response and aren't counted, so the list below holds canvas
    // requests alone.
    if (!address.startsWith('/api/canvas')) return Response.error();
    asked.push(address);
    // The first two answers say “starting” and the third says it runs: one start and two questions
    // about the state.
    return Response.json(asked.length < 3 ? { ...STATE, status: 'starting' } : { ...STATE, url: canvas.url });
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  mount(<Studio />);
  await expect.poll(frame).not.toBeNull();
  // Long enough for another question to show up if the asking didn't end once the canvas runs.
  await new Promise((resolve) => setTimeout(resolve, 1200));
  expect(asked).toEqual(['/api/canvas-start', '/api/canvas-state', '/api/canvas-state']);
});

test('a late answer about one library never stands for another', async () => {
  const late = Promise.withResolvers<CanvasServerState>();
  // The old library's start takes this promise. start is replaced after the mount, so the new
  // library gets an answer at once while the old one is still open.
  start = () => late.promise;
  const { render } = mount(<Studio platformKey="old" />);
  start = () => ({ ...STATE, url: canvas.url });
  render(<Studio platformKey="new" />);
  await expect.poll(frame).not.toBeNull();
  late.resolve({ ...STATE, status: 'error', reason: 'Too late' });
  // Gives the late answer time to do its harm; without the wait the check would pass before
  // anything could render.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(page.getByText('Too late').query()).toBeNull();
});

test('a library that has no canvas shows its Storybook, and why', async () => {
  start = () => ({ ...STATE, status: 'unsupported', reason: 'The canvas shows React libraries.' });
  mount(<Studio />);
  await expect.element(page.getByText('Storybook view')).toHaveAttribute('title', 'The canvas shows React libraries.');
  // There is no canvas to go back to, so the way back is missing, unlike when the user chose
  // Storybook.
  expect(button('Back to Canvas').query()).toBeNull();
});

test('a look at the Storybook view loses nothing of what was done on the canvas', async () => {
  mount(<Studio />);
  await list();
  await hears('select');
  canvas.say({ type: 'open-story', storyId: ghost.id });
  await expect.poll(shownStory).toBe(ghost.id);
  canvas.say({ type: 'annotate', payload: { selector: '.a', label: 'a' } });
  await userEvent.click(button('Storybook'));
  // Both are emptied while Storybook is on show, so nothing else in the studio takes a story for
  // visible that isn't.
  await expect.poll(() => canvasContext.get()).toMatchObject({ stories: null, context: null });
  await userEvent.click(button('Back to Canvas'));
  await list();
  // Ghost and not Primary, the component's first: the choice and the pin are kept outside the view
  // that was taken down, and are sent to the page that loads anew.
  expect(await hears('select')).toMatchObject({ storyId: ghost.id });
  expect(await hears('pins')).toMatchObject({ pins: [{ selector: '.a' }] });
});

test('problems show one at a time, with what the agent can do about them', async () => {
  const { host } = mount(<Studio />);
  // A message of 90 characters is shown whole, without a Details button. The story error below has
  // 91 and gets one.
  const failures = ['a', 'b'].map((name) => ({ importPath: `src/${name}.stories.tsx`, message: name.repeat(90) }));
  await list({ failures });
  await hears('select');
  canvas.say({ type: 'status', storyId: primary.id, phase: 'error', error: 'c'.repeat(91) });
  const title = () => host.querySelector('.canvas-issues__title')?.textContent;
  await expect.element(page.getByText('1/3')).toBeVisible();
  expect(button('Details').query()).toBeNull();
  // From the first of three, one back goes round to the last, which is the story's error.
  await userEvent.click(button('Previous problem'));
  expect(title()).toBe('“Primary” failed to render');
  await userEvent.click(button('Details'));
  expect(await accessibilityFaults(host)).toEqual([]);

  await userEvent.click(button('Fix me'));
  expect(asked()).toEqual([expect.stringContaining('The "Primary" story')]);
  agentRun.set({ isRunning: true });
  await expect.element(button('Fix me')).toBeDisabled();

  await userEvent.click(button('Dismiss'));
  // With the last one dismissed, the one before it moves up. When a single problem is left, the
  // counter goes as well.
  expect(title()).toBe('b.stories.tsx failed to load');
  await userEvent.click(button('Dismiss'));
  expect(page.getByText('1/').query()).toBeNull();
  expect(title()).toBe('a.stories.tsx failed to load');
  // It is another problem now.
  canvas.say({ type: 'status', storyId: primary.id, phase: 'error', error: 'Something else' });
  await expect.element(page.getByText('1/2')).toBeVisible();
});

test('a check of all the component’s stories is one of the studio’s checks, also when it fails', async () => {
  mount(<Studio />);
  await list();
  await hears('select');
  const lastCheck = () => agentRun.get().events.at(-1);
  canvasContext.get().accessibility?.run();
  const { storyIds } = await hears('a11y');
  const checked = { storyName: '', violations: [], passCount: 1, incompleteCount: 0 };
  // One result for each story that was asked about, with no violations, so the check as a whole
  // passes.
  canvas.say({ type: 'a11y-result', results: storyIds.map((storyId) => ({ storyId, ...checked })) });
  await expect.poll(lastCheck).toMatchObject({ result: expect.stringMatching(/^Accessibility audit passed/) });

  canvasContext.get().accessibility?.run();
  await hears('a11y');
  canvas.say({ type: 'a11y-unavailable' });
  // A check that couldn't run is still recorded, as an error, so it can't be mistaken for a passed
  // one.
  await expect.poll(lastCheck).toMatchObject({ result: expect.stringContaining('axe-core'), is_error: true });
});

test('the tools leave the studio while it shows something else, and the story stays', async () => {
  const { render } = mount(<Studio />);
  await list();
  await expect.element(button('Backdrop: As styled')).toBeVisible();
  const shown = frame();
  render(<Studio isShown={false} />);
  // The frame is the same element as before, so the page needn't load again when the studio
  // returns to it. The story is no longer offered as context meanwhile.
  expect([button(/^Backdrop:/).query(), shownStory(), frame()]).toEqual([null, undefined, shown]);
  await expect.element(button('Stage width')).toBeDisabled();
});

test('the panels are there while the canvas runs, and open with their tools', async () => {
  mount(<Studio />);
  await list();
  await hears('select');
  expect(button('Tokens').elements()).toHaveLength(1);
  await userEvent.keyboard('i');
  expect(await hears('pointer-mode')).toMatchObject({ mode: 'inspect' });
  const payload = {
    tag: 'button',
    className: '',
    path: 'div.card > button.card__action',
    selector: 'a',
    declarations: [],
    ancestors: [],
    climbed: false,
  };
  canvas.say({ type: 'inspect', payload });
  await expect.element(page.getByText('Button › Action')).toBeVisible();
  await expect.element(page.getByText(/^Nothing on this element sets/)).toBeVisible();
  // The first one closes the panel that lies over the stage.
  await userEvent.keyboard('{Escape}{Escape}');
  expect(await hears('pointer-mode')).toMatchObject({ mode: 'none' });

  await userEvent.click(button('Pin feedback'));
  canvas.say({ type: 'annotate', payload: { selector: '.a', label: 'a' } });
  // The same key as in Studio, so this is the session the mounted canvas uses.
  const { bridge } = canvasSession(`library ${libraries}`);
  await expect.poll(() => bridge.state.get().annotations).toHaveLength(1);
  // A pin without text is a draft and isn't counted as a note to send.
  expect(page.getByText('to send').query()).toBeNull();
  // Writes the text through the bridge rather than the field, and flushes so that the next line
  // sees the result.
  flushSync(() => bridge.updateAnnotation(bridge.state.get().activeAnnotationId ?? '', 'Rounder'));
  // It is still being written, beside its element.
  expect(button('Notes (1)').query()).toBeNull();
  await userEvent.click(button('Add to notes'));
  await expect.element(button('Notes (1)')).toBeVisible();
  await userEvent.click(button('1 note to send'));
  await expect.element(button('Send 1 note to the agent')).toBeVisible();

  report({ status: 'error', reason: 'It stopped.' });
  expect(button('Tokens').query()).toBeNull();
});
