import { gt, minVersion, validRange } from 'semver';
import { jsonRecord } from '../../../common/text/json-text.ts';
import { fieldsOf, isRecord, isSameValue, ownMember } from '../../../common/values/records.ts';
import { editJson } from '../../files/json-edit.ts';
import type { MergedSides } from '../unit-place.ts';

/**
 * Joins two versions of a `package.json` entry by entry. Of two versions of a package the later one counts. Null where both
 * have set something else differently, and neither side is preferred.
 */
export function joinPackageFiles({ base, ours, theirs, prefers }: MergedSides): string | null {
  const [own, other] = [jsonRecord(ours), jsonRecord(theirs)];
  if (!own || !other) return null;
  let isContested = false;

  const join = (before: unknown, mine: unknown, sent: unknown): unknown => {
    if (isSameValue(mine, before)) return sent;
    if (isSameValue(sent, before) || isSameValue(mine, sent)) return mine;
    if (isRecord(mine) && isRecord(sent)) {
      const names = [...new Set([...Object.keys(mine), ...Object.keys(sent)])];
      const entries = names.map((name) => {
        const [was, one, another] = [fieldsOf(before), mine, sent].map((record) => ownMember(record, name));
        return [name, join(was, one, another)] as const;
      });
      return Object.fromEntries(entries.filter(([, value]) => value !== undefined));
    }
    // Removed by one and changed by the other.
    if (mine === undefined || sent === undefined) return mine ?? sent;
    if (isRange(mine) && isRange(sent)) return isLater(sent, mine) ? sent : mine;
    isContested = true;
    return prefers === 'theirs' ? sent : mine;
  };

  const joined = join(base === null ? {} : jsonRecord(base), own, other);
  return isContested && !prefers ? null : editJson(ours, own, joined);
}

const isRange = (value: unknown): value is string => typeof value === 'string' && validRange(value) !== null;

function isLater(one: string, other: string): boolean {
  const [first, second] = [minVersion(one), minVersion(other)];
  return first !== null && second !== null && gt(first, second);
}
