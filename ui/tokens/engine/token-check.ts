import { declaredType, likelyType, typeOfName } from '../../../common/tokens/likely-type.ts';
import { resolveValue } from '../../../common/tokens/resolved-value.ts';
import { resolveReferenceChain, type TokenLayers } from '../../../common/tokens/token-layers.ts';
import { getByDotPath, isTokenLeaf, referenceTarget, type TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { tokenTypeOf } from '../../../common/tokens/token-types.ts';
import { asMeant, findFault, findValueFault, type ValueFault } from '../../../common/tokens/value-faults.ts';
import { type LayerReferenceCheck, validateLayerReference } from './layer-reference.ts';

/** What is shown beside a value: whether it reaches the stylesheets comes before advice on references. */
export function checkToken(token: TokenLeaf, path: string, layer: string, layers: TokenLayers): LayerReferenceCheck {
  const fault = faultOf(token, path, layer, layers);
  if (fault) return { valid: fault.isKept ?? false, warning: faultText(fault) };
  const check = validateLayerReference(token.$value, layer, layers);
  if (!check.valid) return check;
  return checkChain(token, layers) ?? checkResult(token, declaredType(token, path, layer, layers), layers) ?? check;
}

export function faultText({ reason, meant }: ValueFault): string {
  return meant === undefined ? reason : `${reason}. Did you mean ${meant}?`;
}

function faultOf(token: TokenLeaf, path: string, layer: string, layers: TokenLayers): ValueFault | null {
  const type = declaredType(token, path, layer, layers);
  const value = asMeant(token.$value, type);
  const fault = findValueFault(value, type);
  // For some design tools the name of a font is any text.
  const isAnyText = !fault && type && !tokenTypeOf(type) && typeOfName(path) === 'fontFamily';
  if (fault || (type && !isAnyText)) return fault;
  const slip = findFault(value, undefined, isAnyText ? 'fontFamily' : likelyType(value, path, layer, layers));
  return slip && { ...slip, isKept: true };
}

/** References count as values of the right kind until here: a length for a color, or one that is multiplied by another. */
function checkResult({ $value }: TokenLeaf, type: unknown, layers: TokenLayers): LayerReferenceCheck | null {
  const { resolved } = resolveValue($value, layers);
  if (!type || typeof $value !== 'string' || !$value.includes('{')) return null;
  const fault = findValueFault(resolved, type);
  return fault && !fault.isKept ? { valid: true, warning: `With its references: ${fault.reason}` } : null;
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
