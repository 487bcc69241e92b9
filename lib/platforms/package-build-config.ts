import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { writeFileAtomic } from '../files/atomic-file.ts';
import { resolveTemplatePath } from '../settings/template-path.ts';
import { type PackagingProfile, SVELTE_SOURCES } from './packaging-profile.ts';

/** The folder of modules that come from other packages. npm never packs one that is named "node_modules". */
export const BUNDLED_PACKAGES = 'packages';

/** Ends the name of a module that is imported for its effect alone. Nobody may take it for unused. */
export const EFFECT_ENDING = '.effect.js';

/** What an import of a stylesheet has for a type. With another ending it would be taken for a component's that is gone. */
export const STYLESHEET_TYPES = 'stylesheet.d.mts';

/**
 * The Vite configuration that builds a library into `dist/`, with its token stylesheets and fonts beside the code. Each
 * module stays a file: an application that shows one component then loads nothing of the others.
 */
export function libraryViteConfig(options: { entry: string; globalName: string; profile: PackagingProfile }): string {
  const { entry, globalName, profile } = options;
  const { framework, vitePlugin, peers } = profile;
  const banner =
    framework === 'react'
      ? `
        // Where React also runs on the server, only a file that runs in the browser could import the module without it. On
        // the list of exports it would make every component part of each page.
        banner: ({ modules }) =>
          Object.values(modules).some(({ renderedLength }) => renderedLength > 0) ? "'use client';" : '',`
      : '';
  return `// Builds the library as a package. Corvalen rewrites this file.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
${vitePlugin ? `${vitePlugin.importLine}\n` : ''}import { defineConfig, type Plugin } from 'vite';

/** What the application that uses the package provides. */
const peers: string[] = ${JSON.stringify(peers)};

function emitTokens(): Plugin {
  return {
    name: 'corvalen-emit-tokens',
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        const emit = (fileName: string, source: string | Uint8Array) =>
          this.emitFile({ type: 'asset', fileName, source });
        const read = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8') : null);

        const variables = read('src/tokens/variables.css');
        if (variables !== null) emit('tokens/variables.css', variables);
        const fontStyles = read('src/tokens/fonts.css') ?? '/* No fonts declared. */\\n';
        emit('tokens/fonts.css', fontStyles);
        // Webpack leaves the import of a font service where it stands, and browsers pass over one that follows a rule.
        const services = fontStyles.match(/^@import .*\\n/gm) ?? [];
        const own = [...(variables === null ? [] : ['variables']), 'fonts'];
        emit('tokens/tokens.css', [...services, ...own.map((name) => \`@import './\${name}.css';\\n\`)].join(''));
        if (existsSync('src/tokens/fonts')) {
          const fonts = readdirSync('src/tokens/fonts', { recursive: true, withFileTypes: true });
          for (const font of fonts.filter((entry) => entry.isFile())) {
            const path = join(font.parentPath, font.name);
            emit(path.replaceAll('\\\\', '/').replace(/^src\\//, ''), readFileSync(path));
          }
        }
        // The package offers its stylesheet also while no component has styles.
        if (!bundle['style.css']) emit('style.css', '');
        emit('${STYLESHEET_TYPES}', 'export {};\\n');
      },
    },
  };
}

export default defineConfig({
  plugins: [${vitePlugin ? `${vitePlugin.call}, ` : ''}emitTokens()],
  publicDir: false,
  build: {
    lib: {
      entry: ${JSON.stringify(entry)},
      name: ${JSON.stringify(globalName)},
      formats: ['es'],
      cssFileName: 'style',
    },
    outDir: 'dist',
    emptyOutDir: true,
    cssCodeSplit: false,
    rollupOptions: {
      external: (id) => peers.some((peer) => id === peer || id.startsWith(\`\${peer}/\`)),
      output: {${banner}
        // An application that shows one component loads nothing of the others.
        preserveModules: true,
        preserveModulesRoot: 'src',
        entryFileNames: ({ name, isEntry, exports }) => {
          if (isEntry) return 'index.js';
          // Another package's lies wherever the machine has it, and npm never packs a folder named "node_modules".
          const path = name.replace(/^.*node_modules\\//, '${BUNDLED_PACKAGES}/');
          return path + (exports.length > 0 ? '.js' : '${EFFECT_ENDING}');
        },
      },
    },
  },
});
`;
}

/** What the configuration imports. */
export async function writeBuildScripts(libraryDir: string, { framework }: PackagingProfile): Promise<void> {
  if (framework !== 'svelte') return;
  const script = await readFile(resolveTemplatePath('platforms', SVELTE_SOURCES), 'utf8');
  await writeFileAtomic(join(libraryDir, 'scripts', SVELTE_SOURCES), script);
}
