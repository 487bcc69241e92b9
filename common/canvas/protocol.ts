/**
 * What the studio and the canvas page say to each other by window messages, and the rules that both apply to it. The
 * page runs inside the component library, so this file is copied there as it is: it imports nothing and touches
 * neither the document nor the system.
 *
 * Each side treats the other as a stranger. A record is therefore written as the checks that it has to pass, and its
 * type follows from them.
 */

type Check<Value> = (value: unknown) => value is Value;
type Checked<Of> = Of extends Check<infer Value> ? Value : never;
type Checks = Record<string, Check<unknown>>;
type OptionalKey<Of extends Checks> = { [Key in keyof Of]: undefined extends Checked<Of[Key]> ? Key : never }[keyof Of];
type Shown<Of> = { [Key in keyof Of]: Of[Key] };
type RecordOf<Of extends Checks> = Shown<
  { [Key in Exclude<keyof Of, OptionalKey<Of>>]: Checked<Of[Key]> } & { [Key in OptionalKey<Of>]?: Checked<Of[Key]> }
>;

const text: Check<string> = (value) => typeof value === 'string';
const number = ((value) => Number.isFinite(value)) as Check<number>;
const flag: Check<boolean> = (value) => typeof value === 'boolean';
const anyList: Check<unknown[]> = Array.isArray;
const anyRecord: Check<Record<string, unknown>> = (value): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
const oneOf =
  <const Value>(...values: readonly Value[]): Check<Value> =>
  (value): value is Value =>
    values.includes(value as Value);
const either =
  <One, Other>(one: Check<One>, other: Check<Other>): Check<One | Other> =>
  (value) =>
    one(value) || other(value);
const nullable = <Value>(check: Check<Value>) => either(oneOf(null), check);
const optional = <Value>(check: Check<Value>) => either(oneOf(undefined), check);
const listOf =
  <Value>(check: Check<Value>): Check<Value[]> =>
  (value): value is Value[] =>
    Array.isArray(value) && value.every(check);
const mapOf =
  <Value>(check: Check<Value>): Check<Record<string, Value>> =>
  (value): value is Record<string, Value> =>
    anyRecord(value) && Object.values(value).every(check);
const record =
  <Of extends Checks>(checks: Of): Check<RecordOf<Of>> =>
  (value): value is RecordOf<Of> =>
    anyRecord(value) && Object.entries(checks).every(([key, check]) => check(value[key]));

// Stories

const argType = record({
  control: optional(either(text, record({ type: optional(text) }))),
  options: optional(anyList),
  description: optional(text),
  /** The component's own, for an arg that is left out. */
  defaultValue: optional(text),
});
export type CanvasArgType = Checked<typeof argType>;

/** An arg whose value is a rendered element. */
const slot = record({
  /** The library's component that it is; null for any other element. */
  component: nullable(text),
  label: text,
  props: anyRecord,
  /** Names of the props that no message can carry: functions and markup. */
  fixedProps: listOf(text),
});
export type CanvasSlot = Checked<typeof slot>;

const layout = oneOf('padded', 'centered', 'fullscreen');
export type CanvasLayout = Checked<typeof layout>;

const storyEntry = record({
  /** The same as in the index of the library's Storybook. */
  id: text,
  title: text,
  name: text,
  exportName: text,
  /** Relative to the library, with "/" on every system. */
  importPath: text,
  /** The last part of the title. */
  componentName: text,
  hasPlay: flag,
  layout,
  args: anyRecord,
  argTypes: mapOf(argType),
  /** Names of the args that no message can carry: functions and markup. */
  unsupportedArgs: listOf(text),
  /** False when controls change nothing: the story's render takes no arguments. */
  argsLive: flag,
  slots: mapOf(slot),
});
export type CanvasStoryEntry = Checked<typeof storyEntry>;

/** A component of the library that can be put into a slot. */
const componentInfo = record({
  name: text,
  /** The path of the story file. */
  importPath: text,
  /** What it starts with: the args of its first story. */
  props: anyRecord,
  argTypes: mapOf(argType),
});
export type CanvasComponentInfo = Checked<typeof componentInfo>;

/** A story file that could not be loaded. */
const moduleFailure = record({
  importPath: text,
  message: text,
  /** The lines around the fault. */
  frame: optional(text),
});
export type CanvasModuleFailure = Checked<typeof moduleFailure>;

