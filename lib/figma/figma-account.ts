import type { FigmaDesignContext, FigmaScreenshotResult, FigmaVariableMap } from '../../common/figma.ts';

/** The way into Figma through an account there, and Figma's own tool server. */
export interface FigmaAccount {
  /** Figma admits this build. */
  isAvailable(): Promise<boolean>;
  isConnected(): Promise<boolean>;
  connect(): Promise<{ connected: true }>;
  disconnect(): Promise<{ connected: false }>;
  extractDesign(url: string): Promise<FigmaDesignContext>;
  extractVariables(url: string): Promise<FigmaVariableMap>;
  screenshot(url: string): Promise<FigmaScreenshotResult>;
  /** What one of the server's tools says. */
  ask(tool: string, input: object): Promise<string>;
}

export const ACCOUNT_NOT_AVAILABLE =
  'Figma account connection is not available in this build. Use the Corvalen Figma plugin instead (run it from inside your Figma file).';

const refuse = async () => {
  throw new Error(ACCOUNT_NOT_AVAILABLE);
};

export const noAccount: FigmaAccount = {
  isAvailable: async () => false,
  isConnected: async () => false,
  connect: refuse,
  disconnect: async () => ({ connected: false }),
  extractDesign: refuse,
  extractVariables: refuse,
  screenshot: refuse,
  ask: refuse,
};
