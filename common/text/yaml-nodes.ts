/** Parts of YAML documents, with the comments that people have put beside them. */
import { type Document, isDocument, isMap, isNode, isSeq, type Node } from 'yaml';
import { isSameValue } from '../values/records.ts';

/** Puts a value into its place. Entries of a list that say what they said keep their comments. */
export function setValue(document: Document, path: readonly (string | number)[], value: unknown): void {
  const node = document.createNode(value);
  const old = document.getIn(path, true);
  if (!isSeq(node) || !isSeq(old)) {
    document.setIn(path, node);
    return;
  }
  const known = old.items.map((item) => [item, plain(item, document)] as const);
  old.items = node.items.map(
    (item, at) => known.find(([, said]) => isSameValue(said, (value as unknown[])[at]))?.[0] ?? item,
  );
}

/** The same thing in three texts: two that were made from the first one. */
interface Versions<Thing> {
  before: Thing;
  after: Thing;
  now: Thing;
}

/** Has `now` say what comments `after` changes. Where both have changed one, `onClash` hears what it said. */
export function takeComments(documents: Versions<Document>, onClash: (comment: string) => void): void {
  const take = ({ before, after, now }: Versions<unknown>): void => {
    if (!canHaveComments(after) || !canHaveComments(now)) return;
    for (const place of ['commentBefore', 'comment'] as const) {
      const [was, wanted, is] = [before, after, now].map((one) => (canHaveComments(one) && one[place]) || null);
      if (wanted === was || wanted === is) continue;
      if (is !== was && wanted === null) continue;
      if (is && is !== was) onClash(is);
      now[place] = wanted;
    }
    const [former, own] = [partsOf(before, documents.before), partsOf(now, documents.now)];
    for (const [name, parts] of partsOf(after, documents.after)) {
      for (const [index, part] of parts.entries()) {
        take({ before: former.get(name)?.[index], after: part, now: own.get(name)?.[index] });
      }
    }
  };
  take(documents);
}

const canHaveComments = (one: unknown): one is Document | Node => isNode(one) || isDocument(one);

/** What else can have comments, by the key of a mapping's entry and by what an entry of a list says. */
function partsOf(node: unknown, document: Document): Map<string, unknown[]> {
  if (isDocument(node)) return new Map([['', [node.contents]]]);
  if (isSeq(node)) return new Map(node.items.map((item) => [JSON.stringify(plain(item, document)), [item]]));
  if (!isMap(node)) return new Map();
  return new Map(
    node.items.map((entry) => {
      // One that was only just added has a bare text.
      if (!isNode(entry.key)) entry.key = document.createNode(entry.key);
      return [String(plain(entry.key, document)), [entry.key, entry.value]];
    }),
  );
}

function plain(node: unknown, document: Document): unknown {
  return isNode(node) ? node.toJS(document) : node;
}
