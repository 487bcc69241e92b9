/** What a component's files are called. Each platform's `platform.yml` says how. */
import { conventionText, conventionValue, type PlatformConventions } from '../platforms/platform-conventions.ts';
import { renderNameTemplate } from './component-names.ts';

export type FileRole = 'source' | 'style' | 'story' | 'template' | 'schema' | 'test';

/** The component's file of each role, in its folder; empty for a role that the platform doesn't have. */
export type ComponentFileNames = Record<Exclude<FileRole, 'test'>, string>;

/** All components' files lie together in the components folder. */
export function isFlatComponentLayout(conventions: PlatformConventions): boolean {
  return conventionValue(conventions, 'paths', 'componentDir') === '';
}

/**
 * What a listed name is rendered from, in file patterns and in code. Where folders are named in lower case, the
 * component listed as "button" is still Button in `{ComponentName}.css`.
 */
export function componentCodeName(conventions: PlatformConventions, name: string): string {
  const naming = isFlatComponentLayout(conventions)
    ? conventionText(conventions, 'output', 'filePattern')
    : conventionText(conventions, 'paths', 'componentDir');
  if (!/^[^{]*\{component[-_]name\}/.test(naming ?? '')) return name;
  const words = name.replaceAll('_', '-');
  return words.includes('-') ? words : words.charAt(0).toUpperCase() + words.slice(1);
}

export function componentFileNames(conventions: PlatformConventions, name: string): ComponentFileNames {
  const codeName = componentCodeName(conventions, name);
  const render = (key: string, fallback: string) => {
    const pattern = conventionText(conventions, 'output', key);
    return pattern === null ? fallback : renderNameTemplate(pattern, codeName);
  };
  return {
    source: render('filePattern', `${name}.tsx`),
    style: render('stylePattern', `${name}.css`),
    story: render('storyPattern', `${name}.stories.tsx`),
    template: render('templatePattern', ''),
    schema: render('schemaPattern', ''),
  };
}
