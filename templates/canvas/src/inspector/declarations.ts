/** Which declarations style an element, and the custom properties that their values go through. */
import type { CanvasChainLink, CanvasInspectedDeclaration } from '../protocol.ts';
import { readStyleRules, type StyleRule } from './stylesheets.ts';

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

/** Of `var(--own, var(--color))` the second one, as long as nobody has defined the first. */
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
function upToItsEnd(text: string): string {
  let depth = 0;
  for (const { 0: bracket, index } of text.matchAll(/[()]/g)) {
    depth += bracket === '(' ? 1 : -1;
    if (depth < 0) return text.slice(0, index).trim();
  }
  return text.trim();
}

interface Definition {
  base: string;
  value: string;
  isInForce: boolean;
}

/** What is read from the stylesheets, until they change. */
interface Sheets {
  rules: StyleRule[];
  definitions: Map<string, Definition[]>;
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

/** Of the element itself. The measurements ask on every move of the pointer. */
export function declarationsFor(element: Element): CanvasInspectedDeclaration[] {
  const { declarations } = readSheets();
  const known = declarations.get(element) ?? readDeclarations(element);
  declarations.set(element, known);
  return known;
}

function readSheets(): Sheets {
  if (sheets) return sheets;
  const rules = readStyleRules();
  const definitions: Sheets['definitions'] = new Map();
  for (const { selectors, declarations, isInForce } of rules) {
    for (const { property, value } of declarations) {
      if (!property.startsWith('--')) continue;
      const all = definitions.get(property) ?? [];
      definitions.set(property, all);
      all.push(...selectors.map(({ base }) => ({ base, value, isInForce })));
    }
  }
  sheets = { rules, definitions, declarations: new WeakMap() };
  return sheets;
}

type Found = Pick<CanvasInspectedDeclaration, 'property' | 'rawValue' | 'selector' | 'pseudo' | 'state' | 'source'> & {
  /** What no later declaration has set otherwise. */
  sets: Set<string>;
  weight: number;
};

/**
 * Of rules for the same property the last one counts, whatever their weight. What others take away altogether is gone
 * only if they weigh enough: many pages reset every element, and not always first.
 */
function readDeclarations(element: Element): CanvasInspectedDeclaration[] {
  const found = new Map<string, Found>();
  for (const { selectors, declarations, source, isInForce } of readSheets().rules) {
    for (const selector of selectors) {
      const { text, pseudo, state, weight, atRest, className } = selector;
      if (className !== null && !element.classList.contains(className)) continue;
      if (atRest === null || !finds(() => element.matches(atRest))) continue;
      for (const { property, value } of declarations) {
        const sets = longhandsOf(property);
        for (const [key, one] of isInForce ? found : []) {
          if (one.state !== state || one.pseudo !== pseudo || one.weight > weight) continue;
          for (const longhand of sets) one.sets.delete(longhand);
          if (one.sets.size === 0) found.delete(key);
        }
        if (!isListed(property, value)) continue;
        const key = [pseudo, state, property].join('|');
        found.set(key, {
          property,
          rawValue: value,
          selector: text,
          pseudo,
          state,
          source,
          sets: new Set(sets),
          weight,
        });
      }
    }
  }
  const computed = getComputedStyle(element);
  return [...found.values()]
    .map(({ sets, weight, ...one }) => {
      const reference = referenceIn(one.rawValue, computed);
      if (!reference) return { ...one, varName: null, chain: [], resolved: one.rawValue };
      const { name, resolved } = reference;
      return { ...one, varName: name, chain: chainOf(name, element, computed), resolved };
    })
    .sort((one, other) => compare(one.state ?? '', other.state ?? '') || compare(one.property, other.property));
}

const LOGICAL_SIDES: Record<string, string> = {
  'inline-start': 'left',
  'inline-end': 'right',
  'block-start': 'top',
  'block-end': 'bottom',
};
const longhands = new Map<string, string[]>();

/** What a shorthand sets; another property sets itself. */
function longhandsOf(property: string): string[] {
  const known = longhands.get(property);
  if (known) return known;
  const { style } = document.createElement('i');
  style.setProperty(property, 'inherit');
  const names = [...style].map((name) =>
    name.replace(/(inline|block)-(start|end)/, (side) => LOGICAL_SIDES[side] ?? side),
  );
  longhands.set(property, names);
  return names;
}

const compare = (one: string, other: string) => (one < other ? -1 : Number(one > other));

function isListed(property: string, value: string): boolean {
  if (property.startsWith('--')) return false;
  return VARIABLE.test(value) || (DESIGNABLE.test(property) && !PLAIN.test(value));
}

/** Selectors may be newer than the browser. */
function finds(test: () => boolean): boolean {
  try {
    return test();
  } catch {
    return false;
  }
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

/** A component or a theme that defines it anew goes before the page's own definition. */
function definitionFor(name: string, element: Element): string | undefined {
  const written = readSheets().definitions.get(name) ?? [];
  const inForce = written.filter((one) => one.isInForce);
  // The dark values of a page that follows the system stand there also while it is light.
  const all = inForce.length > 0 ? inForce : written;
  const isOfPage = ({ base }: Definition) => base === ':root' || base === 'html';
  const scoped = all.findLast((one) => !isOfPage(one) && finds(() => element.closest(one.base) !== null));
  return (scoped ?? all.findLast(isOfPage))?.value;
}
