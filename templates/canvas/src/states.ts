/**
 * Shows the hover, focus and pressed looks of a component without a pointer: a copy of each rule that asks for such a
 * state applies inside the board's cell that stands for it.
 */
import { splitSelectors } from './css-text.ts';
import { isRest, nestedIn } from './nested-rules.ts';
import { forcedStateSelector } from './protocol.ts';
import type { StartTool } from './tool.ts';

const STYLE_ID = 'corvalen-forced-states';
const STATES = ['hover', 'focus', 'active'] as const;

export function refreshForcedStates(): void {
  const style = document.getElementById(STYLE_ID) ?? document.createElement('style');
  style.id = STYLE_ID;
  // Among rules with the same weight the last one counts.
  if (style !== document.head.lastElementChild) document.head.append(style);
  const sheets = [...document.styleSheets].filter((sheet) => sheet.ownerNode !== style);
  const text = sheets.flatMap((sheet) => copies(readRules(sheet))).join('\n');
  // The page watches its stylesheets.
  if (style.textContent !== text) style.textContent = text;
}

/** The stylesheet's rules; none where it comes from another origin, such as a web font's. */
export function readRules(sheet: CSSStyleSheet): CSSRule[] {
  try {
    return [...sheet.cssRules];
  } catch {
    return [];
  }
}

/** `parents` are the selectors of the rule that holds these. */
function copies(rules: Iterable<CSSRule>, parents: string[] = []): string[] {
  return [...rules].flatMap((rule) => {
    if (rule instanceof CSSStyleRule) {
      const selectors = nestedIn(parents, splitSelectors(rule.selectorText));
      return [...copyOf(selectors, rule.style), ...copies(rule.cssRules, selectors)];
    }
    if (isRest(rule)) return copyOf(parents, rule.style);
    if (!(rule instanceof CSSGroupingRule)) return [];
    // A copy applies under the same conditions as its rule.
    const header = rule.cssText.slice(0, rule.cssText.indexOf('{')).trim();
    return header ? copies(rule.cssRules, parents).map((copy) => `${header} { ${copy} }`) : [];
  });
}

function copyOf(selectors: string[], { cssText }: CSSStyleDeclaration): string[] {
  const forced = selectors.flatMap((selector) => STATES.flatMap((state) => forcedStateSelector(selector, state) ?? []));
  return forced.length > 0 && cssText ? [`${forced.join(', ')} { ${cssText} }`] : [];
}

export const forcedStates: StartTool = () => {
  let isNeeded = false;
  const refresh = () => {
    if (isNeeded) refreshForcedStates();
  };
  return {
    messages: {
      board: ({ board }) => {
        isNeeded = board?.states.some((state) => state !== 'disabled') ?? false;
      },
    },
    rendered: refresh,
    restyled: refresh,
  };
};
