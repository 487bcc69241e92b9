import type {
  CanvasBackdrop,
  CanvasBoard,
  CanvasHostMessage,
  CanvasPointerMode,
  CanvasRuntimeMessage,
  CanvasSpacingToken,
} from '../../../common/canvas/protocol.ts';
import { createStore, type Store } from '../../store/store.ts';
import { hasOwnUndo } from '../../studio/shortcuts.ts';
import { watchAnswers } from './answer-watch.ts';
import {
  A11Y_IDLE,
  afterLoss,
  afterMessage,
  type CanvasBridgeState,
  INITIAL_STATE,
  isReady,
  NO_CANVAS,
  selectedStory,
  toggledMode,
} from './bridge-state.ts';
import { type CanvasFrame, type CanvasLink, linkToCanvas } from './canvas-link.ts';
import type { CanvasNote } from './notes.ts';
import { createStay } from './page-stay.ts';
import { BOARD, createSuspects } from './suspects.ts';
import { createTeller } from './told-state.ts';
import { type Args, stepsOfGlobals, withStep } from './undo-steps.ts';

export type CanvasBridge = ReturnType<typeof createCanvasBridge>;

/**
 * The studio's end of the canvas: what it knows of the page in the frame, and all that can be asked of it. Its functions
 * stay the same for its life.
 */
