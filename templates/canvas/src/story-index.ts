import type {
  CanvasFrameworkAdapter,
  ComponentType,
  ComposedStory,
  ProjectAnnotations,
  StoryModule,
} from './adapter.ts';
import { describeArgs, type LibraryComponent } from './arg-values.ts';
import { isLeftOut, loadAll, type TellRunning } from './endless-files.ts';
import { explain } from './faults.ts';
import {
  type CanvasLayout,
  type CanvasModuleFailure,
  type CanvasStoryEntry,
  type CanvasToolbarGlobal,
  matchComponentStories,
  storyNameFromExport,
  storyTitle,
} from './protocol.ts';

interface ListedFile {
  /** Relative to the library. */
  importPath: string;
  /** Relative to the folder that Storybook is told to look in, which titles are made of. */
  name: string;
  titlePrefix: string;
  load: () => Promise<unknown>;
}

/** What the generated stories module tells. */
export interface StorySource {
  files: ListedFile[];
  loadPreview: () => Promise<unknown>;
  /** What else couldn't be read, before there was a page. */
  failures: CanvasModuleFailure[];
}

/** A story file that could be loaded: the same one until it changes on disk. */
export interface StoryFile {
  importPath: string;
  title: string;
  component: ComponentType | undefined;
  /** With the title in place. */
  module: StoryModule;
}

interface LoadedFile {
  file: StoryFile;
  composed: Record<string, ComposedStory>;
}

/** What a story file says of all its stories. */
interface StoryMeta {
  title?: string;
  component?: ComponentType;
}

/** What Storybook's factories make. Stories hold on to the record inside. */
interface MadeMeta {
  input: StoryMeta;
}

export interface StoryIndex {
  stories: Map<string, { entry: CanvasStoryEntry; file: StoryFile }>;
  failures: CanvasModuleFailure[];
  components: LibraryComponent[];
  /** What all of them are rendered with. */
  preview: unknown;
  /** Why there is none at all. */
  error: string | null;
}

export function noStories(error: string): StoryIndex {
  return { stories: new Map(), failures: [], components: [], preview: null, error };
}

/** The files with the stories of one component, as far as their paths tell. */
export function filesOf(source: StorySource, componentName: string): StorySource {
  const files = source.files.filter(({ importPath, name }) => {
    const title = storyTitle(name, '', undefined);
    return matchComponentStories([{ componentName: lastPart(title), importPath }], componentName).length > 0;
  });
  return { ...source, files };
}

const lastPart = (title: string) => title.split('/').at(-1) ?? '';

const ENDLESS =
  'The code of this file never came to its end, so the canvas started anew without it. A loop that never ends does that. It is tried again as soon as it changes.';

/** Loads all story files at once and lists them in their order. One that fails doesn't keep the others from it. */
export async function buildStoryIndex(
  adapter: CanvasFrameworkAdapter,
  source: Omit<StorySource, 'loadPreview'>,
  globals: Record<string, string>,
  tellRunning: TellRunning,
): Promise<Omit<StoryIndex, 'preview' | 'error'>> {
  const loadFile = async (listed: ListedFile): Promise<LoadedFile | CanvasModuleFailure> => {
    const { importPath, name, titlePrefix, load } = listed;
    if (isLeftOut(importPath)) return { importPath, message: ENDLESS };
    try {
      const module = (await load()) as StoryModule;
      const file = known.get(module) ?? titled(module, name, titlePrefix, importPath);
      known.set(module, file);
      return { file, composed: adapter.composeStories(file.module, globals) };
    } catch (error) {
      return { importPath, ...(await explain(error)) };
    }
  };
  const listed = source.files.map((file) => ({ importPath: file.importPath, load: () => loadFile(file) }));
  const loaded = await loadAll(listed, tellRunning);
  const files = loaded.filter((one): one is LoadedFile => 'file' in one);
  const failures = [...source.failures, ...loaded.filter((one): one is CanvasModuleFailure => !('file' in one))];

  const components = listComponents(adapter, files);
  const nameOf = (type: ComponentType) => components.find((component) => component.type === type)?.name ?? null;
  const stories: StoryIndex['stories'] = new Map();
  for (const { file, composed } of files) {
    for (const exportName of inSourceOrder(file.module, composed)) {
      const story = composed[exportName] as ComposedStory;
      // Of two files with the same title the first counts.
      if (stories.has(story.id)) continue;
      const entry: CanvasStoryEntry = {
        id: story.id,
        title: file.title,
        name: ownName(file.module[exportName]) ?? storyNameFromExport(exportName),
        exportName,
        importPath: file.importPath,
        componentName: lastPart(file.title),
        hasPlay: story.play !== undefined,
        layout: layoutOf(story),
        ...describeArgs(adapter, story, nameOf),
        argsLive: story.parameters.__isArgsStory !== false,
      };
      stories.set(story.id, { entry, file });
    }
  }
  return { stories, failures, components };
}

