/** The value when it is text that isn't blank, else null. For values of files that people write by hand. */
export function filledText(value: unknown): string | null {
  return typeof value === 'string' && value.trim() !== '' ? value : null;
}
