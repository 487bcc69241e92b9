/** Recipes are compositions that only Storybook shows: no index, no barrel line, no conformance record. */
import { join } from 'node:path';
import { isSafeComponentName } from '../../common/components/component-names.ts';
import { recipeSpecFile } from '../../common/components/component-spec.ts';
import type { RecipeFiles, RecipeWrite } from '../../common/components/components.ts';
import { assertValidYaml } from '../../common/text/yaml-validation.ts';
import { requireActivePlatform } from '../layout/platform-context.ts';
import { resolveProjectPaths } from '../layout/project-paths.ts';
import { listComponentsIn } from './component-listing.ts';
import { readText, renderingFiles, requireOwnFiles, writeTexts } from './rendering-files.ts';

export async function listRecipes(projectRoot: string): Promise<string[]> {
  const { conventions, recipesDir } = await requireActivePlatform(projectRoot);
  return listComponentsIn(conventions, recipesDir);
}

export async function readRecipeFiles(projectRoot: string, name: string): Promise<RecipeFiles> {
  const { files, specPath } = await placesOf(projectRoot, name);
  const [tsx, css, stories, spec] = await Promise.all(
    [files.source, files.style, files.stories, specPath].map(readText),
  );
  return { name, tsx, css, stories, spec } as RecipeFiles;
}

/** Answers the recipe's folder and where its spec lies, whether or not there is one. */
export async function writeRecipeFiles(
  projectRoot: string,
  { name, tsx, css, stories, spec }: RecipeWrite,
): Promise<{ path: string; specPath: string }> {
  if (!isSafeComponentName(name)) throw new Error('Invalid recipe name');
  if (typeof spec === 'string') assertValidYaml(`The recipe spec for "${name}"`, spec, { requireMapping: true });
  const { conventions, files, specPath } = await placesOf(projectRoot, name);
  await requireOwnFiles(conventions, [
    ['filePattern', files.source, tsx],
    ['stylePattern', files.style, css],
    ['storyPattern', files.stories, stories],
  ]);
  await writeTexts(projectRoot, [
    [files.source, tsx],
    [files.style, css],
    [files.stories, stories],
    [specPath, spec],
  ]);
  return { path: files.directory, specPath };
}

async function placesOf(projectRoot: string, name: string) {
  const { conventions, recipesDir } = await requireActivePlatform(projectRoot);
  const files = renderingFiles(conventions, recipesDir, name);
  return {
    conventions,
    files,
    specPath: join(resolveProjectPaths(projectRoot).specsDir, 'recipes', recipeSpecFile(files.name)),
  };
}
