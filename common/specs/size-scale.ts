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
    const sizes = [...offered, prop.default].filter((size) => size !== undefined && size !== null).map(String);
    const strange = [...new Set(sizes)].filter((size) => !scale.includes(size));
    return strange.length > 0 ? [`${name} offers ${strange.join(', ')}`] : [];
  });
  if (found.length === 0) return null;
  return `Beside the size scale of the system guidance (${scale.join(', ')}), ${found.join('; ')}.`;
}
