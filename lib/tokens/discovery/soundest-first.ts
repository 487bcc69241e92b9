import type { TokenTreeCandidate } from '../../../common/tokens/token-import.ts';
import { childPath, type TokenTreeScan } from './scan-token-trees.ts';
import { danglingReferences, type ReadTree, readTreeDocuments } from './tree-documents.ts';
import { findWholeTree } from './whole-tree.ts';

/** A tree that would open empty, or whose build would fail, is no good first choice, however many documents it holds. */
export async function soundestFirst(
  root: string,
  scan: TokenTreeScan,
  candidates: TokenTreeCandidate[],
  builtInDir: string | null,
): Promise<ReadTree[]> {
  const trees = await Promise.all(
    candidates.map(async (candidate, rank) => {
      const part = { candidate, documents: await readTreeDocuments(root, candidate) };
      const fault = faultOf(part);
      // A folder that needs others is no choice by itself. The first one is whole also where it could do without.
      const isPart = rank === 0 || fault === BROKEN_REFERENCES;
      const whole = isPart ? await wholeAround(root, part, scan, builtInDir) : null;
      return whole ? { ...whole, fault: 0 } : { ...part, fault };
    }),
  );
  const isSame = ({ candidate: one }: ReadTree, { candidate: other }: ReadTree) =>
    one.dir === other.dir && one.shape === other.shape;
  return trees
    .filter((tree, index) => trees.findIndex((one) => isSame(one, tree)) === index)
    .sort((one, other) => one.fault - other.fault);
}

/** Null also for a system of several brands: a flat tree would mix them. */
async function wholeAround(root: string, part: ReadTree, scan: TokenTreeScan, builtInDir: string | null) {
  const { candidate, documents } = part;
  if (candidate.hasResolver) return null;
  // Read as one brand, most of such a tree would be missing.
  if (await hasNoBrands(root, candidate, scan))
    return findWholeTree(root, scan, { candidate, documents: [] }, builtInDir);
  const isSystem = candidate.brands.length > 1 && danglingReferences(documents).length === 0;
  return isSystem ? null : findWholeTree(root, scan, part, builtInDir);
}

const BROKEN_REFERENCES = 1;
const NO_TOKENS = 2;

function faultOf({ candidate, documents }: ReadTree): number {
  // What a resolver document leaves out is known only once it is followed.
  if (candidate.hasResolver) return 0;
  if (documents.every(({ paths }) => paths.size === 0)) return NO_TOKENS;
  return danglingReferences(documents).length > 0 ? BROKEN_REFERENCES : 0;
}

/** Folders without one file name in common, or without one token, hold kinds of tokens and not brands. */
async function hasNoBrands(root: string, { dir, brands, layerFiles }: TokenTreeCandidate, scan: TokenTreeScan) {
  if (brands.length < 2) return false;
  const folders = brands.map((brand) => childPath(dir, brand));
  const files = scan.directories.filter((one) => folders.includes(one.dir)).flatMap(({ tokenDocs }) => tokenDocs);
  if (files.length === layerFiles.length) return true;
  const tokens = await Promise.all(
    folders.map(async (folder) => {
      const documents = await readTreeDocuments(root, { dir: folder, shape: 'flat', brands: [], layerFiles });
      return [...new Set(documents.flatMap(({ paths }) => [...paths]))];
    }),
  );
  return tokens.every(({ length }) => length > 0) && new Set(tokens.flat()).size === tokens.flat().length;
}
