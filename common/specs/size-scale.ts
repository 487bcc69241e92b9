import { fieldsOf } from '../values/records.ts';
import { namedEntries } from './named-entries.ts';

/**
 * Names the sizes that a spec offers beside those of the design system's scale, as advice; null when there are none, or no
 * scale.
 */
export function strangeSizes(spec: Record<string, unknown>, scale: readonly string[] = []): string | null {
  if (scale.length === 0) return null;
  const found = namedEntries(fieldsOf(spec.api).props).flatMap((entry) => {
    const prop = fieldsOf(entry);
    const name = String(prop.name ?? '');
    if (!/^size$|Size$/.test(name)) return [];
    const offered = Array.isArray(prop.enum) ? prop.enum : [];
    const all = [...offered, ...(prop.default === undefined || prop.default === null ? [] : [prop.default])].map(
      String,
    );
    return [...new Set(all)].filter((size) => !scale.includes(size)).map((size) => `"${size}" (in ${name})`);
  });
  if (found.length === 0) return null;
  const what = found.length === 1 ? `The size ${found[0]} isn't` : `The sizes ${found.join(', ')} aren't`;
  return `${what} in the size scale of the system guidance: ${scale.join(', ')}.`;
}
