/** Tells the canvas page why a file can't be compiled, and when that has changed. */
import { join, relative } from 'node:path';
import { stripVTControlCharacters } from 'node:util';
import { normalizePath } from 'vite';

/**
 * @param {{ dsLibDir: string, runtimeDir: string }} options
 * @returns {import('vite').Plugin}
 */
export function faultPlugin({ dsLibDir, runtimeDir }) {
  const storiesModule = normalizePath(join(runtimeDir, 'src', 'stories.generated.ts'));
  const manifest = normalizePath(join(dsLibDir, 'package.json'));
  return {
    name: 'corvalen-canvas:faults',
    configureServer(server) {
      server.watcher.add(manifest);
      // Behind Vite's own checks of who asks.
      return () => {
        server.middlewares.use('/@corvalen-canvas/fault', async (request, response) => {
          const { searchParams } = new URL(request.url ?? '', 'http://localhost');
          const { pathname = '' } = URL.parse(searchParams.get('url') ?? '') ?? {};
          const fault = await findFault(server, decodeURI(pathname));
          response.setHeader('content-type', 'application/json');
          response.end(JSON.stringify(fault && describeFault(fault, dsLibDir)));
        });
      };
    },
    hotUpdate({ file, modules }) {
      return this.environment.name === 'client' ? withStories(file, modules, this.environment.moduleGraph) : undefined;
    },
    // Vite 5 knows only this one.
    handleHotUpdate: ({ file, modules, server }) => withStories(file, modules, server.moduleGraph),
  };

  /**
   * Vite tells the page of changes in what was loaded. A file that never could be is mended without a word, and so is
   * one that only lacked a package.
   * @template {{ isSelfAccepting?: boolean }} Module
   * @param {string} file
   * @param {Module[]} modules
   * @param {{ getModulesByFile(file: string): Set<Module> | undefined }} graph
   */
  function withStories(file, modules, graph) {
    const isNews = file === manifest || modules.some(({ isSelfAccepting }) => isSelfAccepting === undefined);
    return isNews ? [...modules, ...(graph.getModulesByFile(storiesModule) ?? [])] : undefined;
  }
}

/**
 * Looks through a file and all that it imports of the library.
 * @param {import('vite').ViteDevServer} server
 * @param {string} url
 * @param {Set<string>} seen
 * @returns {Promise<import('vite').Rollup.RollupError | null>}
 */
async function findFault(server, url, seen = new Set()) {
  if (seen.has(url) || url.includes('/node_modules/')) return null;
  seen.add(url);
  try {
    await server.transformRequest(url);
  } catch (error) {
    return /** @type {import('vite').Rollup.RollupError} */ (error);
  }
  const module = await server.moduleGraph.getModuleByUrl(url);
  for (const imported of module?.importedModules ?? []) {
    const fault = await findFault(server, imported.url, seen);
    if (fault) return fault;
  }
  return null;
}

/**
 * Every compiler puts the file's name and the lines around the fault into its message in a way of its own.
 * @param {{ message: string } & Partial<import('vite').Rollup.RollupError>} fault
 * @param {string} dsLibDir
 */
export function describeFault({ message, frame, id, loc }, dsLibDir) {
  const path = id?.replace(/\?.*$/, '');
  const [first = '', ...rest] = stripVTControlCharacters(message)
    .replace(/^(Transform|Build) failed with \d+ errors?:\s*/, '')
    .replaceAll(path || '\0', '')
    .split('\n');
  const line = loc?.line ?? /:(\d+):\d+ \]/.exec(rest[0] ?? '')?.[1];
  const place = path && [normalizePath(relative(dsLibDir, path)), line].filter(Boolean).join(':');
  const sentence = first
    .replace(/^(\[[^\]]*\] )?(:\d+)*: /, '$1')
    .replace(/^(ERROR: |\[PARSE_ERROR\] )/, '')
    .replace(/ \(\d+:\d+\)$/, '');
  const excerpt = stripVTControlCharacters(frame ?? rest.join('\n')).trimEnd();
  return { message: [place, sentence].filter(Boolean).join(': '), ...(excerpt && { frame: excerpt }) };
}
