import text from './CHANGELOG.md?raw';

/** With CRLF, as the terms of service. */
export const CHANGELOG = text.replaceAll('\n', '\r\n');

const isVersionHeading = (line: string) => /^##\s/.test(line);

/** What one version brought, as Markdown; null when the changelog doesn't tell. */
export function changelogSection(version: string, changelog = CHANGELOG): string | null {
  const lines = changelog.split('\n');
  const heading = new RegExp(`^##\\s+\\[?${version.replaceAll('.', '\\.')}\\]?(\\s|$)`);
  const start = lines.findIndex((line) => heading.test(line)) + 1;
  if (start === 0) return null;
  const length = lines.slice(start).findIndex(isVersionHeading);
  const section = lines.slice(start, length === -1 ? undefined : start + length);
  return section.join('\n').trim() || null;
}

/** All versions, without the title and the introduction. */
export function changelogBody(changelog = CHANGELOG): string {
  const lines = changelog.split('\n');
  const start = lines.findIndex(isVersionHeading);
  return start === -1 ? changelog : lines.slice(start).join('\n').trim();
}
