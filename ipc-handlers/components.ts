import { components } from '../common/contract/components.ts';
import { deleteComponent } from '../lib/components/component-deletion.ts';
import { listComponents, readComponent, writeComponentFiles, writeSpec } from '../lib/components/component-store.ts';
import {
  listAllPlatformComponents,
  readComponentFrom,
  recordComponentConformanceForPlatform,
} from '../lib/components/platform-renderings.ts';
import { type ApproveHooks, askOnce } from '../lib/components/post-write-hooks.ts';
import { listRecipes, readRecipeFiles, writeRecipeFiles } from '../lib/components/recipe-store.ts';
import { getProjectRoot } from '../lib/settings/settings-store.ts';
import { type Desktop, serve } from './serve.ts';

export const registerComponentHandlers = (desktop: Desktop) => {
  const approveHooks = askOnce(askAboutHooks(desktop));
  return serve(components, {
    listComponents: async () => ({ components: await listComponents(await getProjectRoot()) }),
    readComponent: async ({ name }) => readComponent(await getProjectRoot(), name),
    writeComponentFiles: async (files) => ({
      ok: true,
      path: await writeComponentFiles(await getProjectRoot(), files, approveHooks),
    }),
    listRecipes: async () => ({ recipes: await listRecipes(await getProjectRoot()) }),
    readRecipe: async ({ name }) => readRecipeFiles(await getProjectRoot(), name),
    writeRecipeFiles: async (files) => ({ ok: true, ...(await writeRecipeFiles(await getProjectRoot(), files)) }),
    deleteComponent: async ({ name }) => ({ ok: true, removed: await deleteComponent(await getProjectRoot(), name) }),
    writeSpec: async ({ name, yaml }) => {
      await writeSpec(await getProjectRoot(), name, yaml);
      return { ok: true };
    },
    recordComponentConformance: async ({ platform, name, componentId }) => ({
      ok: true,
      path: await recordComponentConformanceForPlatform(await getProjectRoot(), platform, name, componentId),
    }),
    readComponentFrom: async ({ platform, name }) => readComponentFrom(await getProjectRoot(), platform, name),
    listAllPlatformComponents: async () => ({ platforms: await listAllPlatformComponents(await getProjectRoot()) }),
  });
};

function askAboutHooks({ shell, window }: Desktop): ApproveHooks {
  return async (platformId, { commands, cwd }) => {
    const { button } = await shell.showMessageBox(
      {
        kind: 'question',
        title: `Commands of the ${platformId} platform`,
        message: 'Run these commands each time a component is written?',
        detail: `${commands.join('\n')}\n\nThey stand in the project's platform.yml, which may come from a teammate, and run in ${cwd}. You are asked again when they change.`,
        buttons: ["Don't run", 'Run'],
        defaultButton: 0,
        cancelButton: 0,
      },
      window,
    );
    return button === 1;
  };
}
