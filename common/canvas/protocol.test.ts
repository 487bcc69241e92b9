/*
 * Pins down what passes as a message between host and canvas, and how stories, args, spacing and
 * states are named or found. The two message guards take any value and judge its source, type and
 * contents; the other helpers turn plain input into text, a kind, a declaration or a list. Small
 * builders such as `rule` and `token` fill in the fields that a table doesn't vary.
 */
import { expect, test } from 'vitest';
import {
  boxSideVar,
  controlKind,
  forcedStateSelector,
  formatArgValue,
  gapVar,
  isCanvasHostMessage,
  isCanvasRuntimeMessage,
  matchComponentStories,
  slotArg,
  CANVAS_MESSAGE_SOURCE as source,
  spacingDeclaration,
  spacingLabel,
  splitCssValue,
  storyNameFromExport,
  storyTitle,
} from './protocol.ts';

/**
 * `children` is unknown so that a row can plant a malformed node at any depth.
 */
const tree = (children: unknown) => ({ selector: 'a', kind: 'element', label: 'a', detail: '', children });

// `toString` is inherited by every plain object, and `['reload']` turns into the key `reload`, so
// neither may pass through a lookup by type. The tree with null children two levels down shows
// that nested nodes are checked as well.
test.each([
  [{ source, type: 'select', storyId: 'a', args: { size: 4, icon: null }, globals: { theme: 'dark' } }, 'host'],
  [{ source, type: 'select', storyId: 'a', args: [], globals: {} }, null],
  [{ source, type: 'select', storyId: 'a', args: {}, globals: { theme: 1 } }, null],
  [{ source, type: 'zoom', zoom: 'fit' }, 'host'],
  [{ source, type: 'zoom', zoom: Number.NaN }, null],
  [{ source, type: 'board', board: { rows: [], states: ['hover'], omitted: 0 } }, 'host'],
  [{ source, type: 'board', board: { rows: [], states: ['pressed'], omitted: 0 } }, null],
  [{ source, type: 'status', storyId: 'a', phase: 'ready' }, 'canvas'],
  [{ source, type: 'status', storyId: 'a', phase: 'error', error: 4 }, null],
  [{ source, type: 'tree', nodes: [tree([tree([])])] }, 'canvas'],
  [{ source, type: 'tree', nodes: [tree([tree(null)])] }, null],
  [{ source, type: 'toString' }, null],
  [{ source, type: ['reload'] }, null],
  [{ source: 'other', type: 'reload' }, null],
  [{ type: 'reload' }, null],
  ['reload', null],
  [null, null],
])('%j is a message from: %s', (value, from) => {
  // Both guards see every value, so a message of one side must also be turned down by the other.
  expect([isCanvasHostMessage(value), isCanvasRuntimeMessage(value)]).toEqual([from === 'host', from === 'canvas']);
});

// In a slot, true is written as the bare name, false in full, and empty children vanish. An object
// that merely has the marker key with a string is no slot and comes out as JSON.
test.each([
  ['text', 'text'],
  [4, '4'],
  [[1, 'a'], '[1,"a"]'],
  [undefined, 'undefined'],
  [slotArg({ component: null, props: { size: 1 } }), 'nothing (empty)'],
  [
    slotArg({ component: 'Icon', props: { size: 4, name: 'x', round: true, flat: false, children: '' } }),
    '<Icon size={4} name="x" round flat={false} />',
  ],
  [slotArg({ component: 'Tag', props: { children: 'New' } }), '<Tag>New</Tag>'],
  [{ $$corvalenSlot: 'Icon' }, '{"$$corvalenSlot":"Icon"}'],
])('writes the arg %j', (value, written) => {
  expect(formatArgValue(value)).toBe(written);
});

