/** What a caught value says. Anything can be thrown. */
export function failureText(reason: unknown): string {
  return reason instanceof Error ? reason.message : String(reason);
}
