/*
 * Declares the operations around Figma, which fall into two groups. Status, plugin pairing and the
 * extraction of designs, variables and screenshots have HTTP routes, while signing in and out
 * needs the bridge. The rest answer with a `FigmaReply` and fail with one shared message outside
 * the desktop app. Small shapes and body builders at the top are reused across both groups.
 */
import {
  DEFAULT_FIGMA_STATUS,
  type FigmaAuthStatus,
  type FigmaDesignContext,
  type FigmaPluginStatus,
  type FigmaScreenshotResult,
  type FigmaVariableMap,
} from '../extensions/figma.ts';
import { family, operation, outside } from './operation.ts';
import { flag, listOf, number, optional, record, type Shaped, text } from './shapes.ts';

/** What Figma's own tool server said. */
interface FigmaReply {
  /**
   * One string whether the question was a search, a map or a new file, so the type tells a caller
   * nothing of what is in it.
   */
  result: string;
}

/** What is asked about. Without an address: what is selected in the file that is open in Figma. */
const target = record({ url: optional(text), nodeId: optional(text) });
/**
 * Both fields may be absent, so `{}` is a valid target.
 */
export type Target = Shaped<typeof target>;
/**
 * One entry of `mappings`. It has no address of its own, because `figmaSendCodeConnectMappings`
 * takes one `url` for the whole list.
 */
const codeConnection = record({ nodeId: text, componentPath: text, componentName: text });
/**
 * Unlike in `target`, the address is required here.
 */
const ofUrl = record({ url: text });
/**
 * Builds the request body from a target: `{ url: 'u', nodeId: '1:2' }` becomes `{ nodeId: '1:2'
 * }`, so the address isn't sent on these routes.
 */
const onlyNode = ({ nodeId }: Target) => ({ nodeId });
/**
 * For `extractFigmaVariables`, which accepts a `url` but puts nothing of it in the body.
 */
const noBody = () => undefined;
const desktopOnly = outside.fails('Figma integration is only available in the desktop app.');

/** Writing asks once for each file in a conversation. `stopAs` is the name by which `stopCommand` ends the question. */
const writer = { conversation: optional(text), stopAs: optional(text) };

/**
 * `...writer` is spread into a record, so `conversation` and `stopAs` lie beside the operation's
 * own fields and not under a key.
 */
export const figma = family({
  figmaAuthStatus: operation<FigmaAuthStatus>(
    outside.get('/api/figma-status', 'fixed', '', {
      // A failed request yields the default status in place of an error, so a caller that only
      // wants to show the status needs no failure path for it.
      otherwise: () => ({ answer: DEFAULT_FIGMA_STATUS }),
      answersWhenUnreachable: true,
    }),
  ),
  /** Signs in through the system browser. */
  startFigmaAuth: operation<{ connected: true }>(outside.bridgeOnly),
  revokeFigmaAuth: operation<{ connected: false }>(outside.bridgeOnly),
  figmaPluginRespond: operation<FigmaPluginStatus>(
    outside.post('/api/figma-plugin/respond', 'readable', 'Failed to respond to the Figma plugin pairing request'),
  ).taking(record({ requestId: text, allow: flag, asker: optional(number) })),
  figmaPluginUnpair: operation<FigmaPluginStatus>(
    outside.post('/api/figma-plugin/unpair', 'readable', 'Failed to unpair the Figma plugin'),
  ),

  extractFigmaDesign: operation<FigmaDesignContext>(
    outside.post('/api/figma-plugin/extract-design', 'readable', 'Failed to extract the Figma design', {
      body: onlyNode,
    }),
  ).taking(target),
  extractFigmaVariables: operation<FigmaVariableMap>(
    outside.post('/api/figma-plugin/extract-variables', 'readable', 'Failed to extract Figma variables', {
      body: noBody,
    }),
  ).taking(record({ url: optional(text) })),
  figmaScreenshot: operation<FigmaScreenshotResult>(
    outside.post('/api/figma-plugin/screenshot', 'readable', 'Failed to take a Figma screenshot', { body: onlyNode }),
  ).taking(target),

  figmaSearchDesignSystem: operation<FigmaReply>(desktopOnly).taking(record({ query: text })),
  figmaGetCodeConnectMap: operation<FigmaReply>(desktopOnly).taking(ofUrl),
  figmaAddCodeConnectMap: operation<FigmaReply>(desktopOnly).taking(
    record({ url: text, componentPath: text, componentName: text, ...writer }),
  ),
  figmaGetCodeConnectSuggestions: operation<FigmaReply>(desktopOnly).taking(ofUrl),
  figmaSendCodeConnectMappings: operation<FigmaReply>(desktopOnly).taking(
    record({
      url: text,
      mappings: listOf(codeConnection),
      ...writer,
    }),
  ),
  figmaCreateDesignSystemRules: operation<FigmaReply>(desktopOnly).taking(record({ url: text, outputPath: text })),
  figmaUseFigma: operation<FigmaReply>(desktopOnly).taking(record({ fileKey: text, code: text, ...writer })),
  figmaGenerateDesign: operation<FigmaReply>(desktopOnly).taking(record({ url: text, html: text, ...writer })),
  /** The type is "design" unless it says "figjam". */
  figmaCreateNewFile: operation<FigmaReply>(desktopOnly).taking(
    record({ name: text, type: optional(text), ...writer }),
  ),
  figmaWhoami: operation<FigmaReply>(desktopOnly),
});
