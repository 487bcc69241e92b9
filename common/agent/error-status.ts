/**
 * The status of a refused request to the model's provider, 0 when the text names none. Failures cross the bridge as their
 * sentence alone.
 */
export function errorStatus(text: string): number {
  if (/request body too large/i.test(text)) return 413;
  // The sentence that `formatProviderError` makes of every limit.
  if (/^rate limit reached/i.test(text)) return 429;
  const match = /API error:? (?:Error )?(\d{3})|Error (\d{3}):|status (\d{3})/i.exec(text);
  return Number(match?.slice(1).find(Boolean) ?? 0);
}

/** The provider knows the key, or the account behind it, and won't serve it. */
export const isKeyRefused = (text: string): boolean => [401, 403].includes(errorStatus(text));
