/** Which declarations style an element, and the custom properties that their values go through. */
import {
  type CanvasChainLink,
  type CanvasInspectedDeclaration,
  INLINE_STYLE,
  partForSide,
  partsOfSides,
  splitCssValue,
} from '../protocol.ts';
import { type Applied, appliedTo, cascade, ownStyle, RuleIndex, strongest } from './cascade.ts';
import { hasLost, longhandsOf, sidesOf } from './longhands.ts';
import { matches } from './selectors.ts';
import { type RegisteredProperty, readStylesheets } from './stylesheets.ts';

const MOST_LINKS = 12;
/** Their values are choices of a designer, so they are listed without any custom property too. */
const DESIGNABLE = new RegExp(
  `^(${[
    'color|background(-color)?|opacity',
    'border(-(top|right|bottom|left))?(-color)?|border(-(top|bottom)-(left|right))?-radius|outline(-color)?',
    '(box|text)-shadow',
    '(padding|margin)(-(top|right|bottom|left|inline|block))?(-(start|end))?',
    '(row-|column-)?gap',
    'font-(size|weight|family)|line-height|letter-spacing',
  ].join('|')})$`,
);
/** Values that say nothing about a design. The browser writes a zero with its unit, and once for every side. */
const PLAIN =
  /^(inherit|initial|unset|revert|revert-layer|none|auto|currentcolor|0[a-z%]*( 0[a-z%]*| solid| currentcolor)*)$/i;
