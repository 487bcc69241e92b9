/** What the screens and the agent see of a component, a recipe, and how well each platform follows the spec. */

import type { ComponentFileNames } from './component-file-names.ts';

/** The texts of a component's own files. One that isn't there is empty. */
export interface ComponentTexts {
  /** The source file, in whatever language the platform has. */
  tsx: string;
  css: string;
  stories: string;
  template: string;
  schema: string;
}

/** Components of one name, by the folders among the components in which they lie. */
export interface NameTwice {
  name: string;
  folders: string[];
}

/** With the spec, which all platforms share. */
export interface ComponentFiles extends ComponentTexts {
  name: string;
  spec: string;
  /** What they are called, from the component's folder. */
  fileNames?: ComponentFileNames;
  /** From the library: stylesheets and stories that are others' as well, or lie elsewhere. */
  sharedFiles?: string[];
}

export type RecipeTexts = Pick<ComponentFiles, 'tsx' | 'css' | 'stories' | 'spec'>;

export interface RecipeFiles extends RecipeTexts {
  name: string;
}

/** A component as a named platform holds it: what a port to another platform starts from. */
export interface RenderingSource extends ComponentFiles {
  platform: string;
  /** Links the renderings of one component, however each platform spells its name. */
  componentId: string;
  /** The text of the platform's `platform.yml`. */
  platformYaml: string;
  metadata: ImplementationMetadata | null;
  files: ExtraComponentFile[];
  /** By outside package that the sources import, the frameworks of which it needs one; none when any will do. */
  packages: Record<string, string[]>;
}

/** A source file of a component that the platform's patterns don't name. */
export interface ExtraComponentFile {
  /** In the component's folder, with "/" on every system. */
  path: string;
  content: string;
}

/** The conformance record beside a rendering. People edit it, so any key may be missing or hold anything. */
export type ImplementationMetadata = Readonly<Record<string, unknown>>;

export type ConformanceStatus = 'unknown' | 'stale' | 'failing' | 'deviated' | 'synced';

/** How one rendering stands to the current spec. */
export interface ConformanceSummary {
  name: string;
  componentId: string;
  status: ConformanceStatus;
  /** Where it lies among the components; empty where they all lie together. Several may share one. */
  folder: string;
  /** The current spec's, in the project's `specs` folder; null when there is none. */
  specFile: string | null;
  /** Why nobody can tell what the spec says: its file, and the mistake in it. */
  specProblem?: string;
  /** The hash of the current spec; null when there is none. */
  specHash: string | null;
  /** The hash of the spec that the rendering was last recorded against. */
  implementedSpecHash: string | null;
  implementation?: { libraries?: string[]; adaptations?: Adaptation[] };
  deviations: Deviation[];
}

/** A means of one platform that keeps the public contract. */
export interface Adaptation {
  reason?: string;
}

/** A difference from the spec that users of the component see. */
export interface Deviation {
  type?: string;
  /** The section of the spec that the component differs from. */
  section?: string;
  reason?: string;
  impact?: string;
  /** Only the designer says so. Until then the agent writes false. */
  approved?: boolean;
}

export interface PlatformComponentListing {
  name: string;
  framework: string;
  initialized: boolean;
  /** Components have arrived, the library's tools have not. */
  awaitingSetup: boolean;
  components: string[];
  /** By component name. */
  componentStatus: Record<string, ConformanceSummary>;
  /** Why nobody can tell what the platform has: its `platform.yml` has a mistake. */
  problem?: string;
}
