import { components } from '../../common/contract/components.ts';
import { client } from './client.ts';

const named = (name: string) => ({ name });

export const listComponents = client(
  components.listComponents,
  () => undefined,
  (reply) => reply.components,
);
export const readComponent = client(components.readComponent, named);
export const writeComponentFiles = client(
  components.writeComponentFiles,
  (name: string, tsx?: string, css?: string, stories?: string, template?: string, schema?: string) => ({
    name,
    tsx,
    css,
    stories,
    template,
    schema,
  }),
);
export const listRecipes = client(
  components.listRecipes,
  () => undefined,
  (reply) => reply.recipes,
);
export const readRecipe = client(components.readRecipe, named);
export const writeRecipeFiles = client(
  components.writeRecipeFiles,
  (name: string, tsx?: string, css?: string, stories?: string, spec?: string) => ({ name, tsx, css, stories, spec }),
);
export const deleteComponent = client(components.deleteComponent, (name: string, platform?: string) => ({
  name,
  platform,
}));
export const writeSpec = client(components.writeSpec, (name: string, yaml: string, base?: string) => ({
  name,
  yaml,
  base,
}));
export const recordComponentConformance = client(
  components.recordComponentConformance,
  (platform: string, name: string, componentId?: string) => ({ platform, name, componentId }),
);
export const readComponentFrom = client(components.readComponentFrom, (platform: string, name: string) => ({
  platform,
  name,
}));
export const listAllPlatformComponents = client(components.listAllPlatformComponents);
