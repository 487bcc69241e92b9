/*
 * Waits half a second once a story is ready and no agent runs, then asks `observePreview` and
 * sends a window event if it answers `ready`.
 */
import { useEffect } from 'react';
import { observePreview } from '../../bridge/preview-readiness.ts';
import { isDesktopShell } from '../../bridge/shell.ts';
import type { StoryLookup } from './use-story-lookup.ts';

/** For the frame to begin loading. */
const DELAY_MS = 500;

/** Tells the window when the preview has really rendered something. */
export function useFirstValue(root: string, lookup: StoryLookup, isAgentRunning: boolean): void {
  useEffect(() => {
    if (lookup.kind !== 'ready' || isAgentRunning || !isDesktopShell()) return;
    // Clearing the timer can't stop an observation already under way, so this flag drops its late
    // answer.
    let isCurrent = true;
    const timer = setTimeout(async () => {
      const outcome = await observePreview(root).catch(() => null);
      if (isCurrent && outcome === 'ready') window.dispatchEvent(new Event('corvalen:first-value'));
    }, DELAY_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [root, lookup, isAgentRunning]);
}
