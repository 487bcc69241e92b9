import type { TokenLayers } from './token-layers.ts';
import type { TokenLeaf } from './token-tree.ts';
import { mapTokens } from './typed-tokens.ts';
import { asMeant, findValueFault } from './value-faults.ts';

/** A token that stylesheets do without, so that all others can be relied on. */
export interface LeftOutToken {
  layer: string;
  /** Set when only what this mode makes of the token is left out: it keeps the default mode's value there. */
  mode?: string;
  path: string;
  /** Its own value is at fault, or it refers to a token that is left out. */
  cause: 'value' | 'reference';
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

/**
 * Takes out what would ruin a stylesheet or can't be what its token is, with all that refers to it. A token of `instead`
 * takes the place of one that goes.
 */
export function leaveOutFaults(layers: TokenLayers, instead: TokenLayers = new Map()): SoundTokens {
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
  for (let count = -1; count !== leftOut.length && leftOut.length > 0; ) {
    count = leftOut.length;
    const left = pathsOf(tokensOf(sound));
    const missing = ({ $value }: TokenLeaf) => referencesIn($value).find((path) => all.has(path) && !left.has(path));
    sound = mapTokens(sound, (token, { layer, path }) => {
      const target = missing(token);
      if (target === undefined) return token;
      leftOut.push({ layer, path, cause: 'reference', reason: `It refers to ${target}` });
      const substitute = substitutes.get(keyOf(layer, path));
      return substitute && missing(substitute) === undefined ? substitute : null;
    });
  }
  return { layers: sound, leftOut };
}

const MOST_NAMED = 20;

const LEFT_OUT = 'Warning: tokens are left out of the stylesheets until their values are mended:';

/** Null when there is nothing to tell. */
export function formatLeftOut(tokens: readonly LeftOutToken[], head = LEFT_OUT): string | null {
  if (tokens.length === 0) return null;
  const lines = tokens.slice(0, MOST_NAMED).map(({ layer, mode, path, reason, meant }) => {
    const place = mode === undefined ? layer : `${layer}, ${mode}`;
    return `  ${path} (${place}): ${reason}.${meant === undefined ? '' : ` Did you mean ${meant}?`}`;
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
