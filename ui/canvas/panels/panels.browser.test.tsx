/*
 * Runs the canvas's panels in a real browser, each mounted alone on a real bridge whose state the
 * test fills in. The tests act through clicks and keys, then look at the page, at the bridge's
 * state or at what the agent was asked. No canvas frame is attached, so a test sets by hand what a
 * frame would report, such as a tree, a phase or an inspected element. Before each test the
 * agent's run is reset and its start is held back, until the test lets it go on.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import {
  type CanvasInspectedDeclaration,
  type CanvasInspectResult,
  type CanvasStoryEntry,
  type CanvasTreeNode,
  slotArg,
} from '../../../common/canvas/protocol.ts';
import { tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import { agentRun, reset, stop } from '../../agent/run.ts';
// A run loads it late, which takes long beside many other pages.
import '../../agent/session/studio-conductor.ts';
import { guardWork } from '../../branches/work-gate.ts';
import { standInDesktop } from '../../bridge/stand-in-desktop.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import { A11Y_IDLE, type CanvasBridgeState } from '../frame/bridge-state.ts';
import { createCanvasBridge } from '../frame/canvas-bridge.ts';
import { pinnedNote } from '../frame/notes.ts';
import { standInStory } from '../frame/stand-in-story.ts';
import { tokenIndex } from '../token-edits/token-index.ts';
import { CanvasEditError, type CanvasTokenTools } from '../token-edits/token-tools.ts';
import { type CanvasPanelId, type CanvasPanelProps, PANELS } from './canvas-panels.ts';

/**
 * Tools that change nothing and know no tokens. A test spreads them and replaces just the parts it
 * is about.
 */
const TOKEN_TOOLS: CanvasTokenTools = {
  tokens: new Map(),
  isBaseLayer: () => false,
  isTopLayer: () => false,
  componentName: 'Button',
  edits: [],
  swap: async () => {},
  applyTextStyle: async () => {},
  undo: async () => {},
};

/** What the agent was asked since the test began. */
const asked = () => agentRun.get().chatMessages.flatMap(({ role, text }) => (role === 'user' ? [text] : []));

/** Lets runs that were asked for get beyond their beginning. */
let goOn: () => void;

// Each test gets its own promise, so letting one run go on can't release a run of another test.
// The desktop's answer about skills waits for it, which holds a run at its beginning until `goOn`
// is called.
beforeEach(() => {
  reset();
  const begun = Promise.withResolvers<void>();
  goOn = begun.resolve;
  standInDesktop({ listEnabledSkills: () => begun.promise });
});

/** One panel, with a canvas that has told that much. */
function show(id: CanvasPanelId, state: Partial<CanvasBridgeState>, props: Partial<CanvasPanelProps> = {}) {
  const Content = PANELS[id];
  const bridge = createCanvasBridge({ current: null });
  // The state is set before the panel mounts, so its first render already sees it. `indexes` comes
  // first in the object, so a test could override it.
  bridge.state.set({ indexes: 1, ...state });
  // With no studio around to open a story, opening one just selects it here. Tests can then read
  // `selectedId`.
  bridge.onOpenStory(bridge.selectStory);
  const { host } = mount(
    <div className="canvas-panel" style={{ width: 300 }}>
      <Content
        bridge={bridge}
        componentStories={state.stories ?? []}
        tokenTools={TOKEN_TOOLS}
        quickFixId={null}
        {...props}
      />
    </div>,
  );
  return { host, bridge };
}

