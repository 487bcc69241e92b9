/** Serves the canvas page, with what the project adds to the pages of its Storybook. */
import { dirname, join, relative } from 'node:path';
import { normalizePath } from 'vite';
import { portable, readText } from './paths.mjs';

/**
 * @param {import('./canvas-config.mjs').CanvasOptions} options
 * @returns {import('vite').Plugin}
 */
export function pagePlugin({ home, runtimeDir, storybookConfigDir }) {
  const own = (/** @type {string} */ name) => readText(join(runtimeDir, name));
  const project = (/** @type {string} */ name) => readText(join(storybookConfigDir, name));
  const scripts = `/${portable(relative(home, runtimeDir))}/src/`;
  return {
    name: 'corvalen-canvas:page',
    configureServer: (server) => () => {
      server.middlewares.use(async (request, response, next) => {
        if (URL.parse(request.url ?? '', 'http://localhost')?.pathname !== '/') return next();
        const page = await server.transformIndexHtml('/', own('index.html').replace('/src/', scripts));
        response.setHeader('content-type', 'text/html');
        response.setHeader('cache-control', 'no-cache');
        // A process of its own: all ports of a host share one otherwise. A story that hangs would go on in it as long as
        // a Storybook is open beside the canvas, and hold up the page that takes its place.
        response.setHeader('origin-agent-cluster', '?1');
        // By it the studio knows its own server.
        response.setHeader('x-corvalen-canvas', process.pid);
        response.end(page);
      });
    },
    // Only now, so that the library's tools, such as Tailwind, leave the canvas's own styles alone.
    transformIndexHtml: (html) =>
      html
        .replace('</title>', () => `</title><style>${own('canvas.css')}</style>`)
        .replace('</head>', () => `${project('preview-head.html')}</head>`)
        .replace(/<body[^>]*>/, (body) => `${body}${project('preview-body.html')}`),
  };
}

/**
 * Finds the page's own files. Vite takes them for a package's, because of their folder, and has browsers keep those for a
 * year: the page would go on with the stories of its first day.
 * @param {import('./canvas-config.mjs').CanvasOptions} options
 * @returns {import('vite').Plugin}
 */
export function pageFilesPlugin({ home, runtimeDir }) {
  const isOwn = (/** @type {string} */ path) => path.startsWith(`${normalizePath(runtimeDir)}/`);
  return {
    name: 'corvalen-canvas:page-files',
    enforce: 'pre',
    resolveId(source, importer) {
      const asked = normalizePath(source);
      if (isOwn(asked)) return asked;
      const path = normalizePath(join(importer && source.startsWith('.') ? dirname(importer) : home, source));
      return isOwn(path) ? path : null;
    },
  };
}
