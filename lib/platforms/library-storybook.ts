/*
 * Builds the text of a library's Storybook configuration and writes it into the `.storybook`
 * folder. A fresh setup writes the preview, the test setup and finally the main file, all for one
 * framework name. Later calls touch less: one adds the token imports to whatever preview exists,
 * the other regenerates the main file and replaces it only if it differs from the old one by known
 * blocks. Both the first writing and the renewal go through the same template, so its text also
 * serves to recognize earlier output.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { storybookFrameworkFor } from '../../common/platforms/storybook-framework.ts';
import type { TokenModeAxis } from '../../common/tokens/token-layout.ts';
import { updateFile, writeFileAtomic } from '../files/atomic-file.ts';
import { addImports } from './library-tokens.ts';
import { previewBody } from './preview-modes.ts';
import { renderVitestSetup } from './storybook-vitest.ts';

/**
 * Doubles as the sign by which `addImports` knows a preview that has its imports already. The path
 * starts from `.storybook`.
 */
const FONTS_IMPORT = "import '../src/tokens/fonts.css';";
/**
 * Has to contain the sign above, or each further call would put the imports in again.
 */
const TOKEN_IMPORTS = `import '../src/tokens/variables.css';\n${FONTS_IMPORT}\n`;

/** Replaces the library's Storybook configuration. */
export async function writeStorybookConfig(
  libraryDir: string,
  platformId: string,
  conventions: PlatformConventions,
  modes: TokenModeAxis | null = null,
): Promise<void> {
  const framework = storybookFrameworkFor(platformId, conventions);
  const write = (name: string, text: string) => writeFileAtomic(join(libraryDir, '.storybook', name), text);
  // A preview that the library brought along holds decorators that its stories need.
  if (!previewFiles(libraryDir).some(existsSync)) {
    await write('preview.ts', `import type { Preview } from '${framework}';\n${TOKEN_IMPORTS}\n${previewBody(modes)}`);
  }
  // Written even where the library keeps its own preview.
  await write('vitest.setup.ts', renderVitestSetup(framework));
  // Last, since a library with this file counts as set up.
  await write('main.ts', main(framework));
}

/** Lets the stories see the tokens, also in a preview that the library brought along. */
export async function ensurePreviewTokenImport(libraryDir: string): Promise<void> {
  const files = previewFiles(libraryDir);
  // True as soon as one of the files exists, even if it had the imports and nothing was written.
  const isThere = await addImports(files, TOKEN_IMPORTS, FONTS_IMPORT);
  if (!isThere) await writeFileAtomic(files[0] as string, `${TOKEN_IMPORTS}export default {};\n`);
}

/** Where a library may have its preview. With a second one, Storybook would pass over the first. */
export function previewFiles(libraryDir: string): string[] {
  // The order counts: `addImports` stops at the first file that exists, and a new preview takes
  // the first name, `preview.ts`.
  return ['ts', 'js', 'tsx', 'jsx', 'mts', 'mjs'].map((ending) => join(libraryDir, '.storybook', `preview.${ending}`));
}

const VUE_SETTINGS = `  // Bundled only once a story asks for it, Vue comes too late for the first one, which stays blank.
  viteFinal: (config) => mergeConfig(config, { optimizeDeps: { include: ['vue'] } }),
`;

/**
 * Depends on the framework name alone, which lets `renewStorybookConfig` rebuild the text from an
 * existing file and compare.
 */
function main(framework: string): string {
  const isVue = framework === '@storybook/vue3-vite';
  return `${FILES_IMPORT}import type { StorybookConfig } from '${framework}';
${isVue ? "import { mergeConfig } from 'vite';\n" : ''}
const config: StorybookConfig = {
  stories: ['../src/**/*.mdx', '../src/**/*.stories.@(js|jsx|mjs|ts|tsx|svelte|vue)'],
  addons: [
    '@chromatic-com/storybook',
    '@storybook/addon-vitest',
    '@storybook/addon-a11y',
    '@storybook/addon-docs',
    '@storybook/addon-onboarding',
  ],
  framework: '${framework}',
  // A list of first steps, which begins with a survey.
  features: { sidebarOnboardingChecklist: false },
${isVue ? VUE_SETTINGS : ''}};

${IN_STUDIO}${ONE_OF_EACH}export default config;
`;
}

/**
 * The condition is part of the written file, so it is decided whenever Storybook loads that file,
 * not when it is written.
 */
const IN_STUDIO = `// Every few seconds it has git look through the project, and Corvalen takes its own pictures.
if (process.env.CORVALEN_STUDIO) config.addons = config.addons?.filter((addon) => addon !== '@chromatic-com/storybook');

`;

/** Two people may have made a component of one name, each in another folder. */
const ONE_OF_EACH = `// Of two files with one title, Storybook would show none, and nothing else either. The second one waits for the first to go.
const shown = new Map<string, string>();
config.experimental_indexers = (indexers = []) =>
  indexers.map((indexer) => ({
    ...indexer,
    createIndex: async (file, options) => {
      const entries = await indexer.createIndex(file, options);
      const title = entries[0]?.title ?? '';
      for (const [former, owner] of shown) if (owner === file) shown.delete(former);
      const first = shown.get(title);
      if (first === undefined || !existsSync(first)) {
        shown.set(title, file);
        return entries;
      }
      const lookAgain = () => {
        unwatchFile(first, lookAgain);
        utimes(file, new Date(), new Date(), () => {});
      };
      watchFile(first, { persistent: false }, lookAgain);
      return [];
    },
  }));

`;
/**
 * For the indexer above: it checks whether the first file still exists, watches it, and touches
 * the second one once the first changes.
 */
const FILES_IMPORT = "import { existsSync, unwatchFile, utimes, watchFile } from 'node:fs';\n";

/** Brings a configuration up to date that was written here before, and that nobody has changed since. */
export async function renewStorybookConfig(libraryDir: string): Promise<void> {
  await updateFile(join(libraryDir, '.storybook', 'main.ts'), (text) => {
    // Finds the line just as `main` writes it, with two spaces and single quotes. A missing file
    // or a reformatted line gives undefined, and nothing is renewed.
    const [, framework] = /^ {2}framework: '([^']+)',$/m.exec(text ?? '') ?? [];
    const renewed = framework === undefined ? null : main(framework);
    // A file that lacks only the `IN_STUDIO` block still matches and is renewed; one with an addon
    // of the owner's differs and stays.
    const isOurs = renewed !== null && text !== null && withoutAdditions(renewed) === withoutAdditions(text);
    return isOurs && renewed !== text ? renewed : null;
  });
}

/**
 * Removes each block only in its present wording. After a change to a block, or to the rest of the
 * template, files with the former text no longer match and are left as they are.
 */
const withoutAdditions = (text: string) =>
  [FILES_IMPORT, IN_STUDIO, ONE_OF_EACH].reduce((rest, addition) => rest.replace(addition, ''), text);