const onStory = (story: CanvasStoryEntry): Partial<CanvasBridgeState> => ({ stories: [story], selectedId: story.id });
/**
 * The match is exact, since names overlap: "Undo" would otherwise match any longer name that
 * contains it.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });

test('the layers are walked, folded, measured against and inspected by key', async () => {
  const node = (selector: string, label: string, children: CanvasTreeNode[] = []): CanvasTreeNode => ({
    selector,
    kind: 'component',
    label,
    detail: `div.${label}`,
    children,
  });
  const tree = [node('#a', 'Card', [node('#a > b', 'Title'), node('#a > c', 'Button')])];
  const { host, bridge } = show('layers', { tree });
  const hover = vi.spyOn(bridge, 'hover');
  const inspect = vi.spyOn(bridge, 'inspectSelector');
  // The 3 in the name counts the card and both its children. This click closes the whole tree,
  // Enter opens it again from the same button, Tab goes in to the first row and the arrow moves on
  // to the title.
  await userEvent.click(button('Layers 3'));
  await userEvent.keyboard('{Enter}{Tab}{ArrowDown}');
  expect(hover.mock.lastCall).toEqual(['#a > b']);

  // Holding Alt must not stop the arrow keys, because measuring from one element to the next
  // relies on walking with it held.
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  expect(hover.mock.lastCall).toEqual(['#a > c']);

  await userEvent.keyboard('{Enter}');
  expect(inspect.mock.calls).toEqual([['#a > c']]);
  // The first press goes from the button's row up to its parent, and the second folds that parent,
  // so one row is left.
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}');
  expect(page.getByRole('treeitem').elements()).toHaveLength(1);
  await userEvent.click(button('Expand Card'));
  expect(page.getByRole('treeitem').elements()).toHaveLength(3);
  // Unfolding with the row's own button doesn't count as a press on the row: the one inspection is
  // still that of Enter.
  expect(inspect).toHaveBeenCalledOnce();
  expect(await accessibilityFaults(host)).toEqual([]);
});

test('args keep their own types, and can be taken back', async () => {
  // Each arg stands for a case of its own: a number among options, a value that isn't one of its
  // options, an object, one with only a default, and a number the story never set.
  const story = standInStory('Primary', {
    args: { columns: 2, label: 'Save', busy: false, data: { a: 1 }, odd: 'xl' },
    argTypes: {
      columns: { control: 'inline-radio', options: [1, 2, 3] },
      size: { options: ['s'], defaultValue: "'s'" },
      odd: { options: ['s'] },
      weight: { control: 'number' },
    },
    unsupportedArgs: ['onClick'],
  });
  const { host, bridge } = show('properties', onStory(story));
  const args = () => bridge.state.get().args;
  // A select gives back text, so "3" has to become the number 3 again before it reaches the args.
  await userEvent.selectOptions(page.getByLabelText('columns'), '3');
  expect(args()).toEqual({ columns: 3 });
  // The default is written as source, quotes included, and shows without them.
  await expect.element(page.getByLabelText('size')).toHaveDisplayValue('s (default)');
  // A value outside the options is still shown, or the control would claim that another one is
  // set.
  await expect.element(page.getByLabelText('odd')).toHaveDisplayValue('xl');
  // An object has no control that could edit it, so its field shows but is disabled.
  await expect.element(page.getByLabelText('data')).toBeDisabled();

  await userEvent.type(page.getByLabelText('weight'), '1.5');
  expect(args()).toEqual({ columns: 3, weight: 1.5 });
  // An emptied number stays in the args as undefined, which overrides the story, where a missing
  // key would leave the story's own value. That's why the status still counts two changes.
  await userEvent.clear(page.getByLabelText('weight'));
  expect(args()).toEqual({ columns: 3, weight: undefined });
  await expect
    .element(page.getByRole('status'))
    .toHaveTextContent('2 changes, preview only. The component and its stories are unchanged.');

  // Reverting removes the key and leaves the other change alone. It is itself a step that Undo
  // takes back, so `columns` returns as 3.
  await userEvent.click(button('Revert columns'));
  expect(args()).toEqual({ weight: undefined });
  await userEvent.click(button('Undo'));
  expect(args()).toEqual({ columns: 3, weight: undefined });
  expect(await accessibilityFaults(host)).toEqual([]);
});

test('a slot takes a component of the library, nothing, or again what the story wrote', async () => {
  // One slot holds something that isn't a component of the library and can only be kept as
  // written. The other holds a `Button` with a prop that can be changed and one that is fixed.
  const slots = {
    icon: { component: null, label: 'svg', props: {}, fixedProps: [] },
    action: { component: 'Button', label: 'Button', props: { size: 's' }, fixedProps: ['onClick'] },
  };
  const info = { importPath: '', argTypes: { size: {} } };
  // The sizes differ on purpose: `m` and `l` come from the library and `s` from the story, so a
  // value tells where it was taken from.
  const components = [
    { ...info, name: 'Badge', props: { size: 'm' } },
    { ...info, name: 'Button', props: { size: 'l' } },
  ];
  const { bridge } = show('properties', { ...onStory(standInStory('Primary', { slots })), components });
  const icon = page.getByLabelText('Component in icon');
  await expect.element(icon).toHaveDisplayValue('svg (as written)');
  await userEvent.selectOptions(icon, 'Nothing');
  // "Nothing" is a value of its own, a slot with a null component. It isn't the same as having no
  // arg, which leaves what the story wrote.
  expect(bridge.state.get().args).toEqual({ icon: slotArg({ component: null, props: {} }) });
  await userEvent.selectOptions(icon, 'Badge');
  // A component that is newly put in starts with the props the library lists for it, here `m`.
  await expect.element(page.getByLabelText('size').first()).toHaveValue('m');
  await userEvent.selectOptions(icon, 'svg (as written)');
  // Going back to what was written drops the arg instead of storing a copy of it.
  expect(bridge.state.get().args).toEqual({});

  await userEvent.fill(page.getByLabelText('size'), 'xs');
  // The slot's arg carries the component along with the changed prop. The fixed `onClick` isn't
  // part of it.
  expect(bridge.state.get().args).toEqual({ action: slotArg({ component: 'Button', props: { size: 'xs' } }) });
  await userEvent.selectOptions(page.getByLabelText('Component in action'), 'Badge');
  await userEvent.selectOptions(page.getByLabelText('Component in action'), 'Button');
  // Choosing the story's own component again brings back what the story wrote. Neither the earlier
  // `xs` nor the library's `l` is left, so no arg remains.
  expect(bridge.state.get().args).toEqual({});
});

test('a story that follows no controls says so, and names one that does', async () => {
  // A story with `argsLive` false ignores the controls. The second one follows them, which gives
  // the panel a story to offer instead.
  const showcase = standInStory('All sizes', { argsLive: false });
  const primary = standInStory('Primary');
  const { bridge } = show('properties', { stories: [showcase, primary], selectedId: showcase.id });
  await userEvent.click(button('Make it adjustable with AI'));
  expect(asked()).toEqual([expect.stringContaining('The "All sizes" story')]);
  await userEvent.click(button('Open Primary to adjust'));
  // The button leads to the story that does follow its args, by way of the bridge.
  expect(bridge.state.get().selectedId).toBe(primary.id);
});

/**
 * It has one element and the weight "critical", and the tests below make lighter variants from it.
 */
