import { conventionText, type PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { type BuiltinPlatformId, isBuiltinPlatform } from '../../common/platforms/platform-ids.ts';

/** What a platform's library is made with where its `platform.yml` doesn't say. */
const BUILTIN_DEFAULTS: Record<BuiltinPlatformId, { viteTemplate: string; storybookFramework: string }> = {
  react: { viteTemplate: 'react-ts', storybookFramework: '@storybook/react-vite' },
  lit: { viteTemplate: 'lit-ts', storybookFramework: '@storybook/web-components-vite' },
  vue: { viteTemplate: 'vue-ts', storybookFramework: '@storybook/vue3-vite' },
  svelte: { viteTemplate: 'svelte-ts', storybookFramework: '@storybook/svelte-vite' },
  vanilla: { viteTemplate: 'vanilla-ts', storybookFramework: '@storybook/html-vite' },
};

export function platformTemplateFor(platformId: string, conventions: PlatformConventions): string {
  return conventionText(conventions, 'scaffold', 'viteTemplate') ?? defaultsOf(platformId).viteTemplate;
}

/** The Storybook package that renders the platform's stories. */
export function storybookFrameworkFor(platformId: string, conventions: PlatformConventions): string {
  return conventionText(conventions, 'storybook', 'frameworkPackage') ?? defaultsOf(platformId).storybookFramework;
}

function defaultsOf(platformId: string) {
  return BUILTIN_DEFAULTS[isBuiltinPlatform(platformId) ? platformId : 'vanilla'];
}
