import { type LeftOutToken, leaveOutFaults } from './left-out-tokens.ts';
import type { TokenLayers } from './token-layers.ts';
import {
  formatTokenValidation,
  type TokenValidationIssue,
  type TokenValidationOptions,
  validateTokenLayers,
} from './token-validation.ts';

/** What an agent run does to the tokens. */
export type TokenMode = 'manual' | 'generate' | 'import' | 'refine' | 'repair';

/** In these modes the semantic layer gets new values and keeps its tokens. */
const isRetheming = (mode: TokenMode) => mode === 'generate' || mode === 'import';

export function tokenModeOf(callbacks?: { tokenMode?: TokenMode }): TokenMode {
  return callbacks?.tokenMode ?? 'manual';
}

/** Null when the agent may write the proposed layers, otherwise what it has to mend. */
export function preflightTokenLayers(proposed: TokenLayers, mode: TokenMode, current?: TokenLayers): string | null {
  const contract = {
    currentSemantic: current?.get('semantic') ?? {},
    currentComponent: current?.get('component') ?? {},
  };
  const issues = [
    ...addedFaults(proposed, current, current && isRetheming(mode) ? { semanticContract: contract } : {}),
    ...(current ? addedValueFaults(proposed, current) : []),
  ];
  return issues.length > 0 ? formatTokenValidation({ valid: false, issues }) : null;
}

/**
 * The faults that the current layers don't have already: a change mends one of them at a time, so a project with two
 * could never be repaired.
 */
export function addedFaults(
  proposed: TokenLayers,
  current?: TokenLayers,
  options?: TokenValidationOptions,
): TokenValidationIssue[] {
  const known = new Set(current && validateTokenLayers(current).errors);
  return validateTokenLayers(proposed, options).issues.filter(({ message }) => !known.has(message));
}

/** Values that the build would leave out. Those that are there already keep nobody from building the rest. */
function addedValueFaults(proposed: TokenLayers, current: TokenLayers): TokenValidationIssue[] {
  const messageOf = ({ path, reason, meant }: LeftOutToken) =>
    `${path}: ${reason}.${meant === undefined ? '' : ` Did you mean ${meant}?`}`;
  const faultsOf = (layers: TokenLayers) => leaveOutFaults(layers).leftOut.filter(({ cause }) => cause === 'value');
  const known = new Set(faultsOf(current).map(messageOf));
  return faultsOf(proposed)
    .map((fault) => ({ code: 'invalid_value' as const, message: messageOf(fault), path: fault.path }))
    .filter(({ message }) => !known.has(message));
}

/** Null when the agent may write the layer, otherwise the refusal. */
export function componentLayerGuard(layer: string, mode: TokenMode): string | null {
  return layer === 'component' && isRetheming(mode)
    ? `Error: component token layer is read-only during ${mode} flows. Preserve the existing component contract and repair primitive/semantic layers instead.`
    : null;
}
