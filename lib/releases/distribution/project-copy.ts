import { cp, lstat, realpath, stat, symlink } from 'node:fs/promises';
import { basename, dirname, join, relative } from 'node:path';
import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { readSpecIndex } from '../../components/spec-files.ts';
import { writeFileAtomic } from '../../files/atomic-file.ts';
import { passOver } from '../../files/expected-failure.ts';
import { isFolder, upwards } from '../../files/folders.ts';
import { leadsOut } from '../../files/outward-links.ts';
import { isWithin, portableRelative } from '../../files/portable-path.ts';
import { getPlatformContext, type PlatformContext } from '../../layout/platform-context.ts';
import { specsFolder } from '../../layout/project-paths.ts';
import { syncDocumentPath, syncLayerIds } from '../../layout/sync-documents.ts';
import { brandDirPath } from '../../layout/token-paths.ts';
import { FONT_CONFIG_FILENAME } from '../../tokens/font-support.ts';

interface ProjectCopy {
  platform: PlatformContext;
  layout: TokenLayout;
}

/** Copies one platform's library and the brands' tokens into a folder, where they lie as in the project. */
export async function copyProject({
  workspace,
  platform: { id, dsLibDir, conventionsRaw },
  layout,
  brands,
}: ProjectCopy & { workspace: string; brands: readonly string[] }): Promise<ProjectCopy> {
  await writeFileAtomic(join(workspace, 'platforms', id, 'platform.yml'), conventionsRaw);
  const platform = await getPlatformContext(workspace, id);
  const left = ['node_modules', 'dist'].map((name) => join(dsLibDir, name));
  await cp(dsLibDir, platform.dsLibDir, {
    recursive: true,
    // A link would lead back into the project, where what the build writes replaces the user's file.
    dereference: true,
    filter: async (path) => !left.includes(path) && (await isContent(path)),
  });
  await linkPackages(layout.projectRoot, workspace, dsLibDir);
  await copySpecs(layout.projectRoot, workspace);
  const copy = layoutIn(workspace, layout);
  for (const brand of new Set([layout.defaultBrand, ...brands])) await copyBrand(layout, copy, brand);
  return { platform, layout: copy };
}

/** They say how the components are used. */
async function copySpecs(projectRoot: string, workspace: string): Promise<void> {
  const [from, to] = [specsFolder(projectRoot), specsFolder(workspace)];
  for (const file of (await readSpecIndex(from)).files) {
    const path = join(from, file);
    // A link may lead out of the project.
    if ((await lstat(path)).isFile()) await cp(path, join(to, file));
  }
}

/** In a repository of several packages they lie further up than the library. */
async function linkPackages(projectRoot: string, workspace: string, libraryDir: string): Promise<void> {
  let isInstalled = false;
  for (const folder of upwards(libraryDir).filter((one) => isWithin(projectRoot, one))) {
    const packages = join(folder, 'node_modules');
    if (!(await isFolder(packages))) continue;
    isInstalled = true;
    await symlink(packages, join(workspace, relative(projectRoot, packages)), 'junction');
  }
  if (isInstalled) return;
  const library = portableRelative(projectRoot, libraryDir);
  throw new Error(`The packages of this library are not installed. Run "npm install" in ${library}, then try again.`);
}

/**
 * Editors leave links that lead nowhere, and a link to a folder above would be copied for ever. One that leads to the user's
 * other files would publish them.
 */
async function isContent(path: string): Promise<boolean> {
  const found = await stat(path).catch(passOver('ENOENT', 'ELOOP'));
  if (!found?.isDirectory() && !found?.isFile()) return false;
  if (!(await lstat(path)).isSymbolicLink()) return true;
  if (leadsOut(path)) return false;
  if (found.isFile()) return true;
  const [target, place] = await Promise.all([realpath(path), realpath(dirname(path))]);
  return !isWithin(target, place);
}

async function copyBrand(from: TokenLayout, to: TokenLayout, brand: string): Promise<void> {
  const documents = syncLayerIds(from).flatMap((id) => {
    const [source, target] = [from, to].map((layout) => syncDocumentPath(layout, brand, id));
    return source && target ? [[source, target] as const] : [];
  });
  const [source, target] = [from, to].map((layout) => brandDirPath(layout, brand)) as [string, string];
  const fonts = [FONT_CONFIG_FILENAME, 'fonts'].map((name) => [join(source, name), join(target, name)] as const);
  for (const [path, copy] of [...documents, ...fonts]) {
    await cp(path, copy, { recursive: true, dereference: true, filter: isContent });
  }
}

/** The same layout in another folder, without the build that the project has for itself: that writes into the project. */
function layoutIn(folder: string, layout: TokenLayout): TokenLayout {
  const moved = (path: string) =>
    isWithin(layout.projectRoot, path)
      ? join(folder, relative(layout.projectRoot, path))
      : join(folder, 'outside', basename(path));
  return {
    ...layout,
    baseDir: moved(layout.baseDir),
    brandsManifestPath: moved(layout.brandsManifestPath),
    stagingDir: moved(layout.stagingDir),
    resolverPath: layout.resolverPath && moved(layout.resolverPath),
    configPath: layout.configPath && moved(layout.configPath),
    builtCss: layout.builtCss.map(moved),
    build: null,
    projectRoot: folder,
  };
}
