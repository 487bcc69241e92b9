import { declarations, withoutComments } from '../../../common/canvas/css-token-swap.ts';
import { componentKind } from '../../../common/canvas/css-value-parts.ts';
import { definedCustomProperties } from '../../../common/tokens/token-names.ts';
import { formatIssues, matches } from './findings.ts';

const QUOTED_OR_ADDRESS = /"[^"]*"|'[^']*'|\burl\([^)]*\)/gi;
const HEX_COLOR = /#[0-9a-fA-F]{3,8}\b/g;
/** With one level of brackets inside, as `calc()` has. */
const COLOR_FUNCTION = /(?<![\w-])(?:rgba?|hsla?|hwb|lab|lch|oklab|oklch|color|color-mix)\((?:[^()]|\([^()]*\))*\)/gi;
const WORD = /(?<![\w$@#.-])[a-z]+(?![\w(.-])/gi;
const SIZE = /(?<![\w-])\d{2,}px\b/g;
/** Their words are names that somebody has chosen. */
const NAMING_PROPERTY = /^(?:font|animation|grid|container|counter|transition|view-transition|will-change)/;

/**
 * Looks at what declarations say: custom properties don't work in the conditions of media queries, and comments do
 * nothing. `knownProperties` are the custom properties of the design system, with their dashes; without them none is
 * missed.
 */
export function validateCss(stylesheet: string, knownProperties?: ReadonlySet<string>): string {
  const values = declarations(stylesheet).map(({ property, value }) => ({
    property,
    // A color made from a token is a shade of it, whatever else goes into it.
    value: value
      .replace(QUOTED_OR_ADDRESS, '')
      .replace(COLOR_FUNCTION, (color) => (color.includes('var(') ? '' : color)),
  }));
  const inValues = (pattern: RegExp) => values.flatMap(({ value }) => matches(value, pattern));
  const colors = values.flatMap(({ property, value }) => [
    ...matches(value, COLOR_FUNCTION),
    ...(NAMING_PROPERTY.test(property) ? [] : matches(value, WORD).filter(isColorName)),
  ]);
  return formatIssues('', [
    ...(knownProperties ? unknownProperties(stylesheet, knownProperties) : []).map(
      (name) =>
        `Unknown token "var(${name})" — this CSS custom property does not exist in the design system. An undefined var() invalidates the whole declaration at runtime. Check src/tokens/variables.css for the correct name.`,
    ),
    ...inValues(HEX_COLOR).map((color) => `Hardcoded hex color "${color}" — use a CSS custom property instead`),
    ...colors.map((color) => `Hardcoded color "${color}" — use a CSS custom property instead`),
    ...inValues(SIZE).map((size) => `Hardcoded size "${size}" — consider using a spacing/sizing token`),
  ]);
}

const isColorName = (word: string) => componentKind(word) === 'color' && word.toLowerCase() !== 'transparent';

/** A reference with a fallback may lack its property: a component's users set it, or nobody does. */
function unknownProperties(stylesheet: string, known: ReadonlySet<string>): string[] {
  const text = withoutComments(stylesheet);
  const own = [...definedCustomProperties(text), ...matches(text, /@property\s+(--[\w-]+)/g)];
  const used = new Set(matches(text, /var\(\s*(--[\w-]+)\s*\)/g));
  return [...used].filter((name) => !known.has(name) && !own.includes(name));
}
