/*
 * Finds capitalised exports that are forwardRef constants or functions, by pattern and not by
 * parsing.
 */
import { matches } from './findings.ts';

const EXPORTS = [
  /export\s+const\s+([A-Z][A-Za-z0-9_]*)\s*=\s*React\.forwardRef/g,
  /export\s+const\s+([A-Z][A-Za-z0-9_]*)\s*=\s*forwardRef/g,
  /export\s+function\s+([A-Z][A-Za-z0-9_]*)\s*\(/g,
];

/** The components that a source offers beside its own. */
export function listExportedComponents(source: string, ownName: string): string[] {
  // Grouped by pattern, not in the order of the source; the set drops repeats.
  const names = EXPORTS.flatMap((pattern) => matches(source, pattern));
  return [...new Set(names)].filter((name) => name !== ownName);
}
