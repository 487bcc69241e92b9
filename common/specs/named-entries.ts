import { isRecord } from '../values/records.ts';

const TYPES = ['string', 'number', 'boolean', 'array', 'object'];

/**
 * The entries of a list such as a spec's properties, events or states. Some write them as a mapping of their names, as in
 * `variant: { type: string }`, `variant: string` or `open: The list is shown`.
 */
export function namedEntries(value: unknown): unknown[] {
  if (Array.isArray(value)) return value;
  return isRecord(value) ? Object.entries(value).map(([name, about]) => ({ name, ...detailsOf(about) })) : [];
}

function detailsOf(about: unknown): object {
  if (isRecord(about)) return about;
  if (Array.isArray(about)) return { enum: about };
  if (about === null || about === undefined) return {};
  return TYPES.includes(String(about)) ? { type: about } : { description: String(about) };
}
