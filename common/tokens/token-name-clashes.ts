import { tokenPathToCssVar } from './token-names.ts';

/**
 * By custom property: the tokens that would all define it, so that only one of their values could count. The same path
 * in several layers is one token.
 */
export function findNameClashes(paths: Iterable<string>, cssPrefix = ''): Map<string, string[]> {
  const byName = Map.groupBy(new Set(paths), (path) => tokenPathToCssVar(path, cssPrefix));
  return new Map([...byName].filter(([, sharing]) => sharing.length > 1));
}

/** Null when there is nothing to warn of. */
export function formatNameClashes(clashes: Map<string, string[]>): string | null {
  if (clashes.size === 0) return null;
  return [
    'Warning: tokens share a custom property, so that only one of their values counts. Rename all but one:',
    ...[...clashes].map(([name, paths]) => `  ${name}: ${paths.join(', ')}`),
  ].join('\n');
}
