/*
 * Checks the chips, the prompt and the memory of left-out parts against one made-up context in
 * which every part is filled. The tests override just the fields they are about. Most hand the
 * context straight to the functions; the last one goes through the shared `canvasContext` store
 * instead.
 */
import { expect, test } from 'vitest';
import { type CanvasInspectedDeclaration, slotArg } from '../../common/canvas/protocol.ts';
import {
  type CanvasContext,
  type CanvasContextKind,
  canvasContext,
  setCanvasContext,
  toggleContextKind,
} from './context.ts';
import { canvasContextChips, withCanvasContext } from './context-request.ts';
import { standInStory } from './frame/stand-in-story.ts';

/**
 * By default a hard-coded value: no variable, no chain and nothing resolved, unless the caller
 * says otherwise.
 */
const declaration = (more: Partial<CanvasInspectedDeclaration>): CanvasInspectedDeclaration => ({
  property: 'color',
  rawValue: '#fff',
  selector: '._button_1omkl_3',
  pseudo: null,
  state: null,
  source: null,
  varName: null,
  chain: [],
  resolved: '',
  ...more,
});
const picture = { dataUrl: 'data:image/png;base64,AA', name: 'canvas.png' };
/**
 * Holds the awkward cases together: a class name with stray spaces and a scoped class, a chain of
 * two variables, a variable without a chain, and 17 declarations, one more than the prompt shows.
 */
const context = (more: Partial<CanvasContext> = {}): CanvasContext => ({
  componentName: 'Button',
  story: standInStory('Primary'),
  args: { disabled: true, wide: false, size: 'large', icon: slotArg({ component: 'Star', props: {} }) },
  globals: [{ title: 'Theme', value: 'Dark' }],
  selection: {
    tag: 'button',
    className: ' _button_1omkl_3  button--primary',
    path: 'div.card > button._button_1omkl_3',
    selector: '.card > .button',
    declarations: [
      declaration({
        state: ':hover',
        varName: '--a',
        chain: [
          { name: '--a', rawValue: 'var(--b)' },
          { name: '--b', rawValue: 'teal' },
        ],
        resolved: 'teal',
      }),
      declaration({ property: 'padding', varName: '--gone' }),
      ...Array.from({ length: 15 }, () => declaration({ property: 'margin', rawValue: '3px', resolved: '3px' })),
    ],
    ancestors: [],
    climbed: false,
  },
  capture: async () => picture,
  ...more,
});

test('each part of the context has its chip', () => {
  expect(canvasContextChips(context()).map(({ kind, label, title }) => [kind, label, title])).toEqual([
    ['selection', '.button', 'The element you inspected: div.card > button.button'],
    ['story', 'Story: Primary', 'src/components/Button/Button.stories.tsx'],
    ['args', 'disabled, wide=false, size=large, icon=<Star />', 'Args you changed in Controls'],
    ['globals', 'Theme: Dark', 'Canvas toolbar settings'],
    ['screenshot', 'Preview image', 'A picture of the canvas as you see it'],
  ]);
  // The story's chip has no condition, so it alone remains when the other parts are empty or
  // absent.
  const { capture: _, ...bare } = context({ args: {}, globals: [], selection: null });
  expect(canvasContextChips(bare).map(({ kind }) => kind)).toEqual(['story']);
});

test('a request says what the designer was looking at', async () => {
  // The designer's own image has to stay first, with the canvas picture added behind it.
  const own = { dataUrl: 'data:image/png;base64,BB', name: 'own.png' };
  const { text, images } = await withCanvasContext({ text: 'Calmer', images: [own] }, context(), new Set());
  expect(images).toEqual([own, picture]);
  // Of the 17 declarations 16 are shown: the color, the padding and 14 of the 15 margins, hence
  // the repeat. The padding has nothing resolved, so its line ends at the variable's name without
  // an equals sign.
  expect(text).toBe(
    `Calmer
---
Context from the preview canvas (what the designer was looking at while asking):
- Story: "Primary" (export Primary in src/components/Button/Button.stories.tsx)
- Args changed from the story's defaults: disabled, wide=false, size=large, icon=<Star />
- Canvas settings: Theme = Dark
- Selected element: \`div.card > button.button\` (selector \`.card > .button\`)
  Styled by these tokens (each chain runs from the rule down to its value):
  - color :hover in \`.button\`: --a → --b = teal
  - padding in \`.button\`: --gone
${'  - margin in `.button`: hard-coded 3px = 3px\n'.repeat(14)}- A screenshot of the canvas is attached.`,
  );
});

// In the first row only the canvas settings are left to tell. In the other two only the screenshot
// is, and taking it yields null or fails, so nothing may be added to the text at all.
test.each<[string, CanvasContextKind[], CanvasContext['capture'], string]>([
  [
    'leaves out what the designer left out',
    ['story', 'args', 'selection', 'screenshot'],
    undefined,
    '- Canvas settings',
  ],
  ['promises no picture that there isn’t', ['story', 'args', 'selection', 'globals'], async () => null, ''],
  ['goes on when taking a picture fails', ['story', 'args', 'selection', 'globals'], () => Promise.reject(), ''],
])('the context %s', async (_, leftOut, capture, rest) => {
  // An undefined `capture` passes undefined on, so the default applies and the fixture's own
  // picture stays available.
  const given = context(capture && { capture });
  const { text, images } = await withCanvasContext({ text: 'Calmer', images: [] }, given, new Set(leftOut));
  expect(images).toEqual([]);
  // The first three lines are the request, the separator and the heading; behind them exactly one
  // line may follow.
  if (rest) expect(text.split('\n').slice(3)).toEqual([expect.stringContaining(rest)]);
  else expect(text).toBe('Calmer');
});

// `args` is toggled once and stays out, `story` twice and is back in. New args for the same story
// keep that choice, while a story with another id clears it.
test('a part stays left out until there is another story', () => {
  setCanvasContext(context());
  toggleContextKind('args');
  toggleContextKind('story');
  toggleContextKind('story');
  setCanvasContext(context({ args: {} }));
  expect([...canvasContext.get().leftOut]).toEqual(['args']);
  setCanvasContext(context({ story: standInStory('Ghost') }));
  expect([...canvasContext.get().leftOut]).toEqual([]);
});
