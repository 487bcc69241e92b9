import { Component, createElement, type FunctionComponent, isValidElement, type ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import * as descriptions from '$corvalen-canvas/descriptions';
import { composeStories, setProjectAnnotations } from '$corvalen-canvas/framework';
import type {
  Args,
  CanvasFrameworkAdapter,
  ComponentType,
  ComposedStory,
  MountedStory,
  ProjectAnnotations,
} from '../adapter.ts';

/** What Storybook renders a story with, and keeps as long as the story is on the page. */
interface StoryContext {
  id: string;
  args: Args;
  /** What decorators remember, and their effects. */
  hooks: { renderListener(storyId: string): void; clean(): void };
  unboundStoryFn: FunctionComponent<StoryContext>;
}

interface ReactStory extends ComposedStory {
  /** Loads, renders and plays, as Storybook itself does. */
  run?: (context: { canvasElement: HTMLElement; args: Args }) => Promise<void>;
}

/** The context of each story that was loaded, by its id. */
const contexts = new Map<string, StoryContext>();
/** How to render anew what stands in an element. */
const renderings = new WeakMap<Element, (context: StoryContext) => void>();

/**
 * A composed story can be rendered as a component, but then each render begins with a new context: effects of
 * decorators would never run, nor anything be remembered. So the canvas takes the context out and keeps it.
 */
const ownAnnotations = {
  beforeEach: (context: StoryContext) => void contexts.set(context.id, context),
  renderToCanvas: ({ storyContext }: { storyContext: StoryContext }, canvasElement: Element) =>
    renderings.get(canvasElement)?.(storyContext),
};

/** How each story on the page takes args that it sets itself, by the story's id. */
const ownArgs = new Map<string, (changed: Args) => void>();

/**
 * What a project registers with Storybook's add-on for themes, which has a button of its own there and declares
 * nothing.
 */
interface RegisteredThemes {
  themes: string[];
  defaultTheme: string;
}
let registered: RegisteredThemes | null = null;

interface Addons {
  getChannel(): { on<Event>(event: string, listener: (event: Event) => void): void };
  setChannel(channel: ReturnType<Addons['getChannel']>): void;
}

/** Stories change their args by events, which outside of Storybook's own pages have nowhere to go. */
function openChannel(): void {
  const addons = (globalThis as unknown as { __STORYBOOK_ADDONS_PREVIEW: Addons }).__STORYBOOK_ADDONS_PREVIEW;
  const channel = addons.getChannel();
  addons.setChannel(channel);
  channel.on<{ storyId: string; updatedArgs: Args }>('updateStoryArgs', ({ storyId, updatedArgs }) =>
    ownArgs.get(storyId)?.(updatedArgs),
  );
  channel.on<RegisteredThemes>('storybook/themes/REGISTER_THEMES', (themes) => {
    registered = themes;
  });
}
openChannel();

/** The documentation add-on's decorators are left out: they would only take note of a story's code. */
const { argTypesEnhancers, parameters = {} } = descriptions;
const describing = { argTypesEnhancers, parameters };

export const reactAdapter: CanvasFrameworkAdapter = {
  framework: 'react',
  // What Storybook's factory makes of a preview file is in force already, and can't be read like a plain record.
  setProjectAnnotations: (preview) =>
    withThemes(
      (preview as { default?: { composed?: ProjectAnnotations } }).default?.composed ??
        setProjectAnnotations([describing, preview]),
    ),
  composeStories: (module, globals) =>
    composeStories(module, {
      ...ownAnnotations,
      ...(Object.keys(globals).length > 0 && { initialGlobals: globals }),
    }),
  describeElement: (value) => {
    if (!isValidElement<Args>(value)) return null;
    return { type: value.type, typeName: nameOf(value.type), props: { ...value.props } };
  },
  createElement: (component, props) => createElement(component as FunctionComponent<Args>, props),
  componentTypesAt,
  mount,
};

function withThemes(annotations: ProjectAnnotations): ProjectAnnotations {
  if (!registered || registered.themes.length < 2) return annotations;
  const { themes, defaultTheme } = registered;
  const theme = {
    toolbar: {
      title: 'Theme',
      items: themes.map((value) => ({ value, title: value.charAt(0).toUpperCase() + value.slice(1) })),
    },
  };
  return {
    ...annotations,
    globalTypes: { theme, ...annotations.globalTypes },
    initialGlobals: { ...annotations.initialGlobals, theme: annotations.initialGlobals?.theme || defaultTheme },
  };
}

function nameOf(type: unknown): string {
  if (typeof type === 'string') return type;
  const { displayName, name, render } = type as { displayName?: string; name?: string; render?: FunctionComponent };
  // A component that takes a ref has its name one level deeper.
  const inner = CORVALEN_COUNTS_NAMES ? render?.name.replace(/2$/, '') : render?.name;
  return displayName || name || render?.displayName || inner || 'Component';
}

interface Fiber {
  type: unknown;
  /** As the element was written. After an edit, or behind a memo, `type` is another. */
  elementType: unknown;
  tag: number;
  return: Fiber | null;
}
const HOST_ROOT = 3;
const PORTAL = 4;

function componentTypesAt(element: Element): ComponentType[] {
  const key = Object.keys(element).find((name) => name.startsWith('__reactFiber$'));
  const types: ComponentType[] = [];
  let fiber = key ? (element as unknown as Record<string, Fiber>)[key]?.return : null;
  while (fiber && typeof fiber.type !== 'string' && fiber.tag !== HOST_ROOT && fiber.tag !== PORTAL) {
    types.push(...new Set([fiber.type, fiber.elementType].filter(Boolean)));
    fiber = fiber.return;
  }
  return types.reverse();
}

/** Hears of every error in a story, in all versions of React, and shows nothing in its place. */
class Boundary extends Component<{ onError(error: unknown): void; children?: ReactNode }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown) {
    this.props.onError(error);
  }

  override render() {
    return this.state.hasFailed ? null : this.props.children;
  }
}

function mount(
  story: ReactStory,
  target: HTMLElement,
  firstArgs: Args,
  onError: (error: unknown) => void,
): MountedStory {
  // A container of its own, since React may still be busy with the one before.
  const container = document.createElement('div');
  container.className = 'corvalen-story';
  container.style.display = 'contents';
  target.replaceChildren(container);
  const root = createRoot(container);

  let args = firstArgs;
  let context = withOwnHooks(contexts.get(story.id) as StoryContext);
  let turn = 0;
  const render = () => {
    const rendered = createElement(context.unboundStoryFn, { ...context, args });
    // At once, so that the page is never empty between two stories.
    flushSync(() => root.render(createElement(Boundary, { key: turn, onError }, rendered)));
    context.hooks.renderListener(context.id);
  };
  ownArgs.set(story.id, (changed) => {
    args = { ...args, ...changed };
    render();
  });
  renderings.set(target, (fresh) => {
    // The play function of the story before would go on with this one.
    if (fresh.id !== story.id) throw new Error('Another story was shown meanwhile.');
    context.hooks.clean();
    context = fresh;
    turn += 1;
    render();
  });
  render();

  return {
    update: (next) => {
      args = next;
      render();
    },
    play: async () => {
      if (story.run) await story.run({ canvasElement: target, args });
      else await story.play?.({ canvasElement: target });
    },
    unmount: () => {
      ownArgs.delete(story.id);
      context.hooks.clean();
      root.unmount();
      container.remove();
    },
  };
}

/** A board shows one loaded story several times. */
function withOwnHooks(context: StoryContext): StoryContext {
  return { ...context, hooks: Reflect.construct(context.hooks.constructor, []) };
}
