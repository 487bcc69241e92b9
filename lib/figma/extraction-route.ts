import {
  DISCONNECTED_PLUGIN,
  FIGMA_PROVIDERS,
  type FigmaPluginStatus,
  type FigmaProvider,
} from '../../common/extensions/figma.ts';
import { safeParseFigmaUrl } from './figma-link.ts';

/** The two ways into Figma, as the choice between them sees them. */
export interface WaysIntoFigma {
  preference: FigmaProvider;
  pluginStatus: () => Promise<FigmaPluginStatus>;
  /** May have to look for the credentials, which takes a while: asked only where it matters. */
  hasAccount: () => Promise<boolean>;
}

const NOT_CONNECTED =
  'Figma is not connected. Open your file in Figma and run the Corvalen plugin, or connect a Figma account in Settings.';

export function normalizeProviderPreference(value: unknown): FigmaProvider {
  return FIGMA_PROVIDERS.find((provider) => provider === value) ?? 'auto';
}

/** Which way a design, its variables or a picture of it are read; fails with what the user can do. */
export async function resolveExtractionRoute(ways: WaysIntoFigma, url?: string): Promise<'plugin' | 'mcp'> {
  const { preference, hasAccount } = ways;
  if (preference === 'off') throw new Error('Figma integration is turned off in Settings.');
  if (preference === 'mcp') {
    if (!(await hasAccount())) throw new Error('Figma account is not connected. Connect Figma in Settings first.');
    if (!url) throw new Error('A Figma URL is required when using the Figma account connection.');
    return 'mcp';
  }
  const plugin = await ways.pluginStatus().catch(() => DISCONNECTED_PLUGIN);
  const mayUseAccount = preference === 'auto';
  if (plugin.connected) {
    if (!isElsewhere(url, plugin)) return 'plugin';
    if (mayUseAccount && (await hasAccount())) return 'mcp';
    throw new Error(
      `This Figma link points to a different file than the one open in Figma ("${plugin.fileName ?? 'unknown'}"). Open the linked file in Figma with the Corvalen plugin running and try again.`,
    );
  }
  if (!mayUseAccount || !(await hasAccount())) throw new Error(NOT_CONNECTED);
  if (!url) {
    throw new Error(
      'No Figma file is connected via the Corvalen plugin. Provide a Figma URL, or run the Corvalen plugin in your file.',
    );
  }
  return 'mcp';
}

/** Only when both files are known: the plugin isn't told every file's key. */
function isElsewhere(url: string | undefined, { fileKey }: FigmaPluginStatus): boolean {
  const linked = safeParseFigmaUrl(url).fileKey;
  return Boolean(linked && fileKey && linked !== fileKey);
}
