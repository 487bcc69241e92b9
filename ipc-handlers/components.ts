/*
 * Connects the requests about components, recipes and specs to the stores that read and write them
 * in the open project. Each handler gets the project's root ahead of the request's fields and
 * mostly reshapes arguments and replies. Writes of components and specs, deletions and renames run
 * through `changingProject`, everything else through `inProject`. The three writers that take a
 * `base` all answer through `saveReply`, which gets that base together with what was saved.
 */
import { components } from '../common/contract/components.ts';
import { deleteComponent } from '../lib/components/component-deletion.ts';
import { renameComponent } from '../lib/components/component-renaming.ts';
import { listComponents, readComponent, writeComponentFiles } from '../lib/components/component-store.ts';
import {
  listAllPlatformComponents,
  readComponentFrom,
  recordComponentConformanceForPlatform,
} from '../lib/components/platform-renderings.ts';
import { listRecipes, readRecipeFiles, writeRecipeFiles } from '../lib/components/recipe-store.ts';
import { writeSpec } from '../lib/components/spec-store.ts';
import { changingProject, inProject, saveReply, serve } from './serve.ts';

/**
 * Where a handler takes a request apart with a rest, as for `place` and `what`, the remaining
 * fields reach the library as they came, so a field added to the contract passes through without a
 * change here.
 */
export const registerComponentHandlers = () =>
  serve(components, {
    listComponents: inProject(listComponents),
    readComponent: inProject((projectRoot, { name }) => readComponent(projectRoot, name)),
    writeComponentFiles: changingProject(async (projectRoot, files) => {
      const { saved, path } = await writeComponentFiles(projectRoot, files);
      return saveReply(files.base, saved, { path });
    }),
    listRecipes: inProject(async (projectRoot) => ({ recipes: await listRecipes(projectRoot) })),
    readRecipe: inProject((projectRoot, { name }) => readRecipeFiles(projectRoot, name)),
    writeRecipeFiles: inProject(async (projectRoot, files) => {
      // Whatever the store returns beside `saved` goes into the reply under its own name.
      const { saved, ...places } = await writeRecipeFiles(projectRoot, files);
      return saveReply(files.base, saved, places);
    }),
    deleteComponent: changingProject(async (projectRoot, { name, ...place }) => ({
      ok: true,
      removed: await deleteComponent(projectRoot, name, place),
    })),
    renameComponent: changingProject(async (projectRoot, renaming) => ({
      ok: true,
      name: await renameComponent(projectRoot, renaming),
    })),
    writeSpec: changingProject(async (projectRoot, { name, yaml, base }) => {
      // Here the saved state is the whole result except `followedOn`, not a field of its own as in
      // the other writers. `followedOn` is left out of the reply when undefined, so its presence
      // alone tells something.
      const { followedOn, ...saved } = await writeSpec(projectRoot, name, yaml, base);
      return saveReply(base, saved, followedOn === undefined ? {} : { followedOn });
    }),
    recordComponentConformance: inProject(async (projectRoot, { platform, name, componentId, ...what }) => ({
      ok: true,
      path: await recordComponentConformanceForPlatform(projectRoot, platform, name, componentId, what),
    })),
    readComponentFrom: inProject((projectRoot, { platform, name }) => readComponentFrom(projectRoot, platform, name)),
    listAllPlatformComponents: inProject(async (projectRoot) => ({
      platforms: await listAllPlatformComponents(projectRoot),
    })),
  });
