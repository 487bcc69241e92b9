import type { TokenLayers } from './token-layers.ts';
import { shownPath, type TokenLeaf } from './token-tree.ts';
import { mapTokens } from './typed-tokens.ts';
import { asMeant, findValueFault } from './value-faults.ts';

/** A token that stylesheets do without, so that all others can be relied on. */
export interface LeftOutToken {
  layer: string;
  /** Set when only what this mode makes of the token is left out: it keeps the default mode's value there. */
  mode?: string;
  path: string;
  /** Its own value is at fault, what it refers to isn't there, or it refers to a token that is left out. */
  cause: 'value' | 'target' | 'reference';
  /** As a sentence without its full stop. */
  reason: string;
  /** A value that was probably meant. */
  meant?: string;
}

export interface SoundTokens {
  /** What a build may read. A document that needed no change is the same object. */
  layers: TokenLayers;
  leftOut: LeftOutToken[];
}

export interface LeaveOutOptions {
  /** Tokens that take the places of those that go. */
  instead?: TokenLayers;
  /** Also takes out references that lead nowhere. A build fails for them. */
  withBrokenReferences?: boolean;
}

/** Takes out what would ruin a stylesheet or can't be what its token is, with all that refers to it. */
export function leaveOutFaults(
  layers: TokenLayers,
  { instead = new Map(), withBrokenReferences = false }: LeaveOutOptions = {},
): SoundTokens {
  const leftOut: LeftOutToken[] = [];
  const substitutes = tokensOf(instead);
  const known = tokensOf(layers);

  let sound = mapTokens(layers, (token, { layer, path, type }) => {
    const $value = asMeant(token.$value, type);
    const fault = findValueFault($value, type);
    if (!fault || fault.isKept) return $value === token.$value ? token : { ...token, $value };
    const { reason, meant } = fault;
    leftOut.push({ layer, path, cause: 'value', reason, ...(meant !== undefined && { meant }) });
    return substitutes.get(keyOf(layer, path)) ?? null;
  });

  const pathsOf = (tokens: ReadonlyMap<string, TokenLeaf>) => new Set([...tokens.keys()].map(pathOf));
  const all = pathsOf(known);
  for (let count = -1; count !== leftOut.length && (leftOut.length > 0 || withBrokenReferences); ) {
    count = leftOut.length;
    const left = pathsOf(tokensOf(sound));
    const circles = withBrokenReferences ? pathsInCircles(tokensOf(sound)) : new Set<string>();
    const isMissing = (path: string) => (all.has(path) ? !left.has(path) || circles.has(path) : withBrokenReferences);
    const missing = ({ $value }: TokenLeaf) => referencesIn($value).find(isMissing);
    sound = mapTokens(sound, (token, { layer, path }) => {
      const target = missing(token);
      if (target === undefined) return token;
      if (!all.has(target))
        leftOut.push({
          layer,
          path,
          cause: 'target',
          reason: `It refers to ${shownPath(target)}, which doesn’t exist`,
        });
      else if (circles.has(target) && circles.has(path)) {
        leftOut.push({
          layer,
          path,
          cause: 'target',
          reason: `It refers to ${shownPath(target)}, which leads back to it`,
        });
      } else leftOut.push({ layer, path, cause: 'reference', reason: `It refers to ${shownPath(target)}` });
      const substitute = substitutes.get(keyOf(layer, path));
      return substitute && missing(substitute) === undefined ? substitute : null;
    });
  }
  return { layers: sound, leftOut };
}

/** The tokens from which references lead in a circle. */
function pathsInCircles(tokens: ReadonlyMap<string, TokenLeaf>): Set<string> {
  const targets = new Map([...tokens].map(([key, { $value }]) => [pathOf(key), referencesIn($value)]));
  for (let size = -1; size !== targets.size; ) {
    size = targets.size;
    const isReferredTo = new Set([...targets.values()].flat());
    for (const [path, own] of targets) {
      if (!isReferredTo.has(path) || !own.some((target) => targets.has(target))) targets.delete(path);
    }
  }
  return new Set(targets.keys());
}

const MOST_NAMED = 20;

const LEFT_OUT = 'Warning: tokens are left out of the stylesheets until their values are mended:';

/** Null when there is nothing to tell. */
export function formatLeftOut(tokens: readonly LeftOutToken[], head = LEFT_OUT): string | null {
  if (tokens.length === 0) return null;
  const lines = tokens.slice(0, MOST_NAMED).map(({ layer, mode, path, reason, meant }) => {
    const place = mode === undefined ? layer : `${layer}, ${mode}`;
    return `  ${shownPath(path)} (${place}): ${reason}.${meant === undefined ? '' : ` Did you mean ${meant}?`}`;
  });
  const more = tokens.length - lines.length;
  return [head, ...lines, ...(more > 0 ? [`  … and ${more} more`] : [])].join('\n');
}

/** The paths that a value or any of its parts refers to. */
export function referencesIn(value: unknown): string[] {
  if (typeof value === 'string') {
    // The older form of a reference names the value itself.
    return [...value.matchAll(/\{([^{}]+)\}/g)].map(([, path = '']) => path.trim().replace(/\.\$?value$/, ''));
  }
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(referencesIn) : [];
}

const keyOf = (layer: string, path: string) => `${layer}\n${path}`;
const pathOf = (key: string) => key.slice(key.indexOf('\n') + 1);

function tokensOf(layers: TokenLayers): Map<string, TokenLeaf> {
  const tokens = new Map<string, TokenLeaf>();
  mapTokens(layers, (token, { layer, path }) => {
    tokens.set(keyOf(layer, path), token);
    return token;
  });
  return tokens;
}
