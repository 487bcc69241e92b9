/** The page's stylesheets as they were written: computed styles have lost the custom properties behind their values. */
import { splitOutside, splitSelectors } from '../css-text.ts';
import { readRules } from '../states.ts';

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
    return read(readRules(sheet), source, true);
  });
}

function read(rules: Iterable<CSSRule>, source: string | null, isInForce: boolean): StyleRule[] {
  return [...rules].flatMap((rule) => {
    if (rule instanceof CSSGroupingRule) return read(rule.cssRules, source, isInForce && holds(rule));
    if (!(rule instanceof CSSStyleRule)) return [];
    const selectors = splitSelectors(rule.selectorText).map(parse);
    return [{ selectors, declarations: declarationsOf(rule.style), source, isInForce }];
  });
}

function holds(rule: CSSGroupingRule): boolean {
  if (rule instanceof CSSMediaRule) return matchMedia(rule.conditionText).matches;
  if (rule instanceof CSSSupportsRule) return CSS.supports(rule.conditionText);
  // A container's size says nothing about the page.
  return !(rule instanceof CSSConditionRule);
}

function parse(text: string): Selector {
  const [pseudo = null] = /::[a-z-]+$/i.exec(text) ?? [];
  return { text, pseudo, base: text.slice(0, text.length - (pseudo?.length ?? 0)).trim() };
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
