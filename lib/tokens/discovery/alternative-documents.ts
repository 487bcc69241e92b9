import { join } from 'node:path';
import type { TokenTreeCandidate } from '../../../common/token-import.ts';
import { readJsonLeniently } from '../../files/json-file.ts';
import { collectTokenPaths } from './imported-tokens.ts';
import { TOKEN_FILE_SUFFIX } from './scan-token-trees.ts';

/** Names of the document that the others are alternatives of. */
const USUAL_DEFAULT = /(^|[-_.])(default|base|light)([-_.]|$)/i;

/**
 * Takes documents that give the same tokens other values, such as a dark theme, out of a tree's layers: as layers
 * each would replace the one before. Answers also a sentence for each of them.
 */
export async function withoutAlternatives(
  root: string,
  candidate: TokenTreeCandidate,
): Promise<{ candidate: TokenTreeCandidate; notes: string[] }> {
  const { dir, shape, brands, hasResolver, layerFiles } = candidate;
  // A resolver document says itself which are alternatives.
  if (hasResolver) return { candidate, notes: [] };
  const folders = shape === 'flat' ? [dir] : brands.map((brand) => join(dir, brand));
  const documents = await Promise.all(
    layerFiles.map(async (file) => {
      const ofBrands = await Promise.all(folders.map((folder) => readJsonLeniently(join(root, folder, file))));
      return { file, paths: new Set(ofBrands.flatMap(collectTokenPaths)) };
    }),
  );
  const groups: (typeof documents)[] = [];
  for (const document of documents) {
    const group = groups.find(([first]) => first && areAlternatives(first.paths, document.paths));
    if (group) group.push(document);
    else groups.push([document]);
  }
  const replaced = new Map(
    groups.flatMap((group) => {
      const files = group.map(({ file }) => file);
      const kept = defaultOf(files);
      return files.filter((file) => file !== kept).map((file) => [file, kept] as const);
    }),
  );
  return {
    candidate: { ...candidate, layerFiles: layerFiles.filter((file) => !replaced.has(file)) },
    notes: [...replaced].map(
      ([file, kept]) =>
        `${file} gives the tokens of ${kept} other values. As a layer it would replace them, so it is left out; if it is a theme, declare it under tokens.modes.`,
    ),
  };
}

/** A layer that overrides a few tokens of a large one is none, and one token in common tells nothing. */
function areAlternatives(some: Set<string>, others: Set<string>): boolean {
  const common = [...some].filter((path) => others.has(path)).length;
  return common > Math.max(1, some.size / 2, others.size / 2);
}

function defaultOf(files: string[]): string {
  const rank = (file: string) => (USUAL_DEFAULT.test(file.slice(0, -TOKEN_FILE_SUFFIX.length)) ? 0 : 1);
  return [...files].sort((a, b) => rank(a) - rank(b) || a.length - b.length)[0] as string;
}
