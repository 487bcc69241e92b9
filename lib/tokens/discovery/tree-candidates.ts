/*
 * Ranks the directories of a scan that could be a project's token tree. A directory is read in two
 * ways: flat, with its own documents as layers, and as the parent of brand folders, with the
 * documents of its direct subfolders. Readings that are empty or that the built-in location rules
 * out are dropped before scoreCandidate rates the rest. The order of layers and the score are
 * exported because findWholeTree builds its candidate by the same rules.
 */
import type { TokenTreeCandidate } from '../../../common/tokens/token-import.ts';
import { type DirectoryFindings, layerNameOf, type TokenTreeScan } from './scan-token-trees.ts';

/** Common names of layers, from the palette up. */
const CASCADE_HINTS = [
  'primitive',
  'primitives',
  'core',
  'base',
  'foundation',
  'foundations',
  'global',
  'palette',
  'semantic',
  'semantics',
  'alias',
  'aliases',
  'theme',
  'themes',
  'component',
  'components',
];

type Unscored = Omit<TokenTreeCandidate, 'score'>;

/**
 * Every directory that may be a project's token tree, best first. The built-in location is no candidate, unless null says
 * that nothing is read there.
 */
export function candidatesFromScan(
  scan: TokenTreeScan,
  defaultTokensDir: string | null = 'tokens',
): TokenTreeCandidate[] {
  // With 'tokens' as the built-in location, 'tokens/light' drops out in both shapes and 'tokens'
  // itself as a parent of brands, while a flat 'tokens' stays. Equal scores fall back to the
  // directory's name, so that the order does not hang on the scan.
  return [...flatCandidates(scan.directories), ...brandCandidates(scan.directories)]
    .filter((candidate) => candidate.documentCount > 0 || candidate.hasResolver)
    .filter(
      ({ dir, shape }) =>
        defaultTokensDir === null ||
        (!dir.startsWith(`${defaultTokensDir}/`) && !(dir === defaultTokensDir && shape === 'brand-per-directory')),
    )
    .map((candidate) => ({ ...candidate, score: scoreCandidate(candidate) }))
    .sort((a, b) => b.score - a.score || a.dir.localeCompare(b.dir, 'en'));
}

function flatCandidates(directories: DirectoryFindings[]): Unscored[] {
  return directories
    .filter(({ tokenDocs, resolver }) => tokenDocs.length > 0 || resolver)
    .map(({ dir, tokenDocs, resolver }) => ({
      dir,
      shape: 'flat',
      brands: [],
      layerFiles: orderLayerFiles(tokenDocs),
      sharedFiles: [],
      sharedOwner: null,
      hasResolver: resolver,
      documentCount: tokenDocs.length,
    }));
}

function brandCandidates(directories: DirectoryFindings[]): Unscored[] {
  const withDocuments = directories.filter(({ dir, tokenDocs }) => dir !== '' && tokenDocs.length > 0);
  // 'design/light' goes to the family 'design'. 'light' has no slash, so lastIndexOf gives -1;
  // without Math.max the slice would answer 'ligh' instead of the root ''.
  const families = Map.groupBy(withDocuments, ({ dir }) => dir.slice(0, Math.max(dir.lastIndexOf('/'), 0)));
  return [...families].flatMap(([dir, children]): Unscored[] => {
    const parent = directories.find((one) => one.dir === dir);
    // A folder with documents of its own is a flat tree already, so its subfolders are not read as
    // brands.
    if (parent && parent.tokenDocs.length > 0) return [];
    const files = [...new Set(children.flatMap((child) => child.tokenDocs))];
    const { sharedFiles, sharedOwner } = sharedLayers(children, files);
    return [
      {
        dir,
        shape: 'brand-per-directory',
        brands: children.map(brandName).sort(),
        layerFiles: orderLayerFiles(files),
        sharedFiles: orderLayerFiles(sharedFiles),
        sharedOwner,
        hasResolver: parent?.resolver ?? false,
        documentCount: children.reduce((sum, child) => sum + child.tokenDocs.length, 0),
      },
    ];
  });
}

/** Files that one brand alone holds are taken for layers that all brands share; the brand with most of them owns them. */
function sharedLayers(
  brands: DirectoryFindings[],
  files: string[],
): { sharedFiles: string[]; sharedOwner: string | null } {
  const single = files.flatMap((file) => {
    const [owner, ...others] = brands.filter((brand) => brand.tokenDocs.includes(file));
    return brands.length > 1 && owner && others.length === 0 ? [{ file, owner }] : [];
  });
  // The sort is stable: where two brands own equally many files, the one whose file was met first
  // wins.
  const byOwner = [...Map.groupBy(single, ({ owner }) => owner)].sort((a, b) => b[1].length - a[1].length);
  const [owner, owned] = byOwner[0] ?? [null, []];
  return { sharedFiles: owned.map(({ file }) => file), sharedOwner: owner && brandName(owner) };
}

function brandName({ dir }: DirectoryFindings): string {
  return dir.slice(dir.lastIndexOf('/') + 1);
}

/**
 * A flat 'ui/tokens' with 2 documents and a resolver gets 20 + 30 + 20 - 2 = 68; the last term
 * favours shallow folders.
 */
export function scoreCandidate(candidate: Unscored): number {
  const segments = candidate.dir.split('/').filter(Boolean);
  const perBrand = candidate.shape === 'brand-per-directory';
  return (
    candidate.documentCount * 10 +
    (candidate.hasResolver ? 30 : 0) +
    (perBrand ? (candidate.brands.length > 1 ? 25 : 5) : 0) +
    (perBrand && candidate.sharedOwner !== null ? 10 : 0) +
    (/^(design-)?tokens$/i.test(segments.at(-1) ?? '') ? 20 : 0) -
    segments.length
  );
}

export function orderLayerFiles(files: string[]): string[] {
  const rank = (file: string) => {
    // indexOf gives -1 for an unknown name, which would sort before 'primitive'; the length of the
    // list puts it last.
    const hint = CASCADE_HINTS.indexOf(layerNameOf(file).toLowerCase());
    return hint === -1 ? CASCADE_HINTS.length : hint;
  };
  return [...files].sort((a, b) => rank(a) - rank(b) || a.localeCompare(b, 'en'));
}
