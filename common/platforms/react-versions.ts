import { conventionValue, type PlatformConventions } from './platform-conventions.ts';

/** The functions that `react` and `react-dom` export in version 18. */
const REACT_18 =
  /^(?:cloneElement|create(?:Context|Element|Factory|Portal|Ref|Root)|findDOMNode|flushSync|forwardRef|hydrate(?:Root)?|isValidElement|lazy|memo|render|startTransition|unmountComponentAtNode|unstable_\w+|use(?:Callback|Context|DebugValue|DeferredValue|Effect|Id|ImperativeHandle|InsertionEffect|LayoutEffect|Memo|Reducer|Ref|State|SyncExternalStore|Transition)|version|default)$/;

/** Whether the platform says that its components run on React 18 as well as on newer ones. */
export function includesReact18(conventions: PlatformConventions): boolean {
  return /^\D*18\b/.test(String(conventionValue(conventions, 'version')));
}

/** What a module imports from React that version 18 lacks. Types don't matter: their names begin with a capital. */
export function newerThanReact18(source: string): string[] {
  const imports = source.matchAll(/\bimport\b(?!\s+type\b)[^'";{]*\{([^}]*)\}\s*from\s*['"]react(?:-dom)?['"]/g);
  const names = [...imports].flatMap(([, list = '']) =>
    list.split(',').map((one) => one.trim().split(/\s+as\s+/)[0] ?? ''),
  );
  return names.filter((name) => /^[a-z]\w*$/.test(name) && !REACT_18.test(name));
}
