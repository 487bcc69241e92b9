/** How a page of each framework shows a component of a package. */
import type { PlatformContext } from '../layout/platform-context.ts';
import { readText, renderingFiles } from './rendering-files.ts';

type Library = Pick<PlatformContext, 'conventions' | 'componentsDir'>;

/** Those that need no more than a text to show something, the best known first. */
const SIMPLE: Record<string, string> = { Button: 'Save changes', Badge: 'New' };

/** As JSX, Vue and Svelte write it. Null without a component. */
export function simpleElement(components: readonly string[]): string | null {
  const name = simplest(components);
  if (name === undefined) return null;
  const text = SIMPLE[name];
  return text ? `<${name}>${text}</${name}>` : `<${name} />`;
}

const simplest = (components: readonly string[]) =>
  Object.keys(SIMPLE).find((simple) => components.includes(simple)) ?? components[0];

/**
 * A block of code; null for a package that exports nothing to show. `stylesheets` are instructions that load them, for a
 * page that stands by itself.
 */
export async function componentExample(
  packageName: string,
  framework: string,
  library: Library,
  components: readonly string[],
  stylesheets: readonly string[] = [],
): Promise<string | null> {
  const name = simplest(components);
  if (name === undefined) return null;
  const element = simpleElement(components);
  const from = `import { ${name} } from '${packageName}';`;
  switch (framework) {
    case 'react':
      return block('tsx', from, ...stylesheets, '', `export const Page = () => ${element};`);
    case 'vue':
      return block(
        'vue',
        ...['<script setup lang="ts">', from, ...stylesheets, '</script>'],
        '',
        `<template>${element}</template>`,
      );
    case 'svelte':
      return block(
        'svelte',
        ...['<script lang="ts">', ...[from, ...stylesheets].map((line) => `  ${line}`), '</script>'],
        '',
        element as string,
      );
    case 'lit': {
      const source = await fileOf(library, name, 'source');
      const tag = /@customElement\(\s*['"]([\w-]+)|customElements\.define\(\s*['"]([\w-]+)/
        .exec(source)
        ?.slice(1)
        .join('');
      const markup = tag ? ['', `document.body.append(document.createElement('${tag}'));`] : [];
      return block('ts', `import '${packageName}';`, ...stylesheets, ...markup);
    }
    default: {
      const [markup = ''] = (await fileOf(library, name, 'template'))
        .replace(/<!--.*?-->/gs, '')
        .trim()
        .split(/\n\s*\n/);
      return markup ? block('html', markup) : null;
    }
  }
}

export function block(language: string, ...lines: string[]): string {
  return [`\`\`\`${language}`, ...lines, '```'].join('\n');
}

async function fileOf({ conventions, componentsDir }: Library, name: string, role: 'source' | 'template') {
  return readText(renderingFiles(conventions, componentsDir, name)[role]);
}
