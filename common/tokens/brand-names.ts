/** Lower-case words joined by single hyphens. */
export function isValidBrandName(name: string): boolean {
  // Hyphens stand only between words: "my-brand2" passes, while "-a", "a-", "a--b" and an empty
  // name fail.
  return /^[a-z0-9]+(-[a-z0-9]+)*$/.test(name);
}

export function requireBrandName(name: unknown): void {
  if (typeof name === 'string' && isValidBrandName(name)) return;
  throw new Error('Invalid brand name. Use lowercase alphanumeric and hyphens only.');
}
