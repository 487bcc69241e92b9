import {
  DEFAULT_FIGMA_STATUS,
  type FigmaAuthStatus,
  type FigmaDesignContext,
  type FigmaPluginStatus,
  type FigmaScreenshotResult,
  type FigmaVariableMap,
} from '../extensions/figma.ts';
import { family, operation, outside } from './operation.ts';
import { flag, listOf, number, optional, record, text } from './shapes.ts';

/** What is asked about. Without an address: what is selected in the file that is open in Figma. */
export interface Target {
  url?: string;
  nodeId?: string;
}
/** What Figma's own tool server said. */
interface FigmaReply {
  result: string;
}

export interface CodeConnection {
  nodeId: string;
  componentPath: string;
  componentName: string;
}

const target = record<Target>({ url: optional(text), nodeId: optional(text) });
const ofUrl = record({ url: text });
const onlyNode = ({ nodeId }: Target) => ({ nodeId });
const noBody = () => undefined;
const desktopOnly = outside.fails('Figma integration is only available in the desktop app.');

export const figma = family({
  figmaAuthStatus: operation<void, FigmaAuthStatus>(
    outside.get('/api/figma-status', 'fixed', '', {
      otherwise: () => ({ answer: DEFAULT_FIGMA_STATUS }),
      answersWhenUnreachable: true,
    }),
  ),
  /** Signs in through the system browser. */
  startFigmaAuth: operation<void, { connected: true }>(outside.bridgeOnly),
  revokeFigmaAuth: operation<void, { connected: false }>(outside.bridgeOnly),
  figmaPluginRespond: operation<{ requestId: string; allow: boolean; asker?: number }, FigmaPluginStatus>(
    outside.post('/api/figma-plugin/respond', 'readable', 'Failed to respond to the Figma plugin pairing request'),
    record({ requestId: text, allow: flag, asker: optional(number) }),
  ),
  figmaPluginUnpair: operation<void, FigmaPluginStatus>(
    outside.post('/api/figma-plugin/unpair', 'readable', 'Failed to unpair the Figma plugin'),
  ),

  extractFigmaDesign: operation<Target, FigmaDesignContext>(
    outside.post('/api/figma-plugin/extract-design', 'readable', 'Failed to extract the Figma design', {
      body: onlyNode,
    }),
    target,
  ),
  extractFigmaVariables: operation<{ url?: string }, FigmaVariableMap>(
    outside.post('/api/figma-plugin/extract-variables', 'readable', 'Failed to extract Figma variables', {
      body: noBody,
    }),
    record({ url: optional(text) }),
  ),
  figmaScreenshot: operation<Target, FigmaScreenshotResult>(
    outside.post('/api/figma-plugin/screenshot', 'readable', 'Failed to take a Figma screenshot', { body: onlyNode }),
    target,
  ),

  figmaSearchDesignSystem: operation<{ query: string }, FigmaReply>(desktopOnly, record({ query: text })),
  figmaGetCodeConnectMap: operation<{ url: string }, FigmaReply>(desktopOnly, ofUrl),
  figmaAddCodeConnectMap: operation<{ url: string; componentPath: string; componentName: string }, FigmaReply>(
    desktopOnly,
    record({ url: text, componentPath: text, componentName: text }),
  ),
  figmaGetCodeConnectSuggestions: operation<{ url: string }, FigmaReply>(desktopOnly, ofUrl),
  figmaSendCodeConnectMappings: operation<{ url: string; mappings: CodeConnection[] }, FigmaReply>(
    desktopOnly,
    record({
      url: text,
      mappings: listOf(record<CodeConnection>({ nodeId: text, componentPath: text, componentName: text })),
    }),
  ),
  figmaCreateDesignSystemRules: operation<{ url: string; outputPath: string }, FigmaReply>(
    desktopOnly,
    record({ url: text, outputPath: text }),
  ),
  figmaUseFigma: operation<{ fileKey: string; code: string }, FigmaReply>(
    desktopOnly,
    record({ fileKey: text, code: text }),
  ),
  figmaGenerateDesign: operation<{ url: string; html: string }, FigmaReply>(
    desktopOnly,
    record({ url: text, html: text }),
  ),
  /** The type is "design" unless it says "figjam". */
  figmaCreateNewFile: operation<{ name: string; type?: string }, FigmaReply>(
    desktopOnly,
    record({ name: text, type: optional(text) }),
  ),
  figmaWhoami: operation<void, FigmaReply>(desktopOnly),
});
