/*
 * Chooses the entry of a Storybook index that stands for a component. Each search goes through the
 * whole index before the next, looser one begins, and docs come before stories, so docs with a
 * similar name win over a story with the exact one.
 */
import { indexEntries, isEntryOf, isInFolderOf, textOf, titleSlug } from '../../../common/canvas/story-index.ts';
import { asciiSlug } from '../../../common/text/ascii-slug.ts';

/** What to show of a component: its documentation, else a story of it. */
export interface ShownEntry {
  viewMode: 'docs' | 'story';
  id: string;
}

/**
 * The prefix 'components' and the name DatePicker give 'components-datepicker--docs'.
 */
export function expectedDocsId(storyPrefix: string, componentName: string): string {
  return `${storyPrefix}-${asciiSlug(componentName)}--docs`;
}

/** The best entry of a Storybook's index for a component; null when it has none. */
export function findEntry(index: unknown, componentName: string, docsId: string): ShownEntry | null {
  const entries = indexEntries(index);
  const slug = withoutHyphens(asciiSlug(componentName));
  const isDocs = ({ type }: Entry) => type === 'docs';
  // Whatever isn't docs counts as a story, even an entry without a type.
  const isStory = (entry: Entry) => !isDocs(entry);
  const isNamed = (entry: Entry) => isEntryOf(entry, componentName);
  // Slugs such as 'date-picker' and 'datepicker' are equal without their hyphens. An empty slug
  // matches nothing, or it would fit any title whose slug is empty too.
  const isAlike = (entry: Entry) => slug !== '' && withoutHyphens(titleSlug(entry)) === slug;

  const found =
    entries.find((entry) => isDocs(entry) && entry.id === docsId) ??
    entries.find((entry) => isDocs(entry) && isNamed(entry)) ??
    entries.find((entry) => isDocs(entry) && isAlike(entry)) ??
    entries.find((entry) => isStory(entry) && isNamed(entry)) ??
    entries.find((entry) => isStory(entry) && isAlike(entry)) ??
    entries.find((entry) => isStory(entry) && isInFolderOf(entry, componentName));
  return found ? { viewMode: isDocs(found) ? 'docs' : 'story', id: textOf(found.id) } : null;
}

type Entry = Record<string, unknown>;

const withoutHyphens = (slug: string) => slug.replaceAll('-', '');
