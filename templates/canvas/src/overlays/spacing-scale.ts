import type { CanvasSpacingToken, ResolvedSpacingToken } from '../protocol.ts';

const MOST_TOKENS = 2000;

let tokens: CanvasSpacingToken[] = [];
let resolved: ResolvedSpacingToken[] | null = null;

export function setSpacingTokens(all: CanvasSpacingToken[]): void {
  tokens = all.slice(0, MOST_TOKENS);
  resolved = null;
}

/** Stylesheets or the theme are others now. */
export function invalidateSpacing(): void {
  resolved = null;
}

/**
 * The tokens that are lengths, each as wide as it is on this page: only the browser knows its units, sums and themes.
 */
export function spacingTokens(): ResolvedSpacingToken[] {
  if (resolved) return resolved;
  const probes = document.createElement('div');
  probes.style.cssText =
    'position: absolute; left: -99999px; width: 0; height: 0; visibility: hidden; pointer-events: none';
  for (const { varName } of tokens) {
    const probe = document.createElement('div');
    probe.style.cssText = 'position: absolute; height: 0; min-width: 0; max-width: none; padding: 0; border: 0';
    probe.style.width = `var(${varName})`;
    probes.append(probe);
  }
  document.body.append(probes);
  const widths = [...probes.children].map((probe) => Number.parseFloat(getComputedStyle(probe).width));
  probes.remove();
  resolved = tokens.flatMap((token, place) => {
    const px = widths[place] ?? 0;
    return px > 0 ? [{ ...token, px }] : [];
  });
  return resolved;
}
