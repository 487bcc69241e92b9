import { flattenTokens, isTokenLeaf, type TokenDocument } from '../../common/tokens/token-tree.ts';
import { fieldsOf, isRecord, isSameValue, mapMembers } from '../../common/values/records.ts';

/**
 * Many published token packages are in the form that Style Dictionary had before the DTCG's: `value`, `type` and
 * `comment`, without a "$". Corvalen reads such a document as if it were a DTCG one and writes it back in its own form,
 * so that the package's own build goes on.
 */

/** As a DTCG document, whichever form it is in: beside a `$value`, a `value` is a group's name. */
export function toDtcg(document: TokenDocument): TokenDocument {
  if (flattenTokens(document).length > 0) return document;
  const older = read(document);
  return flattenTokens(older).length > 0 ? older : document;
}

export interface ReadToken {
  path: string;
  value: unknown;
}

/** What the editor shows of a document that others may have written. */
export function tokensOf(document: unknown): ReadToken[] {
  return flattenTokens(toDtcg(fieldsOf(document))).map(({ path, token }) => ({ path, value: token.$value }));
}

/** In the form of the document that it replaces or joins. Tokens that didn't change stay as their owner wrote them. */
export function inFormOf(stored: unknown, next: TokenDocument): TokenDocument {
  if (!isRecord(stored) || toDtcg(stored) === stored) return next;
  // Style Dictionary could do without the ending only from its third version on.
  return written(next, stored, LONG_REFERENCE.test(JSON.stringify(stored)) ? '.value}' : '}');
}

const NAMES: Record<string, string> = { value: '$value', type: '$type', comment: '$description' };
const OLDER_NAMES: Record<string, string> = { $value: 'value', $type: 'type', $description: 'comment' };

function read(tree: TokenDocument): TokenDocument {
  if (!Object.hasOwn(tree, 'value')) return mapGroups(tree, read);
  // Design tools write the comment as a description.
  const names = 'comment' in tree ? NAMES : { ...NAMES, description: '$description' };
  return renamed({ ...tree, value: withReferenceEnd(tree.value, '}') }, names);
}

function written(tree: TokenDocument, stored: unknown, referenceEnd: string): TokenDocument {
  const before = fieldsOf(stored);
  if (!isTokenLeaf(tree)) return mapGroups(tree, (group, key) => written(group, before[key], referenceEnd));
  const known = read(before);
  if (isSameValue(known, tree)) return before;
  const $value = isSameValue(known.$value, tree.$value) ? before.value : withReferenceEnd(tree.$value, referenceEnd);
  // As it was read.
  const isDescribed = 'description' in before && !('comment' in before);
  return renamed({ ...tree, $value }, isDescribed ? { ...OLDER_NAMES, $description: 'description' } : OLDER_NAMES);
}

function mapGroups(tree: TokenDocument, change: (group: TokenDocument, key: string) => TokenDocument): TokenDocument {
  const entries = Object.entries(tree).map(([key, value]) => [
    key,
    isRecord(value) && !key.startsWith('$') ? change(value, key) : value,
  ]);
  return Object.fromEntries(entries);
}

function renamed(token: TokenDocument, names: Record<string, string>): TokenDocument {
  return Object.fromEntries(
    Object.entries(token).map(([key, value]) => [Object.hasOwn(names, key) ? names[key] : key, value]),
  );
}

/** "{color.red.value}" means the token color.red, as "{color.red}" does. */
const LONG_REFERENCE = /\.value\s*\}/;

function withReferenceEnd(value: unknown, end: string): unknown {
  if (typeof value === 'string') return value.replace(/(\{[^{}]+?)(?:\.value)?\s*\}/g, (_, start) => start + end);
  if (Array.isArray(value)) return value.map((one) => withReferenceEnd(one, end));
  return isRecord(value) ? mapMembers(value, (one) => withReferenceEnd(one, end)) : value;
}
