/*
 * Calls the Figma operations and follows the plugin's events. Most calls pack plain arguments into
 * a request. Those wrapped in `writing` take the request object itself and can be ended by an
 * abort signal, through `untilAborted`. Events come over the desktop bridge alone.
 */
import { figma } from '../../common/contract/figma.ts';
import type { Unsubscribe } from '../../common/desktop/bridge-object.ts';
import type { FigmaPluginEvent } from '../../common/extensions/figma.ts';
import { client } from './client.ts';
import { getBridge, isDesktopShell } from './shell.ts';
import { untilAborted } from './stopping.ts';

const ofUrl = (url: string) => ({ url });
/**
 * Both parts are optional and nothing here checks that one of them is given; a missing one is
 * undefined in the request.
 */
const ofNode = (url?: string, nodeId?: string) => ({ url, nodeId });

/** Asks the designer first, for as long as the run goes on. */
const writing =
  <Request extends object, Reply>(send: (request: Request) => Promise<Reply>) =>
  (request: Request, signal?: AbortSignal) =>
    untilAborted(signal, (stopAs) => send({ ...request, ...(stopAs && { stopAs }) }));

export const figmaAuthStatus = client(figma.figmaAuthStatus);
export const startFigmaAuth = client(figma.startFigmaAuth);
export const revokeFigmaAuth = client(figma.revokeFigmaAuth);
/**
 * `asker` is left out when it is missing, and also when it is 0, because the test is for truth.
 */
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
/**
 * Without a signal the request goes out as it is. With one, a copy of it also carries `stopAs`,
 * the name under which an abort stops the work.
 */
export const figmaAddCodeConnectMap = writing(client(figma.figmaAddCodeConnectMap));
export const figmaGetCodeConnectSuggestions = client(figma.figmaGetCodeConnectSuggestions, ofUrl);
export const figmaSendCodeConnectMappings = writing(client(figma.figmaSendCodeConnectMappings));
export const figmaCreateDesignSystemRules = client(
  figma.figmaCreateDesignSystemRules,
  (url: string, outputPath: string) => ({ url, outputPath }),
);
/**
 * A signal that has already aborted throws before anything is sent. A later abort only asks the
 * service to stop, and this call still settles with whatever the service then answers.
 */
export const figmaUseFigma = writing(client(figma.figmaUseFigma));
export const figmaGenerateDesign = writing(client(figma.figmaGenerateDesign));
export const figmaCreateNewFile = writing(client(figma.figmaCreateNewFile));
export const figmaWhoami = client(figma.figmaWhoami);

/**
 * In an ordinary browser the listener is never called and the returned function does nothing, so
 * callers can subscribe and unsubscribe without asking where they run.
 */
export function onFigmaPluginEvent(listener: (event: FigmaPluginEvent) => void): Unsubscribe {
  return isDesktopShell() ? getBridge().onStream('figma', listener) : () => {};
}