// A named control wins over options, options win over the type of the value, and an empty list of
// options counts as none.
test.each([
  [{ control: 'color', options: ['a'] }, true, 'color'],
  [{ control: { type: 'range' } }, 1, 'range'],
  [{ control: {}, options: ['a'] }, 'a', 'select'],
  [{ options: [] }, false, 'boolean'],
  [undefined, 1, 'number'],
  [undefined, { a: 1 }, 'text'],
])('the control of %j for %j', (type, value, kind) => {
  expect(controlKind(type, value)).toBe(kind);
});

// In a run of capitals the last one begins the next word, hence `XML Parser`.
test.each([
  ['primaryButton', 'Primary Button'],
  ['XMLParser', 'XML Parser'],
  ['Size_Large2', 'Size Large 2'],
])('names the story of the export %s', (exportName, name) => {
  expect(storyNameFromExport(exportName)).toBe(name);
});

// A file name that says `index`, `stories` or the folder again adds nothing, and case doesn't
// matter for that. `index` stays where no folder could name the story. An explicit title replaces
// the path, untrimmed, but still gets the prefix.
test.each([
  ['./Forms/Input/Input.stories.tsx', '', undefined, 'Forms/Input'],
  ['Forms/Input/index.stories.tsx', '', undefined, 'Forms/Input'],
  ['Forms/Input/stories.tsx', '', undefined, 'Forms/Input'],
  ['date-picker/Date-Picker.stories.tsx', 'Kit/', undefined, 'Kit/Date-Picker'],
  ['Button/Button.mobile.stories.tsx', '', undefined, 'Button/Button.mobile'],
  ['index.stories.tsx', '', undefined, 'index'],
  ['Input.stories.tsx', 'Kit/', 'Forms/Input', 'Kit/Forms/Input'],
  ['Input.stories.tsx', '', ' Forms/Input', ' Forms/Input'],
])('the title of %s below "%s" that says %s', (path, prefix, explicit, title) => {
  expect(storyTitle(path, prefix, explicit)).toBe(title);
});

const stories = [
  { id: 'a', componentName: 'Date Picker', importPath: '' },
  { id: 'b', componentName: 'Forms', importPath: 'src/components/DatePicker/DatePicker.stories.tsx' },
  { id: 'c', componentName: 'date-picker', importPath: '' },
  { id: 'd', componentName: 'Date', importPath: 'src/components/Date/Date.stories.tsx' },
  { id: 'e', componentName: '', importPath: '' },
  { id: 'f', componentName: 'Card (Legacy)', importPath: '' },
  { id: 'g', componentName: 'Examples', importPath: 'src/date-picker/stories/index.story.tsx' },
  { id: 'h', componentName: 'Range', importPath: 'src/DatePicker/Range.stories.tsx' },
];

// Names are compared without case, blanks and punctuation, but as a whole: `Date` doesn't find
// `Date Picker`. The folder counts too, except that story h belongs to `Range`, a known component
// of its own. An empty name finds nothing, not even the story without a name.
test.each([
  ['DatePicker', 'a b c g'],
  ['Date', 'd'],
  ['Range', 'h'],
  ['CardLegacy', 'f'],
  ['Picker', ''],
  ['', ''],
])('the stories of "%s"', (name, ids) => {
  expect(
    matchComponentStories(stories, name, ['DatePicker', 'Range'])
      .map(({ id }) => id)
      .join(' '),
  ).toBe(ids);
});

test('splits a value outside its brackets', () => {
  expect(splitCssValue(' var(--a, 4px 8px)\n calc(1px + (2px * 3)) ')).toEqual([
    'var(--a, 4px 8px)',
    'calc(1px + (2px * 3))',
  ]);
});

/**
 * `\w` knows only ASCII letters, so `--größe` is cut to `--gr` here; the test of the sides reads
 * the name again with Unicode letters.
 */
const rule = (property: string, rawValue: string, state: string | null = null) => {
  const varName = /--[\w-]+/.exec(rawValue)?.[0] ?? null;
  return { property, rawValue, varName, state, pseudo: null };
};

