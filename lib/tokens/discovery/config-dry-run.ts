import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  DryRunLayerReport,
  ProposedConfig,
  TokenConfigDryRun,
  TokenSample,
} from '../../../common/tokens/token-import.ts';
import type { TokenLayer, TokenLayout } from '../../../common/tokens/token-layout.ts';
import { shownPath } from '../../../common/tokens/token-tree.ts';
import { isRecord } from '../../../common/values/records.ts';
import { parseJson } from '../../files/json-file.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { CORVALEN_CONFIG_FILENAME } from '../../layout/corvalen-config.ts';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { layoutOfBrand, modeFilePath, overlayModes, tokenFilePath } from '../../layout/token-paths.ts';
import type { ImportedToken } from './imported-tokens.ts';
import { type FoundDocument, leftOutOf } from './left-out.ts';
import { contentOf, danglingReferences, tokenSetsOf, tokensOf } from './tree-documents.ts';

/** Reads a project as it would read with a proposed config. Never fails and writes nothing. */
export async function dryRunConfig(
  root: string,
  config: ProposedConfig,
  brands: string[],
  found: FoundDocument[],
): Promise<TokenConfigDryRun> {
  const layout = resolveTokenLayout(root, { ...config }, { configPath: join(root, CORVALEN_CONFIG_FILENAME) });
  const shown = layout.fixedBrands ?? (brands.length > 0 ? brands : [layout.preferredBrand]);
  const brandRead = shown.find((brand) => brand === layout.preferredBrand) ?? shown[0] ?? layout.preferredBrand;
  const documents = await Promise.all(
    layoutOfBrand(layout, brandRead).layers.map((layer) => tryLayer(layout, layer, brandRead)),
  );
  const layers = documents.map(({ report }) => report);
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
    notes: [...layout.notes, ...documents.flatMap(({ note }) => note ?? [])],
    tokensRead: layers.reduce((sum, layer) => sum + layer.tokenCount, 0),
    danglingReferences: danglingReferences(documents.map(({ tokens }) => contentOf(tokens))),
    leftOut: leftOutOf(found, new Set(documentPaths(layout, shown).map(relative))),
  };
}

interface TriedLayer {
  report: DryRunLayerReport;
  tokens: ImportedToken[];
  note?: string;
}

async function tryLayer(layout: TokenLayout, layer: TokenLayer, brand: string): Promise<TriedLayer> {
  const { id, label, shared } = layer;
  const path = documentPath(layout, layer, brand);
  const report = { id, label, shared, file: layer.file, exists: false, tokenCount: 0, sample: null };
  const failed = (error: string, exists = false) => ({ report: { ...report, exists, error }, tokens: [] });
  if (path instanceof Error) return failed(path.message);

  report.file = portableRelative(layout.projectRoot, path);
  let text: string;
  try {
    text = await readFile(path, 'utf8');
  } catch {
    return failed('Not found.');
  }
  try {
    const document = parseJson(text);
    const sample = sampleFromDocument(document);
    if (!sample.sample) return failed('Read, but it contains no tokens.', true);
    const note = noteOnTokenSets(document, report.file);
    return { report: { ...report, exists: true, ...sample, error: null }, tokens: tokensOf(document), note };
  } catch (error) {
    return failed(`Not valid JSON: ${(error as Error).message}`, true);
  }
}

/** A design tool's export of all its sets: their names begin the paths, but no reference. */
function noteOnTokenSets(document: unknown, file: string): string | undefined {
  const sets = tokenSetsOf(document);
  if (sets.length < 2) return undefined;
  return `${file} holds ${sets.length} token sets of a design tool. Export each set to a document of its own, or their references lead nowhere.`;
}

/** Every document that the layout reads for any of the brands. */
function documentPaths(layout: TokenLayout, brands: string[]): string[] {
  const paths = brands.flatMap((brand) =>
    layout.layers.flatMap((layer) => [
      documentPath(layout, layer, brand),
      ...overlayModes(layout).map((mode) => modeFilePath(layout, brand, layer.id, mode)),
    ]),
  );
  return paths.filter((path) => typeof path === 'string');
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
  const tokens = tokensOf(document);
  const [first] = tokens;
  return {
    tokenCount: tokens.length,
    sample: first ? { path: shownPath(first.path), value: displayValue(first.value) } : null,
  };
}

export function displayValue(value: unknown): string {
  if (typeof value !== 'object' || value === null) return String(value);
  if (isRecord(value) && typeof value.hex === 'string') return value.hex;
  const text = JSON.stringify(value);
  return text.length > 60 ? `${text.slice(0, 57)}…` : text;
}
