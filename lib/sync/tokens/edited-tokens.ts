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
  const copies = new TokenCopies(index, () => 0);
  let count = 0;
  for (const place of (await findTokenPlaces(projectRoot)).listed) {
    const copy = copies.of(place);
    copy.place = place;
    if (!copy.placeholders || (await copy.isUntouched())) continue;
    await copy.read();
    const edits = copy.edits();
    if (edits.length === 0) continue;
    const tokens = tokensIn(await readText(portableRelative(projectRoot, place.path)));
    count += edits.filter(({ path, value }) => isSameValue(tokens.get(path) ?? null, value)).length;
  }
  return count;
}

function tokensIn(text: string | null): ReturnType<typeof sharedTokens> {
  try {
    const document = parseJson(text ?? '{}');
    return sharedTokens(isRecord(document) ? toDtcg(document) : {});
  } catch {
    return new Map();
  }
}
