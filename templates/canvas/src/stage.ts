import type { Args, CanvasFrameworkAdapter, ComposedStory, MountedStory } from './adapter.ts';
import { resolveArgs } from './arg-values.ts';
import { drawBoard, showNote } from './board.ts';
import { besideStory, storyRoot } from './dom.ts';
import { messageOf } from './faults.ts';
import type { CanvasBoard, CanvasRuntimeMessage, CanvasStoryPhase } from './protocol.ts';
import { layoutOf, noStories, type StoryIndex } from './story-index.ts';
import type { VisitedStory } from './tool.ts';

export interface Selection {
  storyId: string;
  /** Over the story's own. */
  args: Args;
  globals: Record<string, string>;
}

interface StageOptions {
  adapter: CanvasFrameworkAdapter;
  post(message: CanvasRuntimeMessage): void;
  rendered(): void;
}

/** For what a story loads before it renders. Some wait for a server that isn't there. */
const PATIENCE_MS = 10_000;

/** Shows what the studio asks for: the selected story or a board. Of several requests at once the last one wins. */
export class Stage {
  readonly #options: StageOptions;
  #index = noStories('The stories are still loading.');
  #selection: Selection | null = null;
  #board: CanvasBoard | null = null;
  /** The story that stands there on its own, and all that it was made from. */
  #story: ComposedStory | null = null;
  #madeFrom: unknown[] = [];
  #mounted: MountedStory[] = [];
  #hasFailed = false;
  #isVisited = false;
  /** The file of every story that there has been. */
  readonly #files = new Map<string, string>();
  /** Counts the requests, so that one that was overtaken can tell. */
  #latest = 0;

  constructor(options: StageOptions) {
    this.#options = options;
  }

  /** What was asked for last. */
  get shown(): string | null {
    return this.#board ? 'board' : (this.#selection?.storyId ?? null);
  }

  get hasFailed(): boolean {
    return this.#hasFailed;
  }

  /** The studio selects anew once it has the index too. */
  setIndex(index: StoryIndex): void {
    this.#index = index;
    for (const [storyId, { entry }] of index.stories) this.#files.set(storyId, entry.importPath);
  }

