import { existsSync } from 'node:fs';
import { access } from 'node:fs/promises';
import { join, posix, relative, resolve, sep, win32 } from 'node:path';
import {
  conventionText,
  DEFAULT_COMPONENTS_DIR,
  DEFAULT_RECIPES_DIR,
  type PlatformConventions,
} from '../../common/platforms/platform-conventions.ts';
import type { TokenLayout } from '../../common/tokens/token-layout.ts';
import { isWithin } from '../files/portable-path.ts';
import { platformsFolder } from './project-paths.ts';
import { storybookSettings } from './storybook-settings.ts';
import { overlayModes } from './token-paths.ts';

export const DEFAULT_LIBRARY_DIR = 'ds-lib';

/** A platform declares a folder that it can't have. */
export class LibraryRootError extends Error {
  override readonly name = 'LibraryRootError';
}

export function declaredLibraryRoot(conventions: PlatformConventions): string | null {
  return conventionText(conventions, 'paths', 'libraryRoot')?.trim() ?? null;
}

/** The absolute folder of a platform's component library. */
export function platformLibraryDir(projectRoot: string, platformId: string, conventions: PlatformConventions): string {
  const root = declaredLibraryRoot(conventions);
  if (root === null) return join(platformsFolder(projectRoot), platformId, DEFAULT_LIBRARY_DIR);
  // A project is shared between systems, so the other one's absolute paths are refused here too.
  if (posix.isAbsolute(root) || win32.isAbsolute(root)) {
    throw new LibraryRootError(
      `The ${platformId} platform's paths.libraryRoot is "${root}", an absolute path. Write it relative to the project root, for example "packages/ui".`,
    );
  }
  const library = resolve(projectRoot, root);
  if (!isWithin(projectRoot, library)) throw outside(platformId, 'libraryRoot', root);
  return library;
}

const outside = (platformId: string, key: string, declared: string) =>
  new LibraryRootError(
    `The ${platformId} platform's paths.${key} "${declared}" points outside the project. A library has to live inside the project folder so it can sync.`,
  );

/** Where a platform's components and recipes lie: anywhere in the project, since the settings arrive by sync too. */
export function platformSourceDirs(
  projectRoot: string,
  platformId: string,
  conventions: PlatformConventions,
): { dsLibDir: string; componentsDir: string; recipesDir: string } {
  const dsLibDir = platformLibraryDir(projectRoot, platformId, conventions);
  const folder = (key: string, usual: string) => {
    const declared = conventionText(conventions, 'paths', key) ?? usual;
    const path = resolve(join(dsLibDir, declared));
    if (isWithin(projectRoot, path)) return path;
    throw outside(platformId, key, declared);
  };
  return {
    dsLibDir,
    componentsDir: folder('componentsDir', DEFAULT_COMPONENTS_DIR),
    recipesDir: folder('recipesDir', DEFAULT_RECIPES_DIR),
  };
}

/** Whether a folder is where the system itself sets up a library: `<platforms>/<id>/ds-lib`. */
export function isScaffoldedLibraryDir(projectRoot: string, directory: string): boolean {
  const [id = '', name, ...deeper] = relative(platformsFolder(projectRoot), directory).split(sep);
  return id !== '' && !id.startsWith('.') && name === DEFAULT_LIBRARY_DIR && deeper.length === 0;
}

/** What a token build writes for a library: files, and the folder of the fonts. Others beside them are people's. */
export function builtFromTokens(layout: TokenLayout, dsLibDir: string): string[] {
  // A library that was declared elsewhere has written its stylesheets itself.
  if (!isScaffoldedLibraryDir(layout.projectRoot, dsLibDir)) return layout.builtCss;
  const modes = overlayModes(layout).map((mode) => `variables.${mode}.css`);
  const names = ['variables.css', ...modes, 'fonts.css', 'fonts'];
  return [...names.map((name) => join(dsLibDir, 'src', 'tokens', name)), ...layout.builtCss];
}

/** The module that a folder stands for, in whatever language it is written: a second one beside it would hide it. */
export function indexFileIn(folder: string): string {
  const names = ['index.ts', 'index.tsx', 'index.js', 'index.jsx', 'index.mts', 'index.mjs'];
  return join(folder, names.find((name) => existsSync(join(folder, name))) ?? 'index.ts');
}

/** The folder that Storybook runs in. Its settings may lie elsewhere: see `storybookSettings`. */
export function storybookCwd(libraryDir: string, conventions: PlatformConventions): string {
  return resolve(libraryDir, conventionText(conventions, 'storybook', 'cwd')?.trim() ?? '');
}

/** Whether the library is set up. Components without a Storybook configuration are not enough. */
export async function isPlatformInitialized(libraryDir: string, conventions: PlatformConventions): Promise<boolean> {
  if (declaredLibraryRoot(conventions) !== null) return exists(libraryDir);

  const storybook = storybookCwd(libraryDir, conventions);
  if ((await exists(join(storybook, 'package.json'))) && (await storybookSettings(storybook)).main) return true;

  const components = join(libraryDir, conventionText(conventions, 'paths', 'componentsDir') ?? DEFAULT_COMPONENTS_DIR);
  return !isWithin(libraryDir, components) && exists(components);
}

async function exists(path: string): Promise<boolean> {
  try {
    await access(path);
    return true;
  } catch {
    return false;
  }
}
