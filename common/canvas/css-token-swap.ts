import { type Slice, splitSelectorList, withoutImportant } from './css-value-parts.ts';
import { mayShowAs, type Place, placesOfShown, type ShownPart } from './shown-value.ts';

/**
 * Points one declaration of a stylesheet at another token. The browser tells what applies, flattened and tidied; the
 * file holds what was written, nested as CSS, SCSS or Less allow. What can't be told apart for certain stays as it is.
 */

export interface TokenSwap {
  property: string;
  selector: string;
  /** The custom property that the value reads now, with its "--"; null when it is hard-coded. */
  from: string | null;
  to: string;
  /** Which of the references to it, from 0; without it the first one. */
  occurrences?: number[] | undefined;
  /** The whole value as the browser shows it. A declaration that can't show as this isn't meant. */
  value?: string | undefined;
  /** What to replace of a hard-coded value. */
  literal?: ShownPart | undefined;
  /** Whether it stands under a condition, such as a media query. Where that is known, no other one is meant. */
  isConditional?: boolean | undefined;
}

export type SwappedText =
  { status: 'ok'; content: string } | { status: 'ambiguous'; matches: number } | { status: 'not-found' };

/** What became of a file. All but "ok" leave it untouched. */
export type TokenSwapResult =
  | { status: 'refused' | 'not-found' | 'ambiguous'; file: string; reason: string }
  | { status: 'ok'; file: string; before: string; after: string };

export interface RestoredStylesheet {
  status: 'refused' | 'changed' | 'ok';
}

interface Block {
  selectors: string[];
  /** Null where only those know who use the block. */
  isConditional: boolean | null;
}

interface Declaration extends Block {
  /** In lower case. */
  property: string;
  /** Blanks stand where it has comments. */
  value: string;
  start: number;
}

const CUSTOM_PROPERTY = /^--[\p{L}\p{N}_-]+$/u;

/** Unless it is to be left out, what a mixin holds counts where nothing else in the file can be meant. */
export function swapTokenInStylesheet(source: string, swap: TokenSwap, withMixins = true): SwappedText {
  const { from, to } = swap;
  if (![from ?? to, to].every((name) => typeof name === 'string' && CUSTOM_PROPERTY.test(name))) {
    return { status: 'not-found' };
  }
  const places = (value: string) =>
    from === null ? literalPlaces(swap, value) : referencePlaces(from, value, swap.occurrences);
  const matched = matches(declarations(source), swap, withMixins);
  const [found] = matched;
  if (matched.length > 1) return { status: 'ambiguous', matches: matched.length };
  const changed = found ? places(found.value) : [];
  if (!found || changed.length === 0) return { status: 'not-found' };
  const replacement = from === null ? `var(${to})` : to;
  const content = changed.reduceRight(
    (text, { start, end }) => text.slice(0, found.start + start) + replacement + text.slice(found.start + end),
    source,
  );
  return { status: 'ok', content };
}

/**
 * What `now` becomes without the swap that led from `before` to `after`, whatever else was changed since. Null where that
 * part of the value was changed, too.
 */
export function takeSwapBack(now: string, before: string, after: string): string | null {
  const [old, all] = [declarations(before), declarations(after)];
  const index = all.findIndex(({ value }, at) => value !== old[at]?.value);
  const [was, swapped] = [old[index], all[index]];
  if (!was || !swapped) return now;
  const isAlike = (one: Declaration) => ruleOf(one) === ruleOf(swapped);
  const alike = declarations(now).filter(isAlike);
  const found = alike[all.slice(0, index).filter(isAlike).length];
  if (!found || alike.length !== all.filter(isAlike).length) return null;

  const [wanted, made, current] = [partsOf(before, was), partsOf(after, swapped), partsOf(now, found)];
  // The token has taken the place of several, as in a list of fonts.
  if (wanted.length !== made.length) {
    const whole = before.slice(was.start, was.start + was.value.length);
    const end = found.start + found.value.length;
    return found.value === swapped.value ? now.slice(0, found.start) + whole + now.slice(end) : null;
  }
  if (current.length !== made.length) return null;
  let text = now;
  for (const [at, { text: is, start, end }] of [...current.entries()].reverse()) {
    const [from, to = ''] = [made[at]?.text, wanted[at]?.text];
    if (from === to) continue;
    if (is !== from) return null;
    text = text.slice(0, start) + to + text.slice(end);
  }
  return text;
}

