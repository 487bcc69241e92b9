/** For a sentence: "Button, Card, 3 more". */
export function listedNames(names: Iterable<string>, most = 4): string {
  const all = [...new Set(names)];
  const more = all.length - most;
  return [...all.slice(0, most), ...(more > 0 ? [`${more} more`] : [])].join(', ');
}