/** By the module that was loaded. */
const known = new WeakMap<StoryModule, StoryFile>();

/** The title that Storybook's factories put in place of none. */
const UNTITLED = 'ComposedStory';

/**
 * Storybook's index knows a file by a title that may come from its path; composed stories take theirs from the file.
 */
function titled(module: StoryModule, path: string, prefix: string, importPath: string): StoryFile {
  const made = madeMeta(module);
  const meta = made?.input ?? (module.default as StoryMeta | undefined);
  if (!meta) throw new Error('The file has no default export that tells what its stories are about.');
  const title = storyTitle(path, prefix, meta.title === UNTITLED ? undefined : meta.title);
  if (made) made.input.title = title;
  return {
    importPath,
    title,
    component: meta.component,
    module: made ? module : { ...module, default: { ...meta, title } },
  };
}

function madeMeta(module: StoryModule): MadeMeta | undefined {
  const parts = Object.values(module) as ({ input?: object; meta?: MadeMeta } | undefined)[];
  const given = module.default as MadeMeta | undefined;
  return given?.input ? given : parts.find((part) => part?.input && part.meta)?.meta;
}

function inSourceOrder(module: StoryModule, composed: Record<string, ComposedStory>): string[] {
  const order = Array.isArray(module.__namedExportsOrder) ? (module.__namedExportsOrder as string[]) : [];
  const place = (name: string) => (order.includes(name) ? order.indexOf(name) : order.length);
  return Object.keys(composed).sort((one, other) => place(one) - place(other));
}

function ownName(story: unknown): string | undefined {
  const { input, storyName, name } = story as { input?: object; storyName?: string; name?: string };
  if (input) return ownName(input);
  // Every function has a name.
  return storyName ?? (typeof story === 'function' ? undefined : name);
}

export function layoutOf({ parameters: { layout } }: ComposedStory): CanvasLayout {
  return layout === 'centered' || layout === 'fullscreen' ? layout : 'padded';
}

function listComponents(adapter: CanvasFrameworkAdapter, files: LoadedFile[]): LibraryComponent[] {
  const components = new Map<ComponentType, LibraryComponent>();
  for (const { file, composed } of files) {
    const type = file.component;
    const name = type ? adapter.describeElement(adapter.createElement(type, {}))?.typeName : undefined;
    const [first] = inSourceOrder(file.module, composed);
    if (!name || components.has(type) || first === undefined) continue;
    const story = composed[first] as ComposedStory;
    const { args: props, argTypes } = describeArgs(adapter, story, () => null);
    components.set(type, { name, importPath: file.importPath, props, argTypes, type, args: story.args });
  }
  return [...components.values()];
}

/** What the project offers in Storybook's toolbar. */
export function toolbarGlobals({ globalTypes = {} }: ProjectAnnotations): CanvasToolbarGlobal[] {
  return Object.entries(globalTypes).flatMap(([name, type]) => {
    const items = (type.toolbar?.items ?? []).flatMap((item) => {
      const { value, title } = typeof item === 'string' ? { value: item, title: item } : item;
      return value === undefined ? [] : [{ value: String(value), title: title ?? String(value) }];
    });
    return items.length > 0 ? [{ name, title: type.toolbar?.title ?? type.name ?? name, items }] : [];
  });
}

/** The initial globals that are text. Storybook's own tools keep records there. */
export function initialGlobals({ initialGlobals = {}, globalTypes = {} }: ProjectAnnotations): Record<string, string> {
  const defaults = Object.entries(globalTypes).map(([name, { defaultValue }]) => [name, defaultValue]);
  const all = { ...Object.fromEntries(defaults), ...initialGlobals };
  return Object.fromEntries(
    Object.entries(all).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
  );
}
