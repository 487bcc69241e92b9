/*
 * Offers the same plugin operations over two routes: straight through the bridge, or by HTTP
 * through a server that answers for it. Callers hold a `PluginOperations` and needn't know which
 * route they have. Extracted data is cast to its type on both routes and not checked, so a wrong
 * shape shows only where it is used.
 */
import {
  DISCONNECTED_PLUGIN,
  type FigmaDesignContext,
  type FigmaPluginStatus,
  type FigmaScreenshotResult,
  type FigmaVariableMap,
} from '../../common/extensions/figma.ts';
import { filledText } from '../../common/text/filled-text.ts';
import { isRecord } from '../../common/values/records.ts';
import type { FigmaPluginBridge } from './plugin-bridge.ts';

/** Without a node the plugin works on what is selected. */
export interface PluginTarget {
  nodeId?: string;
}

/** All that the application asks of the plugin inside Figma. */
export interface PluginOperations {
  status(): Promise<FigmaPluginStatus>;
  respond(requestId: string, allow: boolean, asker?: number): Promise<unknown>;
  unpair(): Promise<unknown>;
  extractVariables(): Promise<FigmaVariableMap>;
  extractDesign(target: PluginTarget): Promise<FigmaDesignContext>;
  screenshot(target: PluginTarget): Promise<FigmaScreenshotResult>;
}

/**
 * Given only to the two operations that take a target; `get-variables` passes no limit and leaves
 * it to the bridge.
 */
const EXTRACTION_LIMIT_MS = 60_000;

export function localPluginOps(bridge: FigmaPluginBridge): PluginOperations {
  const ask = <Reply>(method: string, target: PluginTarget, timeLimit?: number) =>
    bridge.call(method, target, timeLimit) as Promise<Reply>;
  return {
    status: () => bridge.status(),
    respond: (requestId, allow, asker) => bridge.respondToPairing(requestId, allow, asker),
    unpair: () => bridge.unpair(),
    extractVariables: () => ask('get-variables', {}),
    extractDesign: (target) => ask('get-design-context', target, EXTRACTION_LIMIT_MS),
    screenshot: (target) => ask('get-screenshot', target, EXTRACTION_LIMIT_MS),
  };
}

/** For a development run, whose server at that address holds the plugin's port. */
export function devProxyPluginOps(address: string): PluginOperations {
  // Without a body this is a GET, as for `status`. Any object makes it a POST, even the empty `{}`
  // of `unpair`, which is truthy.
  const request = async (path: string, body?: object) => {
    const response = await fetch(new URL(`/api/figma-plugin/${path}`, address), {
      ...(body && { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) }),
    });
    // A body that isn't JSON, such as an HTML page, becomes `{}`. Then a failed request still
    // reaches the message below, and a successful `status` keeps the disconnected defaults.
    const answer: unknown = await response.json().catch(() => ({}));
    if (response.ok) return answer;
    // The server's own words come first. Without them a status of 502 reads "Figma plugin bridge
    // request failed (502)".
    const reason = isRecord(answer) ? filledText(answer.error) : null;
    throw new Error(reason ?? `Figma plugin bridge request failed (${response.status})`);
  };
  return {
    // A server that knows nothing of plugins answers any address with its page.
    status: async () => ({ ...DISCONNECTED_PLUGIN, ...((await request('status')) as Partial<FigmaPluginStatus>) }),
    // JSON leaves out `asker` where it is undefined.
    respond: (requestId, allow, asker) => request('respond', { requestId, allow, asker }),
    unpair: () => request('unpair', {}),
    extractVariables: async () => (await request('extract-variables', {})) as FigmaVariableMap,
    extractDesign: async (target) => (await request('extract-design', target)) as FigmaDesignContext,
    screenshot: async (target) => (await request('screenshot', target)) as FigmaScreenshotResult,
  };
}
