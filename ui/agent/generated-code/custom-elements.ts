/** The registry of custom elements is one for the whole page: names have to be valid there, and the library's own. */
import { formatIssues, matches } from './findings.ts';

const DECORATOR = /@customElement\(\s*['"`]([^'"`]+)['"`]/g;
const DEFINE_CALL = /customElements\s*\.\s*define\(\s*['"`]([^'"`]+)['"`]/g;

export function validateCustomElements(source: string, declaredPrefix = ''): string {
  const prefix = declaredPrefix.trim() && normalizeElementPrefix(declaredPrefix);
  const tags = findCustomElementTags(source);
  if (tags.length === 0) {
    return formatIssues('custom element ', [
      'No custom element registration found — register the component with @customElement("tag-name") (Lit) or customElements.define("tag-name", ...)',
    ]);
  }
  const issues = tags.flatMap((tag, position) => [
    ...(tag.includes('-')
      ? []
      : [
          `Invalid custom element name "${tag}" — a custom element tag must contain a hyphen, or customElements.define() throws at runtime`,
        ]),
    ...(tag.startsWith(prefix)
      ? []
      : [
          `Custom element "${tag}" does not use the platform's declared prefix "${prefix}" — rename it to "${prefix}${tag.slice(tag.indexOf('-') + 1)}". The element registry is global, so an unprefixed tag can collide with another package's component and throw when both are loaded.`,
        ]),
    ...(tags.indexOf(tag) === position
      ? []
      : [
          `Duplicate registration of "${tag}" in one file — the second customElements.define() call throws NotSupportedError`,
        ]),
  ]);
  return formatIssues('custom element ', issues);
}

/** Finds the tags that a source defines, those of decorators first. */
export function findCustomElementTags(source: string): string[] {
  return [...matches(source, DECORATOR), ...matches(source, DEFINE_CALL)];
}

/** With the one hyphen that parts it from the rest of a tag. */
export function normalizeElementPrefix(prefix: string): string {
  return `${prefix.trim().replace(/-+$/, '')}-`;
}
