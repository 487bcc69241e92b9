/** Recipes are compositions that only Storybook shows: no index, no barrel line, no conformance record. */
import { join } from 'node:path';
import { isSafeComponentName } from '../../common/components/component-names.ts';
import { recipeSpecFile } from '../../common/components/component-spec.ts';
import type { RecipeFiles, RecipeTexts } from '../../common/components/components.ts';
import type { RecipeWrite } from '../../common/contract/components.ts';
import { assertValidYaml } from '../../common/text/yaml-validation.ts';
import type { Saved } from '../../common/values/saved.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import { throughGate } from '../files/project-gate.ts';
import { requireActivePlatform } from '../layout/platform-context.ts';
import { specsFolder } from '../layout/project-paths.ts';
import { componentsIn, listedNames } from './library-components.ts';
import { keepSharedTexts, renderingFiles, requireOwnTexts, requireSafeTexts, saveInside } from './rendering-files.ts';

/**
 * The scan for components runs on the recipes' folder, so the active platform's conventions decide
 * what counts as a recipe.
 */
export async function listRecipes(projectRoot: string): Promise<string[]> {
  const { conventions, recipesDir } = await requireActivePlatform(projectRoot);
  return listedNames(componentsIn(conventions, recipesDir));
}

export async function readRecipeFiles(projectRoot: string, name: string): Promise<RecipeFiles> {
  const { paths } = await placesOf(projectRoot, name);
  // Comes before any read: if one of the four paths is refused, the whole call fails and no text
  // is returned.
  await requireOwnTexts(projectRoot, Object.values(paths));
  // The paths must keep the order of the names on the left, since the types would not reveal a
  // mix-up.
  const [tsx, css, stories, spec] = await Promise.all(
    [paths.tsx, paths.css, paths.stories, paths.spec].map(readTextLeniently),
  );
  return { name, tsx, css, stories, spec } as RecipeFiles;
}

/** Answers the recipe's folder, too, and where its spec lies, whether or not there is one. */
export async function writeRecipeFiles(
  projectRoot: string,
  { name, base, ...texts }: RecipeWrite,
): Promise<{ path: string; specPath: string; saved: Saved<RecipeTexts> }> {
  if (!isSafeComponentName(name)) throw new Error('Invalid recipe name');
  const { tsx, css, stories, spec } = texts;
  // An absent spec passes, whereas an empty one is still checked.
  if (typeof spec === 'string') assertValidYaml(`The recipe spec for "${name}"`, spec, { requireMapping: true });
  await requireSafeTexts(projectRoot, await placesOf(projectRoot, name), texts);
  return throughGate(projectRoot, async () => {
    // Found again inside the gate, since the platform or the files may have changed during the
    // check above.
    const { conventions, directory, paths } = await placesOf(projectRoot, name);
    // The spec stays out, since no pattern under "output" names its file. This runs before the
    // save because it compares the new texts with those on disk.
    await keepSharedTexts(conventions, paths, { tsx, css, stories });
    return { path: directory, specPath: paths.spec, saved: await saveInside(projectRoot, paths, texts, base) };
  });
}

/**
 * The keys of the paths are those of the texts, so that the consent check and the save can pair
 * them by kind. Taking source, style and stories out runs their getters here, before a write could
 * change what they are found by.
 */
async function placesOf(projectRoot: string, name: string) {
  const platform = await requireActivePlatform(projectRoot);
  const { conventions, recipesDir } = platform;
  const { name: spelled, directory, source, style, stories } = renderingFiles(conventions, recipesDir, name);
  const spec = join(specsFolder(projectRoot), 'recipes', recipeSpecFile(spelled));
  return { platform, conventions, directory, paths: { tsx: source, css: style, stories, spec } };
}
