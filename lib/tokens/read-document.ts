import type { TokenFiles } from '../../common/tokens/token-files.ts';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import type { TokenDocument } from '../../common/tokens/token-tree.ts';
import { isRecord } from '../../common/values/records.ts';
import { readTextFile } from '../files/atomic-file.ts';
import { parseJson, readJsonLeniently } from '../files/json-file.ts';
import { layerHasModes, layerIds, modeFilePath, overlayModes, tokenFilePath } from '../layout/token-paths.ts';
import { toDtcg } from './older-form.ts';

/** What git writes above the first of two versions. */
const CONFLICT = /^<{7} /m;

/** Null only for a missing document: what is read here gets edited and written back. `what` names it in errors. */
export async function readTokenDocument(path: string, what: string): Promise<TokenDocument | null> {
  const text = await readTextFile(path);
  if (text === null) return null;
  const invalid = (reason: string) => new Error(`${what} at ${path} is not valid JSON: ${reason}`);
  let document: unknown;
  try {
    document = parseJson(text);
  } catch (error) {
    throw invalid(CONFLICT.test(text) ? 'two versions of it are waiting to be merged.' : (error as Error).message);
  }
  if (!isRecord(document)) throw invalid('it holds no tree of tokens.');
  return toDtcg(document);
}

/** A missing document is an empty one. */
async function readDocument(path: string | null, what: string): Promise<TokenDocument> {
  return (path && (await readTokenDocument(path, what))) || {};
}

/** Every layer and mode overlay of a brand. One that can't be read fails it. */
export async function readBrandDocuments(
  layout: TokenLayout,
  brand: string,
): Promise<Pick<TokenFiles, 'layers' | 'overlays'>> {
  const layers = await readEach(layerIds(layout), (id) =>
    readDocument(tokenFilePath(layout, brand, id), `Token layer "${id}"`),
  );
  const varied = layerIds(layout).filter((id) => layerHasModes(layout, id));
  const overlays = await readEach(overlayModes(layout), (mode) =>
    readEach(varied, (id) =>
      readDocument(modeFilePath(layout, brand, id, mode), `Token overlay "${id}" for mode "${mode}"`),
    ),
  );
  return { layers, overlays: layout.modes ? overlays : undefined };
}

async function readEach<Value>(
  names: string[],
  read: (name: string) => Promise<Value>,
): Promise<Record<string, Value>> {
  return Object.fromEntries(await Promise.all(names.map(async (name) => [name, await read(name)] as const)));
}

/** Null also for a document that can't be read. */
export async function readTokenDocumentLeniently(path: string): Promise<TokenDocument | null> {
  const document = await readJsonLeniently(path);
  return isRecord(document) ? toDtcg(document) : null;
}

/** Whether a library's own token build would read the same from the file. */
export async function isDtcgDocument(path: string): Promise<boolean> {
  const document = await readJsonLeniently(path);
  return !isRecord(document) || toDtcg(document) === document;
}
