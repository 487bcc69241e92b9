/*
 * Picks the Vite template of a new library: `scaffold.viteTemplate` in the conventions wins, then
 * the built-in platform's own default.
 */
import { conventionText, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { type BuiltinPlatformId, isBuiltinPlatform } from '../../common/platforms/platform-ids.ts';

/** What a platform's library is made with where its `platform.yml` doesn't say. */
const VITE_TEMPLATES: Record<BuiltinPlatformId, string> = {
  react: 'react-ts',
  lit: 'lit-ts',
  vue: 'vue-ts',
  svelte: 'svelte-ts',
  vanilla: 'vanilla-ts',
};

export function platformTemplateFor(platformId: string, conventions: PlatformConventions): string {
  // An id that isn't built in, such as "solid", gets "vanilla-ts".
  return (
    conventionText(conventions, 'scaffold', 'viteTemplate') ??
    VITE_TEMPLATES[isBuiltinPlatform(platformId) ? platformId : 'vanilla']
  );
}
