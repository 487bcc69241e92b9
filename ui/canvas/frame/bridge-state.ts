import type {
  CanvasA11yStoryResult,
  CanvasBackdrop,
  CanvasBoard,
  CanvasComponentInfo,
  CanvasInspectResult,
  CanvasModuleFailure,
  CanvasPointerMode,
  CanvasRuntimeMessage,
  CanvasSpacingToken,
  CanvasStoryEntry,
  CanvasStoryPhase,
  CanvasToolbarGlobal,
  CanvasTreeNode,
} from '../../../common/canvas/protocol.ts';
import { type CanvasNote, pinnedNote } from './notes.ts';
import { BOARD } from './suspects.ts';
import type { Args, Globals, UndoStep } from './undo-steps.ts';

/** What the studio knows of the canvas and has told it. */
export interface CanvasBridgeState {
  /** Counts the frames: another number is another frame, with a page and a process of its own. */
  frame: number;
  /** The page is kept busy and doesn't answer. */
  isSilent: boolean;
  /** What the page was showing when it had to be replaced. It waits until the designer asks for it. */
  heldBack: HeldBack | null;
  /** All stories that have kept a page busy for good. */
  hanging: string[];
  /** What the page's address tells it: to look for a story file whose code never ends, or to do without some. */
  pageQuery: string;
  /** How many indexes the canvas has sent since it got its address. It is ready from the first one on. */
  indexes: number;
  /** Null until the first index. */
  stories: CanvasStoryEntry[] | null;
  /** The stories so far are those of one component; the others follow. */
  hasMoreStories: boolean;
  failures: CanvasModuleFailure[];
  toolbar: CanvasToolbarGlobal[];
  components: CanvasComponentInfo[];
  /** Why there can't be an index at all. */
  indexError: string | null;
  initialGlobals: Globals;
  /** The globals that the designer changed. */
  changedGlobals: Globals;
  /** The changed ones over the initial ones. */
  globals: Globals;
  selectedId: string | null;
  /** The selected story's args that the designer changed. */
  args: Args;
  phase: 'idle' | CanvasStoryPhase;
  storyError: string | null;
  play: { running: boolean; error: string | null };
  pointerMode: CanvasPointerMode;
  inspected: CanvasInspectResult | null;
  /** How many times the designer has asked for an element. Its styles may change at any time. */
  inspections: number;
  /** The notes of all stories, in the order in which they were pinned. */
  annotations: CanvasNote[];
  /** The note that is open for writing. */
  activeAnnotationId: string | null;
  a11y: CanvasA11yState;
  /** When the component of the selected story has last changed on the disk, as far as this is known. */
  changedAt: number;
  backdrop: CanvasBackdrop;
  tree: CanvasTreeNode[];
  /** As the canvas last reported it. */
  zoom: number;
  isFit: boolean;
  board: CanvasBoard | null;
  spacingTokens: CanvasSpacingToken[];
  undoSteps: UndoStep[];
}

export interface HeldBack {
  storyId: string | null;
  /** It was one of many on a board, and nobody knows which. */
  isBoard: boolean;
}

export interface CanvasA11yState {
  running: boolean;
  progress: { done: number; total: number } | null;
  results: CanvasA11yStoryResult[] | null;
  /** The library has no checker. */
  unavailable: boolean;
  error: string | null;
  /** When the check began, in milliseconds of the epoch; with which globals, and the files of its stories. */
  since: number;
  globals: Globals;
  files: string[];
  /** Some of them have changed since then. */
  isOld: boolean;
}

export const A11Y_IDLE: CanvasA11yState = {
  running: false,
  progress: null,
  results: null,
  unavailable: false,
  error: null,
  since: 0,
  globals: {},
  files: [],
  isOld: false,
};
const NO_PLAY = { running: false, error: null };

/** What is forgotten when the canvas goes away. The rest is told to the next one. */
export const NO_CANVAS = {
  indexes: 0,
  stories: null,
  hasMoreStories: false,
  failures: [],
  toolbar: [],
  indexError: null,
  isSilent: false,
  phase: 'idle',
} satisfies Partial<CanvasBridgeState>;

export const INITIAL_STATE: CanvasBridgeState = {
  ...NO_CANVAS,
  frame: 0,
  heldBack: null,
  hanging: [],
  pageQuery: '',
  components: [],
  initialGlobals: {},
  changedGlobals: {},
  globals: {},
  selectedId: null,
  args: {},
  storyError: null,
  play: NO_PLAY,
  pointerMode: 'none',
  inspected: null,
  inspections: 0,
  annotations: [],
  activeAnnotationId: null,
  a11y: A11Y_IDLE,
  changedAt: 0,
  backdrop: 'default',
  tree: [],
  zoom: 1,
  isFit: false,
  board: null,
  spacingTokens: [],
  undoSteps: [],
};

export const isReady = ({ indexes }: CanvasBridgeState): boolean => indexes > 0;