const ruleOf = ({ selectors, property, isConditional }: Declaration) =>
  JSON.stringify([selectors.map(normalizeSelector), property, isConditional]);

/** Words, and calls that hold nothing but words: a colour is one part, and so is the token in its place. */
function partsOf(source: string, { start: from, value }: Declaration): Slice[] {
  return [...value.matchAll(/[\w-]+\([^()]*\)|[^\s(),]+/g)].map(({ 0: found, index }) => {
    const [start, end] = [from + index, from + index + found.length];
    return { text: source.slice(start, end), start, end };
  });
}

/** The declarations that the browser may mean. */
function matches(
  all: Declaration[],
  { property, selector, from, value: shown, isConditional }: TokenSwap,
  withMixins: boolean,
): Declaration[] {
  const target = normalizeSelector(selector);
  const isAsConditional = (one: Declaration) =>
    isConditional === undefined || one.isConditional === null || one.isConditional === isConditional;
  const ofProperty = all.filter((one) => one.property === property.toLowerCase() && isAsConditional(one));
  const candidates = ofProperty.filter(({ value }) => {
    const isAlike =
      from === null
        ? value.includes('var(') === (shown ?? '').includes('var(')
        : referencePlaces(from, value).length > 0;
    return isAlike && mayShowAs(value, shown ?? value);
  });
  const isPinned = ({ selectors }: Declaration) => selectors.some((one) => normalizeSelector(one) === target);
  // A mixin's content arrives under the selectors of those who use it.
  const mayBeMixin = withMixins && from !== null && candidates.length === 1 && !ofProperty.some(isPinned);
  if (!mayBeMixin) return candidates.filter(isPinned);
  return candidates.filter(({ selectors }) => selectors.some((one) => canBecome(one, target)));
}

/** None unless all of them are there. */
function referencePlaces(name: string, value: string, occurrences = [0]): Place[] {
  const all = [...value.matchAll(new RegExp(`var\\(\\s*(?=${name}(?![\\p{L}\\p{N}_-]))`, 'gu'))];
  const places = occurrences.flatMap((nth) => {
    const found = all[nth];
    const start = found ? found.index + found[0].length : 0;
    return found ? [{ start, end: start + name.length }] : [];
  });
  return places.length === occurrences.length ? places : [];
}

function literalPlaces({ property, literal, value: shown }: TokenSwap, value: string): Place[] {
  if (literal) return placesOfShown(property.toLowerCase(), value, literal, shown);
  const body = withoutImportant(value);
  const isSingle = body !== '' && !/[\s,]/.test(body.replace(/\([^)]*\)/g, ''));
  return isSingle ? [{ start: 0, end: body.length }] : [];
}

// Selectors

