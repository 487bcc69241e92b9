/*
 * Follows the references of a value first, then those in the parts of what it comes to. The chain
 * that is returned belongs to the value as a whole; those of its parts are dropped.
 */
import { type ReferenceChain, resolveReferenceChain, type TokenLayers } from '../../../common/tokens/token-layers.ts';
import { isRecord } from '../../../common/values/records.ts';

/** What a value comes to, with the references inside its parts followed too. */
export function resolveValue(value: unknown, layers: TokenLayers): ReferenceChain {
  const { chain, resolved } = resolveReferenceChain(value, layers);
  return { chain, resolved: resolveParts(resolved, layers) };
}

function resolveParts(value: unknown, layers: TokenLayers): unknown {
  const part = (one: unknown): unknown =>
    typeof one === 'string' ? resolveReferenceChain(one, layers).resolved : resolveParts(one, layers);
  if (Array.isArray(value)) return value.map(part);
  // Anything else has no parts, which ends the descent.
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, part(one)]));
}
