/** The list of stories and pages that a Storybook serves as `index.json`. */
import { asciiSlug } from '../text/ascii-slug.ts';
import { isRecord } from '../values/records.ts';

export interface Story {
  id: string;
  /** As Storybook shows it, such as "With icon". */
  name: string;
}

/** Whether an entry belongs to a component: by its file, or by the last part of its title. */
export function isEntryOf(entry: Record<string, unknown>, componentName: string): boolean {
  const slug = asciiSlug(componentName);
  return textOf(entry.importPath).includes(`/${componentName}.stories.`) || (slug !== '' && titleSlug(entry) === slug);
}

export function titleSlug({ title }: Record<string, unknown>): string {
  return asciiSlug(textOf(title).split('/').at(-1) ?? '');
}

export function indexEntries(index: unknown): Record<string, unknown>[] {
  return isRecord(index) && isRecord(index.entries) ? Object.values(index.entries).filter(isRecord) : [];
}

/** The stories of a component, in the order of the index. Pages of documentation are none. */
export function storiesOf(index: unknown, componentName: string): Story[] {
  return indexEntries(index)
    .filter((entry) => entry.type !== 'docs' && isEntryOf(entry, componentName))
    .map(({ id, name }) => ({ id: textOf(id), name: textOf(name) }));
}

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
