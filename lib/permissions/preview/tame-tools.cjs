/** Keeps tools from doing for a page what no page shall have done, and asks them what the library's settings name. */
const { AsyncLocalStorage } = require('node:async_hooks');
const fs = require('node:fs');
const { registerHooks } = require('node:module');
const { Server } = require('node:net');
const { basename, dirname, resolve, sep } = require('node:path');
const { fileURLToPath } = require('node:url');
const { show } = require('./shown-places.cjs');

const GUARD = 'corvalen.preview-guard';
const REFUSED = 'Corvalen lets no page open an editor or write stories. Ask its agent, or use your own editor.';

/** A page can read the token of Storybook's channel, and speak there as the manager around it. */
const OF_PEOPLE = /^(openInEditor|saveStory|createNewStoryfile)Request$/;

/** By the modules that offer them: what each is replaced with. */
const tools = ({ admit, isClosed, isForSettings }) => [
  {
    module: /[\\/]@tailwindcss[\\/]oxide[\\/]index\.js$/,
    // Past Node.js it reads whatever a stylesheet names as a source. What looks like a class there gets into the page.
    Scanner: (Wild) =>
      function Scanner({ sources = [], ...options }) {
        for (const source of sources) if (!source.negated) admit(beginningOf(source), () => true);
        // One that has told its files finds nothing new in them.
        const closed = new Wild({ ...options, sources }).files.filter(isClosed);
        const without = closed.map((file) => ({ base: dirname(file), pattern: basename(file), negated: true }));
        return new Wild({ ...options, sources: [...sources, ...without] });
      },
  },
  {
    module: /[\\/]rolldown[\\/]dist[\\/]index\.mjs$/,
    // Vite's bundler reads modules by itself, past Node.js. It asks its plugins first.
    rolldown: (bundle) => (options) => {
      const closed = {
        name: 'closed-files',
        load(id) {
          if (!id.startsWith('\0')) admit(id.replace(/[?#].*/, ''), () => true);
        },
      };
      return bundle(isForSettings() ? options : { ...options, plugins: [closed, options.plugins] });
    },
  },
  {
    module: /[\\/]vite[\\/]dist[\\/]node[\\/]index\.js$/,
    createServer: withNamedFolders,
    build: withNamedFolders,
    // Storybook leaves out a part of what stands there.
    loadConfigFromFile:
      (load) =>
      async (env, file, root = process.cwd(), ...more) => {
        const loaded = await load(env, file, root, ...more);
        show((loaded?.config.server?.fs?.allow ?? []).map((folder) => resolve(root, folder)));
        return loaded;
      },
  },
  {
    module: /[\\/]vitest[\\/]dist[\\/]node\.js$/,
    // A story can have Storybook start Vitest, and there write any file, such as settings that run at the next start.
    createVitest:
      (create) =>
      (mode, options, ...more) =>
        create(mode, { ...options, api: { ...options?.api, allowWrite: false, allowExec: false } }, ...more),
  },
  {
    module: /[\\/](storybook|@storybook[\\/]core)[\\/]dist[\\/]common[\\/]index\.c?js$/,
    loadMainConfig:
      (load) =>
      async (options, ...more) => {
        const main = await load(options, ...more);
        show(foldersOfStorybook(main, resolve(options.configDir)));
        return main;
      },
  },
  {
    module: /[\\/](storybook|@storybook[\\/]core)[\\/]dist[\\/]channels[\\/]index\.c?js$/,
    Channel: (Wild) =>
      class Channel extends Wild {
        handleEvent(event) {
          if (!OF_PEOPLE.test(event.type)) return super.handleEvent(event);
          const [asked] = event.args ?? [];
          this.emit(event.type.replace(/Request$/, 'Response'), { ...asked, success: false, error: REFUSED });
        }
      },
  },
];

function withNamedFolders(start) {
  const listening = {
    name: 'named-folders',
    configResolved: ({ server, publicDir, cacheDir }) =>
      show([...(server?.fs?.allow ?? []), ...[publicDir, cacheDir].filter(Boolean)]),
  };
  return (config) => start({ ...config, plugins: [...(config?.plugins ?? []), listening] });
}

/** The file or folder from which a pattern goes on. Where it leads out of that again, it may end anywhere. */
function beginningOf({ base, pattern }) {
  const [named = ''] = pattern.split(/[*?[\]{}]/);
  const leadsOut = /\.\.|[{,]([\\/]|\w:)/.test(pattern.slice(named.length));
  return resolve(base, leadsOut ? sep : named);
}

function foldersOfStorybook({ stories, staticDirs }, configDir) {
  const paths = (entries, key) =>
    (Array.isArray(entries) ? entries : []).map((entry) =>
      typeof entry === 'string' ? entry : `${entry?.[key] ?? '.'}`,
    );
  const folderOf = (pattern) => {
    const [folder = ''] = pattern.split(/[*?[\]{}()!+@]/);
    return folder === pattern && !/\.\w+$/.test(folder) ? folder : dirname(`${folder}_`);
  };
  return [
    ...paths(stories, 'directory').map(folderOf),
    // On Windows the first colon may belong to the drive.
    ...paths(staticDirs, 'from').map((path) => path.replace(/(?<=..):.*/, '')),
  ].map((path) => resolve(configDir, path));
}

/** Whatever happens for a page's request, however late, knows it by this. */
const requests = new AsyncLocalStorage();

/** Editors are also opened by servers that aren't Vite's own, as those of its devtools. */
function watchRequests() {
  const { emit } = Server.prototype;
  Server.prototype.emit = function (...event) {
    const [name, request, response] = event;
    if (name !== 'request') return emit.apply(this, event);
    if (!/__open-in-editor/i.test(request.url)) return requests.run(true, () => emit.apply(this, event));
    response.statusCode = 403;
    response.end(REFUSED);
    return true;
  };
}

function tameTools(guard) {
  watchRequests();
  const all = tools(guard);
  const shared = {
    show,
    /** What the module offers, with those tools in place of its own. */
    tame(url, wild) {
      const { module: _, ...tamed } = all.find((tool) => tool.module.test(url));
      const named = Object.keys(tamed).filter((name) => name in wild);
      return Object.fromEntries(named.map((name) => [name, tamed[name](wild[name])]));
    },
  };
  globalThis[Symbol.for(GUARD)] = shared;
  // Node.js 20, which somebody may have chosen instead of ours, has none: there these tools stay as they are.
  registerHooks?.({
    load(url, context, next) {
      const tool = all.find(({ module }) => module.test(url));
      if (!tool) return next(url, context);
      const call = `globalThis[Symbol.for('${GUARD}')].tame(${JSON.stringify(url)}, `;
      const names = Object.keys(tool).filter((name) => name !== 'module');
      // Only modules say for certain what they are, and that only once they are loaded.
      if (next(url, context).format !== 'module') {
        const own = fs.readFileSync(fileURLToPath(url), 'utf8');
        return {
          format: 'commonjs',
          shortCircuit: true,
          source: `${own}
;{ const own = module.exports; module.exports = Object.defineProperties({}, Object.getOwnPropertyDescriptors({ ...own, ...${call} own) })); }`,
        };
      }
      const own = JSON.stringify(`${url}?own`);
      const source = `export * from ${own};
import * as wild from ${own};
const tamed = ${call} wild);
${names.map((name) => `const ${name}_ = tamed.${name}; export { ${name}_ as ${name} };`).join('\n')}`;
      return { format: 'module', shortCircuit: true, source };
    },
  });
}

module.exports = { isForRequest: () => requests.getStore() === true, tameTools };
