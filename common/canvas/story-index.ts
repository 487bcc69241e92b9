/** The list of stories and pages that a Storybook serves as `index.json`. */
import { asciiSlug } from '../text/ascii-slug.ts';
import { isRecord } from '../values/records.ts';
import { titleKey } from './protocol.ts';

export interface Story {
  id: string;
  /** As Storybook shows it, such as "With icon". */
  name: string;
}

/** Whether an entry bears a component's name: in its file's, or as the last part of its title. */
export function isEntryOf(entry: Record<string, unknown>, componentName: string): boolean {
  const slug = asciiSlug(componentName);
  const path = textOf(entry.importPath);
  const isFile = ['stories', 'story'].some((ending) => path.includes(`/${componentName}.${ending}.`));
  return isFile || (slug !== '' && titleSlug(entry) === slug);
}

/** Where nothing bears its name, the component has what lies in its folder. */
export function isInFolderOf({ importPath }: Record<string, unknown>, componentName: string): boolean {
  const key = titleKey(componentName);
  return (
    key !== '' &&
    textOf(importPath)
      .split('/')
      .slice(0, -1)
      .some((folder) => titleKey(folder) === key)
  );
}

export function titleSlug({ title }: Record<string, unknown>): string {
  return asciiSlug(textOf(title).split('/').at(-1) ?? '');
}

export function indexEntries(index: unknown): Record<string, unknown>[] {
  return isRecord(index) && isRecord(index.entries) ? Object.values(index.entries).filter(isRecord) : [];
}

/** The stories of a component, in the order of the index. Pages of documentation are none. */
export function storiesOf(index: unknown, componentName: string): Story[] {
  const stories = indexEntries(index).filter(({ type }) => type !== 'docs');
  const named = stories.filter((entry) => isEntryOf(entry, componentName));
  const own = named.length > 0 ? named : stories.filter((entry) => isInFolderOf(entry, componentName));
  return own.map(({ id, name }) => ({ id: textOf(id), name: textOf(name) }));
}

export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
