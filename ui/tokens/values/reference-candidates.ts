import { resolveValue } from '../../../common/tokens/resolved-value.ts';
import { layersBelow, type TokenLayers } from '../../../common/tokens/token-layers.ts';
import { valueText } from '../../../common/tokens/token-notation.ts';
import { flattenTokens, shownPath } from '../../../common/tokens/token-tree.ts';
import { type ValueKind, valueKind } from './value-kind.ts';

export interface ReferenceCandidate {
  path: string;
  /** As it stands in a token: "{color.blue.500}". */
  refValue: string;
  /** What the reference comes to. */
  rawValue: string;
  category: ValueKind;
}

/** What a token of the layer may refer to: the tokens of the layer directly below. */
export function referenceCandidates(layer: string, layers: TokenLayers): ReferenceCandidate[] {
  const [nearest] = layersBelow(layers, layer);
  if (nearest === undefined) return [];
  return flattenTokens(layers.get(nearest)).map(({ path, token }) => {
    const { resolved } = resolveValue(token.$value, layers);
    const category = valueKind(token, path, resolved);
    return { path, refValue: `{${path}}`, rawValue: valueText(resolved), category };
  });
}

/** By what has been typed so far, which may be the beginning of a reference. */
export function matchingCandidates(candidates: ReferenceCandidate[], text: string): ReferenceCandidate[] {
  const query = withoutBraces(text).toLowerCase();
  return candidates.filter(({ path, rawValue }) =>
    [path, rawValue].some((candidate) => candidate.toLowerCase().includes(query)),
  );
}

/** What was typed, or the reference to the token whose whole path it is: braces are easily left out. */
export function completeReference(candidates: readonly ReferenceCandidate[], text: string): string {
  const path = withoutBraces(text.trim());
  // A single word may be a value of its own, such as "red".
  const named = path.includes('.') && candidates.find((candidate) => shownPath(candidate.path) === path);
  return named ? named.refValue : text;
}

/** The one proposal that fits, for letters that are a search for it: no value of their own, and no number either. */
export function onlyOneMeant(
  proposals: readonly ReferenceCandidate[],
  text: string,
  isPossible: ((text: string) => boolean) | undefined,
): ReferenceCandidate | undefined {
  if (!isPossible || isPossible(text) || /^[\d.,]+$/.test(text.trim())) return undefined;
  const [first, ...others] = proposals.filter(({ rawValue }) => isPossible(rawValue));
  return others.length === 0 ? first : undefined;
}

const withoutBraces = (text: string) => text.replace(/^\{/, '').replace(/\}$/, '');
