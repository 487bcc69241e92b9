import type {
  CanvasAnnotationTarget,
  CanvasPin,
  CanvasRect,
  CanvasStoryEntry,
} from '../../../common/canvas/protocol.ts';
import { withoutScopes } from '../module-classes.ts';

/** What the designer says about one element of a story. */
export interface CanvasNote {
  id: string;
  selector: string;
  /** The element as people would name it. */
  label: string;
  /** Empty at first. */
  text: string;
  storyId: string;
  storyName: string;
  componentName: string;
  /** The story's file. */
  importPath: string;
  /** When it went to the agent, in milliseconds of the epoch. */
  sentAt: number | null;
  /** Where the element stood in the canvas window when it was picked. */
  anchor?: CanvasRect;
  /** The library's components around the element, innermost first. */
  components?: string[];
}

/** `story` is the selected one. On a board the element may stand in another, which the agent has to look at. */
export function pinnedNote(
  target: CanvasAnnotationTarget,
  story: CanvasStoryEntry,
  stories: readonly CanvasStoryEntry[] = [],
): CanvasNote {
  const { selector, label, rect, components, cell } = target;
  const pinned = stories.find(({ id }) => id === cell?.storyId) ?? story;
  return {
    id: `note-${Date.now()}-${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`,
    selector,
    label: withoutScopes(label),
    text: '',
    storyId: story.id,
    storyName: cell ? nameInCell(pinned.name, cell.label) : pinned.name,
    componentName: pinned.componentName,
    importPath: pinned.importPath,
    sentAt: null,
    ...(rect && { anchor: rect }),
    ...(components && { components }),
  };
}

/** Rows are named by their story, or by the value of an arg that they show it with. */
const nameInCell = (story: string, cell: string) => (cell.startsWith(story) ? cell : `${story} · ${cell}`);

/**
 * The markers of one story, but for notes that are done, unless the panel is to show where one was. They carry the numbers of
 * the whole list, which the notes panel shows too.
 */
export function pinsOf(notes: CanvasNote[], storyId: string | null, activeId: string | null): CanvasPin[] {
  return notes.flatMap(({ id, selector, ...note }, place) => {
    const active = id === activeId;
    if (note.storyId !== storyId || (note.sentAt !== null && !active)) return [];
    return { id, selector, number: place + 1, active };
  });
}

/** The notes that can go to the agent together. One that is open beside its element is still being written. */
export const readyNotes = (notes: CanvasNote[], openId: string | null = null): CanvasNote[] =>
  notes.filter(({ id, text, sentAt }) => text.trim() !== '' && sentAt === null && id !== openId);
