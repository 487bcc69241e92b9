import { block, componentExample, simpleElement } from '../components/package-example.ts';
import type { IndexedPlatform } from './component-index.ts';

/** What a new Vite application of each framework begins with. */
const FILES: Record<string, string> = {
  react: 'src/App.tsx',
  vue: 'src/App.vue',
  svelte: 'src/App.svelte',
  lit: 'src/my-element.ts',
  vanilla: 'src/main.ts',
};

interface FirstPage {
  packageName: string;
  framework: string;
  /** Instructions that load them. */
  stylesheets: readonly string[];
  /** A function component in React, of which every name is exported. Null where there is none. */
  example: string | null;
}

/** The paragraphs; none for a package that exports nothing to show. */
export async function firstPageText(
  platform: IndexedPlatform,
  { packageName, framework, stylesheets, example }: FirstPage,
): Promise<string[]> {
  const names = platform.components.flatMap(({ name, publicNames }) =>
    // Without a framework the package exports what makes a component's markup.
    framework === 'vanilla' && publicNames.length > 0 ? name : publicNames.filter((one) => !one.includes('.')),
  );
  if (names.length === 0) return [];
  const file = FILES[framework];
  const place = file ? `, such as \`${file}\` of a new Vite application` : ', beside the stylesheets';
  const code =
    framework === 'react'
      ? reactPage(packageName, stylesheets, example ?? `function Page() {\n  return ${simpleElement(names)};\n}`)
      : await componentExample(packageName, framework, platform, names, stylesheets);
  return code ? [`A first page${place}:`, code] : [];
}

function reactPage(packageName: string, stylesheets: readonly string[], component: string): string {
  const hooks = [...new Set(component.match(/\buse[A-Z]\w*(?=[(<])/g))].sort();
  const names = [...new Set(component.match(/(?<=<)[A-Z]\w*/g))].sort();
  return block(
    'tsx',
    ...(hooks.length > 0 ? [`import { ${hooks.join(', ')} } from "react";`] : []),
    `import { ${names.join(', ')} } from ${JSON.stringify(packageName)};`,
    ...stylesheets,
    '',
    `export default ${component.trim()}`,
  );
}
