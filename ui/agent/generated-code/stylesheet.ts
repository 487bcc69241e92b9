import { formatIssues, matches } from './findings.ts';

/** `knownProperties` are the custom properties of the design system, with their dashes; without them none is missed. */
export function validateCss(stylesheet: string, knownProperties?: ReadonlySet<string>): string {
  return formatIssues('', [
    ...(knownProperties ? unknownProperties(stylesheet, knownProperties) : []).map(
      (name) =>
        `Unknown token "var(${name})" — this CSS custom property does not exist in the design system. An undefined var() invalidates the whole declaration at runtime. Check src/tokens/variables.css for the correct name.`,
    ),
    ...matches(stylesheet, /#[0-9a-fA-F]{3,8}\b/g).map(
      (color) => `Hardcoded hex color "${color}" — use a CSS custom property instead`,
    ),
    ...matches(stylesheet, /rgba?\([^)]*\)/g).map(
      (color) => `Hardcoded color "${color}" — use a CSS custom property instead`,
    ),
    ...matches(stylesheet, /(?<![\w-])\d{2,}px\b/g).map(
      (size) => `Hardcoded size "${size}" — consider using a spacing/sizing token`,
    ),
  ]);
}

function unknownProperties(stylesheet: string, known: ReadonlySet<string>): string[] {
  const own = matches(stylesheet, /(--[\w-]+)\s*:/g);
  const used = new Set(matches(stylesheet, /var\(\s*(--[\w-]+)/g));
  return [...used].filter((name) => !known.has(name) && !own.includes(name));
}