/** A global that the library's Storybook offers in its toolbar, such as a theme. */
const toolbarGlobal = record({ name: text, title: text, items: listOf(record({ value: text, title: text })) });
export type CanvasToolbarGlobal = Checked<typeof toolbarGlobal>;

// Inspection

const chainLink = record({
  /** With its "--". */
  name: text,
  rawValue: text,
});
export type CanvasChainLink = Checked<typeof chainLink>;

const inspectedDeclaration = record({
  property: text,
  rawValue: text,
  selector: text,
  pseudo: nullable(text),
  /** The interaction that the rule needs, such as ":hover"; null at rest. */
  state: nullable(text),
  /** The stylesheet's absolute path, where it is known. */
  source: nullable(text),
  /** A custom property that the value reads, with its "--". A value that reads several comes once for each. */
  varName: nullable(text),
  /** Which of the value's references to it are meant, from 0. Left out where it is the first alone. */
  occurrences: optional(listOf(number)),
  chain: listOf(chainLink),
  resolved: text,
  /** Set where it isn't all that the shorthand has: the sides, corners or axes that this is about. */
  sides: optional(listOf(text)),
  /** It stands under a condition, which holds now. */
  isConditional: optional(flag),
});
export type CanvasInspectedDeclaration = Checked<typeof inspectedDeclaration>;
/** In place of a selector: the element's own `style` says so, and no stylesheet. */
export const INLINE_STYLE = 'element.style';

const ancestor = record({
  segment: text,
  selector: text,
  /** As people would call it, for one whose classes say nothing. */
  name: optional(text),
});
export type CanvasAncestor = Checked<typeof ancestor>;

export type CanvasSides = [top: number, right: number, bottom: number, left: number];
const sides = ((value) => listOf(number)(value) && value.length === 4) as Check<CanvasSides>;

/** In CSS pixels, whatever the zoom. */
const boxMetrics = record({
  width: number,
  height: number,
  margin: sides,
  border: sides,
  padding: sides,
  rowGap: nullable(number),
  columnGap: nullable(number),
});
export type CanvasBoxMetrics = Checked<typeof boxMetrics>;

const inspectResult = record({
  tag: text,
  className: text,
  path: text,
  selector: text,
  declarations: listOf(inspectedDeclaration),
  /** As people would call it, for one whose classes say nothing. */
  name: optional(text),
  /** Outermost first. */
  ancestors: listOf(ancestor),
  /** The element lies around the one that was clicked. */
  climbed: flag,
  box: optional(boxMetrics),
});
export type CanvasInspectResult = Checked<typeof inspectResult>;

export interface CanvasTreeNode {
  selector: string;
  /** A library's component, a cell of the board, or any other element. */
  kind: 'component' | 'cell' | 'element';
  label: string;
  detail: string;
  children: CanvasTreeNode[];
}
const treeNode: Check<CanvasTreeNode> = (value): value is CanvasTreeNode => treeNodeFields(value);
const treeNodeFields = record({
  selector: text,
  kind: oneOf('component', 'cell', 'element'),
  label: text,
  detail: text,
  children: listOf(treeNode),
});

// Board

const boardState = oneOf('hover', 'focus', 'active', 'disabled');
export type CanvasBoardState = Checked<typeof boardState>;

const boardRow = record({
  storyId: text,
  label: text,
  /** Over the story's own. */
  args: anyRecord,
  canDisable: flag,
});
export type CanvasBoardRow = Checked<typeof boardRow>;

const board = record({
  rows: listOf(boardRow),
  /** The columns beside the one at rest. */
  states: listOf(boardState),
  /** How many rows there was no room for. */
  omitted: number,
});
export type CanvasBoard = Checked<typeof board>;

// Measuring, notes, accessibility

const spacingToken = record({
  /** With its "--". */
  varName: text,
  path: text,
  /** Belongs to the shared scale, not to one component. */
  scale: flag,
});
export type CanvasSpacingToken = Checked<typeof spacingToken>;

/** In CSS pixels of the canvas window, as shown. */
const rect = record({ x: number, y: number, width: number, height: number });
export type CanvasRect = Checked<typeof rect>;

const annotationTarget = record({
  selector: text,
  label: text,
  rect: optional(rect),
  /** The library's components around the element, innermost first. */
  components: optional(listOf(text)),
  /** On a board: the story that stands there, and what its row and column say. */
  cell: optional(record({ storyId: text, label: text })),
});
export type CanvasAnnotationTarget = Checked<typeof annotationTarget>;

