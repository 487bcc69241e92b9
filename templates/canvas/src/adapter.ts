/** What the canvas needs of a framework and of its Storybook package. */

export type Args = Record<string, unknown>;
export type StoryModule = Record<string, unknown>;
/** A component of any framework: the canvas only compares them and hands them back. */
export type ComponentType = unknown;

/** As Storybook has it once it has put together all that is known of an arg. */
export interface ArgType {
  control?: unknown;
  options?: unknown;
  description?: unknown;
  /** What the options stand for. */
  mapping?: Record<string, unknown>;
  table?: { disable?: boolean; defaultValue?: { summary?: unknown } };
}

/** One story with all that the project and its file add to it. */
export interface ComposedStory {
  /** As in the index of the library's Storybook. */
  id: string;
  /** What it starts with; options are not yet replaced by what they stand for. */
  args: Args;
  argTypes: Record<string, ArgType>;
  parameters: {
    layout?: string;
    /** False when its render takes no arguments. */
    __isArgsStory?: boolean;
  };
  /** Clears up after the story before, then runs this one's loaders and hooks. */
  load(): Promise<void>;
  play?: (context: { canvasElement: HTMLElement }) => Promise<void>;
}

export interface MountedStory {
  /** Renders again in place, with all the args. */
  update(args: Args): void;
  /** Renders anew and runs the story's play function. */
  play(): Promise<void>;
  unmount(): void;
}

export interface ProjectAnnotations {
  beforeAll?: () => unknown;
  initialGlobals?: Record<string, unknown>;
  globalTypes?: Record<string, GlobalType>;
}

export interface GlobalType {
  name?: string;
  defaultValue?: unknown;
  toolbar?: { title?: string; items?: readonly (string | { value?: unknown; title?: string })[] };
}

export interface RenderedElement {
  type: ComponentType;
  typeName: string;
  props: Args;
}

export interface CanvasFrameworkAdapter {
  framework: string;
  /** Takes the module of the library's preview file, and answers it with what Storybook adds. */
  setProjectAnnotations(preview: unknown): ProjectAnnotations;
  /** The stories of a file by their exports, with these globals in place of the project's initial ones. */
  composeStories(module: StoryModule, globals: Record<string, string>): Record<string, ComposedStory>;
  /** Null for a value that is no rendered element. */
  describeElement(value: unknown): RenderedElement | null;
  createElement(component: ComponentType, props: Args): unknown;
  /** The components whose outermost element this is, outermost first. */
  componentTypesAt?(element: Element): ComponentType[];
  /** Renders a loaded story. Errors come by the callback, at once or later. */
  mount(story: ComposedStory, target: HTMLElement, args: Args, onError: (error: unknown) => void): MountedStory;
}
