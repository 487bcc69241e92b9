import { isRecord, isSameValue } from '../../../common/values/records.ts';
import { parseJson } from '../../files/json-file.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { toDtcg } from '../../tokens/older-form.ts';
import type { SyncIndex } from '../sync-state.ts';
import { sharedTokens } from './document-changes.ts';
import { TokenCopies } from './token-copies.ts';
import { findTokenPlaces } from './token-scopes.ts';

/** How many tokens were edited since the last pass, and are now as another text of their file has them. */
export async function countTokensAsIn(
  projectRoot: string,
  index: SyncIndex,
  readText: (file: string) => Promise<string | null>,
): Promise<number> {
  let count = 0;
  for await (const { path, edits } of editedDocuments(projectRoot, index)) {
    const tokens = tokensIn(await readText(portableRelative(projectRoot, path)));
    count += edits.filter((edit) => isSameValue(tokens.get(edit.path) ?? null, edit.value)).length;
  }
  return count;
}

export async function hasEditedTokens(projectRoot: string, index: SyncIndex): Promise<boolean> {
  for await (const _ of editedDocuments(projectRoot, index)) return true;
  return false;
}

async function* editedDocuments(projectRoot: string, index: SyncIndex) {
  const copies = new TokenCopies(index, () => 0);
  for (const place of (await findTokenPlaces(projectRoot)).listed) {
    const copy = copies.of(place);
    copy.place = place;
    if (!copy.placeholders || (await copy.isUntouched())) continue;
    await copy.read();
    const edits = copy.edits();
    if (edits.length > 0) yield { path: place.path, edits };
  }
}

function tokensIn(text: string | null): ReturnType<typeof sharedTokens> {
  try {
    const document = parseJson(text ?? '{}');
    return sharedTokens(isRecord(document) ? toDtcg(document) : {});
  } catch {
    return new Map();
  }
}
