import type {
  ComponentFiles,
  ComponentTexts,
  Deviation,
  NameTwice,
  PlatformComponentListing,
  RecipeFiles,
  RecipeTexts,
  RenderingSource,
} from '../components/components.ts';
import type { SaveReply } from '../values/saved.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, listOf, optional, platformId, record, type Shaped, text } from './shapes.ts';

const named =
  (route: string) =>
  ({ name }: { name: string }) =>
    `${route}?name=${encodeURIComponent(name)}`;

/** An absent text leaves the file as it is, and so does an empty one but for the source. */
const componentWrite = record({
  name: text,
  tsx: optional(text),
  css: optional(text),
  stories: optional(text),
  template: optional(text),
  schema: optional(text),
  /** What the files held when the texts were made, as far as the writer knows. */
  base: optional(anyRecord<Partial<ComponentTexts>>()),
  /** The spec that a new component was made by: the one that is there, unless the writer knows an older one, or none. */
  knownSpec: optional(text),
});
export type ComponentWrite = Shaped<typeof componentWrite>;

/** An absent text leaves the file as it is; an empty one empties it. */
const recipeWrite = record({
  name: text,
  tsx: optional(text),
  css: optional(text),
  stories: optional(text),
  spec: optional(text),
  /** As for a component. */
  base: optional(anyRecord<Partial<RecipeTexts>>()),
});
export type RecipeWrite = Shaped<typeof recipeWrite>;

export const components = family({
  listComponents: operation<{ components: string[]; twice?: NameTwice[] }>(
    outside.get('/api/list-components', 'fixed', 'Failed to list components'),
  ),
  readComponent: operation<ComponentFiles>(
    outside.get(named('/api/read-component'), 'fixed', 'Failed to read component'),
  ).taking(record({ name: text })),
  writeComponentFiles: operation<SaveReply<ComponentTexts, { path: string }>>(
    outside.post('/api/write-component', 'fixed', 'Failed to write component files'),
  ).taking(componentWrite),
  listRecipes: operation<{ recipes: string[] }>(outside.get('/api/list-recipes', 'fixed', 'Failed to list recipes')),
  readRecipe: operation<RecipeFiles>(outside.get(named('/api/read-recipe'), 'fixed', 'Failed to read recipe')).taking(
    record({ name: text }),
  ),
  writeRecipeFiles: operation<SaveReply<RecipeTexts, { path: string; specPath: string }>>(
    outside.post('/api/write-recipe', 'readable', 'Failed to write recipe files'),
  ).taking(recipeWrite),
  /**
   * Fails when `platform`, the active one as the user sees it, isn't that any more. Of several with one name, `folder` says
   * which.
   */
  deleteComponent: operation<{ ok: true; removed: string[] }>(
    outside.post('/api/delete-component', 'readable', 'Failed to delete component'),
  ).taking(record({ name: text, platform: optional(platformId), folder: optional(text) })),
  /** Of several with one name, the one that lies in that folder among the components. */
  renameComponent: operation<{ ok: true; name: string }>(
    outside.fails('Renaming a component is only available in the desktop app.'),
  ).taking(record({ folder: text, to: text, platform: optional(platformId) })),
  /**
   * With `base`, the text that `yaml` was made from, what others have changed since then stays. `followedOn` is the active
   * platform, when its component followed the spec up to this change.
   */
  writeSpec: operation<SaveReply<string, { followedOn?: string }>>(
    outside.post('/api/write-spec', 'text', 'Failed to write spec'),
  ).taking(record({ name: text, yaml: text, base: optional(text) })),
  /**
   * The component is compared with the spec that is there, or with `knownSpec`, which others may have changed since. Where
   * that is empty nothing was compared. With `approved`, deviations that the designer has seen and allows, it says nothing
   * else of the component.
   */
  recordComponentConformance: operation<{ ok: true; path: string }>(
    outside.post('/api/record-component-conformance', 'readable', 'Failed to record component conformance'),
  ).taking(
    record({
      platform: platformId,
      name: text,
      componentId: optional(text),
      knownSpec: optional(text),
      approved: optional(listOf(anyRecord<Deviation>())),
    }),
  ),
  readComponentFrom: operation<RenderingSource>(
    outside.get(
      ({ platform, name }: { platform: string; name: string }) =>
        `/api/read-component-from?platform=${encodeURIComponent(platform)}&name=${encodeURIComponent(name)}`,
      'fixed',
      'Failed to read component from platform',
    ),
  ).taking(record({ platform: platformId, name: text })),
  listAllPlatformComponents: operation<{ platforms: Record<string, PlatformComponentListing> }>(
    outside.get('/api/all-platform-components', 'fixed', 'Failed to list all platform components'),
  ),
});
