/*
 * Sorts Figma variables into kinds for the summary of an import, and holds the tests for a file
 * address and for a hex color.
 */
import type { FigmaVariable, FigmaVariableMap } from '../../../common/extensions/figma.ts';

export const FIGMA_URL_PATTERN = /figma\.com\/(file|design|proto)\//;

export function isHexColor(text: string): boolean {
  return /^#[\da-f]{6,8}$/i.test(text);
}

/**
 * The order decides, as the first match wins. `other` fits anything, so it must stay last. A value
 * of “#ff0000” counts under `colors` even if its `resolvedType` is “TYPOGRAPHY”.
 */
const isKind: Record<string, (variable: FigmaVariable) => boolean> = {
  colors: ({ value, resolvedType }) => isHexColor(value) || resolvedType === 'COLOR',
  typography: ({ value, resolvedType }) => value.startsWith('Font(') || resolvedType === 'TYPOGRAPHY',
  effects: ({ value, resolvedType }) => value.startsWith('Effect(') || resolvedType === 'EFFECT',
  other: () => true,
};

/** Each variable counts once, for the first kind that it fits. */
export function countFigmaVariableKinds(variables: FigmaVariableMap): Record<string, number> {
  const counts = Object.fromEntries(Object.keys(isKind).map((kind) => [kind, 0]));
  for (const variable of Object.values(variables)) {
    const kind = Object.keys(isKind).find((name) => isKind[name]?.(variable)) ?? 'other';
    counts[kind] = (counts[kind] ?? 0) + 1;
  }
  return counts;
}
