import type { TokenBuildCommand } from './token-layout.ts';

/** What Corvalen finds out about the design tokens of a folder that it has never opened, before it writes anything. */

/** One possible token tree. Paths are relative to the project root, with "/"; the root itself is "". */
export interface TokenTreeCandidate {
  dir: string;
  /** The documents lie in `dir` itself, or each child directory is a brand with documents of its own. */
  shape: 'flat' | 'brand-per-directory';
  brands: string[];
  /** File names in cascade order; paths below `dir` where a tree has folders of its own. */
  layerFiles: string[];
  /** The `layerFiles` that only one brand holds, for all. */
  sharedFiles: string[];
  sharedOwner: string | null;
  hasResolver: boolean;
  documentCount: number;
  score: number;
}

/** The `tokens:` block that would address a candidate; only keys that differ from their default. */
export interface ProposedConfig {
  tokens: {
    dir?: string;
    brandDir?: string;
    defaultBrand?: string;
    layers?: { id: string; file?: string; shared?: true }[];
    /** `contexts` with the default first. */
    modes?: { contexts: string[]; layers: string[]; file: string };
    cssPrefix?: string;
    builtCss?: string[];
    build?: TokenBuildCommand;
  };
}

export interface TokenSample {
  path: string;
  value: string;
}

export interface DryRunLayerReport {
  id: string;
  label: string;
  shared: boolean;
  file: string;
  exists: boolean;
  tokenCount: number;
  sample: TokenSample | null;
  error: string | null;
}

export interface DryRunBrandReport {
  name: string;
  documentsFound: number;
  isDefault: boolean;
}

/** What Corvalen would read with a proposed config. Paths are relative to the project root. */
export interface TokenConfigDryRun {
  layers: DryRunLayerReport[];
  brands: DryRunBrandReport[];
  defaultBrand: string;
  baseDir: string;
  resolverPath: string | null;
  requiresStaging: boolean;
  hostOwned: boolean;
  brandsManifestPath: string;
  cssPrefix: string;
  notes: string[];
  tokensRead: number;
  /** References that lead to none of these tokens. */
  danglingReferences: string[];
  /** What the project holds beside them. */
  leftOut: LeftOutDocument[];
}

export interface LeftOutDocument {
  file: string;
  /** Counts the tokens that no other document has. */
  tokenCount: number;
}

export interface CssPrefixInference {
  /** Empty when the build writes names without a prefix; null when nothing could be told. */
  prefix: string | null;
  builtCss: string[];
  matched: number;
  tokenPaths: number;
  /** Why `prefix` is null. */
  reason: string | null;
}

/** A script of the project that may build its tokens. */
export interface BuildScriptCandidate {
  /** The directory of its package, ".." for the project root. */
  cwd: string;
  script: string;
  command: string;
  /** The first file that the command names and that exists. */
  evidence: string | null;
}

export interface TokenBuildDetection {
  build: TokenBuildCommand | null;
  candidates: BuildScriptCandidate[];
  source: 'unique-match' | 'llm' | 'none';
  /** Why `build` is null. */
  reason: string | null;
}

export interface TokenConfigProposal {
  candidate: TokenTreeCandidate;
  config: ProposedConfig;
  /** The exact text of the `corvalen.yml` that would be written. */
  yaml: string;
  dryRun: TokenConfigDryRun;
  cssPrefix: CssPrefixInference;
  build: TokenBuildDetection;
}

export interface CurrentLayoutSummary {
  tokensRead: number;
  configured: boolean;
  hasManifest: boolean;
}

export interface TokenImportProposal {
  /** The text of an existing `corvalen.yml`. */
  existingConfig: string | null;
  /** Best first. */
  proposals: TokenConfigProposal[];
  current: CurrentLayoutSummary;
  recommended: boolean;
  /** The folder was too large to be looked at in full. */
  truncated: boolean;
  /** Number of directory entries met. */
  scanned: number;
}
