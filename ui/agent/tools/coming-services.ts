/**
 * Operations that the tools call and that no contract holds yet. Until one joins the bridge, calling it fails with the
 * bridge's own sentence. Once its family has client functions, `services.ts` takes those and the entry here goes.
 */
import type { Unsubscribe } from '../../../common/bridge-object.ts';
import { operation, outside } from '../../../common/contract/operation.ts';
import { anything } from '../../../common/contract/shapes.ts';
import type { FigmaDesignContext, FigmaPluginStatus, FigmaVariableMap } from '../../../common/figma.ts';
import { client } from '../../bridge/client.ts';
import { getBridge, isDesktopShell } from '../../bridge/shell.ts';

function coming<Reply>(name: string) {
  return <Own extends unknown[]>(toArgument: (...own: Own) => unknown) =>
    client({ ...operation<unknown, Reply>(outside.bridgeOnly, anything()), name }, toArgument);
}
const none = () => undefined;

// Figma

const ofUrl = (url?: string) => ({ url });
const ofNode = (url?: string, nodeId?: string) => ({ url, nodeId });
/** What Figma's own tool server said. */
interface FigmaReply {
  result: string;
}

/** Figma's own tool server is "available" where this build can have an account there. */
export const figmaAuthStatus = coming<{ mcp: { available: boolean }; plugin: FigmaPluginStatus }>('figmaAuthStatus')(
  none,
);
export const onFigmaPluginEvent = (listener: () => void): Unsubscribe =>
  isDesktopShell() ? getBridge().onStream('figma', listener) : () => {};
export const extractFigmaDesign = coming<FigmaDesignContext>('extractFigmaDesign')(ofNode);
export const extractFigmaVariables = coming<FigmaVariableMap>('extractFigmaVariables')(ofUrl);
export const figmaScreenshot = coming<{ screenshot?: string; mimeType?: string; text?: string }>('figmaScreenshot')(
  ofNode,
);
export const figmaSearchDesignSystem = coming<FigmaReply>('figmaSearchDesignSystem')((query: string) => ({ query }));
export const figmaGetCodeConnectMap = coming<FigmaReply>('figmaGetCodeConnectMap')(ofUrl);
export const figmaAddCodeConnectMap = coming<FigmaReply>('figmaAddCodeConnectMap')(
  (url: string, componentPath: string, componentName: string) => ({ url, componentPath, componentName }),
);
export const figmaGetCodeConnectSuggestions = coming<FigmaReply>('figmaGetCodeConnectSuggestions')(ofUrl);
export const figmaSendCodeConnectMappings = coming<FigmaReply>('figmaSendCodeConnectMappings')(
  (url: string, mappings: unknown[]) => ({ url, mappings }),
);
export const figmaCreateDesignSystemRules = coming<FigmaReply>('figmaCreateDesignSystemRules')(
  (url: string, outputPath: string) => ({ url, outputPath }),
);
export const figmaUseFigma = coming<FigmaReply>('figmaUseFigma')((fileKey: string, code: string) => ({
  fileKey,
  code,
}));
export const figmaGenerateDesign = coming<FigmaReply>('figmaGenerateDesign')((url: string, html: string) => ({
  url,
  html,
}));
export const figmaCreateNewFile = coming<FigmaReply>('figmaCreateNewFile')((name: string, type: string) => ({
  name,
  type,
}));
export const figmaWhoami = coming<FigmaReply>('figmaWhoami')(none);
