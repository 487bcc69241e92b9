/** Where the library says that its story files are, and what the canvas page gets to know of each. */
import { basename, dirname, relative, resolve } from 'node:path';
import { portable } from './paths.mjs';

/**
 * As people write it in Storybook's `main` file.
 * @typedef {string | { directory?: string, files?: string, titlePrefix?: string }} StoriesEntry
 */

/**
 * A folder and what counts as a story file in it.
 * @typedef {{ directory: string, files: string, titlePrefix: string }} Specifier
 */

const STORY_FILES = 'stories.@(js|jsx|mjs|ts|tsx)';
const DEFAULT_FILES = `**/*.@(mdx|${STORY_FILES})`;

/**
 * Where the stories are: as the platform says, else as its Storybook does, else in the platform's usual folders. A
 * Storybook beside the library may not know of those that are written there from now on.
 * @param {Pick<import('./canvas-config.mjs').CanvasOptions, 'dsLibDir' | 'storiesOverride' | 'fallbackDirs'> & { home?: string }} options
 * @param {import('./storybook-settings.mjs').StorybookMain} main
 * @returns {Promise<{ specifiers: Specifier[], source: string }>}
 */
export async function discoverSpecifiers(
  { dsLibDir, home = dsLibDir, storiesOverride, fallbackDirs },
  { file, settings },
) {
  if (storiesOverride?.length) {
    const specifiers = storiesOverride.map((entry) => normalizeStoriesEntry(entry, dsLibDir));
    return { specifiers, source: 'platform.yml canvas.stories' };
  }
  const { stories } = settings;
  const entries = typeof stories === 'function' ? await stories([]) : stories;
  const specifiers = (file && Array.isArray(entries) ? entries : [])
    .map((entry) => normalizeStoriesEntry(entry, dirname(file ?? '')))
    .filter((specifier) => !isDocsOnly(specifier));
  const folders = fallbackDirs.map((folder) => {
    return { directory: resolve(dsLibDir, folder), files: `**/*.${STORY_FILES}`, titlePrefix: '' };
  });
  if (file && specifiers.length > 0) {
    const all = home === dsLibDir ? specifiers : [...specifiers, ...folders];
    return { specifiers: all, source: portable(relative(dsLibDir, file)) };
  }
  return { specifiers: folders, source: 'platform.yml paths' };
}

/**
 * @param {StoriesEntry} entry
 * @param {string} configDir
 * @returns {Specifier}
 */
export function normalizeStoriesEntry(entry, configDir) {
  if (typeof entry !== 'string') {
    const { directory = '.', files = DEFAULT_FILES, titlePrefix = '' } = entry;
    return { directory: resolve(configDir, directory), files, titlePrefix };
  }
  const segments = entry.split('/');
  const glob = segments.findIndex((segment) => /[*?[\]{}()!+@]/.test(segment));
  if (glob !== -1) {
    const folder = segments.slice(0, glob).join('/') || '.';
    return { directory: resolve(configDir, folder), files: segments.slice(glob).join('/'), titlePrefix: '' };
  }
  const path = resolve(configDir, entry);
  const isFile = /\.[a-z\d]+$/i.test(segments.at(-1) ?? '');
  return isFile
    ? { directory: dirname(path), files: basename(path), titlePrefix: '' }
    : { directory: path, files: DEFAULT_FILES, titlePrefix: '' };
}

/** @param {Specifier} specifier */
export function isDocsOnly({ files }) {
  return /\.mdx$/i.test(files) && !files.includes('stories');
}

/**
 * Tells the page in which order a story file defines its stories, as Storybook's own builder does: the exports of a
 * module come sorted by name.
 * @returns {import('vite').Plugin}
 */
export function exportOrderPlugin() {
  return {
    name: 'corvalen-canvas:export-order',
    enforce: 'post',
    transform(code, id) {
      if (!/\.(stories|story)\.(js|jsx|mjs|ts|tsx)(\?|$)/.test(id) || code.includes('__namedExportsOrder')) return null;
      try {
        const order = namedExportOrder(this.parse(code));
        return { code: `${code}\nexport const __namedExportsOrder = ${JSON.stringify(order)};\n`, map: null };
      } catch {
        return null;
      }
    },
  };
}

/**
 * Story files name documents as the page that Storybook shows beside them. Only Storybook's add-on for documents could
 * compile those.
 * @param {import('vite').Plugin[]} others
 * @returns {import('vite').Plugin}
 */
export function documentsPlugin(others) {
  const isCompiled = others.some(({ name }) => name?.includes('mdx'));
  return {
    name: 'corvalen-canvas:documents',
    enforce: 'pre',
    load: (id) => (!isCompiled && /\.mdx$/.test(id) ? 'export default () => null;' : null),
  };
}

/** @param {ReturnType<import('vite').Rollup.PluginContext['parse']>} program */
export function namedExportOrder(program) {
  return program.body.flatMap((statement) => {
    if (statement.type !== 'ExportNamedDeclaration') return [];
    const { declaration, specifiers } = statement;
    if (declaration?.type === 'VariableDeclaration') {
      return declaration.declarations.flatMap(({ id }) => (id.type === 'Identifier' ? [id.name] : []));
    }
    if (declaration)
      return 'id' in declaration && declaration.id && 'name' in declaration.id ? [declaration.id.name] : [];
    const names = specifiers.map(({ exported }) => ('name' in exported ? exported.name : String(exported.value)));
    return names.filter((name) => name !== 'default');
  });
}
