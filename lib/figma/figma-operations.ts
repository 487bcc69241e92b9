/*
 * Answers the operations of the Figma contract by way of the plugin or the account. Reading a
 * design, its variables or a screenshot first settles on one of the two in `routeFor`; what only
 * the account can do is built by `accountOnly`, which demands a connected account and passes
 * changes through the user's consent. Pairing and signing in go straight to their side. Nothing is
 * remembered between calls: preference and connections are looked up for each request that depends
 * on them.
 */
import type { figma, Target } from '../../common/contract/figma.ts';
import type { Handlers } from '../../common/contract/operation.ts';
import {
  DISCONNECTED_PLUGIN,
  type FigmaAuthStatus,
  type FigmaColor,
  type FigmaDesignContext,
} from '../../common/extensions/figma.ts';
import { readSettings } from '../settings/settings-store.ts';
import { normalizeProviderPreference, resolveExtractionRoute } from './extraction-route.ts';
import type { FigmaAccount } from './figma-account.ts';
import {
  CLIENT_CODE,
  parseFigmaUrl,
  targetNodeId,
  urlForNode,
  validateFigmaUrl,
  validateNodeId,
} from './figma-link.ts';
import { FIGMA_PLUGIN_BRIDGE_PORT } from './plugin-bridge.ts';
import type { PluginOperations } from './plugin-operations.ts';
import { inFigmaFile, inNewFigmaFile } from './write-consent.ts';

const CODE_CONNECT = 'Code Connect';

/**
 * Read again at each use, so a changed setting counts from the next request on.
 */
const preference = async () => normalizeProviderPreference((await readSettings()).figmaProvider);
/**
 * For tools that work on a whole file: the link's node is left out, whereas spreading
 * `parseFigmaUrl` sends it along.
 */
const fileOf = (url: string) => ({ fileKey: parseFigmaUrl(url).fileKey });

/** Every operation on Figma, whichever way into it is open. */
export function figmaOperations(plugin: PluginOperations, account: FigmaAccount): Handlers<typeof figma> {
  const routeFor = async ({ url, nodeId }: Target) => {
    // Both checks come before any lookup, so a malformed link or node fails the same way whatever
    // is connected. A missing or empty link passes.
    validateFigmaUrl(url);
    validateNodeId(nodeId);
    // The two lookups are handed over as functions, to be called when the route needs them. They
    // lose their object on the way, so an implementation must not rely on `this`.
    const ways = { preference: await preference(), pluginStatus: plugin.status, hasAccount: account.isConnected };
    return resolveExtractionRoute(ways, url);
  };
  /** The account's way is only taken with a link. */
  const linkOf = ({ url = '', nodeId }: Target) => urlForNode(url, nodeId);

  // A request that is ready but not sent; the consent step decides whether it is ever called.
  type Send = () => Promise<{ result: string }>;
  /** `label` is what a refusal calls it. */
  const accountOnly =
    <Call extends unknown[]>(
      label: string,
      tool: string,
      input: (...call: Call) => object,
      allow?: (send: Send, ...call: NoInfer<Call>) => ReturnType<Send>,
    ) =>
    async (...call: Call) => {
      // Comes before `allow`, so the user isn't asked to permit something that can't be done
      // without an account.
      await requireMcp(account, label);
      // `input` runs only inside `send`, so for a change the arguments are built after consent.
      // `NoInfer` above makes `input` alone fix their types.
      const send = async () => ({ result: await account.ask(tool, input(...call)) });
      return allow ? allow(send, ...call) : send();
    };
  // The plugin is passed along because the question can then call the open file by its name
  // instead of its link.
  const inFile = (send: Send, request: Parameters<typeof inFigmaFile>[1]) => inFigmaFile(plugin, request, send);

  return {
    figmaAuthStatus: () => figmaAuthStatus(plugin, account),
    startFigmaAuth: () => account.connect(),
    revokeFigmaAuth: () => account.disconnect(),
    // The status is read after the answer has taken effect, so the caller sees the new pairing. If
    // the request is no longer pending, the error passes through and no status is returned.
    figmaPluginRespond: async ({ requestId, allow, asker }) => {
      await plugin.respond(requestId, allow, asker);
      return plugin.status();
    },
    figmaPluginUnpair: async () => {
      await plugin.unpair();
      return plugin.status();
    },

    extractFigmaDesign: async (target) => {
      if ((await routeFor(target)) === 'mcp') return account.extractDesign(linkOf(target));
      // The design doesn't say which file it came from, so the status is fetched beside it for the
      // key; if either fails, the whole extraction fails.
      const [design, { fileKey }] = await Promise.all([
        plugin.extractDesign(targetNodeId(target.url, target.nodeId)),
        plugin.status(),
      ]);
      const openFile = fileKey ? `https://www.figma.com/design/${fileKey}/` : 'figma://current-file';
      // `||` rather than `??`, so an empty link also gives way to the open file's address.
      return { ...inLowerCase(design), url: target.url || openFile };
    },
    // The plugin's way takes no node: a given one is checked by `routeFor` but does not narrow the
    // variables.
    extractFigmaVariables: async (target) =>
      (await routeFor(target)) === 'mcp' ? account.extractVariables(linkOf(target)) : plugin.extractVariables(),
    figmaScreenshot: async (target) =>
      (await routeFor(target)) === 'mcp'
        ? account.screenshot(linkOf(target))
        : plugin.screenshot(targetNodeId(target.url, target.nodeId)),

    figmaSearchDesignSystem: accountOnly('Design system search', 'search_design_system', ({ query }) => ({ query })),
    figmaGetCodeConnectMap: accountOnly(CODE_CONNECT, 'get_code_connect_map', ({ url }) => ({
      ...parseFigmaUrl(url),
      ...CLIENT_CODE,
    })),
    figmaAddCodeConnectMap: accountOnly(
      CODE_CONNECT,
      'add_code_connect_map',
      ({ url, componentPath, componentName }) => ({
        ...parseFigmaUrl(url),
        componentPath,
        componentName,
        ...CLIENT_CODE,
      }),
      inFile,
    ),
    figmaGetCodeConnectSuggestions: accountOnly(CODE_CONNECT, 'get_code_connect_suggestions', ({ url }) => ({
      ...fileOf(url),
      ...CLIENT_CODE,
    })),
    figmaSendCodeConnectMappings: accountOnly(
      CODE_CONNECT,
      'send_code_connect_mappings',
      ({ url, mappings }) => ({ ...fileOf(url), mappings }),
      inFile,
    ),
    figmaCreateDesignSystemRules: accountOnly(
      'Design system rules generation',
      'create_design_system_rules',
      ({ url, outputPath }) => ({ ...fileOf(url), outputPath, ...CLIENT_CODE }),
    ),
    figmaUseFigma: accountOnly(
      'Running code in Figma',
      'use_figma',
      ({ fileKey, code }) => ({ fileKey, code }),
      inFile,
    ),
    figmaGenerateDesign: accountOnly(
      'Design generation',
      'generate_figma_design',
      ({ url, html }) => ({ ...fileOf(url), html }),
      inFile,
    ),
    figmaCreateNewFile: accountOnly(
      'Creating Figma files',
      'create_new_file',
      ({ name, type = 'design' }) => ({ name, type }),
      (send, request) => inNewFigmaFile(request, send),
    ),
    figmaWhoami: accountOnly('Figma account lookup', 'whoami', () => ({})),
  };
}

