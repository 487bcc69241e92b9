/** Ready for a path to be appended. */
export function withoutTrailingSlashes(address: string): string {
  return address.trim().replace(/(?<!\/)\/+$/, '');
}
