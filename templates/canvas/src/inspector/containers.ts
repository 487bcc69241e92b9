/**
 * Whether the conditions of `@container` rules hold for an element. No script can ask, but a stylesheet can answer: under
 * each condition it sets a property that nothing inherits.
 */
const PROPERTY = '--corvalen-container-';
const conditions: string[] = [];
let answers: CSSStyleSheet | null = null;

/** The property that an element has while the condition holds for it. `header` is the rule up to its bracket. */
export function probeOf(header: string): string {
  const known = conditions.indexOf(header);
  if (known >= 0) return `${PROPERTY}${known}`;
  const name = `${PROPERTY}${conditions.length}`;
  conditions.push(header);
  CSS.registerProperty({ name, syntax: '*', inherits: false });
  answers ??= new CSSStyleSheet();
  answers.insertRule(`${header} { * { ${name}: 1 } }`);
  if (!document.adoptedStyleSheets.includes(answers)) document.adoptedStyleSheets.push(answers);
  return name;
}

export const holdsFor = (probes: readonly string[], computed: CSSStyleDeclaration): boolean =>
  probes.every((probe) => computed.getPropertyValue(probe).trim() === '1');

export const isProbe = (sheet: CSSStyleSheet): boolean => sheet === answers;
