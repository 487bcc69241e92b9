/*
 * Searches a token document for what looks like a token but isn't read as one, and puts the
 * findings into a single note. The search goes down group by group and carries the dotted path
 * along; at a token it stops descending and looks only for tokens nested inside.
 */
import { isMetadata, isTokenLeaf, type TokenDocument } from '../../common/tokens/token-tree.ts';
import { isRecord } from '../../common/values/records.ts';

interface Unread {
  /**
   * Dotted, as in color.red.dark. It is empty for the document itself, which the note calls “all”.
   */
  path: string;
  /** As a sentence without its full stop. */
  reason: string;
}

const MOST_NAMED = 5;

/** Names what a document holds that is meant as a token and isn't read as one; null when there is nothing of the kind. */
export function noteOnUnread(layer: string, document: TokenDocument): string | null {
  const unread = findUnread(document, '');
  if (unread.length === 0) return null;
  const named = unread.slice(0, MOST_NAMED).map(({ path, reason }) => `${path || 'all'}: ${reason}.`);
  const more = unread.length - named.length;
  return [`Not read in ${layer}:`, ...named, ...(more > 0 ? [`So it is with ${more} more.`] : [])].join(' ');
}

function findUnread(group: TokenDocument, prefix: string): Unread[] {
  const at = (reason: string) => [{ path: prefix.slice(0, -1), reason }];
  // A $ref ends the search of this group, whereas $extends adds a finding and the group's own
  // members are still searched.
  if (typeof group.$ref === 'string') return at(`It takes its content from “${group.$ref}”`);
  const inherited = group.$extends === undefined ? [] : at('The tokens that it takes over by $extends are missing');
  return [
    ...inherited,
    ...Object.entries(group).flatMap(([key, value]): Unread[] => {
      const path = prefix + key;
      if (isMetadata(key, value)) {
        // The prefix covers $extensions and $extends, whose content is no misplaced token.
        const isMeant = !key.startsWith('$ext') && holdsTokens(value);
        return isMeant ? [{ path, reason: 'A name that begins with $ is no token’s' }] : [];
      }
      // Comes before the check for “value”, so a token that also has a plain value isn't reported
      // for it.
      if (isTokenLeaf(value)) return findInside(value, path);
      if (isRecord(value) && isPlain(value.value)) return [{ path, reason: 'It has a “value” and no “$value”' }];
      if (isRecord(value)) return findUnread(value, `${path}.`);
      return typeof value === 'string' && CSS_VALUE.test(value) ? [{ path, reason: 'It has no “$value”' }] : [];
    }),
  ];
}

/** Style Dictionary's own output repeats each token inside of it. */
const REPEATED = 'original';

function findInside(token: TokenDocument, path: string): Unread[] {
  const inside = Object.entries(token).filter(([key, value]) => !key.startsWith('$') && holdsTokens(value));
  return inside.flatMap(([key]) =>
    key === REPEATED ? [] : [{ path: `${path}.${key}`, reason: `It lies inside of the token ${path}` }],
  );
}

const holdsTokens = (value: unknown): boolean =>
  isRecord(value) && (isTokenLeaf(value) || isPlain(value.value) || Object.values(value).some(holdsTokens));

const isPlain = (value: unknown) => typeof value === 'string' || typeof value === 'number';

/**
 * The whole string must match: #f00, 12px and {color.red} do, while a word such as Ours doesn't.
 */
const CSS_VALUE = /^(#[\da-f]{3,8}|(rgb|hsl|oklch)a?\(.+\)|-?[\d.]+(px|r?em|m?s|%)|\{[^{}]+\})$/i;
