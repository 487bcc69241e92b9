import { join } from 'node:path';
import type { CssPrefixInference } from '../../../common/tokens/token-import.ts';
import { definedCustomProperties, tokenPathToCssVar } from '../../../common/tokens/token-names.ts';
import { readSmallTextFile } from '../../files/atomic-file.ts';
import type { ReadTree } from './tree-documents.ts';

const MIN_MATCHES = 3;
/** The share of a stylesheet's custom properties that must be tokens before it counts as output of a token build. */
const MIN_MATCH_DENSITY = 0.6;
const MAX_STYLESHEET_BYTES = 4_000_000;
const MAX_BUILT_CSS = 6;

interface Stylesheet {
  path: string;
  /** Matches by the prefix that they imply, in the order of the text. */
  matches: Map<string, number>;
}

/**
 * Tells which prefix a project's own build puts on custom properties, by finding the tokens' names in its stylesheets.
 * A wrong prefix would make every reference that Corvalen writes point nowhere, so a doubtful one is left open.
 */
export async function detectCssPrefix(
  root: string,
  { candidate, documents }: ReadTree,
  cssFiles: string[],
): Promise<CssPrefixInference> {
  const paths = [...new Set(documents.flatMap((document) => [...document.paths]))];
  const answer = (found: Partial<CssPrefixInference>): CssPrefixInference => ({
    prefix: null,
    builtCss: [],
    matched: 0,
    tokenPaths: paths.length,
    reason: null,
    ...found,
  });
  if (paths.length === 0) return answer({ reason: 'No tokens could be read.' });

  const bodies = new Set(paths.map((path) => tokenPathToCssVar(path).slice(2)));
  const built = await findBuiltStylesheets(root, cssFiles, bodies);
  const local = built.filter(({ path }) => sharedSegments(path, candidate.dir) > 0);
  const considered = local.length > 0 ? local : built;

  const totals = new Map<string, number>();
  for (const [prefix, count] of considered.flatMap(({ matches }) => [...matches])) {
    totals.set(prefix, (totals.get(prefix) ?? 0) + count);
  }
  const [winner, runnerUp] = [...totals].sort((a, b) => b[1] - a[1]);
  if (!winner) return answer({ reason: 'No stylesheet in this project looks like the output of a token build.' });

  const [prefix, matched] = winner;
  const builtCss = chooseBuiltCss(considered, prefix, candidate.dir);
  if (matched < MIN_MATCHES) {
    const properties = matched === 1 ? 'property' : 'properties';
    return answer({
      builtCss,
      matched,
      reason: `Only ${matched} custom ${properties} matched — too few to infer a prefix.`,
    });
  }
  if (runnerUp && runnerUp[1] * 2 >= matched) {
    const [first, second] = [prefix, runnerUp[0]].map((name) => name || 'none');
    return answer({
      builtCss,
      matched,
      reason: `Two prefixes fit about equally well ("${first}" and "${second}") — left unset rather than guessed.`,
    });
  }
  return answer({ prefix, builtCss, matched });
}

async function findBuiltStylesheets(root: string, cssFiles: string[], bodies: Set<string>): Promise<Stylesheet[]> {
  const built: Stylesheet[] = [];
  for (const path of cssFiles) {
    const stylesheet = await readSmallTextFile(join(root, path), MAX_STYLESHEET_BYTES);
    const properties = definedCustomProperties(stylesheet ?? '');
    const matches = new Map<string, number>();
    let matched = 0;
    for (const property of properties) {
      const prefix = impliedPrefix(property, bodies);
      if (prefix === null) continue;
      matched += 1;
      matches.set(prefix, (matches.get(prefix) ?? 0) + 1);
    }
    if (matched >= MIN_MATCHES && matched >= MIN_MATCH_DENSITY * properties.length) built.push({ path, matches });
  }
  return built;
}

/** What stands in front of the longest token name at the property's end; null when no token's name ends it. */
function impliedPrefix(property: string, bodies: Set<string>): string | null {
  const segments = property.slice(2).split('-');
  const start = segments.findIndex((_, index) => bodies.has(segments.slice(index).join('-')));
  return start === -1 ? null : segments.slice(0, start).join('-');
}

function chooseBuiltCss(stylesheets: Stylesheet[], prefix: string, dir: string): string[] {
  return stylesheets
    .map(({ path, matches }) => ({ path, count: matches.get(prefix) ?? 0, near: sharedSegments(path, dir) }))
    .filter(({ count }) => count >= MIN_MATCHES)
    .sort((a, b) => b.near - a.near || b.count - a.count)
    .slice(0, MAX_BUILT_CSS)
    .map(({ path }) => path)
    .sort();
}

/** The number of leading segments that two relative paths have in common. */
function sharedSegments(one: string, other: string): number {
  const [left, right] = [one.split('/'), other.split('/')];
  const parting = left.findIndex((segment, index) => segment !== right[index]);
  return parting === -1 ? left.length : parting;
}
