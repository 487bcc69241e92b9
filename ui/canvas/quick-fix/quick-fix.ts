import { changeInHand, type MakeChange, makeChange } from '../../agent/request-change.ts';
import { requestWork } from '../../branches/work-gate.ts';
import { createStore, type Store } from '../../store/store.ts';
import { artifact } from '../../workspace/artifact.ts';
import { refreshLibrary } from '../../workspace/library-files.ts';
import { libraryLists } from '../../workspace/library-lists.ts';
import type { CanvasBridgeState } from '../frame/bridge-state.ts';
import type { CanvasBridge } from '../frame/canvas-bridge.ts';
import type { CanvasNote } from '../frame/notes.ts';
import { quickFixPrompt } from '../requests/note-requests.ts';
import {
  type ComponentSnapshot,
  componentChanges,
  type QuickFixFileChange,
  snapshotComponents,
  watchedComponents,
} from './component-changes.ts';
import { type ComponentFilesAccess, filesAroundArtifact } from './component-files.ts';
import { componentsChangedSince, type FixedFiles, putBack } from './put-back.ts';

/** How long it stays on screen that a fix changed no file. */
const QUICK_FIX_NOTICE_MS = 2500;

export interface QuickFixRun extends FixedFiles {
  /** As it was sent. */
  note: CanvasNote;
  /** Waiting until the files are read; done once the agent is. */
  phase: 'waiting' | 'running' | 'done';
  /** The agent was stopped, or failed. */
  isUnfinished: boolean;
  files: ComponentFilesAccess;
  /** Null until the files are compared. */
  changes: QuickFixFileChange[] | null;
}

export interface QuickFixState {
  /** The note that is open beside its element. */
  noteId: string | null;
  run: QuickFixRun | null;
  isReviewing: boolean;
  isReverting: boolean;
  revertError: string | null;
}

const CLOSED = { run: null, isReviewing: false, revertError: null };
const UNREAD: ComponentSnapshot = new Map();

export type QuickFix = ReturnType<typeof createQuickFix>;

/** One note that goes to the agent at once, and what became of it. */
export function createQuickFix(bridge: CanvasBridge, change: MakeChange = makeChange) {
  const state = createStore<QuickFixState>({ ...CLOSED, noteId: null, isReverting: false });
  const noteNow = () => openNote(bridge.state.get(), state.get().noteId);
  const letGo = () => {
    const note = noteNow();
    state.set({ noteId: null });
    return note;
  };
  openPinnedNotes(bridge, state);

  async function carryOut(note: CanvasNote, files: ComponentFilesAccess, watched: string[]): Promise<void> {
    bridge.markAnnotationsSent([note.id]);
    bridge.exitPointerMode();
    const run = { note, phase: 'waiting', isUnfinished: false, changes: null } as const;
    state.set({ ...CLOSED, noteId: null, run: { ...run, files, before: UNREAD, after: UNREAD } });
    const isShown = () => state.get().run?.note === note;
    const tell = (part: Partial<QuickFixRun>) => {
      const { run } = state.get();
      if (run?.note === note) state.set({ run: { ...run, ...part } });
    };

    let before = UNREAD;
    const wentWell = await change(quickFixPrompt(note), {
      words: note.text.trim(),
      isQuiet: true,
      async prepare() {
        before = await snapshotComponents(watched, files.read);
        tell({ before, phase: 'running' });
      },
    });
    tell({ phase: 'done', isUnfinished: !wentWell });
    const after = await snapshotComponents(watched, files.read);
    if (!isShown()) return;
    const changes = componentChanges(before, after);
    tell({ after, changes });
    if (changes.length > 0) return;
    if (!wentWell) bridge.takeBackAnnotations([note.id]);
    setTimeout(() => {
      if (isShown()) state.set(CLOSED);
    }, QUICK_FIX_NOTICE_MS);
  }

  return {
    state,

    /** Makes an ordinary note of it. Answers whether there is one then. */
    keep(): boolean {
      const note = letGo();
      if (note && isBlank(note)) bridge.removeAnnotation(note.id);
      return note !== null && !isBlank(note);
    },
    discard() {
      const note = letGo();
      if (note) bridge.removeAnnotation(note.id);
    },

    /** The note stays open until the work begins: the designer may be asked something first, and think better of it. */
    fixNow() {
      const note = noteNow();
      if (!note || isBlank(note)) return;
      const files = filesAroundArtifact();
      const watched = watchedComponents(note, artifact.get().componentName, libraryLists.get().components ?? []);
      requestWork(changeInHand(note.text.trim()), () => {
        // Asked twice, or given up meanwhile.
        if (openNote(bridge.state.get(), note.id)) void carryOut(note, files, watched);
      });
    },

    review: () => state.set({ isReviewing: true }),
    close: () => state.set(CLOSED),

    /** Puts the files back as they were, unless others have changed them since. */
    async revert() {
      const { run, isReverting } = state.get();
      if (!run || isReverting) return;
      state.set({ isReverting: true, revertError: null });
      const revertError = await revertRun(run).catch(({ message }: Error) => `Couldn’t revert: ${message}`);
      const isShown = state.get().run === run;
      state.set({ isReverting: false, ...(isShown && (revertError === null ? CLOSED : { revertError })) });
    },
  };
}

/** Answers why nothing was written, or null. */
async function revertRun(run: QuickFixRun): Promise<string | null> {
  const names = [...new Set(run.changes?.map(({ component }) => component))];
  const changed = componentsChangedSince(run, await snapshotComponents(names, run.files.read), names);
  if (changed.length > 0) {
    return `${changed.join(', ')} changed again since the fix, so reverting would lose that. Ask the agent to take back what you see below.`;
  }
  try {
    for (const name of names) await putBack(run, name, run.files);
  } finally {
    refreshLibrary();
  }
  return null;
}

const isBlank = ({ text }: CanvasNote) => text.trim() === '';

/** A note that was sent meanwhile, or deleted, isn't open any more. */
export function openNote({ annotations }: CanvasBridgeState, noteId: string | null): CanvasNote | null {
  return annotations.find(({ id, sentAt }) => id === noteId && sentAt === null) ?? null;
}

/** The newest note is open, as long as its story is on the canvas. */
function openPinnedNotes(bridge: CanvasBridge, state: Store<QuickFixState>): void {
  let known = bridge.state.get().annotations;
  bridge.state.subscribe(() => {
    const now = bridge.state.get();
    const open = openNote(now, state.get().noteId);
    const pinned = now.annotations.findLast(({ id }) => !known.some((note) => note.id === id));
    known = now.annotations;
    if (pinned) {
      state.set({ noteId: pinned.id });
      if (open && isBlank(open)) bridge.removeAnnotation(open.id);
    } else if (open && open.storyId !== now.selectedId) {
      state.set({ noteId: null });
    }
  });
}
