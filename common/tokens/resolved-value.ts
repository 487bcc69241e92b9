/*
 * Turns a token value into its final form: the whole value is followed through the layers first,
 * then strings, lists and records within the result are walked and their references replaced.
 */
import { isRecord } from '../values/records.ts';
import { withCssOpacity } from './css-color.ts';
import { type ReferenceChain, resolveReferenceChain, type TokenLayers } from './token-layers.ts';
import { valueText } from './token-notation.ts';

const REFERENCE = /\{[^{}]+\}/g;

/** What a value comes to, with the references inside its parts followed too. */
export function resolveValue(value: unknown, layers: TokenLayers): ReferenceChain {
  const { chain, resolved } = resolveReferenceChain(value, layers);
  return { chain, resolved: resolveParts(resolved, layers) };
}

function resolveParts(value: unknown, layers: TokenLayers): unknown {
  // A part that is nothing but a reference is followed before the walk, so it can become a record
  // instead of text.
  const part = (one: unknown): unknown =>
    resolveParts(typeof one === 'string' ? resolveReferenceChain(one, layers).resolved : one, layers);
  if (typeof value === 'string') {
    return withCssOpacity(value).replace(REFERENCE, (one) => valueText(resolveReferenceChain(one, layers).resolved));
  }
  if (Array.isArray(value)) return value.map(part);
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, part(one)]));
}
