/** A story as the canvas lists it. */
export interface CanvasStoryEntry {
  id: string;
  name: string;
  /** The last part of its title. */
  componentName: string;
  /** Relative to the library, with "/" on every system. */
  importPath: string;
  /** False when controls change nothing: the story's render takes no arguments. */
  argsLive: boolean;
}

export type StoriesOfComponent = (componentName: string) => CanvasStoryEntry[];

/** Sorts the stories once, to find those of many components. Each component's come in the order of the list. */
export function storiesByComponent(stories: readonly CanvasStoryEntry[]): StoriesOfComponent {
  const byTitle = Map.groupBy(stories, (story) => titleKey(story.componentName));
  const byFile = Map.groupBy(stories, (story) => story.importPath.match(/\/([^/]*)\.stories\./)?.[1]);
  const places = new Map(stories.map((story, place) => [story, place]));
  return (name) => {
    if (!name) return [];
    const found = new Set([...(byTitle.get(titleKey(name)) ?? []), ...(byFile.get(name) ?? [])]);
    return [...found].sort((one, other) => (places.get(one) ?? 0) - (places.get(other) ?? 0));
  };
}

export function matchComponentStories(stories: readonly CanvasStoryEntry[], componentName: string): CanvasStoryEntry[] {
  return storiesByComponent(stories)(componentName);
}

/** Titles are written with spaces where names have none: "Date Picker" is DatePicker. */
function titleKey(name: string): string {
  return name.toLowerCase().replace(/[\s’–—―′¿'`~!@#$%^&*()_|+\-=?;:",.<>{}[\]\\/]/g, '');
}