export function createCanvasBridge(frame: CanvasFrame) {
  const state = createStore(INITIAL_STATE);
  const notes = editNotes(state);
  let link: CanvasLink | null = null;
  let openStory: ((id: string) => void) | null = null;
  let undoLast: (() => void) | null = null;
  /** An element that the canvas shows as if the pointer were over it. */
  let pointedAt: string | null = null;
  const suspects = createSuspects();
  /** The page has said something, so it can answer. */
  let isThere = false;
  /** The story file that the page has begun to run, and when. */
  let runningFile: string | null = null;
  /** The page runs files that have changed: what it shows may have nothing to do with its silence. */
  let isEvaluating = false;
  const send = (message: CanvasHostMessage) => {
    if (message.type === 'select') suspects.told(state.get().board ? BOARD : message.storyId);
    if (message.type === 'board' && message.board) suspects.told(BOARD);
    link?.send(message);
  };
  const tell = createTeller(send);
  state.subscribe(() => tell(state.get()));

  let watch: ReturnType<typeof watchAnswers> | null = null;
  const stay = createStay(() => isReady(state.get()));

  /** Puts another page into the place of this one. What kept it busy for good doesn't come back by itself. */
  const replace = (isStuck: boolean) => {
    stay.begin();
    const now = state.get();
    const next = { ...NO_CANVAS, frame: now.frame + 1 };
    const isListing = !isReady(now) || now.hasMoreStories;
    const query = new URLSearchParams(now.pageQuery);
    const mayBeAnyFile = isListing ? !query.has('one-by-one') : isEvaluating;
    query.delete('one-by-one');
    if (isStuck && runningFile !== null) {
      query.append('without', runningFile);
      state.set({ ...next, pageQuery: String(query) });
    } else if (isStuck && mayBeAnyFile) {
      // It may be any file or story, and none is blamed for another.
      query.set('one-by-one', '');
      state.set({ ...next, pageQuery: String(query) });
    } else if (isStuck) state.set({ ...afterLoss(now, suspects.culprit()), pageQuery: String(query) });
    // All are tried. A loop that is still there is found at once.
    else state.set({ ...next, pageQuery: query.has('without') ? 'one-by-one=' : '' });
    isThere = false;
    runningFile = null;
    isEvaluating = false;
    suspects.forget();
  };

  const receive = (message: CanvasRuntimeMessage) => {
    watch?.answered();
    stay.heard(message);
    isThere = message.type !== 'leaving';
    if (message.type === 'running-file') runningFile = message.importPath && `${Date.now()} ${message.importPath}`;
    if (message.type === 'evaluating') isEvaluating = message.isRunning;
    if (message.type === 'pong') return suspects.answered(message.shown);
    if (message.type === 'status' && message.phase !== 'loading') suspects.answered(message.storyId);
    state.set(afterMessage(state.get(), message));
    const { stories, selectedId } = state.get();
    if (message.type === 'undo') undoLast?.();
    if (message.type === 'inspect' && !message.isUpdate) leaveField();
    if (message.type === 'open-story' && stories?.some(({ id }) => id === message.storyId))
      openStory?.(message.storyId);
    if (message.type === 'status' && message.storyId === selectedId && message.phase === 'ready') {
      window.dispatchEvent(new Event('corvalen:first-value'));
    }
  };

  const setArgs = (args: Args, changed: string | null) => {
    state.set({ args, undoSteps: withStep(state.get().undoSteps, state.get(), changed) });
    send({ type: 'args', args });
  };

  return {
    state,
    ...notes,

    /** Takes the page at `url` for the canvas until the returned function is called. */
    connect(url: string | null): () => void {
      if (!url || !URL.canParse(url)) return () => {};
      link = linkToCanvas(frame, url, receive);
      watch = watchAnswers({
        ask: () => send({ type: 'ping' }),
        isAwaited: () => (isReady(state.get()) || isThere) && !stay.isLeaving() && isSeen(frame.current),
        // One file by itself doesn't take as long as all of them.
        isBusy: () =>
          runningFile === null &&
          (!isReady(state.get()) || isEvaluating || state.get().hasMoreStories || state.get().a11y.running),
        onSilence: (isSilent) => state.set({ isSilent }),
        onLoss: () => replace(true),
      });
      const stopKeys = forwardModifiers(
        (message) => isReady(state.get()) && send(message),
        () => isReady(state.get()) && (pointedAt !== null || frame.current?.matches(':hover') === true),
      );
      return () => {
        stopKeys();
        watch?.stop();
        watch = null;
        link?.close();
        link = null;
        state.set(NO_CANVAS);
      };
    },

    selectStory(id: string) {
      if (id === selectedStory(state.get())?.id) return;
      const heldBack = state.get().hanging.includes(id) ? { storyId: id, isBoard: false } : null;
      const phase = isReady(state.get()) ? 'loading' : 'idle';
      state.set({
        selectedId: id,
        heldBack,
        args: {},
        undoSteps: stepsOfGlobals(state.get()),
        inspected: null,
        play: INITIAL_STATE.play,
        storyError: null,
        phase,
      });
    },
    /** The designer asks for this story, or for whatever was held back. */
    showHeldBack(id = state.get().heldBack?.storyId ?? null) {
      const { hanging, heldBack } = state.get();
      const isHeld = heldBack !== null && (heldBack.isBoard || heldBack.storyId === id);
      state.set({ hanging: hanging.filter((other) => other !== id), heldBack: isHeld ? null : heldBack });
    },
    /** Shows a story by itself, also where there is a board. */
    openStory: (id: string) => openStory?.(id),
    /** Hears of a story that is to be shown, mostly one picked inside the canvas. One function at a time. */
    onOpenStory(open: ((id: string) => void) | null) {
      openStory = open;
    },
    /** Hears of the undo keys that were pressed inside the canvas. One function at a time. */
    onUndo(undo: (() => void) | null) {
      undoLast = undo;
    },

    setArg: (name: string, value: unknown) => setArgs({ ...state.get().args, [name]: value }, name),
    clearArg(name: string) {
      const { [name]: cleared, ...others } = state.get().args;
      if (name in state.get().args) setArgs(others, null);
    },
    resetArgs() {
      if (Object.keys(state.get().args).length > 0) setArgs({}, null);
    },
    setGlobal(name: string, value: string) {
      const { initialGlobals, undoSteps } = state.get();
      const changedGlobals = { ...state.get().changedGlobals, [name]: value };
      const globals = { ...initialGlobals, ...changedGlobals };
      state.set({ changedGlobals, globals, undoSteps: withStep(undoSteps, state.get(), null) });
      send({ type: 'globals', globals });
    },
    undo() {
      const { undoSteps, initialGlobals, changedGlobals: before } = state.get();
      const step = undoSteps.at(-1);
      if (!step) return;
      const { args, changedGlobals } = step;
      const globals = { ...initialGlobals, ...changedGlobals };
      state.set({ args, changedGlobals, globals, undoSteps: undoSteps.slice(0, -1) });
      send({ type: 'args', args });
      if (changedGlobals !== before) send({ type: 'globals', globals });
    },

    runPlay() {
      state.set({ play: { running: true, error: null } });
      send({ type: 'play' });
    },
    runA11y(storyIds: string[]) {
      const { stories, globals } = state.get();
      const files = stories?.flatMap(({ id, importPath }) => (storyIds.includes(id) ? importPath : [])) ?? [];
      state.set({ a11y: { ...A11Y_IDLE, running: true, since: Date.now(), globals, files } });
      send({ type: 'a11y', storyIds });
    },

    togglePointerMode: (mode: CanvasPointerMode) =>
      state.set({ pointerMode: toggledMode(state.get().pointerMode, mode) }),
    exitPointerMode: () => state.set({ pointerMode: 'none' }),
    setBackdrop: (backdrop: CanvasBackdrop) => state.set({ backdrop }),
    setBoard(board: CanvasBoard | null) {
      // Every index makes a new one, and rendering all its stories takes a while.
      if (JSON.stringify(board) === JSON.stringify(state.get().board)) return;
      const { heldBack } = state.get();
      // What stood in the place of the inspected element is gone.
      state.set({ board, inspected: null, heldBack: heldBack?.isBoard ? null : heldBack });
    },
    setSpacingTokens: (spacingTokens: CanvasSpacingToken[]) => state.set({ spacingTokens }),
    clearInspected: () => state.set({ inspected: null }),

    /** The state follows once the canvas has done it. */
    setZoom: (zoom: number | 'fit') => send({ type: 'zoom', zoom }),
    highlight: (selector: string | null) => send({ type: 'highlight', selector }),
    hover(selector: string | null) {
      pointedAt = selector;
      send({ type: 'hover', selector });
    },
    inspectSelector: (selector: string) => send({ type: 'inspect', selector }),
    /** The page isn't asked to do it: it may not hear anything any more. */
    reload: () => replace(state.get().isSilent),
    /** The frame has loaded a page. If that isn't the canvas, a story has led it there. */
    async pageLoaded() {
      const wentAway = await stay.pageLoaded();
      if (wentAway !== null) replace(wentAway === 'again');
    },
  };
}

