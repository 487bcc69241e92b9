/*
 * Checks which tokens are offered for a declaration, in which order, and which text styles an
 * element can move to. Small token documents go through the real layer and index functions, and
 * the results are compared as lists of paths, so a change in either filtering or ranking shows up.
 * Further tests cover the spacing tokens that the canvas measures by and the labels made from
 * names.
 */
import { expect, test } from 'vitest';
import type { CanvasInspectedDeclaration } from '../../../common/canvas/protocol.ts';
import { tokenLayersOf } from '../../../common/tokens/token-layers.ts';
import type { TokenDocument } from '../../../common/tokens/token-tree.ts';
import { suggestTokensForDeclaration } from './suggestions.ts';
import { detectTextStyle, labelFromName } from './text-styles.ts';
import { layerTests, spacingTokensFromIndex, tokenIndex } from './token-index.ts';

/**
 * Null leaves out the type altogether, which makes a token that only its path can classify.
 */
const token = ($type: string | null, $value: unknown = '1px') => ({ $value, ...($type && { $type }) });
const color = token('color', '#000');
const size = token('dimension', { value: 8, unit: 'px' });

/**
 * None of the primitive tokens may turn up among the suggestions, and of the component layer only
 * those under button-group, since the helper below asks for ButtonGroup.
 */
const LAYERS = {
  primitive: { color: { red: color }, space: { 4: size } },
  semantic: {
    color: { text: { muted: color, strong: color }, action: color },
    space: { 2: size, 10: size },
    radius: { card: size },
    border: { width: { thin: size } },
    shadow: { card: token('shadow') },
    opacity: { faint: token('number') },
    elevation: token(null),
  },
  component: { 'button-group': { color: { text: color } }, card: { color: color } },
} satisfies Record<string, TokenDocument>;
/**
 * Names the semantic layer only, so the component layer shows what happens without a label of its
 * own.
 */
const LAYOUT = { layers: [{ id: 'semantic', label: 'Semantic', shared: false }], cssPrefix: 'ds' };

const index = (layers: Record<string, TokenDocument>, layout?: typeof LAYOUT) =>
  tokenIndex(tokenLayersOf({ layers }), layout);
const tests = (layers: Record<string, TokenDocument>) => layerTests(tokenLayersOf({ layers }));

/**
 * A name that starts with two dashes stands for a token in use, anything else for the kind of a
 * literal part. This way one table can test both branches.
 */
const offered = (
  layers: Record<string, TokenDocument>,
  property: string,
  has: string | 'color' | 'dimension' | 'whole',
) => {
  const isToken = has.startsWith('--');
  const part = isToken ? undefined : { kind: has as 'whole' };
  const declaration = { property, varName: isToken ? has : null };
  return suggestTokensForDeclaration(declaration, index(layers), tests(layers), 'ButtonGroup', part).map(
    ({ path }) => path,
  );
};

// In the first case color.text.strong shares the group color.text with the present token and ranks
// first. The other two both have "color" in their path and go by name. The color of card belongs
// to another component and is left out. For box-shadow, elevation has no type and gets in by its
// path. The last case is empty because color has no token types listed for a whole value.
test.each([
  // The siblings of the present token first; of the top layer the component's own only.
  ['color', '--color-text-muted', ['color.text.strong', 'button-group.color.text', 'color.action']],
  ['gap', '--space-2', ['space.10']],
  ['padding', 'dimension', ['space.2', 'space.10']],
  ['border', 'dimension', ['border.width.thin']],
  ['border', 'color', ['button-group.color.text', 'color.action', 'color.text.muted', 'color.text.strong']],
  ['box-shadow', 'whole', ['elevation', 'shadow.card']],
  ['color', 'whole', []],
])('for %s with %s come %j', (property, has, paths) => {
  expect(offered(LAYERS, property, has)).toEqual(paths);
});

test('where no path tells what fits, tokens of the same type do, and without a type all', () => {
  const semantic = { size: { a: size }, ink: color, paper: color };
  expect(offered({ base: {}, semantic }, 'color', '--ink')).toEqual(['paper']);
  expect(offered({ base: {}, semantic }, 'color', 'color')).toEqual(['ink', 'paper']);
  // No token has this name, so there is no type to filter by, and no path rule covers
  // letter-spacing. All three rank the same, as none is named for text. The 8px of size.a puts it
  // before the colours, which have no length and go by name.
  expect(offered({ base: {}, semantic }, 'letter-spacing', '--nowhere')).toEqual(['size.a', 'ink', 'paper']);
});

