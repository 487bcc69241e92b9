/*
 * Finds what a sync would leave behind by subtraction: it gathers the places that count as shared,
 * then keeps the paths git reports as changed that lie in none of them. Most places follow from
 * the project's layout and its brands, but font files have to be looked up in an opened library,
 * which a helper does.
 */
import { join } from 'node:path';
import { FONTS_PREFIX } from '../../common/sync/unit-names.ts';
import { isWithin } from '../files/portable-path.ts';
import { openRepository } from '../git/git-command.ts';
import { changedFiles } from '../git/status.ts';
import { readBrandsManifest } from '../layout/brands-manifest.ts';
import { getPlatformContext, listSyncablePlatforms } from '../layout/platform-context.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { ROOT_FILES } from '../layout/root-files.ts';
import { syncableScopes, syncDocumentPath } from '../layout/sync-documents.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { openLibrary, projectDocsPlatform } from '../library/library.ts';
import { ReplacedFiles } from '../library/replaced-files.ts';
import { LeftOutError } from '../library/unit-place.ts';

/** The files that git sees as changed and no sync carries, by their paths in the project. Null where git can't tell. */
export async function unsharedFiles(projectRoot: string): Promise<string[] | null> {
  const changed = await changedFiles(openRepository(projectRoot));
  // Null is handed on as it is, because an empty list would claim that no change is left out.
  if (changed === null) return null;
  const layout = resolveTokenLayout(projectRoot);
  const platforms = await listSyncablePlatforms(projectRoot);
  const libraries = await Promise.all(platforms.map((id) => getPlatformContext(projectRoot, id)));
  const { brands } = await readBrandsManifest(layout);
  // A scope without a document path gives an empty list here, which flatMap drops, so no null
  // reaches the comparison below.
  const documents = syncableScopes(layout, brands).flatMap(
    ({ brand, layer }) => syncDocumentPath(layout, brand, layer) ?? [],
  );
  // Folders and single files stand side by side in this list, so isWithin must count a path as
  // lying within itself.
  const shared = [
    specsFolder(projectRoot),
    ...libraries.map(({ root }) => root),
    // Only these of the tokens' folder. What else lies there stays here.
    ...documents,
    ...(await sharedFonts(projectRoot, brands)),
    layout.brandsManifestPath,
    ...layout.builtCss,
    ...ROOT_FILES.map((file) => join(projectRoot, file)),
  ];
  // Git's paths are relative to the project, so they are joined to its root for the comparison,
  // while the answer keeps the relative form.
  return changed.filter((path) => !shared.some((place) => isWithin(place, join(projectRoot, path)))).sort();
}

/** What can't be looked at isn't synced either. */
async function sharedFonts(projectRoot: string, brands: readonly string[]): Promise<string[]> {
  const platform = await projectDocsPlatform(projectRoot);
  // Without a platform to ask, no font counts as shared, so changed font files end up in the
  // answer.
  if (platform === null) return [];
  try {
    const { files } = await openLibrary({ projectRoot, replaced: new ReplacedFiles(projectRoot) }, platform, platform);
    return brands.flatMap((brand) => {
      const name = FONTS_PREFIX + brand;
      return [...files.look(name).keys()].flatMap((key) => files.pathOf(name, key) ?? []);
    });
  } catch (error) {
    // This error costs only the fonts their place among the shared files; other errors fail the
    // whole question.
    if (error instanceof LeftOutError) return [];
    throw error;
  }
}
