/** The library of a project's platform as a sync, a checkout or a build sees it. */
import { join } from 'node:path';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { publicBarrelPath } from '../components/library-barrel.ts';
import { followMoves } from '../components/moved-exports.ts';
import type { Content } from '../files/content.ts';
import { requireOwn } from '../files/outward-links.ts';
import { isWithin } from '../files/portable-path.ts';
import { readBrandsManifest } from '../layout/brands-manifest.ts';
import { isScaffoldedLibraryDir } from '../layout/library-root.ts';
import { getPlatformContext, listSyncablePlatforms } from '../layout/platform-context.ts';
import { platformsFolder, specsFolder } from '../layout/project-paths.ts';
import { ROOT_FILES } from '../layout/root-files.ts';
import { resolveTokenLayout } from '../layout/token-layout.ts';
import { readDeclaredDefaultPlatform } from '../platforms/platform-choices.ts';
import { isFile } from '../process/search-path.ts';
import { dependencyInstaller } from './dependency-installer.ts';
import { FolderRules } from './ignored-files.ts';
import { brandFonts } from './kinds/brand-fonts.ts';
import { componentUnits } from './kinds/component-units.ts';
import { filesBeside } from './kinds/files-beside.ts';
import { libraryUnits } from './kinds/library-units.ts';
import { ownSpecs } from './kinds/own-specs.ts';
import { projectDocuments } from './kinds/project-documents.ts';
import { renewLock } from './lock-file.ts';
import { ReplacedFiles } from './replaced-files.ts';
import { type UnitFiles, unitFiles } from './unit-files.ts';
import type { WrittenFolder } from './unit-landing.ts';
import { LeftOutError } from './unit-place.ts';
import { fileSpecs, type SpecFiles } from './unit-specs.ts';

export interface Library {
  conventions: PlatformConventions;
  files: UnitFiles;
  specs: SpecFiles;
  /** Exports what was moved among the components from where it is now. `mayChange` is asked first. */
  followMoves(mayChange: () => Promise<void>, options?: { onlyLost: boolean }): Promise<void>;
  /** Has npm write the lock file anew. Answers whether it fits by now. */
  renewLock(): Promise<boolean>;
}

/** The one platform whose library carries the project's documents, or each would have versions of its own. */
export async function projectDocsPlatform(projectRoot: string): Promise<string | null> {
  return readDeclaredDefaultPlatform(projectRoot) ?? (await listSyncablePlatforms(projectRoot))[0] ?? null;
}

/** Fails with a `LeftOutError` while the platform's own file doesn't say where its library lies. */
export async function openLibrary(
  folder: WrittenFolder,
  platformId: string,
  docsPlatform?: string | null,
  isOwnSpec: (component: string) => boolean = () => false,
): Promise<Library> {
  const { projectRoot } = folder;
  const { root, dsLibDir, componentsDir, recipesDir, conventions, conventionsProblem } = await getPlatformContext(
    projectRoot,
    platformId,
  );
  if (conventionsProblem !== null) {
    throw new LeftOutError(`The ${platformId} library is not synced: ${conventionsProblem}`);
  }
  const layout = resolveTokenLayout(projectRoot);
  const specsDir = specsFolder(projectRoot);
  try {
    for (const place of [dsLibDir, componentsDir, recipesDir, specsDir]) requireOwn(projectRoot, place);
  } catch (error) {
    throw new LeftOutError(`The ${platformId} library is not synced: ${(error as Error).message}`);
  }
  // Whatever else lies beside the stylesheets was never sent either.
  const stylesheets = isScaffoldedLibraryDir(projectRoot, dsLibDir) ? [join(dsLibDir, 'src', 'tokens')] : [];
  const places = {
    platformRoot: root,
    dsLibDir,
    excludeDirs: [componentsDir, recipesDir, ...stylesheets, ...layout.builtCss],
    projectOwned: [
      specsDir,
      platformsFolder(projectRoot),
      layout.baseDir,
      ...ROOT_FILES.map((file) => join(projectRoot, file)),
    ],
    onDependenciesChanged: (libraryDir: string) => dependencyInstaller.schedule(libraryDir),
  };
  const rules = new FolderRules(projectRoot);
  const isSeparable = !isWithin(componentsDir, dsLibDir);
  const onFonts = () => {
    if (folder.stylesheets) folder.stylesheets.areOld = true;
  };
  const brandFolders = { projectRoot, layout, brands: await brandsOf(layout) };
  const hasDocuments = (docsPlatform ?? (await projectDocsPlatform(projectRoot))) === platformId;
  return {
    conventions,
    files: unitFiles(folder, rules, [
      componentUnits({ componentsDir, recipesDir, conventions }, rules),
      libraryUnits(places, rules),
      ...(isSeparable ? [filesBeside(componentsDir, conventions, rules)] : []),
      ...(hasDocuments
        ? [
            projectDocuments(projectRoot, rules),
            brandFonts(brandFolders, rules, onFonts),
            ownSpecs(specsDir, rules, isOwnSpec),
          ]
        : []),
    ]),
    specs: fileSpecs(folder, { specsDir, componentsDir, conventions }),
    followMoves: (mayChange, options) =>
      followMoves(publicBarrelPath(dsLibDir), conventions, componentsDir, mayChange, options),
    renewLock: () => renewLock(dsLibDir),
  };
}

/** Asking for them would create the first one. */
async function brandsOf(layout: TokenLayout): Promise<string[]> {
  return isFile(layout.brandsManifestPath) ? (await readBrandsManifest(layout)).brands : [];
}

/**
 * Makes units of a library the mirrors of versions that the cloud holds. For a folder that a build has made for itself:
 * nothing of what is replaced stays.
 */
export async function overwriteUnits(
  projectRoot: string,
  platformId: string,
  versions: readonly { name: string; files: Record<string, Content> }[],
): Promise<void> {
  const replaced = new ReplacedFiles(projectRoot);
  const library = await openLibrary({ projectRoot, replaced }, platformId, platformId);
  for (const { name, files } of versions) await library.files.write(name, files, { isInCloud: () => true });
}
