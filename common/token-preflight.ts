import type { TokenLayers } from './token-layers.ts';
import { formatTokenValidation, validateTokenLayers } from './token-validation.ts';

/** What an agent run does to the tokens. */
export type TokenMode = 'manual' | 'generate' | 'import' | 'refine' | 'repair';

/** In these modes the semantic layer gets new values and keeps its tokens. */
const isRetheming = (mode: TokenMode) => mode === 'generate' || mode === 'import';

export function tokenModeOf(callbacks?: { tokenMode?: TokenMode }): TokenMode {
  return callbacks?.tokenMode ?? 'manual';
}

/** Null when the agent may write the proposed layers, otherwise what it has to mend. */
export function preflightTokenLayers(proposed: TokenLayers, mode: TokenMode, current?: TokenLayers): string | null {
  const contract = { currentSemantic: current?.semantic ?? {}, currentComponent: current?.component ?? {} };
  const result = validateTokenLayers(proposed, current && isRetheming(mode) ? { semanticContract: contract } : {});
  return result.valid ? null : formatTokenValidation(result);
}

/** Null when the agent may write the layer, otherwise the refusal. */
export function componentLayerGuard(layer: string, mode: TokenMode): string | null {
  return layer === 'component' && isRetheming(mode)
    ? `Error: component token layer is read-only during ${mode} flows. Preserve the existing component contract and repair primitive/semantic layers instead.`
    : null;
}
