/*
 * Finds the text style that an element reads from its tokens, and the other styles it could move
 * to as a whole. Font declarations are matched to token paths, then grouped by parent or, failing
 * that, by last name. Both ways end in swapping one segment of each path and looking up whether
 * such a token exists. The result is one operation per declaration for each choice; nothing is
 * written here.
 */
import type { CanvasInspectedDeclaration } from '../../../common/canvas/protocol.ts';
import type { TokenType } from '../../../common/tokens/token-types.ts';
import type { CanvasTokenEntry, CanvasTokenIndex, TextStyleGroup, TextStyleOption } from './token-tools.ts';

/**
 * Type tokens come in groups, whose names stand either before the property (`heading.size`) or after it (`size.heading`).
 * An element that reads several of one group can move to another group as a whole.
 */

const TEXT_STYLE_PROPERTIES = ['font-size', 'line-height', 'font-weight', 'font-family', 'letter-spacing'];
/**
 * Plain lengths and numbers are included, so a group of spacing tokens passes as a type group too.
 * It matters only once font declarations read from it or from a group beside it.
 */
const TEXT_STYLE_TOKEN_TYPES: TokenType[] = [
  'dimension',
  'fontWeight',
  'fontFamily',
  'number',
  'letterSpacing',
  'lineHeight',
  'fontSize',
];

interface Read {
  declaration: CanvasInspectedDeclaration;
  /**
   * The token's path split at its dots, with at least two segments: one to swap and one to keep.
   */
  path: string[];
}

export function detectTextStyle(
  declarations: readonly CanvasInspectedDeclaration[],
  tokens: CanvasTokenIndex,
): TextStyleGroup | null {
  const atRest = declarations.filter(
    ({ property, state, pseudo }) => TEXT_STYLE_PROPERTIES.includes(property) && state === null && pseudo === null,
  );
  const reads = atRest.flatMap((declaration) => {
    const path = tokens.get(declaration.varName ?? '')?.path.split('.') ?? [];
    return path.length > 1 ? [{ declaration, path }] : [];
  });
  const entries = [...tokens.values()];
  const groups = typeGroups(entries);
  const byPath = new Map(entries.map((entry) => [entry.path, entry.varName]));
  // The second way also runs when the first finds a group but no other to move to. For
  // size.heading and weight.heading, each parent has one read, so only the shared last name links
  // them.
  return styleByParent(reads, groups, byPath) ?? styleByLeaf(reads, entries, byPath);
}

/**
 * Without the lower bound of 0, a path with no dot would be cut at -1 and "ink" would give "in" as
 * its parent.
 */
const parentOf = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf('.')));
const lastOf = (path: string) => path.slice(path.lastIndexOf('.') + 1);

/** The paths of the groups that hold nothing but type tokens. */
function typeGroups(entries: CanvasTokenEntry[]): string[] {
  const isTypeToken = ({ type }: CanvasTokenEntry) => TEXT_STYLE_TOKEN_TYPES.includes(type as TokenType);
  // Only direct members count. A single token of another type rules the group out, as does having
  // just one member or lying at the top level.
  return [...Map.groupBy(entries, ({ path }) => parentOf(path))]
    .filter(([parent, members]) => parent !== '' && members.length > 1 && members.every(isTypeToken))
    .map(([parent]) => parent);
}

function styleByParent(reads: Read[], groups: string[], byPath: ReadonlyMap<string, string>): TextStyleGroup | null {
  const shared = largestGroup(reads, (path) => {
    const parent = path.slice(0, -1).join('.');
    return groups.includes(parent) ? parent : null;
  });
  if (!shared) return null;
  // For typography.heading these are the type groups directly under typography, the current one
  // included until withChoices drops it.
  const siblings = groups.filter((group) => parentOf(group) === parentOf(shared.key)).map(lastOf);
  // The group's name is the second to last segment, as in typography.heading.size.
  return withChoices(lastOf(shared.key), siblings, shared.members, -2, byPath);
}

function styleByLeaf(
  reads: Read[],
  entries: CanvasTokenEntry[],
  byPath: ReadonlyMap<string, string>,
): TextStyleGroup | null {
  const shared = largestGroup(reads, (path) => path.at(-1) ?? null);
  const parents = new Set(shared?.members.map(({ path }) => path.slice(0, -1).join('.')));
  // Several reads with one parent and one last name are the same token read repeatedly, which says
  // nothing about a style.
  if (!shared || parents.size < 2) return null;
  // Taken from tokens of every type, since names without a counterpart for each read drop out
  // later.
  const leaves = entries.map(({ path }) => lastOf(path));
  return withChoices(shared.key, leaves, shared.members, -1, byPath);
}

/** What most declarations share, and at least two of them. */
function largestGroup(
  reads: Read[],
  keyOf: (path: string[]) => string | null,
): { key: string; members: Read[] } | null {
  let largest: { key: string; members: Read[] } | null = null;
  for (const [key, members] of Map.groupBy(reads, ({ path }) => keyOf(path))) {
    // Starting from 1 demands at least two members, and the strict comparison keeps the first
    // group on a tie. Reads without a key are gathered under null and skipped.
    if (key !== null && members.length > (largest?.members.length ?? 1)) largest = { key, members };
  }
  return largest;
}

/** Each name that has a token in the place of every one that is read now. */
function withChoices(
  current: string,
  names: string[],
  reads: Read[],
  place: number,
  byPath: ReadonlyMap<string, string>,
): TextStyleGroup | null {
  const others = [...new Set(names)].filter((name) => name !== current).sort();
  const choices = others.flatMap((name): TextStyleOption[] => {
    const operations = reads.flatMap(({ declaration, path }) => {
      // Works on a copy and leaves the path as read. With place -1 and the name body, size.heading
      // becomes size.body.
      const toVar = byPath.get(path.with(place, name).join('.'));
      return toVar === undefined ? [] : [{ declaration, toVar }];
    });
    // All or nothing: a name that has a size but no weight gives one operation for two reads and
    // is dropped, so a style is never offered in part.
    return operations.length === reads.length ? [{ name, label: labelFromName(name), operations }] : [];
  });
  return choices.length > 0 ? { current, label: labelFromName(current), choices } : null;
}

/** As people write it: "Heading large" for headingLarge. */
export function labelFromName(name: string): string {
  // Splits at a change from small to capital letters as well as at dashes, underscores and spaces,
  // so headingLarge and heading-large read the same.
  const words = name
    .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
    .split(/[-_\s]+/)
    .filter(Boolean)
    .join(' ')
    .toLowerCase();
  return words ? words.charAt(0).toUpperCase() + words.slice(1) : name;
}
