/** Text that was cut may end in half a character. Model providers refuse a whole question for one. */
export function wellFormedJson(value: unknown): string {
  return JSON.stringify(value, (_, entry) => (typeof entry === 'string' ? entry.toWellFormed() : entry));
}
