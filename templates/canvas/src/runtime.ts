import type { CanvasFrameworkAdapter, ProjectAnnotations } from './adapter.ts';
import { showNote } from './board.ts';
import { storyRoot } from './dom.ts';
import { explain } from './faults.ts';
import { watchPage } from './page-watch.ts';
import { installKeys, installPointerModes } from './pointer.ts';
import { Stage } from './stage.ts';
import { buildStoryIndex, initialGlobals, noStories, type StorySource, toolbarGlobals } from './story-index.ts';
import { linkToStudio } from './studio-link.ts';
import type { Canvas, Tool } from './tool.ts';
import { tools as startTools } from './tools.ts';

interface RuntimeOptions extends StorySource {
  adapter: CanvasFrameworkAdapter;
}

export interface CanvasRuntime {
  /** Lists the stories again, for the studio to select anew. */
  listStories(source: StorySource): Promise<void>;
  /** Something could not be loaded or rendered, and may be after the next edit. */
  readonly isFaulty: boolean;
}

/** Lists the library's stories for the studio, then does what it says until the page goes. */
export function startCanvasRuntime({ adapter, ...source }: RuntimeOptions): CanvasRuntime {
  const tools: Tool[] = [];
  const tell = (event: 'rendered' | 'changed' | 'moved' | 'restyled') => () => {
    for (const tool of tools) tool[event]?.();
  };

  const post = linkToStudio((message) => {
    for (const { messages } of [core, ...tools]) messages?.[message.type]?.(message as never);
  });
  const stage = new Stage({ adapter, post, rendered: tell('rendered') });
  const setPointerMode = installPointerModes((mode, element) => {
    for (const { picks } of tools) picks?.[mode]?.(element);
  });
  const core: Tool = {
    messages: {
      select: ({ storyId, args, globals }) => stage.select({ storyId, args, globals }),
      args: ({ args }) => stage.setArgs(args),
      globals: ({ globals }) => stage.setGlobals(globals),
      play: () => void stage.play(),
      board: ({ board }) => stage.setBoard(board),
      'pointer-mode': ({ mode }) => setPointerMode(mode),
      reload: () => location.reload(),
    },
  };
  installKeys(post);

  let index = noStories('');
  const { move } = watchPage({ moved: tell('moved'), changed: tell('changed'), restyled: tell('restyled') });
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
    show: () => stage.show(),
  };
  tools.push(...startTools.map((start) => start(canvas)));

  let preview: unknown;
  let annotations: ProjectAnnotations = {};
  const loadIndex = async ({ loadPreview, ...from }: StorySource) => {
    try {
      const module = await loadPreview();
      if (module !== preview) {
        annotations = adapter.setProjectAnnotations(module);
        await annotations.beforeAll?.();
        preview = module;
      }
      return await buildStoryIndex(adapter, from, initialGlobals(annotations));
    } catch (error) {
      return noStories((await explain(error)).message);
    }
  };

  let requests = 0;
  const listStories = async (from: StorySource) => {
    requests += 1;
    const own = requests;
    const loaded = await loadIndex(from);
    if (own !== requests) return;
    index = loaded;
    stage.setIndex(index);
    if (index.error !== null) showNote(storyRoot(), index.error);
    post({
      type: 'index',
      stories: [...index.stories.values()].map(({ entry }) => entry),
      failures: index.failures,
      toolbar: index.error === null ? toolbarGlobals(annotations) : [],
      initialGlobals: index.error === null ? initialGlobals(annotations) : {},
      components: index.components.map(({ name, importPath, props, argTypes }) => ({
        name,
        importPath,
        props,
        argTypes,
      })),
      error: index.error,
    });
  };
  void listStories(source);
  return {
    listStories,
    get isFaulty() {
      return stage.hasFailed || index.error !== null || index.failures.length > 0;
    },
  };
}