const INTERACTION = /:(?:hover|focus-visible|focus-within|focus|active|visited|target)(?![\w-])/g;
/** A preprocessor's placeholder in a selector stands for whatever the file makes of it. */
const INTERPOLATION = /[#@]\{[^}]*\}/;
/** In the place of a parent that only those know who use the block. */
const ANY_PARENT = '#{}';
const CONDITION = /^@(?:media|supports|container|starting-style)\b/i;
const PLAIN_BLOCK = /^@(?:layer|scope|at-root)\b/i;
const REUSED_BLOCK = /^(?:@mixin\b|%[\w-]+$|[.#][\w-]+\s*\()/;

/** The interaction that a selector asks for; empty at rest. */
export function stateOf(selector: string): string {
  return [...new Set(selector.match(INTERACTION))].sort().join('');
}

/** As browsers write a selector, as far as it takes to compare two. */
export function normalizeSelector(selector: string): string {
  return selector
    .replace(/\s+/g, ' ')
    .replace(/ ?([>+~,]) ?/g, '$1')
    .replace(/::?(before|after)\b/g, '::$1')
    .replace(/([~|^$*]?=) ?(['"]?)([^'"\]]*)\2/g, '$1"$3"')
    .replace(/\*(?=[.:#[])/g, '')
    .replace(/\( ?(?:(even)|odd) ?\)/g, (_, even) => (even ? '(2n)' : '(2n+1)'))
    .trim();
}

function canBecome(selector: string, target: string): boolean {
  if (!INTERPOLATION.test(selector) || stateOf(selector) !== stateOf(target)) return false;
  const fixed = normalizeSelector(selector)
    .split(INTERPOLATION)
    .map((text) => text.replace(/[^\w\s]/g, '\\$&'));
  return new RegExp(`^${fixed.join('.*')}$`).test(target);
}

/** The selectors that a nested rule has, written out. */
export function resolveSelectors(parents: string[], prelude: string): string[] {
  const parts = splitSelectorList(prelude);
  return parents.flatMap((parent) =>
    parts.map((part) => {
      if (part.includes('&')) return part.replaceAll('&', () => parent);
      return parent ? `${parent} ${part}` : part;
    }),
  );
}

// The file

const QUOTED = /"[^"\\\n]*(?:\\[\s\S][^"\\\n]*)*"?|'[^'\\\n]*(?:\\[\s\S][^'\\\n]*)*'?/.source;
/** Without quotes an address may hold what else ends a statement or begins a comment. */
const ADDRESS = /\burl\(\s*[^"'\s)][^)]*\)?/.source;
const COMMENT = /\/\*[\s\S]*?(?:\*\/|$)|\/\/.*/.source;
const COMMENTS = new RegExp([QUOTED, ADDRESS, COMMENT].join('|'), 'gi');
const PUNCTUATION = new RegExp([QUOTED, ADDRESS, INTERPOLATION.source, '[{};]'].join('|'), 'gi');

/** Blanks stand in their place. */
export const withoutComments = (source: string) =>
  source.replace(COMMENTS, (found) => (/^\/[*/]/.test(found) ? ' '.repeat(found.length) : found));

/** Every declaration with what it applies to. */
export function declarations(source: string): Declaration[] {
  const text = withoutComments(source);
  const found: Declaration[] = [];
  const blocks: Block[] = [{ selectors: [''], isConditional: false }];
  let start = 0;
  for (const { 0: mark, index } of text.matchAll(PUNCTUATION)) {
    if (!'{};'.includes(mark)) continue;
    const statement = text.slice(start, index);
    const block = blocks.at(-1) as Block;
    if (mark === '{') blocks.push(blockIn(block, statement.trim()));
    else {
      const [head, property] = /^\s*([\w-]+)\s*:\s*/.exec(statement) ?? [];
      if (head !== undefined && property !== undefined) {
        const value = statement.slice(head.length);
        found.push({ ...block, property: property.toLowerCase(), value, start: start + head.length });
      }
      if (mark === '}' && blocks.length > 1) blocks.pop();
    }
    start = index + 1;
  }
  return found;
}

function blockIn(around: Block, prelude: string): Block {
  if (REUSED_BLOCK.test(prelude)) return { selectors: [ANY_PARENT], isConditional: null };
  if (!prelude.startsWith('@')) return { ...around, selectors: resolveSelectors(around.selectors, prelude) };
  // What a condition holds applies to the same.
  if (CONDITION.test(prelude)) return { ...around, isConditional: true };
  return PLAIN_BLOCK.test(prelude) ? around : { ...around, isConditional: around.isConditional || null };
}