const VARIABLE = /var\(\s*(--[\p{L}\p{N}_-]+)\s*(,?)/u;

interface Reference {
  name: string;
  /** What it comes to on the element. */
  resolved: string;
}

/** The reference in force: in `var(--own, var(--color))` the second one, as long as nobody has defined the first. */
function referenceIn(value: string, computed: CSSStyleDeclaration): Reference | null {
  const found = VARIABLE.exec(value);
  if (!found) return null;
  const [{ length }, name = '', comma] = found;
  const resolved = computed.getPropertyValue(name).trim();
  if (resolved || !comma) return { name, resolved };
  const fallback = upToItsEnd(value.slice(found.index + length));
  return referenceIn(fallback, computed) ?? { name, resolved: fallback };
}

/** What stands before the bracket that closes an earlier one. */
const upToItsEnd = (text: string) => text.slice(0, endOf(text)).trim();

function endOf(text: string): number {
  let depth = 0;
  for (const { 0: bracket, index } of text.matchAll(/[()]/g)) {
    depth += bracket === '(' ? 1 : -1;
    if (depth < 0) return index;
  }
  return text.length;
}

interface PlacedReference extends Reference {
  /** Where its `var()` begins in the value. */
  at: number;
}

/** The value as the browser takes it, and the references in it. */
function substitute(value: string, computed: CSSStyleDeclaration): { text: string; references: PlacedReference[] } {
  const references: PlacedReference[] = [];
  let text = '';
  let rest = value;
  for (let found = VARIABLE.exec(rest); found; found = VARIABLE.exec(rest)) {
    const after = rest.slice(found.index + found[0].length);
    const end = endOf(after);
    const reference = referenceIn(rest.slice(found.index, found.index + found[0].length + end + 1), computed);
    if (reference) references.push({ ...reference, at: value.length - rest.length + found.index });
    text += rest.slice(0, found.index) + (reference?.resolved ?? '');
    rest = after.slice(end + 1);
  }
  return { text: text + rest, references };
}

/** What a declaration brings to the element by one of its references, or without any. */
interface Part {
  reference: Reference | null;
  /** Set where it isn't all sides. */
  sides?: string[];
  occurrences: number[];
}

/**
 * One for each reference, as far as other declarations leave it something: `border: 1px solid var(--line)` has none once
 * another one sets the colour. Empty where nothing is left that a designer chose.
 */
function partsLeft(property: string, value: string, held: ReadonlySet<string>, computed: CSSStyleDeclaration): Part[] {
  const names = longhandsOf(property, computed);
  const { text, references } = substitute(value, computed);
  const { all, left } = sidesOf(names, held);
  if (left.length > 0) return partsOfBox(property, value, references, all, left);
  const isWhole = names.every((name) => held.has(name));
  const isLeft = (part: string) => isWhole || !hasLost(property, text, part, held, computed);
  if (references.length === 0) return isLeft(text) ? [{ reference: null, occurrences: [] }] : [];
  const kept = references.filter(({ resolved }) => isLeft(resolved));
  return byName(kept).map((same) => ({ reference: same[0], occurrences: occurrencesOf(same, value) }));
}

/** Each side goes with the part of the value that speaks of it. */
function partsOfBox(
  property: string,
  value: string,
  references: PlacedReference[],
  all: string[],
  left: string[],
): Part[] {
  const count = splitCssValue(value).length;
  const sidesOfReference = ({ at }: PlacedReference) => {
    const part = splitCssValue(`${value.slice(0, at)}_`).length - 1;
    return left.filter((side) => (partForSide(property, count, side) ?? part) === part);
  };
  const withSides = (sides: string[]) => (sides.length < all.length ? { sides } : {});
  const found = byName(references.filter((one) => sidesOfReference(one).length > 0)).map((same) => {
    const sides = left.filter((side) => same.some((one) => sidesOfReference(one).includes(side)));
    return { reference: same[0], ...withSides(sides), occurrences: occurrencesOf(same, value) };
  });
  const plain = left.filter((side) => !references.some((one) => sidesOfReference(one).includes(side)));
  const isChosen =
    references.length === 0 ||
    (DESIGNABLE.test(property) &&
      splitCssValue(partsOfSides(property, value, plain)).some((part) => !PLAIN.test(part)));
  return isChosen ? [...found, { reference: null, ...withSides(plain), occurrences: [] }] : found;
}

const byName = (references: PlacedReference[]) =>
  [...Map.groupBy(references, ({ name }) => name).values()] as [PlacedReference, ...PlacedReference[]][];

/** Among all references of that name. */
function occurrencesOf(same: [PlacedReference, ...PlacedReference[]], value: string): number[] {
  const all = [...value.matchAll(new RegExp(`var\\(\\s*${same[0].name}(?![\\p{L}\\p{N}_-])`, 'gu'))];
  return same.map(({ at }) => all.findIndex(({ index }) => index >= at));
}

/** What is read from the stylesheets, until they change. */
interface Sheets {
  rules: RuleIndex;
  /** The rules that set each custom property. */
  definitions: Map<string, RuleIndex>;
  registered: ReadonlyMap<string, RegisteredProperty>;
  /** Keeps no removed element alive. */
  declarations: WeakMap<Element, CanvasInspectedDeclaration[]>;
}
let sheets: Sheets | null = null;

/** The stylesheets or the theme are others now. */
export function invalidateDeclarations(): void {
  sheets = null;
}

/** Elements may have other classes, or be in other states. */
export function forgetElements(): void {
  if (sheets) sheets.declarations = new WeakMap();
}

/** The declarations of the element itself. The measurements ask on every move of the pointer. */
export function declarationsFor(element: Element): CanvasInspectedDeclaration[] {
  const { declarations } = readSheets();
  const known = declarations.get(element) ?? readDeclarations(element);
  declarations.set(element, known);
  return known;
}

function readSheets(): Sheets {
  if (sheets) return sheets;
  const { rules, registered } = readStylesheets();
  const definitions = new Map<string, RuleIndex>();
  for (const [place, rule] of rules.entries()) {
    for (const name of new Set(rule.declarations.map(({ property }) => property))) {
      if (!name.startsWith('--')) continue;
      const index = definitions.get(name) ?? new RuleIndex();
      definitions.set(name, index);
      index.add(rule, place);
    }
  }
  sheets = { rules: new RuleIndex(rules), definitions, registered, declarations: new WeakMap() };
  return sheets;
}

/**
 * What is in force while nobody touches the element, and what it is that each interaction changes. A declaration that
 * loses to another isn't there, so that nobody takes it for what is on the screen.
 */
function readDeclarations(element: Element): CanvasInspectedDeclaration[] {
  const computed = getComputedStyle(element);
  const applied = appliedTo(element, readSheets().rules, computed);
  const parts = new Set([null, ...applied.map(({ selector }) => selector.pseudo)]);
  return [...parts]
    .flatMap((pseudo) => {
      const ofPart = applied.filter(({ selector }) => selector.pseudo === pseudo);
      const own = pseudo === null ? ownStyle(element) : [];
      const states = new Map([
        ['', [] as readonly string[]],
        ...ofPart.map(({ state }) => [state.join(''), state] as const),
      ]);
      return [...states].flatMap(([name, state]) => {
        const holding = ofPart.filter(({ selector }) => !selector.isStated || matches(element, selector, state));
        const winners = cascade([...holding.flatMap(({ declarations }) => declarations), ...own], computed);
        const changing = new Set(
          ofPart.filter((one) => one.state.join('') === name).flatMap((one) => one.declarations),
        );
        const listed = new Set([...changing, ...(name ? [] : own)]);
        return heldBy(winners).flatMap(([one, held]) =>
          listed.has(one) ? describe(one, held, name, element, computed) : [],
        );
      });
    })
    .sort((one, other) => compare(one.state ?? '', other.state ?? '') || compare(one.property, other.property));
}

/** Each declaration with what it sets in the end. */
const heldBy = (winners: ReadonlyMap<string, Applied>) =>
  [...Map.groupBy(winners, ([, one]) => one)].map(
    ([one, held]) => [one, new Set(held.map(([longhand]) => longhand))] as const,
  );

function describe(
  { property, value, selector, rule }: Applied,
  held: ReadonlySet<string>,
  state: string,
  element: Element,
  computed: CSSStyleDeclaration,
): CanvasInspectedDeclaration[] {
  const rawValue = value || computed.getPropertyValue(property);
  // Rules for each and every pseudo-element are the page's.
  if (!isListed(property, rawValue) || selector?.base === '') return [];
  return partsLeft(property, rawValue, held, computed).map(({ reference, sides, occurrences }) => ({
    property,
    rawValue,
    selector: selector?.text ?? INLINE_STYLE,
    pseudo: selector?.pseudo ?? null,
    state: state || null,
    source: rule?.source ?? null,
    varName: reference?.name ?? null,
    ...(occurrences.some((nth) => nth > 0) && { occurrences }),
    chain: reference ? chainOf(reference.name, element, computed) : [],
    resolved: reference?.resolved ?? (sides ? partsOfSides(property, rawValue, sides) : rawValue),
    ...(sides && { sides }),
    ...(rule?.isConditional && { isConditional: true }),
  }));
}

const compare = (one: string, other: string) => (one < other ? -1 : Number(one > other));

function isListed(property: string, value: string): boolean {
  if (property.startsWith('--')) return false;
  return VARIABLE.test(value) || (DESIGNABLE.test(property) && !PLAIN.test(value));
}

/** The custom property and those behind it, down to a value, to one that nobody defines, or around in a circle. */
function chainOf(varName: string, element: Element, computed: CSSStyleDeclaration): CanvasChainLink[] {
  const chain: CanvasChainLink[] = [];
  let name: string | null = varName;
  while (name !== null && chain.length < MOST_LINKS && !chain.some((link) => link.name === name)) {
    const rawValue = definitionFor(name, element);
    if (rawValue === undefined) break;
    chain.push({ name, rawValue });
    name = referenceIn(rawValue, computed)?.name ?? null;
  }
  return chain;
}

/** The element's own definition, or else that of the nearest element around it that has one. */
function definitionFor(name: string, element: Element): string | undefined {
  const { definitions, registered } = readSheets();
  const index = definitions.get(name);
  const property = registered.get(name);
  const ownOnly = property?.inherits === false;
  for (let at: Element | null = element; at; at = ownOnly ? null : at.parentElement) {
    const applied = index ? appliedTo(at, index, getComputedStyle(at)) : [];
    const atRest = applied.filter(({ state, selector }) => state.length === 0 && selector.pseudo === null);
    const all = [...atRest.flatMap(({ declarations }) => declarations), ...ownStyle(at)];
    const value = strongest(all.filter((one) => one.property === name))?.value;
    if (value === 'initial') break;
    if (value !== undefined && !/^(inherit|unset)$/.test(value)) return value;
  }
  return property?.initialValue ?? undefined;
}