const VIOLATION = {
  id: 'button-name',
  impact: 'critical',
  help: 'Buttons must have discernible text',
  helpUrl: 'https://example.com/button-name',
  description: '',
  nodes: [{ target: '.tabs > button', html: '<button>', failureSummary: '' }],
} as const;

test('what fails accessibility is shown by weight, each element in its story, and fixed by the agent', async () => {
  const [primary, ghost] = [standInStory('Primary'), standInStory('Ghost')];
  const { host, bridge } = show('a11y', { stories: [primary, ghost], selectedId: primary.id });
  const run = vi.spyOn(bridge, 'runA11y');
  await userEvent.click(button('Check all 2 stories'));
  // The check gets the ids of all the component's stories, not just of the one selected.
  expect(run).toHaveBeenCalledWith([primary.id, ghost.id]);
  // Progress is set by hand, as no frame is there to report it.
  bridge.state.set({ a11y: { ...A11Y_IDLE, running: true, progress: { done: 2, total: 2 } } });
  await expect.element(page.getByRole('status')).toHaveTextContent('Checking story 2 of 2…');

  const counts = { passCount: 3, incompleteCount: 0 };
  // This one has no weight and no elements, which the list must cope with. It also stands first in
  // its story, so the order seen later can't come from the results.
  const minor = { ...VIOLATION, id: 'region', impact: null, help: 'Landmarks', nodes: [] };
  const results = [
    { ...counts, storyId: primary.id, storyName: 'Primary', violations: [] },
    {
      ...counts,
      storyId: ghost.id,
      storyName: 'Ghost',
      violations: [minor, { ...VIOLATION, nodes: [...VIOLATION.nodes] }],
    },
  ];
  // The violations of another component don't count.
  const others = [{ ...counts, storyId: 'card--plain', storyName: 'Plain', violations: [minor] }];
  // With results for another component only, the panel acts as if nothing was checked: the button
  // still offers the check, and the other story isn't named.
  bridge.state.set({ a11y: { ...A11Y_IDLE, results: others } });
  await expect.element(button('Check all 2 stories')).toBeVisible();
  expect(page.getByText('Plain').query()).toBeNull();
  bridge.state.set({ a11y: { ...A11Y_IDLE, results: [...others, ...results] } });
  // Three violations are in the state, but one belongs to the other component. The two that count
  // are both in Ghost, and Primary passed, hence one of two stories.
  await expect.element(page.getByText('2 violations in 1 of 2 stories')).toBeVisible();
  // The critical one comes first although the results list it second.
  expect(
    page
      .getByRole('link')
      .elements()
      .map((link) => link.ariaLabel),
  ).toEqual(['About button-name', 'About region']);

  const highlight = vi.spyOn(bridge, 'highlight');
  await userEvent.click(button('.tabs > button'));
  // The element is in Ghost while Primary is selected, so the press selects Ghost first and its
  // loading begins.
  expect(bridge.state.get()).toMatchObject({ selectedId: ghost.id, phase: 'loading' });
  // Highlighting has to wait for the story, since the element isn't there to be outlined before.
  // The pause shows that it waits for the phase and not just for some time to pass.
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(highlight).not.toHaveBeenCalled();
  bridge.state.set({ phase: 'ready' });
  await expect.poll(() => highlight.mock.lastCall).toEqual(['.tabs > button']);
  await userEvent.click(button('Fix with AI').first());
  // The critical violation is on top, so the first button asks about that one.
  expect(asked()).toEqual([expect.stringContaining('button-name')]);
  // Asking the agent also clears the outline that the earlier press left on the canvas.
  expect(highlight.mock.lastCall).toEqual([null]);
  expect(await accessibilityFaults(host)).toEqual([]);
});

