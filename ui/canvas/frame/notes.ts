import type {
  CanvasAnnotationTarget,
  CanvasPin,
  CanvasRect,
  CanvasStoryEntry,
} from '../../../common/canvas/protocol.ts';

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

export function pinnedNote(target: CanvasAnnotationTarget, story: CanvasStoryEntry): CanvasNote {
  const { selector, label, rect, components } = target;
  return {
    id: `note-${Date.now()}-${Math.random().toString(36).slice(2, 7).padEnd(5, '0')}`,
    selector,
    label,
    text: '',
    storyId: story.id,
    storyName: story.name,
    componentName: story.componentName,
    importPath: story.importPath,
    sentAt: null,
    ...(rect && { anchor: rect }),
    ...(components && { components }),
  };
}

/** The markers of one story. They carry the numbers of the whole list, which the notes panel shows too. */
export function pinsOf(notes: CanvasNote[], storyId: string | null, activeId: string | null): CanvasPin[] {
  return notes
    .map(({ id, selector, ...note }, place) => ({
      storyId: note.storyId,
      pin: { id, selector, number: place + 1, active: id === activeId },
    }))
    .filter((one) => one.storyId === storyId)
    .map(({ pin }) => pin);
}

/** Those that can go to the agent together. One that is open beside its element is still being written. */
export const readyNotes = (notes: CanvasNote[], openId: string | null = null): CanvasNote[] =>
  notes.filter(({ id, text, sentAt }) => text.trim() !== '' && sentAt === null && id !== openId);
