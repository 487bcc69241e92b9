import { layersBelow, type TokenLayers } from '../../../common/tokens/token-layers.ts';
import { hasTokenAt, referenceTarget } from '../../../common/tokens/token-tree.ts';

export interface LayerReferenceCheck {
  valid: boolean;
  /** Advice too, when the value is valid. */
  warning?: string;
}

/** The rule shown beside a value: the lowest layer holds raw values, every other one refers to the layers below it. */
export function validateLayerReference(value: unknown, layer: string, layers: TokenLayers): LayerReferenceCheck {
  const below = layersBelow(layers, layer);
  const target = referenceTarget(value);
  const [nearest] = below;
  if (nearest === undefined) {
    return target === null
      ? { valid: true }
      : { valid: true, warning: `${layer} tokens should use raw values, not references` };
  }
  if (target === null) return { valid: true, warning: `Consider using a ${nearest} reference` };
  // It has a value all the same, shown beside it.
  if (hasTokenAt(layers.get(layer), target)) {
    return { valid: false, warning: `Reference must not point to another ${layer} token: {${target}}` };
  }
  return below.some((id) => hasTokenAt(layers.get(id), target))
    ? { valid: true }
    : { valid: false, warning: `Reference not found in ${oneOf(below)} layer: {${target}}` };
}

function oneOf(ids: string[]): string {
  return ids.length > 1 ? `${ids.slice(0, -1).join(', ')} or ${ids.at(-1)}` : ids.join('');
}