const pin = record({ id: text, selector: text, number, active: flag });
export type CanvasPin = Checked<typeof pin>;

const a11yNode = record({ target: text, html: text, failureSummary: text });
export type CanvasA11yNode = Checked<typeof a11yNode>;

const a11yViolation = record({
  id: text,
  impact: oneOf('minor', 'moderate', 'serious', 'critical', null),
  help: text,
  helpUrl: text,
  description: text,
  nodes: listOf(a11yNode),
});
export type CanvasA11yViolation = Checked<typeof a11yViolation>;

const a11yStoryResult = record({
  storyId: text,
  storyName: text,
  violations: listOf(a11yViolation),
  passCount: number,
  incompleteCount: number,
});
export type CanvasA11yStoryResult = Checked<typeof a11yStoryResult>;

// Messages

const pointerMode = oneOf('none', 'inspect', 'annotate');
export type CanvasPointerMode = Checked<typeof pointerMode>;
const backdrop = oneOf('default', 'light', 'dark', 'checker');
export type CanvasBackdrop = Checked<typeof backdrop>;
const storyPhase = oneOf('loading', 'ready', 'error');
export type CanvasStoryPhase = Checked<typeof storyPhase>;

const hostMessages = {
  select: { storyId: text, args: anyRecord, globals: mapOf(text) },
  /** All overrides, not only the changed ones. */
  args: { args: anyRecord },
  /** All globals, the initial ones among them. */
  globals: { globals: mapOf(text) },
  play: {},
  'pointer-mode': { mode: pointerMode },
  pins: { pins: listOf(pin) },
  highlight: { selector: nullable(text) },
  inspect: { selector: text },
  a11y: { storyIds: listOf(text) },
  /** `isDark`: the project's theme is, so a page without a colour of its own has to be. */
  backdrop: { backdrop, isDark: optional(flag) },
  /** Null ends the board. */
  board: { board: nullable(board) },
  zoom: { zoom: either(number, oneOf('fit')) },
  hover: { selector: nullable(text) },
  'spacing-tokens': { tokens: listOf(spacingToken) },
  /** The canvas hears keys only while it has the focus. */
  modifiers: { alt: flag, shift: flag },
  reload: {},
  /** Answered at once by a page that isn't kept busy. */
  ping: {},
};

const runtimeMessages = {
  index: {
    stories: listOf(storyEntry),
    failures: listOf(moduleFailure),
    toolbar: listOf(toolbarGlobal),
    initialGlobals: mapOf(text),
    components: listOf(componentInfo),
    /** Why there can't be an index at all. */
    error: nullable(text),
    /** These are the stories of one component. Another index with all of them follows soon. */
    hasMore: optional(flag),
  },
  /** The code of this story file is about to run. Told only where one that never ends is looked for. */
  'running-file': { importPath: nullable(text) },
  /** Changed files may run now, of which any may never end. */
  evaluating: { isRunning: flag },
  /** A file was written, at that time: these are its path and those of all that import it. */
  changed: { at: number, importPaths: listOf(text), isForAll: flag },
  status: { storyId: text, phase: storyPhase, error: optional(text) },
  'play-result': { storyId: text, ok: flag, error: optional(text) },
  inspect: {
    payload: inspectResult,
    /** It is the element from before, with other styles. */
    isUpdate: optional(flag),
  },
  annotate: { payload: annotationTarget },
  'pin-click': { id: text },
  'a11y-progress': { done: number, total: number },
  'a11y-result': { results: listOf(a11yStoryResult) },
  'a11y-unavailable': {},
  'a11y-error': { message: text },
  escape: {},
  'toggle-pointer': { mode: oneOf('inspect', 'annotate') },
  tree: { nodes: listOf(treeNode) },
  /** `isFit`: all of the story was fitted into the window, and so the next one will be. */
  viewport: { zoom: number, isFit: optional(flag) },
  'open-story': { storyId: text },
  /** The undo keys went down, and not in a field that takes back its own text. */
  undo: {},
  /** What the page shows: a story's id, "board", or nothing yet. */
  pong: { shown: nullable(text) },
  /** The page goes, mostly to load anew. A download can look the same. */
  leaving: {},
};

