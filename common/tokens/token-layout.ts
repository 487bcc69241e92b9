/** Where a project's design tokens lie and how they are arranged. Every token path is derived from one `TokenLayout`. */

export const DEFAULT_BRAND = 'default';
export const DEFAULT_FILE_PATTERN = '{layer}.tokens.json';
export const DEFAULT_MODE_FILE_PATTERN = '{layer}.{mode}.tokens.json';
export const DEFAULT_MODE_SELECTOR = "[data-theme='{mode}']";
/** The modes that browsers know by themselves (`color-scheme`, `prefers-color-scheme`). */
export const COLOR_SCHEME_MODES: readonly string[] = ['light', 'dark'];

export interface TokenLayer {
  id: string;
  label: string;
  /** File name inside a brand's directory, with `{brand}` and `{layer}`. */
  file: string;
  /** Exact file names by brand, which win over `file`. */
  files?: Record<string, string>;
  /** Brands without a document of this layer, and so without the layer. */
  absentFrom?: string[];
  /** One document for every brand, owned by the default brand. */
  shared: boolean;
  /** Adding or removing a top-level key in one brand's document does so in every brand's. */
  shareKeys: boolean;
}

export interface TokenModeAxis {
  /** At least two modes, the default first. */
  contexts: string[];
  /** The mode whose values are the base documents themselves. */
  defaultContext: string;
  /** The layers that may carry overlays. */
  layerIds: string[];
  /** Overlay file name with `{brand}`, `{layer}` and `{mode}`. */
  filePattern: string;
  /** Exact overlay file names by mode, the same for every brand and layer. */
  files?: Record<string, string>;
  css: {
    /** With `{mode}`. */
    selector: string;
    /** Whether light and dark also follow the system's preference. */
    mediaQuery: boolean;
  };
}

/** The project's own token build. */
export interface TokenBuildCommand {
  command: string;
  args: string[];
  /** Relative to the project root. */
  cwd?: string;
  /** In milliseconds. */
  timeout?: number;
}

/** Paths are absolute unless said otherwise. */
export interface TokenLayout {
  baseDir: string;
  brandsManifestPath: string;
  /** A brand's directory relative to `baseDir`, with `{brand}`; empty when all brands' files lie in `baseDir` itself. */
  brandDirPattern: string;
  /** Owner of the shared layers' documents. */
  defaultBrand: string;
  /** In cascade order: later layers refer to earlier ones. */
  layers: TokenLayer[];
  /** The brands that the configuration fixes; null when the brands manifest lists them. */
  fixedBrands: string[] | null;
  /** Made active when the brands manifest is created or names no valid brand. */
  preferredBrand: string;
  modes: TokenModeAxis | null;
  /** Brands can be neither created nor deleted. */
  brandsLocked: boolean;
  resolverPath: string | null;
  /** Builds copy a brand's documents under uniform names first. */
  requiresStaging: boolean;
  configPath: string | null;
  /** The token tree belongs to the host repository, so Corvalen keeps its own state outside of it. */
  hostOwned: boolean;
  /** Without dashes around it; empty for none. */
  cssPrefix: string;
  /** Stylesheets that the project's own build writes. */
  builtCss: string[];
  stagingDir: string;
  build: TokenBuildCommand | null;
  /** What the configuration asks for and cannot have, as sentences for the user. */
  notes: string[];
  projectRoot: string;
}

/** Light or dark, where one of them is a word of the name. */
export function colorSchemeOf(name: string): string | undefined {
  const words = name.toLowerCase().split(/[^a-z]+/);
  return COLOR_SCHEME_MODES.find((scheme) => words.includes(scheme));
}

/** By mode, as its name tells. A mode such as "high-contrast" changes the default one, and keeps its scheme. */
export function colorSchemes(modes: Pick<TokenModeAxis, 'contexts' | 'defaultContext'> | null): Map<string, string> {
  const { contexts = [], defaultContext = '' } = modes ?? {};
  const other = contexts.map(colorSchemeOf).find(Boolean);
  const byDefault = colorSchemeOf(defaultContext) ?? COLOR_SCHEME_MODES.find((scheme) => other && scheme !== other);
  return new Map(
    contexts.flatMap((mode) => {
      const scheme = colorSchemeOf(mode) ?? byDefault;
      return scheme ? [[mode, scheme]] : [];
    }),
  );
}

/** `theme-1` reads as "Theme 1". */
export function titleCase(id: string): string {
  return id
    .split(/[-_.\s]+/)
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');
}
