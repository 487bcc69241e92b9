import { useEffect, useState } from 'react';
import type { FigmaPluginStatus } from '../../../common/extensions/figma.ts';
import { figmaAuthStatus, onFigmaPluginEvent } from '../../bridge/figma.ts';

/** The address of a design, anywhere in a text. */
export const FIGMA_LINK_PATTERN = /https?:\/\/(?:[\w-]+\.)*figma\.com\/(?:file|design|proto)\//i;

/** How the Figma plugin stands; null until it is known. */
export function useFigmaPluginStatus(): FigmaPluginStatus | null {
  const [status, setStatus] = useState<FigmaPluginStatus | null>(null);
  useEffect(() => {
    let isGone = false;
    const ask = () => {
      figmaAuthStatus().then(
        ({ plugin }) => {
          if (!isGone) setStatus(plugin);
        },
        () => {},
      );
    };
    ask();
    const unsubscribe = onFigmaPluginEvent(ask);
    window.addEventListener('focus', ask);
    return () => {
      isGone = true;
      unsubscribe();
      window.removeEventListener('focus', ask);
    };
  }, []);
  return status;
}

export type WorkMode = 'generate' | 'iterate';

/** The request to build something from what is selected in Figma, or to bring what is in hand in line with it. */
export function figmaSelectionPrompt(mode: WorkMode, nodeName: string, extra = ''): string {
  const read =
    'Read the selection with extract_figma_design without a URL (it reads my current selection through the connected Figma plugin) and take a figma_screenshot of it.';
  const prompt =
    mode === 'iterate'
      ? `Update the component to match my current Figma selection ("${nodeName}"). ${read} Then apply the differences. The Figma design is the source of truth for appearance.`
      : `Build this from my current Figma selection ("${nodeName}"). ${read} The Figma design is the source of truth: derive the component's name, structure, variants, states and styling from it. Do not call present_questionnaire: pick sensible defaults for behaviour, keyboard interaction and accessibility, and record each in the spec's decisions.`;
  return extra ? `${prompt}\n\nAdditional context: ${extra}` : prompt;
}