async function figmaAuthStatus(plugin: PluginOperations, account: FigmaAccount): Promise<FigmaAuthStatus> {
  // A plugin that can't be reached is reported as disconnected instead of failing the whole
  // status; an error from the settings or the account still rejects.
  const [provider, open, available] = await Promise.all([
    preference(),
    plugin.status().catch(() => DISCONNECTED_PLUGIN),
    account.isAvailable(),
  ]);
  const mcp = { available, connected: available && (await account.isConnected()) };
  // The order decides under 'auto': with both connected, the plugin wins. A preference for one
  // side turns the other's entry into `false`.
  const ways = [
    open.connected && provider !== 'mcp' && ('plugin' as const),
    mcp.connected && provider !== 'plugin' && ('mcp' as const),
  ];
  // With both connected, 'auto' gives 'plugin' and 'mcp' gives 'mcp'; 'off', or two `false`
  // entries, give null.
  const active = (provider !== 'off' && ways.find((way) => way !== false)) || null;
  return {
    connected: active !== null,
    provider,
    active,
    mcp,
    plugin: { ...open, port: FIGMA_PLUGIN_BRIDGE_PORT },
  };
}

/**
 * `isAvailable` is asked only after the connection is found missing, to tell a user who can sign
 * in from one who can't.
 */
async function requireMcp(account: FigmaAccount, label: string): Promise<void> {
  if (await account.isConnected()) return;
  throw new Error(
    (await account.isAvailable())
      ? `${label} requires a connected Figma account. Connect Figma in Settings first.`
      : `${label} requires a Figma account connection, which is not available in this build. It is not yet supported by the Corvalen Figma plugin.`,
  );
}

/** Tokens are compared with these colours. */
function inLowerCase(design: FigmaDesignContext): FigmaDesignContext {
  // Makes copies, so the plugin's own design stays as it was; '#0A5CD6' becomes '#0a5cd6'.
  const lower = (color: FigmaColor) => ({ ...color, hex: color.hex.toLowerCase() });
  return {
    ...design,
    colors: design.colors.map(lower),
    shadows: design.shadows.map((shadow) => ({ ...shadow, color: lower(shadow.color) })),
  };
}
