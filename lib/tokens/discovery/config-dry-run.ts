import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../../common/records.ts';
import type {
  DryRunLayerReport,
  ProposedConfig,
  TokenConfigDryRun,
  TokenSample,
} from '../../../common/token-import.ts';
import type { TokenLayer, TokenLayout } from '../../../common/token-layout.ts';
import { flattenTokens, type TokenDocument } from '../../../common/token-tree.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { CORVALEN_CONFIG_FILENAME } from '../../layout/corvalen-config.ts';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { tokenFilePath } from '../../layout/token-paths.ts';
import { collectTokens } from './imported-tokens.ts';

/** Reads a project as it would read with a proposed config. Never fails and writes nothing. */
export async function dryRunConfig(root: string, config: ProposedConfig, brands: string[]): Promise<TokenConfigDryRun> {
  const layout = resolveTokenLayout(root, { ...config }, { configPath: join(root, CORVALEN_CONFIG_FILENAME) });
  const shown = layout.fixedBrands ?? (brands.length > 0 ? brands : [layout.preferredBrand]);
  const brandRead = shown.find((brand) => brand === layout.preferredBrand) ?? shown[0] ?? layout.preferredBrand;
  const layers = await Promise.all(layout.layers.map((layer) => tryLayer(layout, layer, brandRead)));
  const relative = (path: string) => portableRelative(layout.projectRoot, path);
  return {
    layers,
    brands: shown.map((name) => ({
      name,
      documentsFound: layout.layers.filter((layer) => {
        const path = documentPath(layout, layer, name);
        return typeof path === 'string' && existsSync(path);
      }).length,
      isDefault: name === layout.defaultBrand,
    })),
    defaultBrand: layout.defaultBrand,
    baseDir: relative(layout.baseDir) || '.',
    resolverPath: layout.resolverPath && relative(layout.resolverPath),
    requiresStaging: layout.requiresStaging,
    hostOwned: layout.hostOwned,
    brandsManifestPath: relative(layout.brandsManifestPath),
    cssPrefix: layout.cssPrefix,
    notes: layout.notes,
    tokensRead: layers.reduce((sum, layer) => sum + layer.tokenCount, 0),
  };
}

async function tryLayer(layout: TokenLayout, layer: TokenLayer, brand: string): Promise<DryRunLayerReport> {
  const { id, label, shared } = layer;
  const path = documentPath(layout, layer, brand);
  const report = { id, label, shared, file: '', exists: false, tokenCount: 0, sample: null };
  if (path instanceof Error) return { ...report, file: layer.file, error: path.message };

  report.file = portableRelative(layout.projectRoot, path);
  let text: string;
  try {
    text = await readFile(path, 'utf8');
  } catch {
    return { ...report, error: 'Not found.' };
  }
  report.exists = true;
  try {
    const document = JSON.parse(text);
    const error = whyNotEditable(document);
    // Only what the editor will show counts, so that no tree is offered that would open empty.
    const tokenCount = error === null ? flattenTokens(document).length : 0;
    return { ...report, ...sampleFromDocument(document), tokenCount, error };
  } catch (error) {
    return { ...report, error: `Not valid JSON: ${(error as Error).message}` };
  }
}

function whyNotEditable(document: unknown): string | null {
  if (collectTokens(document).length === 0) return 'Read, but it contains no tokens.';
  if (flattenTokens(document as TokenDocument).length > 0) return null;
  return 'Read, but its tokens have a "value" where the editor needs a "$value".';
}

/** The layer's document, or why it has none: a resolver may name files outside the project. */
function documentPath(layout: TokenLayout, layer: TokenLayer, brand: string): string | Error {
  try {
    return tokenFilePath(layout, brand, layer.id) ?? '';
  } catch (error) {
    return error as Error;
  }
}

export function sampleFromDocument(document: unknown): { tokenCount: number; sample: TokenSample | null } {
  const tokens = collectTokens(document);
  const [first] = tokens;
  return { tokenCount: tokens.length, sample: first ? { path: first.path, value: displayValue(first.value) } : null };
}

export function displayValue(value: unknown): string {
  if (typeof value !== 'object' || value === null) return String(value);
  if (isRecord(value) && typeof value.hex === 'string') return value.hex;
  const text = JSON.stringify(value);
  return text.length > 60 ? `${text.slice(0, 57)}…` : text;
}
