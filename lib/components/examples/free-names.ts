import { type Node, parseSync, visitorKeys } from 'oxc-parser';
import { isRecord } from '../../../common/values/records.ts';

/** Where names are given to something new. */
const NAMED = new Set(['id', 'name', 'param', 'params']);
/** What may stand around such a name. */
const PATTERN = /Pattern$|^(Property|RestElement)$/;

/** The names that a piece of code needs from outside of itself, those of components included; null for one with mistakes. */
export function freeNames(code: string): string[] | null {
  const { program, errors } = parseSync('example.tsx', code);
  if (errors.length > 0) return null;
  const [given, used] = [new Set<string>(), new Set<string>()];
  const visit = (node: Node, isNew: boolean): void => {
    if (node.type === 'Identifier') (isNew ? given : used).add(node.name);
    // Others are elements of the page, and attributes.
    if (node.type === 'JSXIdentifier' && /^[A-Z]/.test(node.name)) used.add(node.name);
    for (const key of visitorKeys[node.type] ?? []) {
      // "open" of `dialog.open` and `{ open: true }` belongs to an object.
      if (/^(key|property)$/.test(key) && !('computed' in node && node.computed)) continue;
      const isNameOfNew = NAMED.has(key) || (isNew && PATTERN.test(node.type) && key !== 'right');
      for (const child of [(node as unknown as Record<string, unknown>)[key]].flat()) {
        if (isRecord(child)) visit(child as unknown as Node, isNameOfNew);
      }
    }
  };
  visit(program, false);
  return [...used].filter((name) => !given.has(name));
}