/** A click that only chooses an element leaves the focus in the studio, where a field would go on hearing the keys. */
function leaveField(): void {
  const { activeElement } = document;
  if (hasOwnUndo(activeElement)) (activeElement as HTMLElement).blur();
}

const isSeen = (frame: HTMLIFrameElement | null) =>
  document.visibilityState === 'visible' && frame?.checkVisibility() === true;

function editNotes(state: Store<CanvasBridgeState>) {
  const change = (ids: string[], part: Partial<CanvasNote>) =>
    state.set({
      annotations: state.get().annotations.map((note) => (ids.includes(note.id) ? { ...note, ...part } : note)),
    });
  return {
    setActiveAnnotationId: (activeAnnotationId: string | null) => state.set({ activeAnnotationId }),
    updateAnnotation: (id: string, text: string) => change([id], { text }),
    markAnnotationsSent(ids: string[]) {
      change(ids, { sentAt: Date.now() });
      state.set({ activeAnnotationId: null });
    },
    /** The agent got nowhere with them: they can be sent again. */
    takeBackAnnotations: (ids: string[]) => change(ids, { sentAt: null }),
    removeAnnotation(id: string) {
      const { annotations, activeAnnotationId } = state.get();
      state.set({
        annotations: annotations.filter((note) => note.id !== id),
        activeAnnotationId: activeAnnotationId === id ? null : activeAnnotationId,
      });
    },
    clearAnnotations: () => state.set({ annotations: [], activeAnnotationId: null }),
  };
}

/** The canvas measures while Alt is held, but hears keys only when it has the focus. */
function forwardModifiers(send: (message: CanvasHostMessage) => void, isMeasuring: () => boolean): () => void {
  const tell = ({ altKey, shiftKey }: Pick<KeyboardEvent, 'altKey' | 'shiftKey'>) =>
    send({ type: 'modifiers', alt: altKey, shift: shiftKey });
  const onKey = (event: KeyboardEvent) => {
    // A short press of Alt opens the application's menu.
    if (event.key === 'Alt' && isMeasuring()) event.preventDefault();
    if (!event.repeat && (event.key === 'Alt' || event.key === 'Shift')) tell(event);
  };
  const onBlur = () => tell({ altKey: false, shiftKey: false });
  window.addEventListener('keydown', onKey);
  window.addEventListener('keyup', onKey);
  window.addEventListener('blur', onBlur);
  return () => {
    window.removeEventListener('keydown', onKey);
    window.removeEventListener('keyup', onKey);
    window.removeEventListener('blur', onBlur);
  };
}
