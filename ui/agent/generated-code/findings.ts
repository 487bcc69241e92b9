/** The answer of a validator: "valid", or how many `kind` issues there are and a line for each. */
export function formatIssues(kind: string, issues: readonly string[]): string {
  if (issues.length === 0) return 'valid';
  return [`Found ${issues.length} ${kind}issue(s):`, ...issues.map((issue) => `- ${issue}`)].join('\n');
}

export function matches(text: string, pattern: RegExp): string[] {
  return Array.from(text.matchAll(pattern), ([whole, group]) => group ?? whole);
}
