import type { OfferedComponent } from './simple-element.ts';

const REACT_HOOKS =
  /^use(?:ActionState|Callback|Context|DeferredValue|Effect|Id|LayoutEffect|Memo|Reducer|Ref|State|Transition)$/;

const elementsIn = (code: string) => [...new Set(code.match(/(?<=<)[A-Z]\w*/g))].sort();
const hooksIn = (code: string) => [...new Set(code.match(/\buse[A-Z]\w*(?=[(<])/g))].sort();

/**
 * The shortest in the specs that is a whole function, and uses nothing but the package and React's hooks. Undefined without
 * one.
 */
export function shortestExample(components: readonly OfferedComponent[]): string | undefined {
  const exported = new Set(components.flatMap(({ exports }) => exports));
  const isWhole = (code: string) => {
    const elements = elementsIn(code);
    return (
      /^function [A-Z]/.test(code) &&
      elements.length > 0 &&
      elements.every((name) => exported.has(name)) &&
      hooksIn(code).every((name) => REACT_HOOKS.test(name)) &&
      !/\bReact\./.test(code)
    );
  };
  return components
    .flatMap(({ spec }) => (typeof spec?.example === 'string' ? spec.example.trim() : []))
    .filter(isWhole)
    .sort((one, other) => one.length - other.length)[0];
}

export function reactPage(packageName: string, stylesheets: readonly string[], component: string): string[] {
  const hooks = hooksIn(component);
  return [
    ...(hooks.length > 0 ? [`import { ${hooks.join(', ')} } from 'react';`] : []),
    `import { ${elementsIn(component).join(', ')} } from '${packageName}';`,
    ...stylesheets,
    '',
    `export default ${component}`,
  ];
}
