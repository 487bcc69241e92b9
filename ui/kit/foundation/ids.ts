import { useId } from 'react';

/** Makes a value that the caller chose (a tab's, an accordion item's) safe as a part of an id. */
export function idPart(value: string): string {
  return value.replace(/[^A-Za-z0-9_-]/g, '-');
}

/** An id per instance without the ":" that would need escaping in a selector. */
export function useCleanId(): string {
  return useId().replaceAll(':', '');
}

/** A list for `aria-describedby` and its like; undefined when nothing is left, so that the attribute is left out. */
export function idList(...ids: (string | false | null | undefined)[]): string | undefined {
  return ids.filter(Boolean).join(' ') || undefined;
}
