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

/**
 * The provider won't serve the key. Some call that a bad request; a 403 may as well be about the region, the model or what
 * was said.
 */
export function isKeyRefused(text: string): boolean {
  const status = errorStatus(text);
  if (status === 400) return /\bapi[ _-]?key\b/i.test(text);
  return (
    status === 401 ||
    (status === 403 && /403:?\s*(?:forbidden\.?)?$|\b(?:invalid|incorrect|unauthori[sz]ed)\b/i.test(text))
  );
}
