import type { TokenDocument } from '../../common/tokens/token-tree.ts';
import { isRecord } from '../../common/values/records.ts';
import { readTextFile } from '../files/atomic-file.ts';
import { parseJson, readJsonLeniently } from '../files/json-file.ts';
import { toDtcg } from './older-form.ts';

/** Null only for a missing document: what is read here gets edited and written back. `what` names it in errors. */
export async function readTokenDocument(path: string, what: string): Promise<TokenDocument | null> {
  const text = await readTextFile(path);
  if (text === null) return null;
  const invalid = (reason: string) => new Error(`${what} at ${path} is not valid JSON: ${reason}`);
  let document: unknown;
  try {
    document = parseJson(text);
  } catch (error) {
    throw invalid((error as Error).message);
  }
  if (!isRecord(document)) throw invalid('it holds no tree of tokens.');
  return toDtcg(document);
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
