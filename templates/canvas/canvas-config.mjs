/**
 * The canvas's Vite configuration. Vite loads it inside the component library, so that stories are compiled with the
 * library's own packages and settings.
 */
import { basename, join, relative, resolve } from 'node:path';
import * as vite from 'vite';
import { pageFilesPlugin, pagePlugin } from './canvas-page.mjs';
import { changedFilesPlugin } from './changed-files.mjs';
import { faultPlugin } from './compile-faults.mjs';
import { missedChangesPlugin } from './missed-changes.mjs';
import { firstFile, hasPackage, messageOf, portable } from './paths.mjs';
import { staticEntries, staticPlugin } from './static-files.mjs';
import { discoverSpecifiers, documentsPlugin, exportOrderPlugin } from './story-files.mjs';
import { storyListPlugin } from './story-list.mjs';
import { declaredViteConfig, readStorybookMain, withStorybookSettings } from './storybook-settings.mjs';

const DESCRIPTIONS = '@storybook/react/dist/entry-preview-docs.mjs';
/** What the page renders with. */
const RENDERER = ['react', 'react-dom', 'react-dom/client'];

/**
 * What the studio writes into `vite.config.mjs`. All folders are absolute.
 * @typedef {object} CanvasOptions
 * @property {string} framework
 * @property {string} dsLibDir The component library.
 * @property {string} home Where its Storybook has its packages and settings, mostly the library itself.
 * @property {string} runtimeDir The folder of this file.
 * @property {string} storybookConfigDir
 * @property {string} frameworkPackage
 * @property {string | null} libraryViteConfig
 * @property {import('./story-files.mjs').StoriesEntry[] | null} storiesOverride
 * @property {string[]} fallbackDirs Relative to the library.
 * @property {string[]} secretFiles Patterns of names.
 */

/**
 * @param {import('vite').ConfigEnv} env
 * @param {CanvasOptions} options
 * @returns {Promise<import('vite').UserConfig>}
 */
export async function createCanvasConfig(env, options) {
  const { dsLibDir, home, runtimeDir, storybookConfigDir, frameworkPackage } = options;
  const main = await readStorybookMain(env, storybookConfigDir);
  const declaredConfig = declaredViteConfig(main.settings, storybookConfigDir);
  const viteConfigFile = declaredConfig ?? options.libraryViteConfig;
  const own = await loadViteConfig(env, viteConfigFile, home);
  const { build, test, root, base, server, preview, cacheDir, plugins, publicDir, envDir, ...kept } =
    /** @type {import('vite').UserConfig & { test?: unknown }} */ (
      await withStorybookSettings(own, main.settings, options)
    );
  const found = await discoverSpecifiers(options, main);
  const previewFile = firstFile(storybookConfigDir, 'preview', ['tsx', 'ts', 'jsx', 'js', 'mts', 'mjs']);
  const shown = found.specifiers.map(({ directory, files }) => `${portable(relative(dsLibDir, directory))}/${files}`);
  console.log(`[corvalen-canvas] Stories from ${found.source}: ${shown.join(', ')}`);

  const hasAxe = hasPackage(home, 'axe-core');
  // Storybook 8 adds it to its own pages, but not to stories that are composed elsewhere.
  const has = (/** @type {string} */ part) => hasPackage(home, '@storybook/react', `dist/entry-preview-${part}.mjs`);
  const descriptions = has('docs') && !has('argtypes') ? DESCRIPTIONS : null;
  const staticFiles = staticEntries(main.settings.staticDirs, storybookConfigDir);
  const ownFolder = `/${portable(relative(home, runtimeDir))}/`;
  const libraryPlugins = (await withFrameworkPlugin(await flatten(plugins), options)).map((plugin) =>
    describingOnlyLibrary(plugin, ownFolder),
  );
  const { envPrefix = 'VITE_' } = kept;
  const shownFolders = [
    runtimeDir,
    dsLibDir,
    home,
    storybookConfigDir,
    ...found.specifiers.map(({ directory }) => directory),
    ...staticFiles.map(({ path }) => path),
    vite.searchForWorkspaceRoot(home),
    ...[...(server?.fs?.allow ?? []), publicDir || home].map((folder) => resolve(home, folder)),
  ];
  /** @type {{ show(folders: string[]): void } | undefined} */
  const guard = Reflect.get(globalThis, Symbol.for('corvalen.preview-guard'));
  // It keeps stories from importing what lies elsewhere, which Vite itself allows.
  guard?.show(shownFolders);
  return vite.mergeConfig(kept, {
    // As for the library's own Vite and Storybook: plugins look for their settings there, and imports may begin with "/".
    root: home,
    base: '/',
    // The library's root has a page of its own.
    appType: 'custom',
    publicDir: publicDir === false ? false : resolve(home, publicDir || 'public'),
    envDir: resolve(home, envDir || '.'),
    envPrefix: [envPrefix, 'STORYBOOK_'].flat(),
    cacheDir: join(home, 'node_modules', '.vite-corvalen-canvas'),
    plugins: [
      pageFilesPlugin(options),
      staticPlugin(staticFiles),
      ...libraryPlugins,
      documentsPlugin(libraryPlugins),
      exportOrderPlugin(),
      faultPlugin(options),
      missedChangesPlugin(),
      changedFilesPlugin(options, previewFile),
      storyListPlugin(options, found.specifiers, previewFile, main),
      pagePlugin(options),
      settingsPlugin([viteConfigFile, main.file], home, hasAxe),
    ],
    resolve: {
      // Packages and projects put stand-ins for their services under these. Vite 5 adds its own by itself.
      conditions: ['storybook', 'stories', 'test', ...(vite.defaultClientConditions ?? [])],
      alias: {
        '$corvalen-canvas/framework': frameworkPackage,
        '$corvalen-canvas/descriptions': descriptions ?? join(runtimeDir, 'src', 'no-descriptions.ts'),
        '$corvalen-canvas/axe': hasAxe ? 'axe-core' : join(runtimeDir, 'src', 'axe-missing.ts'),
      },
    },
    server: {
      host: 'localhost',
      strictPort: true,
      hmr: { overlay: false },
      // By the time the page asks for it, it is compiled.
      warmup: { clientFiles: [join(runtimeDir, 'src', 'main.ts'), ...(previewFile ? [previewFile] : [])] },
      fs: {
        allow: shownFolders,
        // A story could read them and send them away. What follows the studio's own are Vite's, newest version.
        deny: [...options.secretFiles, '.yarnrc.yml', '*.{crt,pem,key,p12,pfx,cer,der}', '**/.git/**'],
      },
    },
    // Never built, but the search for packages begins there. Patterns for it don't lead into hidden folders.
    build: { rollupOptions: { input: join(runtimeDir, 'src', 'main.ts') } },
    optimizeDeps: {
      // What the search misses is bundled late, and then the page loads again: the framework's package, which the page
      // knows by another name, and the checker, which only the first accessibility check asks for. After a search that a
      // broken story has ended, nothing is bundled for files in a folder of packages, and the page couldn't start.
      include: [
        frameworkPackage,
        ...RENDERER,
        ...(descriptions ? [descriptions] : []),
        ...(hasAxe ? ['axe-core'] : []),
      ],
    },
    // The compiler of these versions calls a function Button2 where its constant is called Button too.
    define: { CORVALEN_COUNTS_NAMES: String(Number.parseInt(vite.version, 10) < 8) },
    clearScreen: false,
  });
}

