import type { FontConfig } from './font-config.ts';
import type { TokenDocument } from './token-tree.ts';

/**
 * All that the interface reads of the active brand's tokens. Each layer's document also stands in a field named by the
 * layer's id; one whose id is the same word as a field below is found under `layers` only.
 */
export interface TokenFiles {
  /** Empty when the project has no such layer, as are the next two. */
  primitive: TokenDocument;
  semantic: TokenDocument;
  component: TokenDocument;
  /** By layer id, in cascade order. */
  layers: Record<string, TokenDocument>;
  /** By mode and layer id; missing when the project has no modes. */
  overlays?: Record<string, Record<string, TokenDocument>>;
  layout: TokenLayoutSummary;
  /** The custom properties that the built stylesheets define, with their dashes. */
  cssVariables: string[];
  fonts?: FontConfig;
}

export interface TokenLayoutSummary {
  layers: { id: string; label: string; shared: boolean }[];
  modes?: {
    /** The default first. */
    contexts: string[];
    default: string;
    /** The layers that carry overlays. */
    layers: string[];
  };
  brandsLocked: boolean;
  baseDir: string;
  cssPrefix: string;
  /** `corvalen.yml` says something of the tokens. */
  hasSettings?: boolean;
  /** Where the brand's font files may lie, from the project's folder. */
  fontFolder?: string;
  /** What the configuration asks for and cannot have. */
  notes: string[];
}
