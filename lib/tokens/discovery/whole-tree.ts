import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { documentsOf, isTokensFolder, type TokenTreeScan } from './scan-token-trees.ts';
import { orderLayerFiles, scoreCandidate } from './tree-candidates.ts';
import { danglingReferences, type ReadTree, readTreeDocuments, type TreeDocument } from './tree-documents.ts';

/** More layers than that are no tree that anyone could edit here. */
const MAX_DOCUMENTS = 300;

/**
 * The share of references that may lead nowhere. A tree with more that lead nowhere is not whole, but with a few its
 * owner has made mistakes.
 */
const MOST_DANGLING = 0.1;

/** Documents of these are there to show or to try something. */
const BESIDE_THE_TREE = /(^|\/)(__\w+__|tests?|fixtures?|examples?|demos?|docs?|stories)\//i;

/**
 * Many systems sort their documents into folders of folders. Such a tree is whole only with all of them: answers the
 * largest one around a part of it that leaves no more references without their token, or null when the part is all.
 */
export async function findWholeTree(
  root: string,
  scan: TokenTreeScan,
  part: ReadTree,
  builtInDir: string | null,
): Promise<ReadTree | null> {
  const all = documentsOf(scan).filter((path) => builtInDir === null || !path.startsWith(`${builtInDir}/`));
  let whole: ReadTree | null = null;
  let best = sizeOf(part.documents);
  for (const top of selfAndParents(part.candidate.dir)) {
    const inside = top === '' ? '' : `${top}/`;
    const files = all
      .filter((path) => path.startsWith(inside))
      .map((path) => path.slice(inside.length))
      .filter((path) => (path !== 'tokens.json' || isTokensFolder(top)) && !BESIDE_THE_TREE.test(path));
    if (files.length > MAX_DOCUMENTS) break;
    const read = await readTreeDocuments(root, {
      dir: top,
      shape: 'flat',
      brands: [],
      layerFiles: orderLayerFiles(files),
    });
    const size = sizeOf(read);
    const isBetter = size.dangling < best.dangling || (size.dangling === best.dangling && size.tokens > best.tokens);
    if (isBetter && files.some((file) => file.includes('/'))) {
      best = size;
      const documents = referredFirst(read);
      const candidate = {
        dir: top,
        shape: 'flat' as const,
        brands: [],
        layerFiles: documents.map(({ file }) => file),
        sharedFiles: [],
        sharedOwner: null,
        hasResolver: false,
        documentCount: files.length,
      };
      whole = { candidate: { ...candidate, score: scoreCandidate(candidate) }, documents };
    }
    // What lies around a package is another system's.
    if (best.dangling === 0 && existsSync(join(root, top, 'package.json'))) break;
  }
  return best.dangling <= best.references * MOST_DANGLING ? whole : null;
}

function sizeOf(documents: TreeDocument[]) {
  return {
    tokens: new Set(documents.flatMap(({ paths }) => [...paths])).size,
    references: new Set(documents.flatMap(({ references }) => [...references])).size,
    dangling: documents.length > 0 ? danglingReferences(documents).length : Number.POSITIVE_INFINITY,
  };
}

/** Names tell little of the cascade in such trees, so that each document follows those that it refers to. */
function referredFirst(documents: TreeDocument[]): TreeDocument[] {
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
  return [...ordered];
}

function selfAndParents(dir: string): string[] {
  const segments = dir.split('/').filter(Boolean);
  return [...segments.map((_, index) => segments.slice(0, segments.length - index).join('/')), ''];
}