/**
 * What is read only when the server starts may change while it runs: the library's settings, and whether it has
 * axe-core. Package managers then write its package.json.
 * @param {(string | null)[]} files
 * @param {string} home
 * @param {boolean} hadAxe
 * @returns {import('vite').Plugin}
 */
function settingsPlugin(files, home, hadAxe) {
  const read = files.flatMap((file) => (file ? vite.normalizePath(resolve(file)) : []));
  return {
    name: 'corvalen-canvas:settings',
    configureServer(server) {
      server.watcher.add(read);
      server.watcher.on('change', (file) => {
        const hasNewAxe = basename(file) === 'package.json' && !hadAxe && hasPackage(home, 'axe-core');
        if (hasNewAxe || read.includes(vite.normalizePath(file))) void server.restart();
      });
    },
  };
}

/**
 * @param {import('vite').ConfigEnv} env
 * @param {string | null} file
 * @param {string} home
 * @returns {Promise<import('vite').UserConfig>}
 */
async function loadViteConfig(env, file, home) {
  if (!file) return {};
  try {
    return (await vite.loadConfigFromFile(env, file, home, 'silent'))?.config ?? {};
  } catch (error) {
    console.warn(`[corvalen-canvas] Ignoring ${file}: ${messageOf(error)}`);
    return {};
  }
}

/**
 * @param {unknown} plugins
 * @returns {Promise<import('vite').Plugin[]>}
 */
async function flatten(plugins) {
  const entry = await plugins;
  if (Array.isArray(entry)) return (await Promise.all(entry.map(flatten))).flat();
  return entry ? [/** @type {import('vite').Plugin} */ (entry)] : [];
}

/**
 * Storybook's plugins that describe components parse every module once more. For the canvas's own, where there are none,
 * that took a third of the time to the first story.
 * @param {import('vite').Plugin} plugin
 * @param {string} ownFolder
 * @returns {import('vite').Plugin}
 */
function describingOnlyLibrary(plugin, ownFolder) {
  const { name, transform } = plugin;
  if (!transform || !name?.includes('docgen')) return plugin;
  const describe = typeof transform === 'function' ? transform : transform.handler;
  /** @type {typeof describe} */
  const handler = function (code, id, ...more) {
    return id.includes(ownFolder) ? null : describe.call(this, code, id, ...more);
  };
  return { ...plugin, transform: typeof transform === 'function' ? handler : { ...transform, handler } };
}

/**
 * Libraries that other tools build may have none. Vite then compiles JSX by itself, as for their Storybook.
 * @param {import('vite').Plugin[]} plugins
 * @param {CanvasOptions} options
 */
async function withFrameworkPlugin(plugins, { framework, home }) {
  const isServed = framework !== 'react' || plugins.some(({ name }) => name?.startsWith('vite:react'));
  if (isServed || !hasPackage(home, '@vitejs/plugin-react')) return plugins;
  const { default: react } = await import('@vitejs/plugin-react');
  return [...plugins, ...(await flatten(react()))];
}
