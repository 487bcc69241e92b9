/** A design taken from a Figma selection. */
export interface FigmaDesignContext {
  url: string;
  /** Of the frame or component. */
  name: string;
  colors: FigmaColor[];
  /** Sizes in pixels, here and below. */
  typography: {
    fontFamily: string;
    fontWeight: number;
    fontSize: number;
    lineHeight: number;
    letterSpacing: number;
  }[];
  spacingValues: number[];
  borderRadiusValues: number[];
  shadows: { type: string; offsetX: number; offsetY: number; blur: number; spread: number; color: FigmaColor }[];
  layoutTree: FigmaLayoutNode;
  variables: unknown[];
  /** The design's source description. */
  rawContext: string;
  /** In base 64; PNG unless `screenshotMimeType` says otherwise. */
  screenshot?: string;
  screenshotMimeType?: string;
  screenshotNote?: string;
}

export interface FigmaColor {
  /** Channels from 0 to 1. */
  r: number;
  g: number;
  b: number;
  a: number;
  /** "#" and six digits, without the alpha. */
  hex: string;
}

export interface FigmaLayoutNode {
  id: string;
  name: string;
  type: string;
  children: FigmaLayoutNode[];
}

/** The variables of a Figma file by name. */
export type FigmaVariableMap = Record<string, FigmaVariable>;

export interface FigmaVariable {
  value: string;
  /** Such as COLOR, FLOAT, STRING, TYPOGRAPHY or EFFECT. */
  resolvedType: string;
  description?: string;
  collection?: string;
}

/** The Corvalen plugin in the designer's Figma, as far as it has told. */
export interface FigmaPluginStatus {
  connected: boolean;
  /** Of the file that is open there. */
  fileName: string | null;
  selection: { name: string }[];
}
