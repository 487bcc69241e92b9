/**
 * The one rule for names of custom properties. The token build's configuration in every library holds a copy of this
 * function's body, which therefore stays free of imports: change both.
 */
export function tokenPathToCssVar(path: string, prefix = ''): string {
  const name = path
    // A group's own token.
    .replace(/\.\$root$/, '')
    .replace(/\./g, '-')
    .replace(/([a-z0-9])([A-Z])/g, '$1-$2')
    .replace(/([A-Z]+)([A-Z][a-z])/g, '$1-$2')
    .toLowerCase()
    // Spaces, "/", "%" and the like cannot stand in a name: the browser would drop the declaration.
    .replace(/-*[^\w\u0080-\uffff-][^\w\u0080-\uffff]*/g, (run, at, whole) =>
      at === 0 || at + run.length === whole.length ? '' : '-',
    )
    // Some name their tokens like the custom properties.
    .replace(/^-+/, '');
  return prefix ? `--${prefix}-${name}` : `--${name}`;
}

/** The custom properties that a stylesheet defines, in the order of the text, repeats kept. */
export function definedCustomProperties(stylesheet: string): string[] {
  // What stands before the dashes tells a definition from the class `.button--primary:hover`.
  return stylesheet.match(/(?<![\p{L}\p{N}_-])--[\p{L}\p{N}_-]+(?=\s*:)/gu) ?? [];
}
