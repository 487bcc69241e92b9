/** What the service sees of a component's stories in a browser. */

export const INTERACTION_STATES = ['default', 'hover', 'focus', 'active'] as const;
export type InteractionState = (typeof INTERACTION_STATES)[number];

export const LOAD_CONDITIONS = ['domcontentloaded', 'load', 'networkidle'] as const;
export type LoadCondition = (typeof LOAD_CONDITIONS)[number];

interface OfStories<Story> {
  componentName: string;
  /** Without a "/" at its end. */
  storybookBaseUrl: string;
  /** In the order of Storybook's index, the states of a story in the order of the request. */
  stories: Story[];
}

interface OfStory {
  /** As the story is called, not its export's identifier. */
  storyExport: string;
  storyId: string;
  state: InteractionState;
  warning?: string;
}

export interface StoryCapture extends OfStory {
  /** A PNG in base 64, as are the next two. Empty when there is none. */
  screenshot: string;
  baseline?: string;
  diff?: string;
  /** The share of all pixels that differ; 100 for pictures of two sizes, which can't be laid over each other. */
  diffPercent?: number;
  /** In pixels, where the baseline shows the story in another size. */
  sizeChange?: { from: string; to: string };
  baselineUpdated?: boolean;
}

export interface StoryElements extends OfStory {
  /** The class attributes of the story's outermost elements. */
  rootChildClassLists: string[];
  selectors: SelectorMatches[];
}

export interface SelectorMatches {
  selector: string;
  /** Below 0 for a selector that the browser can't read: the first sample of HTML then says why. */
  matchCount: number;
  sampleClassLists: string[];
  sampleOuterHTML: string[];
}

export type VisualTestResult = OfStories<StoryCapture>;
export type QueryDomResult = OfStories<StoryElements>;

/** How it stands with the one Chromium build that a copy of Playwright accepts. */
export interface BrowserStatus {
  /** Both the browser and the shell of it that runs without a window. */
  installed: boolean;
  /** Where the browser belongs; null when Playwright can't say. */
  executablePath: string | null;
  cacheDir: string | null;
  revision: string | null;
  /** Builds of other copies, in the same cache. */
  otherRevisions: string[];
  /** For a terminal. */
  installCommand: string;
  /** Why Playwright can't say. */
  error?: string;
}
