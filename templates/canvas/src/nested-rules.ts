/** The browser writes the "&" of every nested selector, also where the file leaves it out. */
export const nestedIn = (parents: string[], selectors: string[]): string[] =>
  parents.length === 0
    ? selectors
    : parents.flatMap((parent) => selectors.map((selector) => selector.replace(/(?<!\\)&/g, () => parent)));

/** What a rule says after the rules nested in it, or under a condition there. Browsers know the name since 2024. */
export const isRest = (rule: CSSRule): rule is CSSNestedDeclarations =>
  rule.constructor.name === 'CSSNestedDeclarations';
