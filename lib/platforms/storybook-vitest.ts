import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../common/values/records.ts';
import { readTextFile, writeFileAtomic } from '../files/atomic-file.ts';
import { readJsonLeniently } from '../files/json-file.ts';

/** Set to "1" in an audit: accessibility violations are then collected and don't fail the stories. */
export const CORVALEN_A11Y_AUDIT_ENV = 'VITE_CORVALEN_A11Y_AUDIT';

/** Names an installed browser that takes the place of the build that the library's Playwright asks for. */
export const CORVALEN_TEST_BROWSER_ENV = 'CORVALEN_TEST_BROWSER';

const SETUP_FILE = '.storybook/vitest.setup.ts';

/** The texts of the library's settings for Vite and Vitest, by the names of the files. */
export async function testSettings(libraryDir: string): Promise<Map<string, string>> {
  const isSetting = (name: string) => /^vite(st)?\.(config\.[cm]?[jt]s$|workspace\.)/.test(name);
  const settings = (await readdir(libraryDir)).filter(isSetting).map(async (name) => {
    return [name, await readFile(join(libraryDir, name), 'utf8').catch(() => '')] as const;
  });
  return new Map(await Promise.all(settings));
}

/**
 * Gives a library without one the Vitest project "storybook", and brings one up to date that nobody has changed since.
 */
export async function ensureStorybookVitestConfig(libraryDir: string): Promise<void> {
  const settings = await testSettings(libraryDir);
  const current = settings.get('vitest.config.ts');
  const isThere = [...settings].some(([name, text]) => name.startsWith('vitest.') || text.includes('storybookTest'));
  if (isThere && current === undefined) return;
  const viteConfig = [...settings.keys()].find((name) => name.startsWith('vite.config.')) ?? null;
  const manifest = await readJsonLeniently(join(libraryDir, 'package.json'));
  const setup = await readTextFile(join(libraryDir, SETUP_FILE));
  const usesVue = isRecord(manifest) && Object.values(manifest).some((part) => isRecord(part) && 'vue' in part);
  const setting = { viteConfig, hasSetup: setup !== null };
  const packages = [...(setup ?? '').matchAll(/ from '(@[^']+)'/g)].map(([, name = '']) => name);
  const text = renderVitestConfig({ ...setting, early: [...packages, ...(usesVue ? ['vue'] : [])] });
  const former = renderVitestConfig({ ...setting, early: usesVue ? ['vue'] : [] });
  if (!isThere || current === former) await writeFileAtomic(join(libraryDir, 'vitest.config.ts'), text);
}

/** A part of the generated configuration. */
const ANY_FOLDER = `// Paths that the tools take amiss: Storybook those with accents, Vitest with an apostrophe, Vite with brackets.
const anyFolder = {
  name: 'any-folder',
  transform: (code: string, id: string) => ({
    code: code
      .replace('convertToFilePath(import.meta.url)', () => JSON.stringify(id))
      .replace(/ from '(\\/@fs\\/.*)'$/gm, (_, path) => \` from \${JSON.stringify(path)}\`),
    map: null,
  }),
  configResolved({ optimizeDeps }: { optimizeDeps: { entries?: string | string[] } }) {
    const entries = [optimizeDeps.entries ?? []].flat();
    // Files among them are read as patterns too.
    optimizeDeps.entries = entries.map((entry) => (existsSync(entry) ? entry.replace(/[()[\\]{}]/g, '\\\\$&') : entry));
  },
};

`;

interface VitestSetting {
  /** The name of the library's own Vite configuration. */
  viteConfig: string | null;
  hasSetup: boolean;
  /** The packages to bundle before the first story runs. Found only then, they reload the page under it. */
  early: readonly string[];
}

function renderVitestConfig({ viteConfig, hasSetup, early }: VitestSetting): string {
  const importPath = `./${viteConfig?.replace(/(?<=\.config)\.[jt]s$/, '')}`;
  return `import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { storybookTest } from '@storybook/addon-vitest/vitest-plugin';
import { playwright } from '@vitest/browser-playwright';
${viteConfig ? "import type { UserConfigExport } from 'vite';\n" : ''}import { defineConfig${viteConfig ? ', mergeConfig' : ''} } from 'vitest/config';
${
  viteConfig
    ? `import viteConfig from '${importPath}';

const library = viteConfig as UserConfigExport;
`
    : ''
}
${ANY_FOLDER}const tests = defineConfig({
  test: {
    projects: [
      {
        extends: true,
        plugins: [storybookTest({ configDir: join(import.meta.dirname, '.storybook') }), anyFolder],${
          early.length > 0
            ? `
        // Found only while the first stories run, it would reload the page under them.
        optimizeDeps: { include: [${early.map((name) => `'${name}'`).join(', ')}] },`
            : ''
        }
        test: {
          name: 'storybook',
          browser: {
            enabled: true,
            headless: true,
            // Set by Corvalen where Playwright's own browser can't be downloaded.
            provider: playwright({ launchOptions: { executablePath: process.env.${CORVALEN_TEST_BROWSER_ENV} } }),
            instances: [{ browser: 'chromium' }],
          },${hasSetup ? `\n          setupFiles: ['${SETUP_FILE}'],` : ''}
        },
      },
    ],
  },
});

${
  viteConfig
    ? `export default defineConfig(async (env) =>
  mergeConfig(await (typeof library === 'function' ? library(env) : library), tests),
);`
    : 'export default tests;'
}
`;
}

/** The text of a library's `.storybook/vitest.setup.ts`. */
export function renderVitestSetup(frameworkPackage: string): string {
  return `import * as accessibility from '@storybook/addon-a11y/preview';
import { setProjectAnnotations } from '${frameworkPackage}';
import * as preview from './preview';

// An audit reports accessibility violations instead of failing the stories.
const isAudit = import.meta.env.${CORVALEN_A11Y_AUDIT_ENV} === '1';

setProjectAnnotations([
  accessibility,
  preview,
  ...(isAudit ? [{ parameters: { a11y: { test: 'todo' } } }] : []),
]);
`;
}
