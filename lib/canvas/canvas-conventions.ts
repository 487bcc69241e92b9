import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { lt } from 'semver';
import { type CanvasFramework, canvasFramework, isCanvasFramework } from '../../common/canvas/canvas-framework.ts';
import {
  conventionText,
  conventionValue,
  DEFAULT_COMPONENTS_DIR,
  DEFAULT_RECIPES_DIR,
  type PlatformConventions,
} from '../../common/platforms/platform-conventions.ts';
import { findPackageDir } from '../files/installed-packages.ts';

/** The packages of Storybook through which the canvas can render a framework. */
const PACKAGES: Readonly<Record<CanvasFramework, readonly string[]>> = {
  react: ['@storybook/react-vite', '@storybook/react'],
};

/** Null when the canvas can render the platform's stories. */
export function canvasUnsupportedReason(conventions: PlatformConventions): string | null {
  const framework = canvasFramework(conventions);
  if (isCanvasFramework(framework)) return null;
  return `The canvas renders React stories so far; this platform is ${framework}, so the preview uses its Storybook.`;
}

/** The first installed of the Storybook packages that could render the stories. */
export function resolveFrameworkPackage(libraryDir: string, conventions: PlatformConventions): string | null {
  const declared = conventionText(conventions, 'storybook', 'frameworkPackage')?.trim();
  const framework = canvasFramework(conventions);
  const usual = isCanvasFramework(framework) ? PACKAGES[framework] : [];
  return (declared ? [declared, ...usual] : usual).find((name) => canRenderStories(libraryDir, name)) ?? null;
}

function canRenderStories(libraryDir: string, name: string): boolean {
  if (findPackageDir(libraryDir, name) === null) return false;
  // Before Storybook 9 it left that to @storybook/react, which it brings along.
  return name !== '@storybook/react-vite' || Number.parseInt(installedVersion(libraryDir, name) ?? '', 10) >= 9;
}

/** What to tell whoever has packages that can't show a story outside of Storybook's own page; null when all will do. */
export function outdatedPackage(libraryDir: string): string | null {
  const oldest = [
    ['storybook', 'Storybook 8.2', '8.2.0'],
    ['react-dom', 'React 18', '18.0.0'],
  ] as const;
  for (const [packageName, needed, version] of oldest) {
    const installed = installedVersion(libraryDir, packageName);
    if (installed === null || !lt(installed, version)) continue;
    return `The canvas needs ${needed} or later, and this library has ${installed}. Its own Storybook shows its stories.`;
  }
  return null;
}

function installedVersion(libraryDir: string, name: string): string | null {
  const folder = findPackageDir(libraryDir, name);
  if (folder === null) return null;
  return (JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8')) as { version?: string }).version ?? null;
}

/** Where the platform says that its stories are; null when it leaves that to its Storybook. */
export function declaredStories(conventions: PlatformConventions): unknown[] | null {
  const stories = conventionValue(conventions, 'canvas', 'stories');
  return Array.isArray(stories) && stories.length > 0 ? stories : null;
}

/** Relative to the library. */
export function storyFolders(conventions: PlatformConventions): string[] {
  return [
    conventionText(conventions, 'paths', 'componentsDir') ?? DEFAULT_COMPONENTS_DIR,
    conventionText(conventions, 'paths', 'recipesDir') ?? DEFAULT_RECIPES_DIR,
  ];
}