  /** The studio selects again after each index. What is there already stays as it is, with whatever was typed into it. */
  select(selection: Selection): void {
    this.#selection = selection;
    if (this.#isVisited) return;
    const next = this.#sourcesOf(selection);
    const isThere = this.#story && !this.#hasFailed && next.every((source, place) => source === this.#madeFrom[place]);
    if (!isThere) return void this.show();
    // Another one may be on its way.
    this.#begin();
    this.#options.post({ type: 'status', storyId: selection.storyId, phase: 'ready' });
    this.#options.rendered();
  }

  setGlobals(globals: Record<string, string>): void {
    if (!this.#selection) return;
    this.#selection = { ...this.#selection, globals };
    void this.show();
  }

  setBoard(board: CanvasBoard | null): void {
    // The studio says so after each index, also when there was none.
    if (!board && !this.#board) return;
    this.#board = board;
    void this.show();
  }

  setArgs(args: Args): void {
    if (!this.#selection) return;
    // In place: a story that is still loading is rendered with them.
    this.#selection.args = args;
    if (this.#hasFailed) return void this.show();
    if (this.#story?.id !== this.#selection.storyId || this.#isVisited) return;
    this.#madeFrom = this.#sourcesOf(this.#selection);
    this.#mounted[0]?.update(this.#resolve(this.#story, args));
    this.#options.rendered();
  }

  async play(): Promise<void> {
    if (!this.#selection) return;
    const { storyId } = this.#selection;
    try {
      if (this.#board) throw new Error('Show the story on its own to run its play function.');
      if (this.#story?.id !== storyId) throw new Error('The story is still loading.');
      await this.#mounted[0]?.play();
      this.#options.post({ type: 'play-result', storyId, ok: true });
    } catch (error) {
      this.#options.post({ type: 'play-result', storyId, ok: false, error: messageOf(error) });
    }
    this.#options.rendered();
  }

  /** Renders what was last asked for. Never fails: what goes wrong is told where the story would be. */
  async show(): Promise<void> {
    if (this.#isVisited) return;
    const isLatest = this.#begin();
    const storyId = this.#selection?.storyId;
    const report = (phase: CanvasStoryPhase, error?: string) => {
      if (storyId !== undefined) this.#options.post({ type: 'status', storyId, phase, error });
    };
    const fail = (error: unknown) => {
      console.error(error);
      this.#hasFailed = true;
      showNote(storyRoot(), messageOf(error));
      report('error', messageOf(error));
    };
    report('loading');
    // It may come yet.
    const late = setTimeout(() => isLatest() && !this.#board && fail(notLoaded()), PATIENCE_MS);
    try {
      if (this.#board) await this.#showBoard(this.#board, isLatest);
      else if (this.#selection) await this.#showStory(this.#selection, isLatest, fail);
    } catch (error) {
      if (isLatest()) fail(error);
    }
    clearTimeout(late);
    if (!isLatest()) return;
    if (!this.#hasFailed) report('ready');
    this.#options.rendered();
  }

  /** A tool looks at stories, one after the other. Until it has seen them they stay as their files have them. */
  get isVisited(): boolean {
    return this.#isVisited;
  }

  async visit(storyId: string): Promise<VisitedStory> {
    this.#isVisited = true;
    const isLatest = this.#begin();
    const failures: unknown[] = [];
    const selection = { storyId, args: {}, globals: this.#globals };
    await inTime(this.#showStory(selection, isLatest, (error) => failures.push(error)));
    if (failures.length > 0) throw failures[0];
    return { element: storyRoot(), name: this.#index.stories.get(storyId)?.entry.name ?? storyId };
  }

  endVisits(): Promise<void> {
    this.#isVisited = false;
    return this.show();
  }

  get #globals(): Record<string, string> {
    return this.#selection?.globals ?? {};
  }

  /** Answers whether no other request has come since. */
  #begin(): () => boolean {
    this.#latest += 1;
    this.#hasFailed = false;
    const own = this.#latest;
    return () => own === this.#latest;
  }

  async #showStory(selection: Selection, isLatest: () => boolean, fail: (error: unknown) => void): Promise<void> {
    const story = this.#compose(selection.storyId);
    await story.load();
    if (!isLatest()) return;
    this.#hasFailed = false;
    this.#clear(layoutOf(story));
    this.#story = story;
    this.#madeFrom = this.#sourcesOf(selection);
    // It may fail long after it was asked for, when an edit has changed a component.
    const failIfShown = (error: unknown) => this.#story === story && fail(error);
    const args = this.#resolve(story, selection.args);
    this.#mounted = [this.#options.adapter.mount(story, storyRoot(), args, failIfShown)];
  }

  async #showBoard(board: CanvasBoard, isLatest: () => boolean): Promise<void> {
    const isFluid = ({ storyId }: { storyId: string }) =>
      this.#index.stories.get(storyId)?.entry.layout === 'fullscreen';
    const drawing = drawBoard(board, isFluid, (storyId) => this.#options.post({ type: 'open-story', storyId }));
    this.#clear('fullscreen');
    storyRoot().replaceChildren(drawing.element);
    for (const [place, { storyId }] of board.rows.entries()) {
      const cells = drawing.rows[place] ?? [];
      try {
        const story = this.#compose(storyId);
        await inTime(story.load());
        if (!isLatest()) return;
        const mounted = cells.map(({ element, args }) => {
          const fail = (error: unknown) => showNote(element, messageOf(error));
          return this.#options.adapter.mount(story, element, this.#resolve(story, args), fail);
        });
        this.#mounted.push(...mounted);
        // What opens by itself does so a moment later.
        await new Promise((resolve) => setTimeout(resolve));
        if (!isLatest()) return;
        if (!isCovered()) continue;
        for (const one of mounted) one.unmount();
        this.#mounted = this.#mounted.filter((one) => !mounted.includes(one));
        for (const { element } of cells) showNote(element, 'Opens over the whole page. Show it on its own.', false);
      } catch (error) {
        if (!isLatest()) return;
        for (const { element } of cells) showNote(element, messageOf(error));
      }
    }
  }

  #sourcesOf({ storyId, args, globals }: Selection): unknown[] {
    return [this.#index.stories.get(storyId)?.file, this.#index.preview, storyId, JSON.stringify([args, globals])];
  }

  #clear(layout: string): void {
    for (const mounted of this.#mounted) mounted.unmount();
    this.#mounted = [];
    this.#story = null;
    const { classList } = storyRoot();
    for (const one of ['padded', 'centered', 'fullscreen']) classList.toggle(`corvalen-canvas--${one}`, one === layout);
  }

  #compose(storyId: string): ComposedStory {
    const found = this.#index.stories.get(storyId);
    const story =
      found && this.#options.adapter.composeStories(found.file.module, this.#globals)[found.entry.exportName];
    if (!story) throw new Error(this.#whyMissing(storyId));
    return story;
  }

  #whyMissing(storyId: string): string {
    const { error, failures } = this.#index;
    if (error !== null) return error;
    const own = failures.find(({ importPath }) => importPath === this.#files.get(storyId));
    if (own) return own.message;
    const files = failures.map(({ importPath }) => importPath).join(', ');
    return `There is no story “${storyId}”.${files && ` These story files couldn’t be loaded: ${files}`}`;
  }

  #resolve(story: ComposedStory, args: Args): Args {
    return resolveArgs(this.#options.adapter, story, args, this.#index.components);
  }
}

/** By a dialog, which would hide all other stories of a board. */
function isCovered(): boolean {
  const corners = [
    [1, 1],
    [window.innerWidth - 2, window.innerHeight - 2],
  ] as const;
  return corners.every(([x, y]) => {
    const top = document.elementFromPoint(x, y);
    return top?.closest(':modal') || besideStory().some((element) => element.contains(top));
  });
}

const notLoaded = () => new Error(`The story didn’t load within ${PATIENCE_MS / 1000} seconds.`);

function inTime(loading: Promise<void>): Promise<void> {
  let limit: ReturnType<typeof setTimeout>;
  const late = new Promise<never>((_, reject) => {
    limit = setTimeout(() => reject(notLoaded()), PATIENCE_MS);
  });
  return Promise.race([loading, late]).finally(() => clearTimeout(limit));
}