test('notes go to the agent together, but for blank and open ones, and count as sent once it starts', async () => {
  // Four notes with ids 0 to 3: one that is open beside its element, two with text and a blank one
  // between them. Only those two may be sent.
  const story = standInStory('Primary');
  const annotations = ['open', 'wider', '', 'redder'].map((text, place) => ({
    ...pinnedNote({ selector: `.n${place}`, label: `n${place}` }, story),
    id: String(place),
    text,
  }));
  // The gate keeps the work instead of starting it, so the test can look at the moment between the
  // press and the start.
  let proceed = () => {};
  const openGate = guardWork((_, work) => {
    proceed = work;
  });
  // The guard outlives the mounted panel, so it is removed at the end or it would hold back the
  // work of later tests.
  onTestFinished(openGate);
  const { host, bridge } = show('notes', { ...onStory(story), annotations }, { quickFixId: '0' });
  // Note 1 is open beside its element and not listed, yet the others keep the numbers of their
  // markers.
  expect(
    page
      .getByRole('textbox')
      .elements()
      .map((field) => field.ariaLabel),
  ).toEqual(['Note 2', 'Note 3', 'Note 4']);
  bridge.setActiveAnnotationId('2');
  // The note made active from outside is blank, so its field takes the focus.
  await expect.element(page.getByLabelText('Note 3')).toHaveFocus();
  // Tab moves on into the next note, and focus there is enough to make that one active.
  await userEvent.keyboard('{Tab}');
  expect(bridge.state.get().activeAnnotationId).toBe('3');

  await userEvent.click(button('Send 2 notes to the agent'));
  const sent = () => bridge.state.get().annotations.flatMap(({ sentAt, id }) => (sentAt === null ? [] : [id]));
  // Nothing is marked and nothing is asked while the gate holds the work, so a designer who leaves
  // it at that has lost nothing.
  expect([sent(), asked()]).toEqual([[], []]);
  proceed();
  // The open note and the blank one stay unsent.
  expect(sent()).toEqual(['1', '3']);
  // The prompt numbers what it sends from 1, so notes 2 and 4 of the panel are its first and
  // second.
  expect(asked()).toEqual([expect.stringMatching(/1\. .*n1[\s\S]*2\. .*n3/)]);
  await expect.element(page.getByLabelText('Note 4')).toBeDisabled();
  // Only the blank note is left unsent, and it isn't ready, so there is nothing to send.
  await expect.element(button('Send 0 notes to the agent')).toBeDisabled();
  expect(await accessibilityFaults(host)).toEqual([]);
  // The order matters: the run is stopped while its start is still held, and only then let go. It
  // ends without having begun the change, so both notes are taken back and none counts as sent.
  // Polling is needed as that happens later.
  stop();
  goOn();
  await expect.poll(sent).toEqual([]);
});

