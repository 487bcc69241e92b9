import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type CanvasStoryEntry, type CanvasTreeNode, slotArg } from '../../../common/canvas/protocol.ts';
import { accessibilityFaults } from '../../kit/foundation/accessibility-faults.ts';
import { mount } from '../../kit/foundation/mount.ts';
import type { CanvasBridgeState } from '../frame/bridge-state.ts';
import { createCanvasBridge } from '../frame/canvas-bridge.ts';
import { standInStory } from '../frame/stand-in-story.ts';
import type { CanvasTokenTools } from '../token-edits/token-tools.ts';
import { type CanvasPanelId, type CanvasPanelProps, PANELS } from './canvas-panels.ts';
import { PanelBody } from './panel-body.tsx';

const TOKEN_TOOLS: CanvasTokenTools = {
  tokens: new Map(),
  isBaseLayer: () => false,
  isTopLayer: () => false,
  componentName: 'Button',
  edits: [],
  swap: async () => {},
  applyTextStyle: async () => {},
  undo: async () => {},
  askAgent: () => {},
};

/** One panel, with a canvas that has told that much. */
function show(id: CanvasPanelId, state: Partial<CanvasBridgeState>, props: Partial<CanvasPanelProps> = {}) {
  const Content = PANELS[id] as NonNullable<(typeof PANELS)[CanvasPanelId]>;
  const bridge = createCanvasBridge({ current: null });
  bridge.state.set({ indexes: 1, ...state });
  const { host } = mount(
    <div style={{ width: 300 }}>
      <PanelBody bridge={bridge}>
        <Content
          bridge={bridge}
          componentStories={state.stories ?? []}
          tokenTools={TOKEN_TOOLS}
          onFix={() => {}}
          agentBusy={false}
          quickFixId={null}
          {...props}
        />
      </PanelBody>
    </div>,
  );
  return { host, bridge };
}

const onStory = (story: CanvasStoryEntry): Partial<CanvasBridgeState> => ({ stories: [story], selectedId: story.id });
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
  await userEvent.click(button('Layers 3'));
  await userEvent.keyboard('{Enter}{Tab}{ArrowDown}');
  expect(hover.mock.lastCall).toEqual(['#a > b']);

  // The application's menu opens when Alt is released and nobody has taken it.
  const taken: boolean[] = [];
  host.addEventListener('keydown', (event) => taken.push(event.defaultPrevented));
  await userEvent.keyboard('{Alt>}{ArrowDown}{/Alt}');
  expect(hover.mock.lastCall).toEqual(['#a > c']);
  expect(taken).toEqual([true, true]);

  await userEvent.keyboard('{Enter}');
  expect(inspect.mock.calls).toEqual([['#a > c']]);
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}');
  expect(page.getByRole('treeitem').elements()).toHaveLength(1);
  await userEvent.click(button('Expand Card'));
  expect(page.getByRole('treeitem').elements()).toHaveLength(3);
  expect(inspect).toHaveBeenCalledOnce();
  expect(await accessibilityFaults(host)).toEqual([]);
});

test('args keep their own types, and the undo keys take them back where no text is typed', async () => {
  const story = standInStory('Primary', {
    args: { columns: 2, label: 'Save', busy: false, data: { a: 1 }, odd: 'xl' },
    argTypes: {
      columns: { control: 'inline-radio', options: [1, 2, 3] },
      size: { options: ['s'], defaultValue: 's' },
      odd: { options: ['s'] },
      weight: { control: 'number' },
    },
    unsupportedArgs: ['onClick'],
  });
  const { host, bridge } = show('properties', onStory(story));
  const args = () => bridge.state.get().args;
  await userEvent.selectOptions(page.getByLabelText('columns'), '3');
  expect(args()).toEqual({ columns: 3 });
  await expect.element(page.getByLabelText('size')).toHaveDisplayValue('s (default)');
  await expect.element(page.getByLabelText('odd')).toHaveDisplayValue('xl');
  await expect.element(page.getByLabelText('data')).toBeDisabled();

  await userEvent.type(page.getByLabelText('weight'), '1.5');
  expect(args()).toEqual({ columns: 3, weight: 1.5 });
  await userEvent.clear(page.getByLabelText('weight'));
  expect(args()).toEqual({ columns: 3, weight: undefined });
  await expect
    .element(page.getByRole('status'))
    .toHaveTextContent('2 changes, preview only. The component and its stories are unchanged.');
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(args()).toEqual({ columns: 3, weight: 1.5 });

  await userEvent.click(page.getByLabelText('busy'));
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(args()).toEqual({ columns: 3, weight: 1.5 });
  // The button goes with what it did; the keys still reach the panel.
  await userEvent.click(button('Revert columns'));
  expect(args()).toEqual({ weight: 1.5 });
  await expect.poll(() => document.activeElement).not.toBe(document.body);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(args()).toMatchObject({ columns: 3 });
  expect(await accessibilityFaults(host)).toEqual([]);
});

test('a slot takes a component of the library, nothing, or again what the story wrote', async () => {
  const slots = {
    icon: { component: null, label: 'svg', props: {}, fixedProps: [] },
    action: { component: 'Button', label: 'Button', props: { size: 's' }, fixedProps: ['onClick'] },
  };
  const info = { importPath: '', argTypes: { size: {} } };
  const components = [
    { ...info, name: 'Badge', props: { size: 'm' } },
    { ...info, name: 'Button', props: { size: 'l' } },
  ];
  const { bridge } = show('properties', { ...onStory(standInStory('Primary', { slots })), components });
  const icon = page.getByLabelText('Component in icon');
  await expect.element(icon).toHaveDisplayValue('svg (as written)');
  await userEvent.selectOptions(icon, 'Nothing');
  expect(bridge.state.get().args).toEqual({ icon: slotArg({ component: null, props: {} }) });
  await userEvent.selectOptions(icon, 'Badge');
  await expect.element(page.getByLabelText('size').first()).toHaveValue('m');
  await userEvent.selectOptions(icon, 'svg (as written)');
  expect(bridge.state.get().args).toEqual({});

  await userEvent.fill(page.getByLabelText('size'), 'xs');
  expect(bridge.state.get().args).toEqual({ action: slotArg({ component: 'Button', props: { size: 'xs' } }) });
  await userEvent.selectOptions(page.getByLabelText('Component in action'), 'Badge');
  await userEvent.selectOptions(page.getByLabelText('Component in action'), 'Button');
  expect(bridge.state.get().args).toEqual({});
});

test('a story that follows no controls says so, and names one that does', async () => {
  const showcase = standInStory('All sizes', { argsLive: false });
  const primary = standInStory('Primary');
  const onFix = vi.fn();
  const { bridge } = show('properties', { stories: [showcase, primary], selectedId: showcase.id }, { onFix });
  await userEvent.click(button('Make it adjustable with AI'));
  expect(onFix).toHaveBeenCalledWith(expect.stringContaining('The "All sizes" story'));
  await userEvent.click(button('Open Primary to adjust'));
  expect(bridge.state.get().selectedId).toBe(primary.id);
});
