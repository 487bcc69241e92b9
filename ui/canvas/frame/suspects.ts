/** Stands for all stories of a board together. */
export const BOARD = 'board';

/**
 * Remembers what the page was told to show since it last answered. By the time that its silence is noticed, the designer may
 * have chosen another story, which isn't to blame.
 */
export function createSuspects() {
  let told: string[] = [];
  return {
    told(shown: string) {
      told.push(shown);
    },
    /** What the page has come to by now. An answer may have been on its way before it heard of more. */
    answered(shown: string | null) {
      const place = shown === null ? -1 : told.lastIndexOf(shown);
      if (place > 0) told = told.slice(place);
    },
    forget() {
      told = [];
    },
    /** The first that it hasn't got over, or what it was showing. */
    culprit: (): string | null => told[1] ?? told[0] ?? null,
  };
}