export function selectedStory({ stories, selectedId }: CanvasBridgeState): CanvasStoryEntry | null {
  return stories?.find(({ id }) => id === selectedId) ?? null;
}

/** What the checker says of stories that look as they did then. */
export const isCheckOld = ({ a11y, globals }: CanvasBridgeState): boolean =>
  a11y.isOld || JSON.stringify(a11y.globals) !== JSON.stringify(globals);

/** The page answers no more, and another one takes its place. `culprit` is what it was busy with. */
export function afterLoss(now: CanvasBridgeState, culprit: string | null): Partial<CanvasBridgeState> {
  const next = { ...NO_CANVAS, frame: now.frame + 1, play: NO_PLAY, inspected: null, tree: [] };
  if (now.a11y.running) {
    const error = 'A story kept the canvas busy for good, so the checks ended. An endless loop does that.';
    return { ...next, a11y: { ...now.a11y, running: false, progress: null, error } };
  }
  if (culprit === BOARD) return { ...next, heldBack: now.board && { storyId: now.selectedId, isBoard: true } };
  const hanging = culprit === null ? now.hanging : [...new Set([...now.hanging, culprit])];
  // The designer may have gone on to another one.
  const isSelected = culprit !== null && culprit === now.selectedId && now.board === null;
  return { ...next, hanging, heldBack: isSelected ? { storyId: culprit, isBoard: false } : null };
}

export const toggledMode = (now: CanvasPointerMode, mode: CanvasPointerMode) => (now === mode ? 'none' : mode);

/** What a message of the canvas changes. */
export function afterMessage(now: CanvasBridgeState, message: CanvasRuntimeMessage): Partial<CanvasBridgeState> {
  switch (message.type) {
    case 'index': {
      const { stories, failures, toolbar, components, error, initialGlobals, hasMore = false } = message;
      return {
        indexes: now.indexes + 1,
        stories,
        hasMoreStories: hasMore,
        failures,
        toolbar,
        components,
        indexError: error,
        initialGlobals,
        globals: { ...initialGlobals, ...now.changedGlobals },
        // The selected story is shown anew.
        phase: now.selectedId === null ? now.phase : 'loading',
        // When the other components' stories come, the one on the canvas stays.
        inspected: now.hasMoreStories ? now.inspected : null,
        a11y: now.a11y.running ? A11Y_IDLE : now.a11y,
        play: NO_PLAY,
        tree: [],
      };
    }
    case 'status': {
      const { storyId, phase, error = 'The story failed to render.' } = message;
      return storyId === now.selectedId ? { phase, storyError: phase === 'error' ? error : null } : {};
    }
    case 'play-result': {
      const { storyId, ok, error = 'The play function failed.' } = message;
      // A play function that went on without its story fails, and the shown story isn't to blame.
      if (storyId !== now.selectedId) return {};
      return { play: { running: false, error: ok ? null : error } };
    }
    case 'inspect':
      // An element that was forgotten meanwhile stays away.
      if (message.isUpdate) return now.inspected ? { inspected: message.payload } : {};
      return { inspected: message.payload, inspections: now.inspections + 1 };
    case 'annotate': {
      const story = selectedStory(now);
      if (!story) return {};
      const note = pinnedNote(message.payload, story, now.stories ?? []);
      return { annotations: [...now.annotations, note], activeAnnotationId: note.id };
    }
    case 'pin-click':
      return { activeAnnotationId: message.id };
    case 'a11y-progress':
      return { a11y: { ...now.a11y, running: true, progress: { done: message.done, total: message.total } } };
    case 'a11y-result':
      return { a11y: { ...now.a11y, running: false, progress: null, results: message.results } };
    case 'a11y-unavailable':
      return { a11y: { ...now.a11y, running: false, progress: null, unavailable: true } };
    case 'a11y-error':
      return { a11y: { ...now.a11y, running: false, progress: null, error: message.message } };
    case 'escape':
      return { pointerMode: 'none' };
    case 'toggle-pointer':
      return { pointerMode: toggledMode(now.pointerMode, message.mode) };
    case 'tree':
      return { tree: message.nodes };
    case 'viewport':
      return { zoom: message.zoom, isFit: message.isFit ?? false };
    case 'changed': {
      const { at, importPaths, isForAll } = message;
      const { since, files, isOld } = now.a11y;
      const concerns = (file = '') => isForAll || importPaths.includes(file);
      const isAffected = !isOld && at > since && files.some(concerns);
      return {
        a11y: isAffected ? { ...now.a11y, isOld: true } : now.a11y,
        changedAt: concerns(selectedStory(now)?.importPath) ? Math.max(now.changedAt, at) : now.changedAt,
      };
    }
    case 'running-file':
    case 'evaluating':
    case 'open-story':
    case 'undo':
    case 'pong':
    case 'leaving':
      return {};
  }
}