type MessageOf<Of extends Record<string, Checks>> = {
  [Type in keyof Of]: Shown<{ type: Type } & RecordOf<Of[Type]>>;
}[keyof Of];
/** From the studio into the canvas. On its way each also carries the `source`. */
export type CanvasHostMessage = MessageOf<typeof hostMessages>;
/** From the canvas to the studio. */
export type CanvasRuntimeMessage = MessageOf<typeof runtimeMessages>;

export const CANVAS_MESSAGE_SOURCE = 'corvalen-canvas';
export const HOST_TYPES: ReadonlySet<string> = new Set(Object.keys(hostMessages));
export const RUNTIME_TYPES: ReadonlySet<string> = new Set(Object.keys(runtimeMessages));

/** Says nothing about who sent it: the receiver looks at the message's window and origin itself. */
export const isCanvasHostMessage = (value: unknown): value is CanvasHostMessage => isMessage(hostMessages, value);
export const isCanvasRuntimeMessage = (value: unknown): value is CanvasRuntimeMessage =>
  isMessage(runtimeMessages, value);

function isMessage(messages: Record<string, Checks>, value: unknown): boolean {
  if (!anyRecord(value) || value.source !== CANVAS_MESSAGE_SOURCE || !text(value.type)) return false;
  const checks = Object.hasOwn(messages, value.type) ? messages[value.type] : undefined;
  return checks !== undefined && record(checks)(value);
}

// Args

/** Under this key an arg's value names what to render in a slot; any other value is the arg itself. */
export const SLOT_KEY = '$$corvalenSlot';

export interface CanvasSlotChoice {
  /** Null to render nothing. */
  component: string | null;
  /** Over those that the component starts with. */
  props: Record<string, unknown>;
}

export const slotArg = (choice: CanvasSlotChoice) => ({ [SLOT_KEY]: choice });

export function slotChoiceOf(value: unknown): CanvasSlotChoice | null {
  const choice = anyRecord(value) ? value[SLOT_KEY] : null;
  if (!anyRecord(choice)) return null;
  return {
    component: text(choice.component) ? choice.component : null,
    props: anyRecord(choice.props) ? choice.props : {},
  };
}

/** As a person would write it. */
export function formatArgValue(value: unknown): string {
  const choice = slotChoiceOf(value);
  if (!choice) return text(value) ? value : (JSON.stringify(value) ?? String(value));
  if (choice.component === null) return 'nothing (empty)';
  const { children, ...props } = choice.props;
  const attributes = Object.entries(props).map(([name, prop]) => {
    if (prop === true) return ` ${name}`;
    return text(prop) ? ` ${name}="${prop}"` : ` ${name}={${JSON.stringify(prop)}}`;
  });
  const opening = `<${choice.component}${attributes.join('')}`;
  return text(children) && children ? `${opening}>${children}</${choice.component}>` : `${opening} />`;
}

export function controlKind(type: CanvasArgType | undefined, value: unknown): string {
  const declared = text(type?.control) ? type.control : type?.control?.type;
  if (declared) return declared;
  if (type?.options?.length) return 'select';
  return typeof value === 'boolean' || typeof value === 'number' ? typeof value : 'text';
}

// Names, as Storybook makes them: its ids, titles and names have to be found again here

