import type { TokenDocument, TokenLeaf } from '../../../common/tokens/token-tree.ts';
import { isRecord, isSameValue } from '../../../common/values/records.ts';
import { parseJson } from '../../files/json-file.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { toDtcg } from '../../tokens/older-form.ts';
import type { LocalCopy } from '../copy.ts';
import { type Difference, sharedTokens } from './document-changes.ts';
import { SharedDocuments } from './shared-documents.ts';
import { findTokenPlaces } from './token-scopes.ts';

/** A token that was edited since the last pass. */
export interface EditedToken {
  /** Of its document, in the project. */
  file: string;
  edit: Difference;
  /** What the sync knew of the token. */
  known: TokenLeaf | null;
}

export async function findEditedTokens(copy: LocalCopy): Promise<EditedToken[]> {
  const documents = new SharedDocuments(copy);
  const found: EditedToken[] = [];
  for (const place of (await findTokenPlaces(copy.projectRoot)).listed) {
    const shared = documents.of(place);
    shared.place = place;
    if (!shared.placeholders || (await shared.isUntouched())) continue;
    await shared.read();
    const file = portableRelative(copy.projectRoot, place.path);
    const known = shared.known.live();
    found.push(...shared.edits().map((edit) => ({ file, edit, known: known.get(edit.path) ?? null })));
  }
  return found;
}

/** Those that are now as another text of their file has them. */
export async function findTokensAsIn(
  edited: EditedToken[],
  readText: (file: string) => Promise<string | null>,
): Promise<EditedToken[]> {
  const found: EditedToken[] = [];
  for (const [file, own] of Map.groupBy(edited, (token) => token.file)) {
    const tokens = tokensIn(await readText(file));
    found.push(...own.filter(({ edit }) => isSameValue(tokens.get(edit.path) ?? null, edit.value)));
  }
  return found;
}

export const tokensIn = (text: string | null) => sharedTokens(documentIn(text) ?? {});

/** Null for a text that can't be read. */
export function documentIn(text: string | null): TokenDocument | null {
  try {
    const document = parseJson(text ?? '{}');
    return isRecord(document) ? toDtcg(document) : null;
  } catch {
    return null;
  }
}
