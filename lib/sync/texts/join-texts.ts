/** Puts two texts of YAML together that were made from the same one, member by member. */
import { type Document, parse, parseDocument, stringify } from 'yaml';
import { setValue } from '../../../common/text/yaml-nodes.ts';
import { mergeChange } from '../../../common/values/merge-change.ts';
import { isRecord, isSameValue, mapMembers } from '../../../common/values/records.ts';

export interface JoinedTexts {
  text: string;
  /** Where both have changed the same: `first` counts there. */
  clashes: { place: string; first: string; second: string }[];
}

/** Without a `base`, nobody knows it any more: whatever only one of the two has stays. */
export function joinTexts(base: string | null, first: string, second: string): JoinedTexts {
  if (first === second || base === second) return { text: first, clashes: [] };
  if (base === first) return { text: second, clashes: [] };
  const [before, after, now] = [base ?? '', first, second].map(readMembers);
  if (!before || !after || !now) return { text: first, clashes: [{ place: '', first, second }] };
  const clashes: JoinedTexts['clashes'] = [];
  const joined = asLists(
    mergeChange(before, after, now, (place, own, other) => {
      clashes.push({ place: place.replaceAll(`.${ENTRIES}`, ''), first: shown(own), second: shown(other) });
    }),
  );
  return { text: isSameValue(joined, asLists(after)) ? first : rewrite(first, joined), clashes };
}

/** Stands for a list whose entries are told apart by what they say first, so that each is a member. */
const ENTRIES = '[]';

/** Null for a text that can't be read, or has no members. */
function readMembers(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = parse(text, { logLevel: 'error' }) ?? {};
    return isRecord(value) ? (asMembers(value) as Record<string, unknown>) : null;
  } catch {
    return null;
  }
}

function asMembers(value: unknown): unknown {
  if (isRecord(value)) return mapMembers(value, asMembers);
  if (!Array.isArray(value)) return value;
  const names = value.map((entry) => JSON.stringify(isRecord(entry) ? Object.values(entry)[0] : entry));
  const areTold = new Set(names).size === names.length && !names.includes(undefined as never);
  return areTold ? { [ENTRIES]: Object.fromEntries(names.map((name, at) => [name, asMembers(value[at])])) } : value;
}

function asLists(value: unknown): unknown {
  if (!isRecord(value)) return value;
  const { [ENTRIES]: entries } = value;
  return isRecord(entries) ? Object.values(entries).map(asLists) : mapMembers(value, asLists);
}

function shown(value: unknown): string {
  const plain = asLists(value);
  if (plain === undefined) return '';
  return typeof plain === 'string' ? plain : stringify(plain, { lineWidth: 0 }).trimEnd();
}

/** With the comments of what stays. */
function rewrite(text: string, value: unknown): string {
  const document = parseDocument(text, { logLevel: 'error' });
  put(document, [], document.toJS() ?? {}, value);
  const written = document.toString({ lineWidth: 0 });
  // What few people write, such as an anchor that is gone, costs the comments.
  return isSameValue(parse(written), value) ? written : stringify(value, { lineWidth: 0 });
}

function put(document: Document, path: string[], before: unknown, after: unknown): void {
  if (isSameValue(before, after)) return;
  if (isRecord(before) && isRecord(after)) {
    for (const key of new Set([...Object.keys(before), ...Object.keys(after)])) {
      if (Object.hasOwn(after, key)) put(document, [...path, key], before[key], after[key]);
      else document.deleteIn([...path, key]);
    }
    return;
  }
  setValue(document, path, after);
}
