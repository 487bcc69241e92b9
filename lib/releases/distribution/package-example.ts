/** How a page of each framework shows a component of a package. */
import { join } from 'node:path';
import { componentFileNames } from '../../../common/components/component-file-names.ts';
import { componentDirFor } from '../../components/component-paths.ts';
import { readTextFile } from '../../files/atomic-file.ts';
import type { PlatformContext } from '../../layout/platform-context.ts';

/** Those that need no more than a text to show something, the best known first. */
const SIMPLE: Record<string, string> = { Button: 'Save changes', Badge: 'New' };

/** A block of code; null for a package that exports nothing to show. */
export async function componentExample(
  packageName: string,
  framework: string,
  platform: PlatformContext,
  components: readonly string[],
): Promise<string | null> {
  // The order of SIMPLE decides, not that of the package: a package with Badge before Button still
  // shows Button. When it has neither, its first component is taken, and an empty list leaves
  // undefined, which ends in null.
  const name = Object.keys(SIMPLE).find((simple) => components.includes(simple)) ?? components[0];
  if (name === undefined) return null;
  // A name outside SIMPLE has no text here, so Card becomes a self-closing element while Button
  // wraps Save changes.
  const text = SIMPLE[name];
  const element = text ? `<${name}>${text}</${name}>` : `<${name} />`;
  const from = `import { ${name} } from '${packageName}';`;
  switch (framework) {
    case 'react':
      return block('tsx', from, '', `export const Page = () => ${element};`);
    case 'vue':
      return block('vue', '<script setup lang="ts">', from, '</script>', '', `<template>${element}</template>`);
    case 'svelte':
      return block('svelte', '<script lang="ts">', `  ${from}`, '</script>', '', element);
    case 'lit': {
      const source = await fileOf(platform, name, 'source');
      // One of the two groups stays undefined in a match, and join turns that into nothing, so the
      // result is the tag from whichever form the source uses. Without a match the example is the
      // import alone.
      const tag = /@customElement\(\s*['"]([\w-]+)|customElements\.define\(\s*['"]([\w-]+)/
        .exec(source)
        ?.slice(1)
        .join('');
      const markup = tag ? ['', `document.body.append(document.createElement('${tag}'));`] : [];
      return block('ts', `import '${packageName}';`, ...markup);
    }
    default: {
      // Comments go first, so that one at the top doesn't count as the first part. What is left is
      // cut at the first blank line, and an empty template ends in null.
      const [markup = ''] = (await fileOf(platform, name, 'template'))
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

/**
 * Gives an empty string when the conventions name no file for the role or the read yields nothing,
 * so callers can match and replace without a check.
 */
async function fileOf({ conventions, componentsDir }: PlatformContext, name: string, role: 'source' | 'template') {
  const file = componentFileNames(conventions, name)[role];
  return (file && (await readTextFile(join(componentDirFor(conventions, componentsDir, name), file)))) || '';
}
