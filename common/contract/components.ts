import type {
  ComponentFiles,
  ComponentTexts,
  ComponentWrite,
  Deviation,
  PlatformComponentListing,
  RecipeFiles,
  RecipeTexts,
  RecipeWrite,
  RenderingSource,
} from '../components/components.ts';
import type { SaveReply } from '../values/saved.ts';
import { family, operation, outside } from './operation.ts';
import { anyRecord, listOf, optional, platformId, record, text } from './shapes.ts';

const named =
  (route: string) =>
  ({ name }: { name: string }) =>
    `${route}?name=${encodeURIComponent(name)}`;

export const components = family({
  listComponents: operation<void, { components: string[] }>(
    outside.get('/api/list-components', 'fixed', 'Failed to list components'),
  ),
  readComponent: operation<{ name: string }, ComponentFiles>(
    outside.get(named('/api/read-component'), 'fixed', 'Failed to read component'),
    record({ name: text }),
  ),
  writeComponentFiles: operation<ComponentWrite, SaveReply<ComponentTexts, { path: string }>>(
    outside.post('/api/write-component', 'fixed', 'Failed to write component files'),
    record({
      name: text,
      tsx: optional(text),
      css: optional(text),
      stories: optional(text),
      template: optional(text),
      schema: optional(text),
      base: optional(anyRecord<Partial<ComponentTexts>>()),
    }),
  ),
  listRecipes: operation<void, { recipes: string[] }>(
    outside.get('/api/list-recipes', 'fixed', 'Failed to list recipes'),
  ),
  readRecipe: operation<{ name: string }, RecipeFiles>(
    outside.get(named('/api/read-recipe'), 'fixed', 'Failed to read recipe'),
    record({ name: text }),
  ),
  writeRecipeFiles: operation<RecipeWrite, SaveReply<RecipeTexts, { path: string; specPath: string }>>(
    outside.post('/api/write-recipe', 'readable', 'Failed to write recipe files'),
    record({
      name: text,
      tsx: optional(text),
      css: optional(text),
      stories: optional(text),
      spec: optional(text),
      base: optional(anyRecord<Partial<RecipeTexts>>()),
    }),
  ),
  /** Fails when `platform`, the active one as the user sees it, isn't that any more. */
  deleteComponent: operation<{ name: string; platform?: string }, { ok: true; removed: string[] }>(
    outside.post('/api/delete-component', 'readable', 'Failed to delete component'),
    record({ name: text, platform: optional(platformId) }),
  ),
  /**
   * With `base`, the text that `yaml` was made from, what others have changed since then stays. `followedOn` is the active
   * platform, when its component followed the spec up to this change.
   */
  writeSpec: operation<{ name: string; yaml: string; base?: string }, SaveReply<string, { followedOn?: string }>>(
    outside.post('/api/write-spec', 'text', 'Failed to write spec'),
    record({ name: text, yaml: text, base: optional(text) }),
  ),
  /** With `approved`, deviations that the designer has seen and allows, it says nothing else of the component. */
  recordComponentConformance: operation<
    { platform: string; name: string; componentId?: string; approved?: Deviation[] },
    { ok: true; path: string }
  >(
    outside.post('/api/record-component-conformance', 'readable', 'Failed to record component conformance'),
    record({
      platform: platformId,
      name: text,
      componentId: optional(text),
      approved: optional(listOf(anyRecord<Deviation>())),
    }),
  ),
  readComponentFrom: operation<{ platform: string; name: string }, RenderingSource>(
    outside.get(
      ({ platform, name }: { platform: string; name: string }) =>
        `/api/read-component-from?platform=${encodeURIComponent(platform)}&name=${encodeURIComponent(name)}`,
      'fixed',
      'Failed to read component from platform',
    ),
    record({ platform: platformId, name: text }),
  ),
  listAllPlatformComponents: operation<void, { platforms: Record<string, PlatformComponentListing> }>(
    outside.get('/api/all-platform-components', 'fixed', 'Failed to list all platform components'),
  ),
});
