import { groupsType } from '../../../common/tokens/token-changes.ts';
import { resolveReferenceChain, type TokenLayers } from '../../../common/tokens/token-layers.ts';
import { getByDotPath, isTokenLeaf, referenceTarget, type TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { asMeant, findValueFault, type ValueFault } from '../../../common/tokens/value-faults.ts';
import { type LayerReferenceCheck, validateLayerReference } from './layer-reference.ts';
import { likelyType } from './likely-type.ts';

/** What the token says it is, or its groups for it. */
export function typeOf({ $type }: TokenLeaf, path: string, layer: string, layers: TokenLayers): unknown {
  return $type ?? groupsType(layers.get(layer) ?? {}, path);
}

/** What is shown beside a value: whether it reaches the stylesheets comes before advice on references. */
export function checkToken(token: TokenLeaf, path: string, layer: string, layers: TokenLayers): LayerReferenceCheck {
  const fault = faultOf(token, path, layer, layers);
  if (fault) return { valid: fault.isKept ?? false, warning: faultText(fault) };
  const check = validateLayerReference(token.$value, layer, layers);
  return check.valid ? (checkChain(token, layers) ?? check) : check;
}

/**
 * What is wrong with a value that is made here. Where no type says what it has to be, only the slips count for which there is
 * a correction, and among colors what is none.
 */
export function findFault(value: unknown, type: unknown, likely: unknown): ValueFault | null {
  const slip = type ? null : findValueFault(value, likely);
  if (slip?.meant !== undefined) return slip;
  return slip && likely === 'color' ? { ...slip, isKept: true } : findValueFault(value, type);
}

export function faultText({ reason, meant }: ValueFault): string {
  return meant === undefined ? reason : `${reason}. Did you mean ${meant}?`;
}

function faultOf(token: TokenLeaf, path: string, layer: string, layers: TokenLayers): ValueFault | null {
  const type = typeOf(token, path, layer, layers);
  const value = asMeant(token.$value, type);
  const fault = findValueFault(value, type);
  if (fault || type) return fault;
  const slip = findFault(value, type, likelyType(layers.get(layer) ?? {}, path, value));
  return slip && { ...slip, isKept: true };
}

/** The build leaves out with a token whatever refers to it. */
function checkChain({ $value }: TokenLeaf, layers: TokenLayers): LayerReferenceCheck | null {
  const { chain, resolved } = resolveReferenceChain($value, layers);
  const closing = chain.indexOf(referenceTarget(resolved) ?? '');
  if (closing !== -1 && closing < chain.length - 1) {
    const circle = [...chain.slice(closing), chain[closing]].join(' → ');
    return { valid: false, warning: `The references lead in a circle: ${circle}` };
  }
  for (const path of chain) {
    for (const [layer, document] of layers) {
      const found = getByDotPath(document, path);
      const fault = isTokenLeaf(found) ? faultOf(found, path, layer, layers) : null;
      if (fault && !fault.isKept) return { valid: false, warning: `It refers to ${path}: ${faultText(fault)}` };
    }
  }
  return null;
}
