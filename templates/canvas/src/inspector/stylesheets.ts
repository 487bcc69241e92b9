/** The page's stylesheets as they were written: computed styles have lost the custom properties behind their values. */
import { splitOutside, splitSelectors } from '../css-text.ts';
import { isRest, nestedIn } from '../nested-rules.ts';
import { readRules } from '../states.ts';

/** Of a selector at rest: the class that it ends with. */
const LAST_CLASS = /(?<!\\)\.([\w-]+)(?::is\(\*\))*$/;
const INTERACTION = /(?<!\\):(hover|focus-visible|focus-within|focus|active|visited|target)(?![\w-])/g;

export interface StyleRule {
  selectors: Selector[];
  /** In their order, shorthands as they are. */
  declarations: Declaration[];
  /** The stylesheet's absolute path, where the dev server tells it. */
  source: string | null;
  /** Stands under no condition that fails now. */
  isInForce: boolean;
}

export interface Selector {
  text: string;
  /** Without its pseudo-element. */
  base: string;
  pseudo: string | null;
  /** Finds the elements also while nobody points at them; null for the whole page and for the canvas's own. */
  atRest: string | null;
  /** A class that all these elements have, if it is plain to see: browsers take far longer to try a selector. */
  className: string | null;
  /** The interactions that it asks for. */
  state: string | null;
  /** Roughly as the browser weighs it. */
  weight: number;
}

interface Declaration {
  property: string;
  value: string;
}

/** All of them in document order, also those under a condition that doesn't hold now. */
export function readStyleRules(): StyleRule[] {
  return [...document.styleSheets].flatMap((sheet) => {
    const file = sheet.ownerNode instanceof Element ? sheet.ownerNode.getAttribute('data-vite-dev-id') : null;
    const source = file?.split('?')[0] || null;
    return read(readRules(sheet), { source, isInForce: true, isLayered: false, parents: [] });
  });
}

interface Surroundings {
  source: string | null;
  isInForce: boolean;
  isLayered: boolean;
  /** The selectors of the rule that holds these. */
  parents: string[];
}

function read(rules: Iterable<CSSRule>, around: Surroundings): StyleRule[] {
  return [...rules].flatMap((rule) => {
    if (rule instanceof CSSStyleRule) {
      const selectors = nestedIn(around.parents, splitSelectors(rule.selectorText));
      return [styleRule(selectors, rule.style, around), ...read(rule.cssRules, { ...around, parents: selectors })];
    }
    if (rule instanceof CSSGroupingRule) {
      const isInForce = around.isInForce && holds(rule);
      return read(rule.cssRules, { ...around, isInForce, isLayered: around.isLayered || isLayer(rule) });
    }
    return isRest(rule) ? [styleRule(around.parents, rule.style, around)] : [];
  });
}

function styleRule(selectors: string[], style: CSSStyleDeclaration, around: Surroundings): StyleRule {
  const { source, isInForce, isLayered } = around;
  return {
    selectors: selectors.map((text) => parse(text, isLayered)),
    declarations: declarationsOf(style),
    source,
    isInForce,
  };
}

const isLayer = (rule: CSSGroupingRule) => rule instanceof CSSLayerBlockRule;

function holds(rule: CSSGroupingRule): boolean {
  if (rule instanceof CSSMediaRule) return matchMedia(rule.conditionText).matches;
  if (rule instanceof CSSSupportsRule) return CSS.supports(rule.conditionText);
  // A container's size says nothing about the page.
  return !(rule instanceof CSSConditionRule);
}

function parse(text: string, isLayered: boolean): Selector {
  const [pseudo = null] = /::[a-z-]+$/i.exec(text) ?? [];
  const base = text.slice(0, text.length - (pseudo?.length ?? 0)).trim();
  const weight = isLayered ? -1 : weightOf(base);
  if (!base || base === ':root' || base === 'html' || base.includes('.corvalen-')) {
    return { text, pseudo, base, weight, atRest: null, className: null, state: null };
  }
  const asked = new Set<string>();
  const atRest = base.replace(INTERACTION, (interaction, _name, place: number) => {
    // What a rule leaves out isn't there at rest.
    if (isInsideNot(base, place)) return ':not(*)';
    asked.add(interaction);
    return ':is(*)';
  });
  const className = LAST_CLASS.exec(atRest)?.[1] ?? null;
  return { text, pseudo, base, weight, atRest, className, state: [...asked].join('') || null };
}

function isInsideNot(selector: string, place: number): boolean {
  const open: boolean[] = [];
  for (let at = 0; at < place; at += 1) {
    if (selector[at] === '(') open.push(selector.slice(0, at).endsWith(':not'));
    if (selector[at] === ')') open.pop();
  }
  return open.includes(true);
}

function weightOf(selector: string): number {
  const counted = selector.replace(/\\./g, '_').replace(/:where\((\([^()]*\)|[^()])*\)/g, '');
  const count = (pattern: RegExp) => counted.match(pattern)?.length ?? 0;
  return count(/#/g) * 10_000 + count(/\.|\[|:(?!is|not|has)/g) * 100 + count(/(^|[\s>+~(])[a-z]/gi);
}

/** From the text: a shorthand that reads a custom property has no values in its longhands. */
function declarationsOf(style: CSSStyleDeclaration): Declaration[] {
  return splitOutside(style.cssText, ';').flatMap((text) => {
    const colon = text.indexOf(':');
    const name = text.slice(0, colon).trim();
    const value = text
      .slice(colon + 1)
      .replace(/\s*!important\s*$/i, '')
      .trim();
    // The case counts in the names of custom properties only.
    return colon > 0 && value ? { property: name.startsWith('--') ? name : name.toLowerCase(), value } : [];
  });
}
