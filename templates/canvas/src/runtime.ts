import type { CanvasFrameworkAdapter, ProjectAnnotations } from './adapter.ts';
import { showNote } from './board.ts';
import { storyRoot } from './dom.ts';
import type { FileChange } from './endless-files.ts';
import { explain } from './faults.ts';
import { watchPage } from './page-watch.ts';
import { installKeys, installPointerModes } from './pointer.ts';
import { Stage } from './stage.ts';
import {
  buildStoryIndex,
  filesOf,
  initialGlobals,
  noStories,
  type StoryIndex,
  type StorySource,
  toolbarGlobals,
} from './story-index.ts';
import { linkToStudio } from './studio-link.ts';
import type { Canvas, Tool } from './tool.ts';
import { tools as startTools } from './tools.ts';

/** For the next time that the page loads: the stories of this file are to be there first. */
function nameInAddress(importPath = ''): void {
  // Some libraries call all of them "index", below a folder "stories".
  const [, name] = /([^/]+)(?:\/(?:stories|__stories__))?(?:\/index)?\.(?:stories|story)\./.exec(importPath) ?? [];
  if (name) history.replaceState(history.state, '', `#${encodeURIComponent(name)}`);
}

interface RuntimeOptions extends StorySource {
  adapter: CanvasFrameworkAdapter;
}

export interface CanvasRuntime {
  /** Lists the stories again, for the studio to select anew. */
  listStories(source: StorySource): Promise<void>;
  /** The same if that changes what is there or what fails. */
  lookAgain(source: StorySource): Promise<void>;
  /** Files that have changed begin to run, or have come to their end. */
  evaluate(change: 1 | -1): void;
  /** What was found out about stories may be true no more. */
  tellChanged(change: FileChange): void;
  /** Something could not be loaded or rendered, and may be after the next edit. */
  readonly isFaulty: boolean;
}

/** For the studio to have the first story shown, before the files of all others are loaded. */
const FIRST_STORY_MS = 1000;

/**
 * Lists the library's stories for the studio, then does what it says until the page goes. The page's address can name a
 * component after a "#": its stories are there first, however large the library is.
 */
export function startCanvasRuntime({ adapter, ...source }: RuntimeOptions): CanvasRuntime {
  const tools: Tool[] = [];
  const tell = (event: 'rendered' | 'changed' | 'moved' | 'restyled') => () => {
    for (const tool of tools) tool[event]?.();
  };

  const post = linkToStudio((message) => {
    for (const { messages } of [core, ...tools]) messages?.[message.type]?.(message as never);
  });
  const shown = Promise.withResolvers<void>();
  const tellRendered = tell('rendered');
  const stage = new Stage({
    adapter,
    post,
    rendered: () => {
      tellRendered();
      shown.resolve();
    },
  });
  const setPointerMode = installPointerModes((mode, element) => {
    for (const { picks } of tools) picks?.[mode]?.(element);
  });
  const core: Tool = {
    messages: {
      select: ({ storyId, args, globals }) => {
        stage.select({ storyId, args, globals });
        nameInAddress(index.stories.get(storyId)?.entry.importPath);
      },
      args: ({ args }) => stage.setArgs(args),
      globals: ({ globals }) => stage.setGlobals(globals),
      play: () => void stage.play(),
      board: ({ board }) => stage.setBoard(board),
      'pointer-mode': ({ mode }) => setPointerMode(mode),
      reload: () => location.reload(),
      ping: () => post({ type: 'pong', shown: stage.shown }),
    },
  };
  // The studio then knows whose page has loaded.
  post({ type: 'pong', shown: null });
  // Later than this, no window counts as the sender of a message.
  window.addEventListener('beforeunload', () => post({ type: 'leaving' }));
  installKeys(post);

  let index = noStories('');
  const tellChanged = tell('changed');
  const { move } = watchPage({
    moved: tell('moved'),
    changed: () => {
      if (!stage.isVisited) tellChanged();
    },
    restyled: tell('restyled'),
  });
  const canvas: Canvas = {
    post,
    componentsAt: (element) => {
      const types = adapter.componentTypesAt?.(element) ?? [];
      const names = types.flatMap((type) => index.components.find((component) => component.type === type)?.name ?? []);
      return [...new Set(names)];
    },
    inspected: null,
    move,
    visit: (storyId) => stage.visit(storyId),
    show: () => stage.endVisits(),
  };
  tools.push(...startTools.map((start) => start(canvas)));

  const tellRunning = (importPath: string | null) => post({ type: 'running-file', importPath });
  let preview: unknown;
  let annotations: ProjectAnnotations = {};
  const loadIndex = async ({ loadPreview, ...from }: StorySource): Promise<StoryIndex> => {
    try {
      const module = await loadPreview();
      if (module !== preview) {
        annotations = adapter.setProjectAnnotations(module);
        await annotations.beforeAll?.();
        preview = module;
      }
      return {
        ...(await buildStoryIndex(adapter, from, initialGlobals(annotations), tellRunning)),
        preview,
        error: null,
      };
    } catch (error) {
      return noStories((await explain(error)).message);
    }
  };

  let evaluations = 0;
  const evaluate = (change: 1 | -1) => {
    evaluations += change;
    post({ type: 'evaluating', isRunning: evaluations > 0 });
  };

  let requests = 0;
  let hadMore = false;
  let hasNews = false;
  let told = '';
  /** A look is a listing only if something is mended or broken, or if it overtakes a listing. */
  const listStories = async (from: StorySource, { hasMore = false, isLook = false } = {}) => {
    requests += 1;
    const own = requests;
    hasNews ||= !isLook;
    evaluate(1);
    const loaded = await loadIndex(from);
    evaluate(-1);
    if (own !== requests) return;
    const faults = JSON.stringify([loaded.error, loaded.failures, [...loaded.stories.keys()]]);
    if (!hasNews && !stage.hasFailed && faults === told) return;
    hasNews = false;
    told = faults;
    index = loaded;
    stage.setIndex(index);
    // The studio forgets it as well, but for the index that only adds the rest.
    if (!hadMore) canvas.inspected = null;
    hadMore = hasMore;
    if (index.error !== null) showNote(storyRoot(), index.error);
    post({
      type: 'index',
      stories: [...index.stories.values()].map(({ entry }) => entry),
      failures: index.failures,
      toolbar: index.error === null ? toolbarGlobals(annotations) : [],
      initialGlobals: index.error === null ? initialGlobals(annotations) : {},
      components: index.components.map(({ name, importPath, props, argTypes }) => {
        return { name, importPath, props, argTypes };
      }),
      error: index.error,
      hasMore,
    });
  };

  const start = async () => {
    const first = filesOf(source, decodeURIComponent(location.hash.slice(1)));
    if (first.files.length > 0) {
      await listStories(first, { hasMore: true });
      await Promise.race([shown.promise, new Promise((resolve) => setTimeout(resolve, FIRST_STORY_MS))]);
    }
    // An edit may have had all of them listed meanwhile.
    if (requests <= 1) await listStories(source);
  };
  void start();
  return {
    listStories: (from) => listStories(from),
    lookAgain: (from) => listStories(from, { isLook: true }),
    evaluate,
    tellChanged: (change) => post({ type: 'changed', ...change }),
    get isFaulty() {
      return stage.hasFailed || index.error !== null || index.failures.length > 0;
    },
  };
}
