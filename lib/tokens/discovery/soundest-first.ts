import type { TokenTreeCandidate } from '../../../common/token-import.ts';
import type { TokenTreeScan } from './scan-token-trees.ts';
import { danglingReferences, readTreeDocuments } from './tree-documents.ts';
import { findWholeTree } from './whole-tree.ts';

/** A tree that would open empty, or whose build would fail, is no good first choice, however many documents it holds. */
export async function soundestFirst(
  root: string,
  scan: TokenTreeScan,
  candidates: TokenTreeCandidate[],
  builtInDir: string | null,
): Promise<TokenTreeCandidate[]> {
  const faults = new Map(
    await Promise.all(candidates.map(async (candidate) => [candidate, await faultOf(root, candidate)] as const)),
  );
  const [best] = candidates;
  if (!best) return [];
  const isPart = faults.get(best) === BROKEN_REFERENCES || hasNoBrands(best, scan);
  const whole = isPart ? await findWholeTree(root, scan, best.dir, builtInDir) : null;
  const others = candidates.filter(({ dir, shape }) => dir !== whole?.dir || shape !== whole.shape);
  return [...(whole ? [whole] : []), ...others.sort((a, b) => (faults.get(a) ?? 0) - (faults.get(b) ?? 0))];
}

const BROKEN_REFERENCES = 1;
const NO_TOKENS = 2;

async function faultOf(root: string, candidate: TokenTreeCandidate): Promise<number> {
  // What a resolver document leaves out is known only once it is followed.
  if (candidate.hasResolver) return 0;
  const documents = await readTreeDocuments(root, candidate);
  if (documents.every(({ paths }) => paths.size === 0)) return NO_TOKENS;
  return danglingReferences(documents).length > 0 ? BROKEN_REFERENCES : 0;
}

/** Folders without one file name in common hold kinds of tokens and not brands. */
function hasNoBrands({ dir, brands, layerFiles }: TokenTreeCandidate, scan: TokenTreeScan): boolean {
  const folders = brands.map((brand) => scan.directories.find((one) => one.dir === (dir ? `${dir}/${brand}` : brand)));
  const files = folders.flatMap((folder) => folder?.tokenDocs ?? []);
  return brands.length > 1 && files.length === layerFiles.length;
}
