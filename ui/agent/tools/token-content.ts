/** What a model sends of a layer, as changes of single tokens. */
import type { TokenChange } from '../../../common/tokens/token-changes.ts';
import { getByDotPath, isMetadata, isTokenLeaf, type TokenDocument } from '../../../common/tokens/token-tree.ts';
import { fieldsOf, isRecord, isSameValue } from '../../../common/values/records.ts';
import type { TokenWrite } from './token-writes.ts';

/** Members that a write leaves out stay: others may keep data of their own in a token. The last write of a path counts. */
export function changesOfWrites(writes: readonly TokenWrite[], base: TokenDocument): TokenChange[] {
  const changes = new Map<string, TokenChange>();
  for (const { layer, path, token } of writes) {
    if (!isTokenLeaf(token)) throw new Error(`the token for "${path}" has no $value.`);
    const known = getByDotPath(base, path);
    const before = isTokenLeaf(known) ? known : null;
    const value = { ...(before ?? {}), ...(changes.get(path)?.value ?? {}), ...token };
    changes.set(path, { layer, path, value, before });
  }
  return [...changes.values()];
}

/** What is named becomes so. With `replaces`, the layer loses the tokens that the content leaves out. */
export function changesOfContent(
  layer: string,
  content: TokenDocument,
  base: TokenDocument,
  replaces: boolean,
): TokenChange[] {
  function changesIn(wanted: TokenDocument, known: TokenDocument, prefix: string): TokenChange[] {
    const gone = replaces
      ? Object.keys(known).filter((key) => !Object.hasOwn(wanted, key) && isAddressed(key, known[key]))
      : [];
    return [
      ...gone.map((key) => removal(prefix + key, known[key])),
      ...Object.entries(wanted).flatMap(([key, value]) =>
        changesAt(prefix, key, value, Object.hasOwn(known, key) ? known[key] : null),
      ),
    ];
  }

  function changesAt(prefix: string, key: string, value: unknown, before: unknown): TokenChange[] {
    const path = prefix + key;
    if (isSameValue(value, before)) return [];
    if (isMetadata(key, value ?? before)) return [{ layer, path, value, before }];
    if (!isRecord(value)) throw new Error(`the token for "${path}" has no $value.`);
    if (!isAddressed(key, value)) {
      const other = key.replaceAll('.', '-');
      throw new Error(`the name "${key}" in "${path}" has a dot, which parts names. Write "${other}".`);
    }
    // A group in the place of a token, or the other way round.
    if (replaces && before !== null && isTokenLeaf(value) !== isTokenLeaf(before)) {
      return [removal(path, before), ...changesAt(prefix, key, value, null)];
    }
    const known = fieldsOf(before);
    if (!isTokenLeaf(value)) return changesIn(value, known, `${path}.`);
    const token = replaces ? value : { ...known, ...value };
    return isSameValue(token, before) ? [] : [{ layer, path, value: token, before }];
  }

  const removal = (path: string, before: unknown) => ({ layer, path, value: null, before });
  return changesIn(content, base, '');
}

/** What groups say of themselves is no token, and no path leads to a name with a dot. */
function isAddressed(key: string, value: unknown): boolean {
  return !isMetadata(key, value) && !key.includes('.');
}
