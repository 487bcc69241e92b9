import type {
  CanvasBoard,
  CanvasBoardRow,
  CanvasBoardState,
  CanvasStoryEntry,
} from '../../../common/canvas/protocol.ts';

/** The states that a board can show beside the one at rest. */
export const BOARD_STATES: readonly CanvasBoardState[] = ['hover', 'focus', 'active', 'disabled'];
/** Each is a rendered story. */
export const BOARD_CELL_CAP = 60;

interface BoardRequest {
  stories: CanvasStoryEntry[];
  selected: CanvasStoryEntry | null;
  /** What was changed about the selected story. */
  args: Record<string, unknown>;
  /** The arg of the selected story whose values make the rows; without it each story is one. */
  axis: string | null;
  states: readonly CanvasBoardState[];
}

export function boardRows({ stories, selected, args, axis, states: wanted }: BoardRequest): CanvasBoard {
  const values = selected && axis !== null ? boardAxisValues(selected, axis) : [];
  const rows: CanvasBoardRow[] =
    selected && axis !== null && values.length > 0
      ? values.map((value) => ({
          storyId: selected.id,
          label: `${axis}: ${typeof value === 'string' ? value : JSON.stringify(value)}`,
          args: { ...args, [axis]: value },
          canDisable: storyCanDisable(selected),
        }))
      : stories.map((story) => ({
          storyId: story.id,
          label: story.name,
          args: {},
          canDisable: storyCanDisable(story),
        }));
  const states = BOARD_STATES.filter((state) => wanted.includes(state));
  const room = Math.max(1, Math.floor(BOARD_CELL_CAP / (states.length + 1)));
  return { rows: rows.slice(0, room), states, omitted: Math.max(0, rows.length - room) };
}

/** The args across which a board can lay a story out. */
export function boardAxes(story: CanvasStoryEntry | null): string[] {
  if (!story?.argsLive) return [];
  const names = new Set([...Object.keys(story.argTypes), ...Object.keys(story.args)]);
  const fixed = new Set([...Object.keys(story.slots), ...story.unsupportedArgs]);
  return [...names].filter((name) => !fixed.has(name) && boardAxisValues(story, name).length > 1).sort();
}

export function boardAxisValues({ args, argTypes }: CanvasStoryEntry, name: string): readonly unknown[] {
  const { options = [], control } = argTypes[name] ?? {};
  if (options.length > 0) return options;
  const isBoolean =
    typeof args[name] === 'boolean' || (typeof control === 'string' ? control : control?.type) === 'boolean';
  return isBoolean ? [false, true] : [];
}

export const storyCanDisable = ({ args, argTypes }: CanvasStoryEntry): boolean =>
  'disabled' in args || 'disabled' in argTypes;
