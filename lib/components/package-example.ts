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

/** In a page of a new Vite application, which brings Lit along and has a place for this element. */
const litPage = (imports: readonly string[], element: string) => [
  "import { html, LitElement } from 'lit';",
  "import { customElement } from 'lit/decorators.js';",
  ...imports,
  '',
  "@customElement('my-element')",
  'export class MyElement extends LitElement {',
  '  render() {',
  `    return html\`${element}\`;`,
  '  }',
  '}',
];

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
      const imports = [`import '${packageName}';`, ...stylesheets];
      if (!tag) return block('ts', ...imports);
      const markup = `<${tag}>${SIMPLE[name] ?? ''}</${tag}>`;
      return stylesheets.length > 0
        ? block('ts', ...litPage(imports, markup))
        : [block('ts', ...imports), block('html', markup)].join('\n\n');
    }
    default: {
      const [markup = ''] = (await fileOf(library, name, 'template'))
        .replace(/<!--.*?-->/gs, '')
        .trim()
        .split(/\n\s*\n/);
      if (!markup) return null;
      const shown = markup.replace(/[\\`]|\$(?=\{)/g, '\\$&');
      return framework === 'vanilla' && stylesheets.length > 0
        ? block('ts', ...stylesheets, '', `document.body.innerHTML = \`${shown}\`;`)
        : block('html', markup);
    }
  }
}

export function block(language: string, ...lines: string[]): string {
  return [`\`\`\`${language}`, ...lines, '```'].join('\n');
}

async function fileOf({ conventions, componentsDir }: Library, name: string, role: 'source' | 'template') {
  return readText(renderingFiles(conventions, componentsDir, name)[role]);
}