/**
 * A plain colour written straight into the stylesheet, using no token. Tests name only what
 * differs.
 */
const declaration = (part: Partial<CanvasInspectedDeclaration>): CanvasInspectedDeclaration => ({
  property: 'color',
  rawValue: '#ccc',
  selector: '.btn',
  pseudo: null,
  state: null,
  source: '/ds/Button.css',
  varName: null,
  chain: [],
  resolved: '#ccc',
  ...part,
});
/**
 * The selector can be set because a change is followed by reading the element again, and one test
 * has to tell two elements apart.
 */
const inspect = (declarations: CanvasInspectedDeclaration[], selector = '#a'): CanvasInspectResult => ({
  tag: 'button',
  className: 'btn',
  path: 'button.btn',
  selector,
  declarations,
  ancestors: [],
  climbed: false,
});

test('a part of a value takes a token by key, and the element is read again unless another one is', async () => {
  // `text` is the same colour as the `#ccc` used below, written longer and in capitals, and `line`
  // is a different one. `text` stands second, so showing it first proves that matches are moved
  // up.
  const color = { line: { $type: 'color', $value: '#ddd' }, text: { $type: 'color', $value: '#CCCCCC' } };
  const tokens = tokenIndex(tokenLayersOf({ layers: { base: {}, semantic: { color } } }));
  const swap = vi.fn(async () => {});
  // Only the colour within this border is to be replaced, while its width and style stay.
  const border = declaration({ property: 'border', rawValue: '1px solid #ccc' });
  const inspected = inspect([border]);
  const { host, bridge } = show('tokens', { inspected }, { tokenTools: { ...TOKEN_TOOLS, tokens, swap } });
  const again = vi.spyOn(bridge, 'inspectSelector');
  const row = page.getByRole('button', { name: 'border', exact: true });
  await userEvent.click(row);
  // The row opens the parts of the value, and this picks the colour among them.
  await userEvent.click(button('#ccc colour'));
  await expect.element(page.getByText(/^Replace #ccc in 1px solid #ccc with a token/)).toBeVisible();
  const shown = page
    .getByRole('option')
    .elements()
    .map(({ textContent }) => textContent);
  // `#ccc` and `#CCCCCC` count as the same colour, so that token leads and is marked.
  expect(shown).toEqual(['color.textSame colour#CCCCCC', 'color.line#ddd']);
  expect(await accessibilityFaults(host)).toEqual([]);
  // The search ignores case: "LINE" finds `color.line`, and the arrow and Enter choose it without
  // the pointer.
  await userEvent.keyboard('LINE{ArrowDown}{Enter}');
  // The tools get the whole declaration along with the part to replace. `nth` is 0 as this is the
  // first colour in the value.
  expect(swap.mock.calls).toEqual([[border, '--color-line', { kind: 'color', nth: 0, text: '#ccc' }]]);
  // The list closes after the choice, so the focus goes back to the row and the keyboard user can
  // carry on from there.
  await expect.element(row).toHaveFocus();
  // The panel doesn't correct the value itself: it has the element inspected again to show what
  // the change led to.
  await expect.poll(() => again.mock.calls).toEqual([['#a']]);

  await userEvent.keyboard('{Enter}');
  await userEvent.click(button('#ccc colour'));
  await userEvent.keyboard('{ArrowDown}{Enter}');
  // Another element is inspected right after the second change. Reading `#a` again now would pull
  // the panel away from it.
  bridge.state.set({ inspected: inspect([], '#b') });
  // The wait gives a late reading time to happen, and the count must still be the one from the
  // first change.
  await new Promise((resolve) => setTimeout(resolve, 900));
  expect(again).toHaveBeenCalledOnce();
});

test('a value can be changed only where there is a token for it', async () => {
  const color = { line: { $type: 'color', $value: '#ddd' } };
  const tokens = tokenIndex(tokenLayersOf({ layers: { base: {}, semantic: { color } } }));
  // The first declaration already uses the only colour token, which leaves nothing to change it
  // to. The second has a raw colour that the token could replace.
  const inspected = inspect([
    declaration({ property: 'color', varName: '--color-line' }),
    declaration({ property: 'fill', rawValue: '#ccc' }),
  ]);
  show('tokens', { inspected }, { tokenTools: { ...TOKEN_TOOLS, tokens } });
  await expect.element(button('fill')).toBeVisible();
  await expect.element(page.getByText('color', { exact: true })).toBeVisible();
  // The property is still listed as text, but it isn't a button.
  expect(button('color').query()).toBeNull();
});

test('a value is followed to where it comes from in the mode that shows', async () => {
  const color = ($value: string) => ({ $type: 'color', $value });
  // The token is defined by way of `ink`, while the chain read from the page leads to `snow`, as
  // it would in another mode. The two differ so that the test can tell which one the panel
  // follows.
  const base = { color: { ink: color('#111'), snow: color('#eee') } };
  const tokens = tokenIndex(tokenLayersOf({ layers: { base, semantic: { color: { text: color('{color.ink}') } } } }));
  const chain = [
    { name: '--color-text', rawValue: 'var(--color-snow)' },
    { name: '--color-snow', rawValue: '#eee' },
  ];
  const inspected = inspect([declaration({ varName: '--color-text', chain })]);
  show('tokens', { inspected }, { tokenTools: { ...TOKEN_TOOLS, tokens } });
  const links = page.getByRole('list', { name: 'Where the value comes from' }).getByRole('listitem');
  // The first link shows `{color.snow}` and not the `{color.ink}` of its definition, so the page
  // has the last word. Each link also names the layer of its token.
  expect(links.elements().map(({ textContent }) => textContent)).toEqual([
    'semanticcolor.text{color.snow}',
    'basecolor.snow#eee',
  ]);
});

test('a change that fails says why where it was made, and what the canvas can’t do goes to the agent', async () => {
  // The second argument is the request for the agent, which the test finds word for word among the
  // messages at the end.
  const fail = async () => {
    throw new CanvasEditError('2 declarations match.', 'Change it');
  };
  // A plain error carries no request, so its message is all there is to show.
  const undo = async () => {
    throw new Error('Button.css has changed since, so it was left as it is.');
  };
  // Eight edits, of which the first is already undone. That leaves seven that could be taken back,
  // more than the panel lists.
  const edits = Array.from({ length: 8 }, (_, place) => ({
    id: String(place),
    label: `edit ${place}`,
    at: 0,
    places: [],
    undone: place === 0,
    isLeft: false,
  }));
  const tokens = tokenIndex(
    tokenLayersOf({ layers: { base: {}, semantic: { shadow: { card: { $type: 'shadow', $value: '0 0 1px' } } } } }),
  );
  const tools = { ...TOKEN_TOOLS, tokens, edits, swap: fail, undo };
  const inspected = inspect([declaration({ property: 'box-shadow', rawValue: '0 1px 2px #000' })]);
  const { host } = show('tokens', { inspected }, { tokenTools: tools });
  expect(page.getByRole('region', { name: 'Changes made here' }).element().textContent).toMatch(/edit 1.*edit 6/);
  // Six can be undone from here, beginning with `edit 1`, so the list is cut short as well as
  // cleared of what was undone.
  expect(button('Undo').elements()).toHaveLength(6);
  await userEvent.click(button('Undo').first());
  await expect.element(page.getByText(/^Button.css has changed since/)).toBeVisible();

  await userEvent.click(button('box-shadow'));
  // The index has a single shadow token, so there is just one option to choose.
  await userEvent.click(page.getByRole('option'));
  await expect.element(page.getByText('2 declarations match.')).toBeVisible();
  await userEvent.click(button('Ask the agent to make this change'));
  // The agent gets exactly the request that came with the error, and only once the designer
  // presses the button.
  expect(asked()).toEqual(['Change it']);
  expect(await accessibilityFaults(host)).toEqual([]);
});
