/*
 * Chooses one example from the specs and turns it into the lines of a page. Candidates are tried
 * from shortest to longest, and the free names of each decide whether it qualifies and what must
 * be imported. The chosen example then carries those names to reactPage, which needs no further
 * analysis.
 */
import { freeNames } from './free-names.ts';
import type { OfferedComponent } from './simple-element.ts';

const REACT_HOOKS =
  /^use(?:ActionState|Callback|Context|DeferredValue|Effect|Id|LayoutEffect|Memo|Reducer|Ref|State|Transition)$/;
/** Of what every page has, those that examples use. */
const IN_PAGES = /^(alert|confirm|document|location|window)$/;

interface ReactExample {
  code: string;
  components: string[];
  hooks: string[];
}

/**
 * The shortest in the specs that is a whole function, and uses nothing but the package and React's hooks. Undefined without
 * one.
 */
export function shortestExample(components: readonly OfferedComponent[]): ReactExample | undefined {
  const exported = new Set(components.flatMap(({ exports }) => exports));
  return components
    .flatMap(({ spec }) => (typeof spec?.example === 'string' ? spec.example.trim() : []))
    .filter((code) => /^function [A-Z]/.test(code))
    .sort((one, other) => one.length - other.length)
    .map((code): ReactExample | null => {
      // Code that doesn't parse gives null, hence no names, and is rejected below for showing no
      // component.
      const names = freeNames(code)?.sort() ?? [];
      const shown = names.filter((name) => exported.has(name));
      const hooks = names.filter((name) => REACT_HOOKS.test(name));
      const isKnown = (name: string) =>
        [...shown, ...hooks].includes(name) || name in globalThis || IN_PAGES.test(name);
      // An example using Button, useState and an undeclared `items` fails because of `items`.
      return shown.length > 0 && names.every(isKnown) ? { code, components: shown, hooks } : null;
    })
    .find((example) => example !== null);
}

export function reactPage(
  packageName: string,
  stylesheets: readonly string[],
  { code, components, hooks }: ReactExample,
): string[] {
  return [
    ...(hooks.length > 0 ? [`import { ${hooks.join(', ')} } from 'react';`] : []),
    `import { ${components.join(', ')} } from '${packageName}';`,
    ...stylesheets,
    '',
    `export default ${code}`,
  ];
}
