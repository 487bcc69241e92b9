/** What differs between two states of a spec, place by place. */
import { isRecord, isSameValue } from '../values/records.ts';

export interface SpecChange {
  /** Such as "api.props.size". */
  place: string;
  /** Undefined for what is new. */
  before: unknown;
  /** Undefined for what is gone. */
  after: unknown;
}

export function specChanges(before: unknown, after: unknown, path: readonly string[] = []): SpecChange[] {
  if (isSameValue(before, after)) return [];
  const [old, now] = [membersOf(before), membersOf(after)];
  // The whole of a property says more than its parts do.
  const isEntry = path.length > 2;
  if (!old || !now || isEntry) return [{ place: path.join('.'), before, after }];
  return [...new Set([...old.keys(), ...now.keys()])].flatMap((key) =>
    specChanges(old.get(key), now.get(key), [...path, key]),
  );
}

/** Null for what can't be told apart by names. */
function membersOf(value: unknown): Map<string, unknown> | null {
  if (isRecord(value)) return new Map(Object.entries(value));
  if (!Array.isArray(value)) return null;
  const names = value.map((entry) => (isRecord(entry) ? (entry.name ?? entry.key ?? entry.trigger) : entry));
  const areNames = names.every((name) => typeof name === 'string') && new Set(names).size === names.length;
  return areNames ? new Map(value.map((entry, index) => [String(names[index]), entry])) : null;
}
