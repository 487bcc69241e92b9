import { isRecord } from '../../../common/records.ts';

/** What to show of a component: its documentation, else a story of it. */
export interface ShownEntry {
  viewMode: 'docs' | 'story';
  id: string;
}

/** As Storybook makes ids from titles. */
export function componentSlug(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
}

export function expectedDocsId(storyPrefix: string, componentName: string): string {
  return `${storyPrefix}-${componentSlug(componentName)}--docs`;
}

/** The best entry of a Storybook's index for a component; null when it has none. */
export function findEntry(index: unknown, componentName: string, docsId: string): ShownEntry | null {
  const listed = isRecord(index) && isRecord(index.entries) ? Object.values(index.entries) : [];
  const entries = listed.filter(isRecord);
  const slug = componentSlug(componentName);
  const isDocs = ({ type }: Entry) => type === 'docs';
  const isStory = (entry: Entry) => !isDocs(entry);
  const isNamed = (entry: Entry) =>
    leafSlug(entry) === slug || textOf(entry.importPath).includes(`/${componentName}.stories.`);
  const isAlike = (entry: Entry) => withoutHyphens(leafSlug(entry)) === withoutHyphens(slug);

  const found =
    entries.find((entry) => isDocs(entry) && entry.id === docsId) ??
    entries.find((entry) => isDocs(entry) && isNamed(entry)) ??
    entries.find((entry) => isDocs(entry) && isAlike(entry)) ??
    entries.find((entry) => isStory(entry) && isNamed(entry)) ??
    entries.find((entry) => isStory(entry) && isAlike(entry));
  return found ? { viewMode: isDocs(found) ? 'docs' : 'story', id: textOf(found.id) } : null;
}

type Entry = Record<string, unknown>;

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const leafSlug = ({ title }: Entry) => componentSlug(textOf(title).split('/').at(-1) ?? '');
const withoutHyphens = (slug: string) => slug.replaceAll('-', '');
