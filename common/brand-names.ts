/** Lower-case words joined by single hyphens. */
export function isValidBrandName(name: string): boolean {
  return /^[a-z0-9]+(-[a-z0-9]+)*$/.test(name);
}
