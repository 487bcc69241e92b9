/*
 * Tries a proposed config on the files at hand: the config becomes a layout, one brand is picked,
 * and that brand's layers are read side by side. A layer's outcome comes back as data, whether it
 * was read or not, so a report can show good and bad layers together. Token counts and dangling
 * references come from the one brand read, while the count of documents found and the list of
 * those left out span the shown brands. Places come from one helper that returns an error instead
 * of throwing it, and its callers have to tell the two apart.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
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
import { overlayLayers, syncDocumentPath, syncLayerIds } from '../../layout/sync-documents.ts';
import { resolveTokenLayout } from '../../layout/token-layout.ts';
import { layerIds, layoutOfBrand } from '../../layout/token-paths.ts';
import { type ReadToken, tokensOf } from '../older-form.ts';
import { type FoundDocument, leftOutOf } from './left-out.ts';
import { contentOf, danglingReferences, tokenSetsOf } from './tree-documents.ts';

/** Reads a project as it would read with a proposed config. Never fails and writes nothing. */
export async function dryRunConfig(
  root: string,
  config: ProposedConfig,
  brands: string[],
  found: FoundDocument[],
): Promise<TokenConfigDryRun> {
  const layout = resolveTokenLayout(root, { ...config });
  // Brands that the layout fixes win over those passed in. With neither, the preferred brand
  // stands alone.
  const shown = layout.fixedBrands ?? (brands.length > 0 ? brands : [layout.preferredBrand]);
  // The preferred brand is read if it is shown, otherwise the first one shown: for brands dark and
  // light with another preferred, that is dark. The last fallback covers an empty list of fixed
  // brands.
  const brandRead = shown.find((brand) => brand === layout.preferredBrand) ?? shown[0] ?? layout.preferredBrand;
  // Promise.all keeps the order of the layers, whichever file is read first. It would reject as a
  // whole on one rejection, which is why tryLayer turns read and parse errors into reports.
  const documents = await Promise.all(
    layoutOfBrand(layout, brandRead).layers.map((layer) => tryLayer(layout, layer, brandRead)),
  );
  const layers = documents.map(({ report }) => report);
  const relative = (path: string) => portableRelative(layout.projectRoot, path);
  // Places that are errors drop out here. An empty place stays, but existsSync is false for it, so
  // it doesn't count as found.
  const placesOf = (brand: string, ids: string[]) =>
    ids.map((id) => placeOf(layout, brand, id)).filter((place) => typeof place === 'string');
  // Overlay layers aren't read here; only their places are worked out, for the errors. Several can
  // fail with the same message, so the notes take the messages through a Set.
  const astray = overlayLayers(layout)
    .map(({ id }) => placeOf(layout, brandRead, id))
    .filter((place) => place instanceof Error);
  return {
    layers,
    brands: shown.map((name) => ({
      name,
      documentsFound: placesOf(name, layerIds(layout)).filter((path) => existsSync(path)).length,
      isDefault: name === layout.defaultBrand,
    })),
    defaultBrand: layout.defaultBrand,
    baseDir: relative(layout.baseDir) || '.',
    resolverPath: layout.resolverPath && relative(layout.resolverPath),
    requiresStaging: layout.requiresStaging,
    hostOwned: layout.hostOwned,
    brandsManifestPath: relative(layout.brandsManifestPath),
    cssPrefix: layout.cssPrefix,
    notes: [
      ...layout.notes,
      ...documents.flatMap(({ note }) => note ?? []),
      ...new Set(astray.map(({ message }) => message)),
    ],
    tokensRead: layers.reduce((sum, layer) => sum + layer.tokenCount, 0),
    danglingReferences: danglingReferences(documents.map(({ tokens }) => contentOf(tokens))),
    leftOut: leftOutOf(found, new Set(shown.flatMap((brand) => placesOf(brand, syncLayerIds(layout))).map(relative))),
  };
}

/**
 * The report is handed on to the caller, while the tokens serve only to look for dangling
 * references across the layers. A failed layer has an empty list.
 */
interface TriedLayer {
  report: DryRunLayerReport;
  tokens: ReadToken[];
  note?: string;
}

/**
 * Goes from place to text to tokens and stops at the first step that fails, with an error that
 * names that step. A file that could be read counts as existing even if its content is of no use.
 */
async function tryLayer(layout: TokenLayout, layer: TokenLayer, brand: string): Promise<TriedLayer> {
  const { id, label, shared } = layer;
  const path = placeOf(layout, brand, id);
  // Until a place is known, the file is the one that the layer itself names. A failure to find the
  // place is reported under that name.
  const report = { id, label, shared, file: layer.file, exists: false, tokenCount: 0, sample: null };
  // Spreads the report when called, not when defined, so failures after the file is set carry the
  // path relative to the project.
  const failed = (error: string, exists = false) => ({ report: { ...report, exists, error }, tokens: [] });
  if (path instanceof Error) return failed(path.message);

  report.file = portableRelative(layout.projectRoot, path);
  let text: string;
  try {
    text = await readFile(path, 'utf8');
  } catch {
    // An empty path from placeOf also ends here, because readFile rejects it.
    return failed('Not found.');
  }
  try {
    const document = parseJson(text);
    const sample = sampleFromDocument(document);
    // No sample means no tokens at all, since sampleFromDocument takes the first one.
    if (!sample.sample) return failed('Read, but it contains no tokens.', true);
    const note = noteOnTokenSets(document, report.file);
    // The sample's count and value have to be spread after the report, or its initial 0 and null
    // would win.
    return { report: { ...report, exists: true, ...sample, error: null }, tokens: tokensOf(document), note };
  } catch (error) {
    return failed(`Not valid JSON: ${(error as Error).message}`, true);
  }
}

/** A design tool's export of all its sets: their names begin the paths, but no reference. */
function noteOnTokenSets(document: unknown, file: string): string | undefined {
  const sets = tokenSetsOf(document);
  // A single set gets no note; the warning starts at two.
  if (sets.length < 2) return undefined;
  return `${file} holds ${sets.length} token sets of a design tool. Export each set to a document of its own, or their references lead nowhere.`;
}

/** A document's place, or why it has none: a resolver may name files outside the project. */
function placeOf(layout: TokenLayout, brand: string, id: string): string | Error {
  try {
    // A missing path becomes an empty string, which leaves callers two cases only: a string or an
    // Error.
    return syncDocumentPath(layout, brand, id) ?? '';
  } catch (error) {
    return error as Error;
  }
}

function sampleFromDocument(document: unknown): { tokenCount: number; sample: TokenSample | null } {
  const tokens = tokensOf(document);
  const [first] = tokens;
  return {
    tokenCount: tokens.length,
    sample: first ? { path: shownPath(first.path), value: displayValue(first.value) } : null,
  };
}

/**
 * Shortens a value for display. A color such as one with hex #ff0000 shows as that hex, and other
 * objects as JSON.
 */
function displayValue(value: unknown): string {
  // typeof null is 'object', so null needs its own test to come out as "null".
  if (typeof value !== 'object' || value === null) return String(value);
  if (isRecord(value) && typeof value.hex === 'string') return value.hex;
  const text = JSON.stringify(value);
  // Text of 60 characters stays whole; 61 are cut to 57 and the ellipsis, 58 in all.
  return text.length > 60 ? `${text.slice(0, 57)}…` : text;
}
