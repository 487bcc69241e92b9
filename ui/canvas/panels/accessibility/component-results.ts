import type { CanvasA11yStoryResult, CanvasStoryEntry } from '../../../../common/canvas/protocol.ts';

/** The canvas keeps what it found last, which may have been in another component. Null when this one wasn't checked. */
export function componentResults(
  results: CanvasA11yStoryResult[] | null,
  stories: readonly CanvasStoryEntry[],
): CanvasA11yStoryResult[] | null {
  const own = results?.filter(({ storyId }) => stories.some(({ id }) => id === storyId)) ?? [];
  return own.length > 0 ? own : null;
}

export const countViolations = (results: CanvasA11yStoryResult[] | null): number =>
  results?.reduce((sum, { violations }) => sum + violations.length, 0) ?? 0;
