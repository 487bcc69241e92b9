/** The prefix of a project's custom properties, kept without dashes. Empty means none and is a valid choice. */
export const VALID_PREFIX = /^[a-z][a-z0-9-]*$/;

/** Makes a prefix of what someone typed; empty when nothing usable remains. */
export function sanitizeCssPrefix(typed: string): string {
  const prefix = typed
    .toLowerCase()
    .replace(/[^a-z0-9-]+/g, '-')
    .replace(/-{2,}/g, '-')
    .replace(/^[-0-9]+/, '')
    .replace(/-+$/, '');
  return VALID_PREFIX.test(prefix) ? prefix : '';
}

/** "My Design System" suggests "mds", "Acme" suggests "acme". */
export function suggestCssPrefix(projectName: string): string {
  const words = projectName.toLowerCase().match(/[a-z0-9]+/g) ?? [];
  const candidate = words.length > 1 ? words.map((word) => word.charAt(0)).join('') : (words[0] ?? '');
  return sanitizeCssPrefix(candidate) || 'ds';
}

/** Bakes the prefix into the text of a library's token build configuration, where it stands between quotes. */
export function renderStyleDictionaryConfig(template: string, prefix: string): string {
  // A prefix from corvalen.yml may hold anything, and this file gets run.
  const literal = prefix.replace(/[^\w-]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`);
  return template.replaceAll('{{cssPrefix}}', () => literal);
}

/** Gives the references of a starter component's source the project's prefix. */
export function prefixCssVarReferences(source: string, prefix: string): string {
  return prefix ? source.replaceAll('var(--', () => `var(--${prefix}-`) : source;
}
