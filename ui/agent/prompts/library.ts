/** What differs from one component library to the next, as the prompts need it. */
import {
  conventionText,
  conventionValue,
  type PlatformConventions,
} from '../../../common/platforms/platform-conventions.ts';
import { isBuiltinPlatform } from '../../../common/platforms/platform-ids.ts';
import { storybookFrameworkFor } from '../../../common/platforms/storybook-framework.ts';
import { readYamlRecord } from '../../../common/text/yaml-record.ts';
import { type AgentPlatformProfile, DEFAULT_FRAMEWORK } from './platform-profile.ts';

export interface Library {
  framework: string;
  conventions: PlatformConventions;
  /** "css-variables", "scss-variables", "css-modules", "tailwind", "styled-components" or a word of the library's own; empty where nobody says. */
  styling: string;
  /** The token layers, from the base up. */
  tokenLayers: readonly string[];
  /** Null where there is none that could be told by its name. */
  iconPackage: string | null;
  /** The package that has the types of stories; null where nobody knows. */
  storyPackage: string | null;
  /** All that its `package.json` asks for. */
  packages: readonly string[];
  /** Whether the run offers the model that tool. */
  offers(tool: string): boolean;
}

export function libraryOf(profile: AgentPlatformProfile): Library {
  const { framework = DEFAULT_FRAMEWORK, yaml = '', packages = [], tools, tokenLayers = [] } = profile;
  const conventions = readYamlRecord(yaml);
  const livesElsewhere = conventionText(conventions, 'paths', 'libraryRoot') !== null;
  return {
    framework,
    conventions,
    styling: conventionText(conventions, 'styling', 'approach') ?? (livesElsewhere ? '' : 'css-variables'),
    tokenLayers,
    iconPackage: packages.find((name) => ICON_PACKAGE.test(name)) ?? null,
    storyPackage:
      packages.find((name) => STORY_RENDERER.test(name)) ??
      packages.find((name) => STORY_FRAMEWORK.test(name)) ??
      (isBuiltinPlatform(framework)
        ? storybookFrameworkFor(framework, conventions)
        : conventionText(conventions, 'storybook', 'frameworkPackage')),
    packages,
    offers: (tool) => tools?.has(tool) ?? true,
  };
}

/** Up to Storybook 8 only a renderer's package has the types; later the framework's package hands them on. */
const STORY_RENDERER = /^@storybook\/(?:react|preact|vue3|svelte|web-components|html|angular|ember)$/;
const STORY_FRAMEWORK =
  /^@storybook\/(?:(?:react|preact|vue3|svelte|web-components|html)-\w+|nextjs(?:-vite)?|sveltekit)$/;
const ICON_PACKAGE =
  /^(?!.*plugin)(?:.*[/-])?(?:icons?|heroicons|octicons|lucide|phosphor|feather|fontawesome|iconify)(?:-.*|\/.*)?$/;

/** Whether the library asks for it; without a word on it, it does. */
export function asksFor({ conventions }: Library, key: 'forwardRef' | 'displayName'): boolean {
  return conventionValue(conventions, 'componentPattern', key) !== false;
}

export function exportsDefault({ conventions }: Library): boolean {
  return conventionText(conventions, 'componentPattern', 'exportStyle') === 'default';
}

/** One source file then holds one component, whatever belongs to it. */
export function hasSingleFileComponents({ framework }: Library): boolean {
  return framework === 'vue' || framework === 'svelte';
}

/** The names of those of the tools that the run offers, as a list in a sentence. */
export function offeredOf({ offers }: Library, tools: readonly string[], joint: 'and' | 'or'): string {
  const offered = tools.filter(offers);
  const last = offered.pop() ?? '';
  return offered.length > 0 ? `${offered.join(', ')} ${joint} ${last}` : last;
}
