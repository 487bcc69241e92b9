/** A design taken from a Figma selection. */
export interface FigmaDesignContext {
  url: string;
  /** What the frame or component is called in Figma. */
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

/** Without an image, the words say why. */
export interface FigmaScreenshotResult {
  /** In base 64; PNG unless `mimeType` says otherwise. */
  screenshot?: string;
  mimeType?: string;
  text?: string;
}

/** Which way into Figma the user prefers: whichever is open, the plugin's, the account's, or none. */
export const FIGMA_PROVIDERS = ['auto', 'plugin', 'mcp', 'off'] as const;
export type FigmaProvider = (typeof FIGMA_PROVIDERS)[number];

export interface FigmaPairingRequest {
  id: string;
  /** The Figma file that the plugin runs in. */
  name: string;
}

/** How the local socket stands that the Figma plugin connects to. */
export interface FigmaPluginStatus {
  running: boolean;
  /** The user has allowed a plugin once. */
  paired: boolean;
  connected: boolean;
  fileName: string | null;
  fileKey: string | null;
  /** The selected nodes, as the plugin describes them. */
  selection: { name: string }[];
  pendingRequest: FigmaPairingRequest | null;
  /** Which program waits behind it: 2 for one that took the place of the first. */
  pendingAsker?: number;
  /** Why it doesn't run. */
  error?: string | null;
}

export type FigmaPluginEvent =
  | { type: 'pairing-request'; request: FigmaPairingRequest }
  | { type: 'connected'; fileName: string | null }
  | { type: 'state'; fileName: string | null; selection: FigmaPluginStatus['selection'] }
  | { type: 'disconnected' };

export interface FigmaAuthStatus {
  /** One of the two ways into Figma is open. */
  connected: boolean;
  provider: FigmaProvider;
  active: 'plugin' | 'mcp' | null;
  /** The account's way. It is "available" where this build can have an account there. */
  mcp: { available: boolean; connected: boolean };
  plugin: FigmaPluginStatus & { port: number };
  hasClientId?: boolean;
  expired?: boolean;
}

export const DISCONNECTED_PLUGIN: FigmaPluginStatus = {
  running: false,
  paired: false,
  connected: false,
  fileName: null,
  fileKey: null,
  selection: [],
  pendingRequest: null,
};

export const DEFAULT_FIGMA_STATUS: FigmaAuthStatus = {
  connected: false,
  provider: 'auto',
  active: null,
  mcp: { available: false, connected: false },
  plugin: { ...DISCONNECTED_PLUGIN, port: 0 },
  hasClientId: false,
  expired: false,
};