export function sanitize(name: string): string {
  return name
    .toLowerCase()
    .replace(/[ '’–—―′¿`~!@#$%^&*()_|+\-=?;:",.<>{}[\]\\/]+/g, '-')
    .replace(/^-|-$/g, '');
}

export function storyNameFromExport(exportName: string): string {
  return exportName
    .replace(/[_.-]/g, ' ')
    .replace(/([^\n])([A-Z])([a-z])/g, '$1 $2$3')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replace(/([a-z])([0-9])/gi, '$1 $2')
    .replace(/([0-9])([a-z])/gi, '$1 $2')
    .replace(/(\s|^)(\w)/g, (start) => start.toUpperCase())
    .replace(/ +/g, ' ')
    .trim();
}

/** The title that a story file's place gives it: its path below the folder that it was found in. */
export function storyTitle(path: string, prefix: string, explicit: string | undefined): string {
  if (explicit) return prefix ? joinTitle(prefix, explicit) : explicit;
  const folders = joinTitle(prefix, path.replace(/^\.\//, '')).split('/');
  const file = folders.pop() ?? '';
  const name = file.replace(/(\.(story|stories))?\.[^.]+$/i, '');
  if (folders.at(-1)?.toLowerCase() === name.toLowerCase()) folders.pop();
  // The folder says it all.
  else if (folders.length > 0 && (/^index$/i.test(name) || /^(story|stories)\.[^.]+$/i.test(file)))
    return folders.join('/');
  return [...folders, name].join('/');
}

const joinTitle = (...parts: string[]) =>
  parts
    .flatMap((part) => part.split('/'))
    .filter(Boolean)
    .join('/');

type StoryPlace = Pick<CanvasStoryEntry, 'componentName' | 'importPath'>;

/**
 * Sorts the stories once, to find those of many components. Each component's come in the order of the list. Stories
 * that bear no component's name belong to the one of the library in whose folder they lie.
 */
export function storiesByComponent<Story extends StoryPlace>(
  stories: readonly Story[],
  library: readonly string[],
): (name: string) => Story[] {
  const byTitle = Map.groupBy(stories, (story) => titleKey(story.componentName));
  const byFile = Map.groupBy(stories, (story) => STORY_FILE.exec(story.importPath)?.[1]);
  const named = (name: string) => [...(byTitle.get(titleKey(name)) ?? []), ...(byFile.get(name) ?? [])];
  const claimed = new Set(library.filter(Boolean).flatMap(named));
  const keys = new Set(library.map(titleKey).filter(Boolean));
  const byFolder = Map.groupBy(
    stories.filter((story) => !claimed.has(story)),
    ({ importPath }) =>
      importPath
        .split('/')
        .slice(0, -1)
        .map(titleKey)
        .findLast((key) => keys.has(key)),
  );
  const places = new Map(stories.map((story, place) => [story, place]));
  return (name) => {
    if (!name) return [];
    const found = new Set([...named(name), ...(byFolder.get(titleKey(name)) ?? [])]);
    return [...found].sort((one, other) => (places.get(one) ?? 0) - (places.get(other) ?? 0));
  };
}

const STORY_FILE = /\/([^/]*)\.(?:stories|story)\./;

/** The library's other components may have a better claim. */
export function matchComponentStories<Story extends StoryPlace>(
  stories: readonly Story[],
  name: string,
  library: readonly string[] = [],
): Story[] {
  return storiesByComponent(stories, [...library, name])(name);
}

/** Titles are written with spaces where names have none: "Date Picker" is DatePicker. */
export const titleKey = (name: string) => sanitize(name).replaceAll('-', '');

// Distances and the tokens behind them

export type CanvasBoxSide = 'top' | 'right' | 'bottom' | 'left';
export const BOX_SIDE_ORDER: readonly CanvasBoxSide[] = ['top', 'right', 'bottom', 'left'];
/** Which part of a shorthand sets each side, by the number of its parts. */
const SHORTHAND_PARTS: Record<number, readonly number[]> = { 2: [0, 1, 0, 1], 3: [0, 1, 2, 1], 4: [0, 1, 2, 3] };

type BoxKind = 'padding' | 'margin';
type ReadDeclaration = Pick<CanvasInspectedDeclaration, 'property' | 'rawValue' | 'varName'>;
type StatedDeclaration = ReadDeclaration & Pick<CanvasInspectedDeclaration, 'state' | 'pseudo' | 'sides'>;

/** The parts between blanks that lie outside brackets. */
export function splitCssValue(value: string): string[] {
  const parts = [''];
  let depth = 0;
  for (const character of value) {
    if (character === '(') depth += 1;
    if (character === ')') depth -= 1;
    if (depth === 0 && /\s/.test(character)) parts.push('');
    else parts[parts.length - 1] += character;
  }
  return parts.filter(Boolean);
}

const CORNER_ORDER = ['top-left', 'top-right', 'bottom-right', 'bottom-left'];

/** Which of a shorthand's parts speaks of one side, corner or axis; null where that can't be told apart. */
export function partForSide(property: string, count: number, side: string): number | null {
  if (property === 'gap') return side === 'column' && count > 1 ? 1 : 0;
  if (/-(block|inline)$/.test(property)) return count === 2 ? Number(side !== 'top' && side !== 'left') : null;
  const order: readonly string[] = side.includes('-') ? CORNER_ORDER : BOX_SIDE_ORDER;
  if (!/^(padding|margin|inset|border-(radius|width|color|style))$/.test(property)) return null;
  return SHORTHAND_PARTS[count]?.[order.indexOf(side)] ?? null;
}

function partOfSide(property: string, value: string, side: string): string {
  const parts = splitCssValue(value);
  return parts[partForSide(property, parts.length, side) ?? -1] ?? value;
}

export const partsOfSides = (property: string, value: string, sides: readonly string[]): string =>
  [...new Set(sides.map((side) => partOfSide(property, value, side)))].join(' ');

const firstVariable = (value: string) => /var\(\s*--([\p{L}\p{N}_-]+)/u.exec(value)?.[1] ?? null;

/** The custom property behind one side, without its "--". */
export function boxSideVar(declaration: ReadDeclaration, kind: BoxKind, side: CanvasBoxSide): string | null {
  const { property, rawValue, varName } = declaration;
  const part = partOfSide(property, rawValue, side);
  if (property === kind ? part !== rawValue : /-(block|inline)$/.test(property)) return firstVariable(part);
  return varName?.replace(/^--/, '') ?? firstVariable(rawValue);
}

/** The last one counts: declarations come sorted, the more exact property after the more general. */
function lastAtRest<Found extends StatedDeclaration>(
  declarations: readonly Found[],
  properties: string[],
  side: string,
) {
  const rules = ({ state, pseudo, sides }: Found) =>
    state === null && pseudo === null && (!sides || sides.includes(side));
  return declarations.findLast((one) => rules(one) && properties.includes(one.property)) ?? null;
}

export function spacingDeclaration<Found extends StatedDeclaration>(
  declarations: readonly Found[],
  kind: BoxKind,
  side: CanvasBoxSide,
): Found | null {
  const axis = side === 'top' || side === 'bottom' ? 'block' : 'inline';
  return lastAtRest(declarations, [kind, `${kind}-${axis}`, `${kind}-${side}`], side);
}

/** The custom property behind the gap, without its "--". */
export function gapVar(declarations: readonly StatedDeclaration[], axis: 'row' | 'column'): string | null {
  const gap = lastAtRest(declarations, [`${axis}-gap`, 'gap'], axis);
  if (!gap) return null;
  const [row = '', column = row] = gap.property === 'gap' ? splitCssValue(gap.rawValue) : [gap.rawValue];
  return firstVariable(axis === 'row' ? row : column);
}

export interface SpacingLabel {
  text: string;
  /** There is a scale, and the distance is none of its steps. */
  offScale: boolean;
}

export interface ResolvedSpacingToken extends CanvasSpacingToken {
  px: number;
}

/** A distance in CSS pixels with the token that sets it, or else the one that has the same value. */
export function spacingLabel(
  distance: number,
  varName: string | null,
  tokens: readonly ResolvedSpacingToken[],
): SpacingLabel {
  const size = String(Math.round(distance * 10) / 10);
  if (varName !== null) {
    const name = varName.replace(/^--/, '');
    const path = tokens.find((token) => token.varName === `--${name}`)?.path ?? name;
    return { text: `${size} · ${path}`, offScale: false };
  }
  const scale = tokens.filter((token) => token.scale);
  if (scale.length === 0 || distance < 0.5) return { text: size, offScale: false };
  const paths = scale.filter(({ px }) => Math.abs(px - distance) < 0.5).map(({ path }) => path);
  const [nearest] = paths.sort((one, other) => one.length - other.length || (one < other ? -1 : 1));
  return nearest === undefined
    ? { text: `${size} · off-scale`, offScale: true }
    : { text: `${size} ≈ ${nearest}`, offScale: false };
}

// Forced states

/** What a cell of the board carries to show its content in that state. */
export const forcedStateClass = (state: CanvasBoardState) => `corvalen-force--${state}`;

// A class may hold the name behind an escaped colon, as in `.hover\:underline`.
const PSEUDO_CLASSES = {
  hover: /(?<!\\):hover(?![\w-])/g,
  focus: /(?<!\\):focus(-visible|-within)?(?![\w-])/g,
  active: /(?<!\\):active(?![\w-])/g,
};

/** The selector as it applies inside a forced cell, with the same weight; null when it doesn't ask for that state. */
export function forcedStateSelector(selector: string, state: keyof typeof PSEUDO_CLASSES): string | null {
  const forced = `.${forcedStateClass(state)}`;
  const rewritten = selector.replace(PSEUDO_CLASSES[state], `:is(${forced}, ${forced} *)`);
  return rewritten === selector ? null : rewritten;
}
