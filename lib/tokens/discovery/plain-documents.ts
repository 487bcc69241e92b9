/*
 * Widens a scan that found neither usual token documents nor a resolver, by opening its JSON files
 * and judging them by content. A document must consist of tokens, and at least one such document
 * must look like design, before they are grouped by folder into the scan's directories. The given
 * scan is never changed: the caller gets either the same object or a new one.
 */
import { join, posix } from 'node:path';
import { isRecord } from '../../../common/records.ts';
import { flattenTokens } from '../../../common/token-tree.ts';
import { readSmallTextFile } from '../../files/atomic-file.ts';
import { parseJson } from '../../files/json-file.ts';
import { collectTokens } from './imported-tokens.ts';
import type { TokenTreeScan } from './scan-token-trees.ts';

const MAX_BYTES = 2 * 1024 * 1024;
/** What other data with a `value` hardly holds: a colour, a length, a reference. */
const DESIGN_VALUE = /^(#[\da-f]{3,8}$|(rgb|hsl)a?\(|\{[^{}]+\}$|-?[\d.]+(px|r?em)$)/i;

/**
 * Most token packages, and the exports of design tools, call their documents `color.json` or `tokens.json`. Where no
 * document goes by its usual name, those count that hold nothing but tokens.
 */
export async function withPlainDocuments(root: string, scan: TokenTreeScan): Promise<TokenTreeScan> {
  if (scan.directories.some(({ tokenDocs, resolver }) => tokenDocs.length > 0 || resolver)) return scan;
  const read = await Promise.all(
    scan.jsonFiles.map(async (path) => ({ path, document: await readDocument(join(root, path)) })),
  );
  // An empty object passes holdsOnlyTokens, since it has no entry that could fail, so the tokens
  // are counted as well.
  const documents = read.filter(({ document }) => holdsOnlyTokens(document) && collectTokens(document).length > 0);
  // One document about design vouches for the rest: a file of bare numbers counts beside a file of
  // colours, but not alone.
  if (!documents.some(({ document }) => isAboutDesign(document))) return scan;

  // For a file at the root dirname gives ".", while the scan calls that folder "".
  const byFolder = Map.groupBy(documents, ({ path }) => posix.dirname(path).replace(/^\.$/, ''));
  const folders = new Map(scan.directories.map((one) => [one.dir, one]));
  for (const [dir, found] of byFolder) {
    const known = folders.get(dir) ?? { dir, resolver: false, children: [] };
    folders.set(dir, { ...known, tokenDocs: found.map(({ path }) => posix.basename(path)).sort() });
  }
  return { ...scan, directories: [...folders.values()] };
}

async function readDocument(path: string): Promise<unknown> {
  try {
    return parseJson((await readSmallTextFile(path, MAX_BYTES)) ?? '');
  } catch {
    // holdsOnlyTokens turns null down, so a file that can't be read or parsed drops out without
    // failing the others.
    return null;
  }
}

function holdsOnlyTokens(tree: unknown): boolean {
  if (!isRecord(tree)) return false;
  if (Object.hasOwn(tree, '$value') || Object.hasOwn(tree, 'value')) return true;
  // The listed keys may hold anything. Any other key must lead to a token or a group, so `name:
  // 'site'` disqualifies the whole document.
  return Object.entries(tree).every(
    ([key, group]) => /^(\$.*|type|comment|description)$/.test(key) || holdsOnlyTokens(group),
  );
}

function isAboutDesign(document: unknown): boolean {
  return (
    (isRecord(document) && flattenTokens(document).length > 0) ||
    collectTokens(document).some(({ value }) => typeof value === 'string' && DESIGN_VALUE.test(value))
  );
}