test.each([
  ['colour', 'color', 'color'],
  ['space', 'padding', 'dimension'],
  ['size', 'width', 'dimension'],
  ['border-radius', 'border-radius', 'dimension'],
  ['fontSizes', 'font-size', 'dimension'],
  ['font-weights', 'font-weight', 'whole'],
])('a token of the type "%s" is offered for %s, as one that is spelled in another way', (type, property, part) => {
  // The paths a and b say nothing about any property, so only the type can bring a in, and b shows
  // that an unrelated type stays out.
  expect(offered({ base: {}, semantic: { a: token(type), b: token('other') } }, property, part)).toEqual(['a']);
});

test('of lengths those of the use come first and those of text last, each by what they come to', () => {
  const px = (value: string) => token('dimension', value);
  const semantic = {
    space: { small: px('8px'), base: px('{space.small}'), large: px('1rem') },
    font: { size: { tiny: px('2px') } },
    icon: { size: px('4px') },
    card: { padding: px('12px') },
  };
  const widths = { text: { width: { icon: px('1px') } }, border: { width: { thick: px('3px') } } };
  // The 3px width comes before the 1px one: rank is compared before length, and only the first
  // path speaks of lines.
  expect(offered({ base: {}, semantic: widths }, 'border', 'dimension')).toEqual([
    'border.width.thick',
    'text.width.icon',
  ]);
  // The three spacing paths share the best rank and go by 8, 12 and 16 pixels, where 1rem counts
  // as 16. The icon size fits padding less well and the font size is for text, so both come later
  // although they are shorter.
  expect(offered({ base: {}, semantic }, 'padding', '--space-small')).toEqual([
    'space.base',
    'card.padding',
    'space.large',
    'icon.size',
    'font.size.tiny',
  ]);
});

test('a token shows what it comes to, also where it only changes the opacity of another', () => {
  const semantic = {
    ink: token('color', '#111111'),
    faint: token('color', 'rgba({ink}, 0.5)'),
    soft: token('color', '{faint}'),
  };
  const found = suggestTokensForDeclaration(
    { property: 'color', varName: '--ink' },
    index({ semantic }),
    tests({ semantic }),
    '',
  );
  // The value of soft takes more than one step: {faint} becomes rgba({ink}, 0.5), and then the
  // colour of ink is filled in.
  expect(found.map(({ resolved }) => resolved)).toEqual(['rgba(#111111, 0.5)', 'rgba(#111111, 0.5)']);
});

test('of a project with a single layer all tokens are offered', () => {
  expect(offered({ colors: { red: color, blue: color } }, 'color', '--red')).toEqual(['blue']);
});

test('layers that only sort tokens keep none back, and those that others give a meaning do', () => {
  // No token here refers to one in another layer, so none of the three layers counts as raw
  // values. The type of the first layer stands at its root and holds for the token inside.
  const sorted = {
    colors: { $type: 'color', palette: { red: { $value: 'red' } } },
    fonts: { font: { size: { body: size } } },
    spacing: { size: { space: { 1: size } } },
  };
  expect(offered(sorted, 'color', 'color')).toEqual(['palette.red']);
  expect(offered(sorted, 'padding', 'dimension')).toEqual(['size.space.1']);
  // Both paths contain "size", which fits width, but a font size ranks behind for a property that
  // isn't about text.
  expect(offered(sorted, 'width', 'dimension')).toEqual(['size.space.1', 'font.size.body']);
  const sizes = { size: { blur: { 1: size }, space: { 1: size } } };
  // Both are 8px long and both paths contain "size". By name blur would come first, so the order
  // shows that "space" ranks higher for padding.
  expect(offered({ sizes }, 'padding', '--nowhere')).toEqual(['size.space.1', 'size.blur.1']);
  // One reference from theme to palette.red is enough to make the colors layer a source of raw
  // values, which is then held back.
  const leveled = { ...sorted, theme: { ink: token('color', '{palette.red}') } };
  expect(offered(leveled, 'color', 'color')).toEqual(['ink']);
});

