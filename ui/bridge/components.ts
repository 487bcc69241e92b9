/*
 * Turns calls on the component library, its recipes and its specs into contract operations.
 * Positional arguments are packed into a request object, and some replies are cut down to the one
 * field that is wanted. Two pairs share an operation and differ only in what they send or hand
 * back: the component listings, and the recording of conformance and of approvals.
 */
import type { Deviation } from '../../common/components/components.ts';
import { type ComponentWrite, components, type RecipeWrite } from '../../common/contract/components.ts';
import { client } from './client.ts';

const named = (name: string) => ({ name });

/** With those that share a name. */
export const listLibrary = client(components.listComponents);
/**
 * Hands back the list alone; `listLibrary` calls the same operation and keeps the rest of the
 * reply.
 */
export const listComponents = client(
  components.listComponents,
  () => undefined,
  (reply) => reply.components,
);
export const readComponent = client(components.readComponent, named);
export const writeComponentFiles = client(components.writeComponentFiles, (files: ComponentWrite) => files);
export const listRecipes = client(
  components.listRecipes,
  () => undefined,
  (reply) => reply.recipes,
);
export const readRecipe = client(components.readRecipe, named);
export const writeRecipeFiles = client(components.writeRecipeFiles, (files: RecipeWrite) => files);
export const deleteComponent = client(
  components.deleteComponent,
  (name: string, platform?: string, folder?: string) => ({
    name,
    platform,
    folder,
  }),
);
/** Answers the name as the library spells it. */
export const renameComponent = client(
  components.renameComponent,
  (folder: string, to: string, platform: string) => ({ folder, to, platform }),
  (reply) => reply.name,
);
export const writeSpec = client(components.writeSpec, (name: string, yaml: string, base?: string) => ({
  name,
  yaml,
  base,
}));
/**
 * Platform comes before name here and in the two calls below, but after it in `deleteComponent`.
 * Both are strings, so the compiler won't catch a swap.
 */
export const recordComponentConformance = client(
  components.recordComponentConformance,
  (platform: string, name: string, componentId?: string, knownSpec?: string) => ({
    platform,
    name,
    componentId,
    knownSpec,
  }),
);
/**
 * Goes through the same operation as `recordComponentConformance`, but sends `approved` in place
 * of `componentId` and `knownSpec`.
 */
export const approveDeviations = client(
  components.recordComponentConformance,
  (platform: string, name: string, approved: Deviation[]) => ({ platform, name, approved }),
);
export const readComponentFrom = client(components.readComponentFrom, (platform: string, name: string) => ({
  platform,
  name,
}));
export const listAllPlatformComponents = client(components.listAllPlatformComponents);
