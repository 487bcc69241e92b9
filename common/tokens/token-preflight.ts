import type { TokenLayers } from './token-layers.ts';
import { formatTokenValidation, type TokenValidationOptions, validateTokenLayers } from './token-validation.ts';

/** What an agent run does to the tokens. */
export type TokenMode = 'manual' | 'generate' | 'import' | 'refine' | 'repair';

/** In these modes the semantic layer gets new values and keeps its tokens. */
const isRetheming = (mode: TokenMode) => mode === 'generate' || mode === 'import';

export function tokenModeOf(callbacks?: { tokenMode?: TokenMode }): TokenMode {
  return callbacks?.tokenMode ?? 'manual';
}

/**
 * Null when the agent may write the proposed layers, otherwise what it has to mend. Faults that the current layers have
 * already don't count: each write changes one layer, so a project with two of them could never be repaired.
 */
export function preflightTokenLayers(proposed: TokenLayers, mode: TokenMode, current?: TokenLayers): string | null {
  const contract = { currentSemantic: current?.semantic ?? {}, currentComponent: current?.component ?? {} };
  const options = current && isRetheming(mode) ? { semanticContract: contract } : {};
  const known = new Set(current && faultsOf(current));
  const added = faultsOf(proposed, options).filter((fault) => !known.has(fault));
  return added.length > 0 ? added.join('\n') : null;
}

function faultsOf(layers: TokenLayers, options?: TokenValidationOptions): string[] {
  const result = validateTokenLayers(layers, options);
  return result.valid ? [] : formatTokenValidation(result).split('\n');
}

/** Null when the agent may write the layer, otherwise the refusal. */
export function componentLayerGuard(layer: string, mode: TokenMode): string | null {
  return layer === 'component' && isRetheming(mode)
    ? `Error: component token layer is read-only during ${mode} flows. Preserve the existing component contract and repair primitive/semantic layers instead.`
    : null;
}
