import { type CodeConnection, figma } from '../../common/contract/figma.ts';
import type { Unsubscribe } from '../../common/desktop/bridge-object.ts';
import type { FigmaPluginEvent } from '../../common/extensions/figma.ts';
import { client } from './client.ts';
import { getBridge, isDesktopShell } from './shell.ts';

const ofUrl = (url: string) => ({ url });
const ofNode = (url?: string, nodeId?: string) => ({ url, nodeId });

export const figmaAuthStatus = client(figma.figmaAuthStatus);
export const startFigmaAuth = client(figma.startFigmaAuth);
export const revokeFigmaAuth = client(figma.revokeFigmaAuth);
export const figmaPluginRespond = client(
  figma.figmaPluginRespond,
  (requestId: string, allow: boolean, asker?: number) => ({ requestId, allow, ...(asker && { asker }) }),
);
export const figmaPluginUnpair = client(figma.figmaPluginUnpair);

export const extractFigmaDesign = client(figma.extractFigmaDesign, ofNode);
export const extractFigmaVariables = client(figma.extractFigmaVariables, (url?: string) => ({ url }));
export const figmaScreenshot = client(figma.figmaScreenshot, ofNode);

export const figmaSearchDesignSystem = client(figma.figmaSearchDesignSystem, (query: string) => ({ query }));
export const figmaGetCodeConnectMap = client(figma.figmaGetCodeConnectMap, ofUrl);
export const figmaAddCodeConnectMap = client(
  figma.figmaAddCodeConnectMap,
  (url: string, componentPath: string, componentName: string) => ({ url, componentPath, componentName }),
);
export const figmaGetCodeConnectSuggestions = client(figma.figmaGetCodeConnectSuggestions, ofUrl);
export const figmaSendCodeConnectMappings = client(
  figma.figmaSendCodeConnectMappings,
  (url: string, mappings: CodeConnection[]) => ({ url, mappings }),
);
export const figmaCreateDesignSystemRules = client(
  figma.figmaCreateDesignSystemRules,
  (url: string, outputPath: string) => ({ url, outputPath }),
);
export const figmaUseFigma = client(figma.figmaUseFigma, (fileKey: string, code: string) => ({ fileKey, code }));
export const figmaGenerateDesign = client(figma.figmaGenerateDesign, (url: string, html: string) => ({ url, html }));
export const figmaCreateNewFile = client(figma.figmaCreateNewFile, (name: string, type: string) => ({ name, type }));
export const figmaWhoami = client(figma.figmaWhoami);

export function onFigmaPluginEvent(listener: (event: FigmaPluginEvent) => void): Unsubscribe {
  return isDesktopShell() ? getBridge().onStream('figma', listener) : () => {};
}
