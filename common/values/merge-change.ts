import { isTokenLeaf } from '../tokens/token-tree.ts';
import { isRecord, isSameValue } from './records.ts';

/**
 * What `now` becomes with the change that led from `before` to `after`: only the members that it touches, in whatever
 * depth. Undefined stands for nothing. Where others have changed the same, the change wins and `onClash` hears where, with
 * what either says.
 */
export function mergeChange(
  before: unknown,
  after: unknown,
  now: unknown,
  onClash: (path: string, after: unknown, now: unknown) => void = () => {},
  path = '',
): unknown {
  if (isSameValue(before, after)) return now;
  if (isSameValue(before, now) || isSameValue(after, now)) return after;
  if (!isRecord(after) || !isRecord(now) || !(before === undefined || isRecord(before)) || !isOpen(path, after, now)) {
    onClash(path, after, now);
    return after;
  }
  const members = [...new Set([...Object.keys(now), ...Object.keys(after)])].map((key) => {
    const [was, wanted, is] = [before ?? {}, after, now].map((record) =>
      Object.hasOwn(record, key) ? record[key] : undefined,
    );
    return [key, mergeChange(was, wanted, is, onClash, path ? `${path}.${key}` : key)] as const;
  });
  return Object.fromEntries(members.filter(([, value]) => value !== undefined));
}

/** The parts of a token's value belong together, and a token is no group. */
function isOpen(path: string, after: unknown, now: unknown): boolean {
  return !path.endsWith('$value') && isTokenLeaf(after) === isTokenLeaf(now);
}
