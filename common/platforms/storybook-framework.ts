/*
 * Chooses the Storybook package by platform: a name declared in the conventions wins, else a
 * default by id.
 */
import { conventionText, type PlatformConventions } from './platform-conventions.ts';
import { type BuiltinPlatformId, isBuiltinPlatform } from './platform-ids.ts';

const USUAL: Record<BuiltinPlatformId, string> = {
  react: '@storybook/react-vite',
  lit: '@storybook/web-components-vite',
  vue: '@storybook/vue3-vite',
  svelte: '@storybook/svelte-vite',
  vanilla: '@storybook/html-vite',
};

/** The Storybook package that renders the platform's stories. */
export function storybookFrameworkFor(platform: string, conventions: PlatformConventions): string {
  return (
    conventionText(conventions, 'storybook', 'frameworkPackage') ??
    USUAL[isBuiltinPlatform(platform) ? platform : 'vanilla']
  );
}
