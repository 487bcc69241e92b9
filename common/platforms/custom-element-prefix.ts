/** What every component's tag begins with on a custom-element platform, "acme" in "acme-button". */
export const CUSTOM_ELEMENT_PREFIX_PATTERN = /^[a-z][a-z0-9]*(?:-[a-z0-9]+)*$/;

/** Without the hyphen that `platform.yml` keeps at its end. */
export function normalizeCustomElementPrefix(typed: string): string {
  return typed.trim().toLowerCase().replace(/-+$/, '');
}

export function isValidCustomElementPrefix(typed: string): boolean {
  return CUSTOM_ELEMENT_PREFIX_PATTERN.test(normalizeCustomElementPrefix(typed));
}

export function requireCustomElementPrefix(typed: unknown): void {
  if (typeof typed === 'string' && isValidCustomElementPrefix(typed)) return;
  throw new Error('Invalid custom element prefix — use lowercase letters, digits and hyphens, starting with a letter');
}
