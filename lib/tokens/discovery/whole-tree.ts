import type { TokenTreeCandidate } from '../../../common/tokens/token-import.ts';
import { childPath, type TokenTreeScan } from './scan-token-trees.ts';
import { orderLayerFiles, scoreCandidate } from './tree-candidates.ts';
import { danglingReferences, readTreeDocuments, type TreeDocument } from './tree-documents.ts';

/** More layers than that are no tree that anyone could edit here. */
const MAX_DOCUMENTS = 300;

/**
 * Many systems sort their documents into folders of folders. Such a tree is whole only with all of them: answers the
 * one at `dir`, or else around it, whose references all lead to tokens of its own.
 */
export async function findWholeTree(
  root: string,
  scan: TokenTreeScan,
  dir: string,
  builtInDir: string | null,
): Promise<TokenTreeCandidate | null> {
  const documents = scan.directories
    .flatMap((one) => one.tokenDocs.map((name) => childPath(one.dir, name)))
    .filter((path) => builtInDir === null || !path.startsWith(`${builtInDir}/`));
  for (const top of selfAndParents(dir)) {
    const inside = top === '' ? '' : `${top}/`;
    const files = documents.filter((path) => path.startsWith(inside)).map((path) => path.slice(inside.length));
    if (files.length > MAX_DOCUMENTS) return null;
    if (!files.some((file) => file.includes('/'))) continue;
    const tree = { dir: top, shape: 'flat' as const, brands: [], layerFiles: orderLayerFiles(files) };
    const read = await readTreeDocuments(root, tree);
    if (danglingReferences(read).length > 0) continue;
    const candidate = {
      ...tree,
      layerFiles: referredFirst(read),
      sharedFiles: [],
      sharedOwner: null,
      hasResolver: false,
      documentCount: files.length,
    };
    return { ...candidate, score: scoreCandidate(candidate) };
  }
  return null;
}

/** Names tell little of the cascade in such trees, so that each document follows those that it refers to. */
function referredFirst(documents: TreeDocument[]): string[] {
  const owners = new Map<string, TreeDocument[]>();
  for (const document of documents) {
    for (const path of document.paths) owners.set(path, [...(owners.get(path) ?? []), document]);
  }
  const ordered = new Set<TreeDocument>();
  const met = new Set<TreeDocument>();
  const place = (document: TreeDocument) => {
    if (met.has(document)) return;
    met.add(document);
    for (const path of document.references) owners.get(path)?.forEach(place);
    ordered.add(document);
  };
  documents.forEach(place);
  return [...ordered].map(({ file }) => file);
}

function selfAndParents(dir: string): string[] {
  const segments = dir.split('/').filter(Boolean);
  return [...segments.map((_, index) => segments.slice(0, segments.length - index).join('/')), ''];
}