// The letters stand for top, right, bottom and left. With three values the left side repeats the
// right one, so `var(--a) 4px var(--c)` gives `a - c -`.
test.each([
  [rule('padding', 'var(--a) var(--b)'), 'a b a b'],
  [rule('padding', 'var(--a) 4px var(--c)'), 'a - c -'],
  [rule('padding', '4px 8px var(--c) var(--d)'), '- - c d'],
  [rule('padding', 'var(--größe)'), 'größe größe größe größe'],
  [rule('padding-inline', 'var(--a) var(--b)'), 'a b b a'],
  [rule('padding-inline', 'var(--a)'), 'a a a a'],
  [rule('padding', '4px'), '- - - -'],
])('the properties behind the sides of %j', (declaration, expected) => {
  const varName = declaration.varName && (/--[\p{L}-]+/u.exec(declaration.rawValue)?.[0] ?? null);
  const sides = (['top', 'right', 'bottom', 'left'] as const).map((side) =>
    boxSideVar({ ...declaration, varName }, 'padding', side),
  );
  expect(sides.map((side) => side ?? '-').join(' ')).toBe(expected);
});

// `padding-right` applies only on hover, so the right side falls back to `padding-inline` and its
// 2px.
test('the most exact declaration at rest sets a distance', () => {
  const declarations = [
    rule('column-gap', 'var(--a)'),
    rule('gap', 'var(--b) var(--c)'),
    rule('padding', '1px'),
    rule('padding-inline', '2px'),
    rule('padding-left', '3px'),
    rule('row-gap', 'var(--d)'),
    rule('padding-right', '4px', ':hover'),
  ];
  const paddings = (['top', 'right', 'left'] as const).map((side) => spacingDeclaration(declarations, 'padding', side));
  expect(paddings.map((found) => found?.rawValue)).toEqual(['1px', '2px', '3px']);
  // For gaps the later declaration wins: `gap` overrides the `column-gap` before it with its
  // second value, and `row-gap` then overrides the first.
  expect([gapVar(declarations, 'column'), gapVar(declarations, 'row'), gapVar([], 'row')]).toEqual(['c', 'd', null]);
});

const token = (path: string, px: number, scale = true) => ({ varName: `--${path}`, path, px, scale });
const scale = [token('space.medium', 16), token('space.b', 16), token('space.a', 16), token('card.gap', 24, false)];

// A named property settles the label even if its size differs: 16 stays `card.gap`, which has 24.
// Without a name only tokens of the scale count, so 24.04 is rounded to 24 and off the scale,
// while a list without scale tokens leaves nothing to be off from.
test.each([
  [16, '--card.gap', scale, '16 · card.gap', false],
  [16, 'gone', scale, '16 · gone', false],
  [15.6, null, scale, '15.6 ≈ space.a', false],
  [24.04, null, scale, '24 · off-scale', true],
  [0.3, null, scale, '0.3', false],
  [24, null, scale.slice(3), '24', false],
])('labels %d set by %s', (distance, varName, tokens, text, offScale) => {
  expect(spacingLabel(distance, varName, tokens)).toEqual({ text, offScale });
});

/**
 * Matches the element that carries the class and everything inside it.
 */
const forced = (state: string) => `:is(.corvalen-force--${state}, .corvalen-force--${state} *)`;

// Forcing focus also replaces `:focus-visible`, but leaves `:hover` alone. An escaped colon is
// part of a class name, and `:hover-card` is another word; null means that the selector doesn't
// ask for the state.
test.each([
  ['.tab:active', 'active', `.tab${forced('active')}`],
  ['.tab:focus-visible:hover > a:focus', 'focus', `.tab${forced('focus')}:hover > a${forced('focus')}`],
  ['.tab:hover', 'active', null],
  ['.tab:hover-card', 'hover', null],
  ['.hover\\:underline\\:hover:hover', 'hover', `.hover\\:underline\\:hover${forced('hover')}`],
  ['.a:not(:hover)', 'hover', `.a:not(${forced('hover')})`],
] as const)('forces %s into %s', (selector, state, rewritten) => {
  expect(forcedStateSelector(selector, state)).toBe(rewritten);
});