test('behind a custom property of the library’s own the token tells what fits', () => {
  const layers = { colors: { red: color, blue: color, wide: size } };
  // The first name is not in the index, so the type comes from --red behind it and excludes the
  // length. Only the declaration's own variable is left out of the offer, which is why red itself
  // stays in it.
  const chain = ['--danger', '--red'].map((name) => ({ name, rawValue: '' }));
  const declaration = { property: 'color', varName: '--danger', chain };
  const found = suggestTokensForDeclaration(declaration, index(layers), tests(layers), 'Button');
  expect(found.map(({ path }) => path)).toEqual(['blue', 'red']);
});

test('the canvas measures by the spacing tokens, of which those of components are no scale', () => {
  const tokens = index({ ...LAYERS, component: { card: { padding: size, size } } }, LAYOUT);
  expect(tokens.get('--ds-space-10')).toMatchObject({ value: '8px', layerLabel: 'Semantic' });
  expect(tokens.get('--ds-card-size')).toMatchObject({ layerLabel: 'component' });
  // Unlike the suggestions, this list includes the primitive layer. A token of the top layer is
  // kept for its padding path but marked as no scale, and card.size is not taken for spacing at
  // all.
  expect(spacingTokensFromIndex(tokens, tests(LAYERS).isTopLayer)).toEqual([
    { varName: '--ds-space-4', path: 'space.4', scale: true },
    { varName: '--ds-space-2', path: 'space.2', scale: true },
    { varName: '--ds-space-10', path: 'space.10', scale: true },
    { varName: '--ds-card-padding', path: 'card.padding', scale: false },
  ]);
  // Without a type the value decides as well: a reference or a length is kept, while a keyword
  // such as red is dropped.
  const untyped = { space: { a: token(null, '{x.y}'), b: token(null, '1.5rem'), c: token(null, 'red') } };
  expect(spacingTokensFromIndex(index({ untyped }), () => false).map(({ path }) => path)).toEqual([
    'space.a',
    'space.b',
  ]);
});

/**
 * Fills in only the fields that the detection reads, hence the cast.
 */
const declarations = (reads: Record<string, string>, state: string | null = null) =>
  Object.entries(reads).map(
    ([property, varName]) => ({ property, varName, state, pseudo: null }) as CanvasInspectedDeclaration,
  );
const type = { size: token('fontSize'), weight: token('fontWeight') };

// Caption has no weight and hero has none either, so neither can replace both tokens that are
// read, and ink holds colours. In the last case a single declaration is too little to make out a
// style.
test.each([
  [
    'a group before the property',
    {
      typography: {
        heading: type,
        bodySmall: type,
        caption: { size: type.size, line: token('lineHeight') },
        ink: { a: color, b: color },
      },
    },
    { 'font-size': '--typography-heading-size', 'font-weight': '--typography-heading-weight' },
    ['Heading', 'Body small: --typography-body-small-size --typography-body-small-weight'],
  ],
  [
    'a group behind it',
    {
      size: { heading: type.size, body: type.size, hero: type.size },
      weight: { heading: type.weight, body: type.weight },
    },
    { 'font-size': '--size-heading', 'font-weight': '--weight-heading' },
    ['Heading', 'Body: --size-body --weight-body'],
  ],
  ['one property only', { typography: { a: type, b: type } }, { 'font-size': '--typography-a-size' }, []],
])('an element can move from one text style to another: %s', (_, document, reads, style) => {
  const tokens = index({ semantic: document });
  const found = detectTextStyle(declarations(reads), tokens);
  const choices = found?.choices.map(
    ({ label, operations }) => `${label}: ${operations.map(({ toVar }) => toVar).join(' ')}`,
  );
  expect(found ? [found.label, ...(choices ?? [])] : []).toEqual(style);
  // The same reads under a state give nothing, since only declarations at rest count.
  expect(detectTextStyle(declarations(reads, ':hover'), tokens)).toBeNull();
});

// A name without any letters or digits leaves no words and comes back unchanged.
test.each([
  ['headingLarge', 'Heading large'],
  ['body-sm', 'Body sm'],
  ['--', '--'],
])('%s reads as %s', (name, label) => {
  expect(labelFromName(name)).toBe(label);
});
