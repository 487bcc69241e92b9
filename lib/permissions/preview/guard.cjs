/**
 * Loaded into every process that compiles a library's stories, whatever bundler it uses: what a story imports it can show
 * to the agent and send anywhere. So a page gets no file with passwords or keys, and none from outside of the project, its
 * packages and what its settings name. The tools themselves still read what they need. Plain JavaScript, since a library
 * may run on an old Node.js.
 */
const fs = require('node:fs');
const { ServerResponse } = require('node:http');
const { syncBuiltinESMExports } = require('node:module');
const { devNull, tmpdir } = require('node:os');
const { basename, dirname, resolve, sep } = require('node:path');
const { fileURLToPath } = require('node:url');
const { isShown, realPath, showProject, upwards } = require('./shown-places.cjs');
const { isForRequest, tameTools } = require('./tame-tools.cjs');

const CLOSED = new RegExp(process.env.CORVALEN_CLOSED_FILES || '(?!)', 'i');
const KEY = new RegExp(process.env.CORVALEN_KEY_BEGINNING || '(?!)');
const IN_PACKAGE = /[\\/]node_modules[\\/]/;
/** Signs in with what its settings hold, and shows no stories. */
const IS_PACKAGE_MANAGER = /[\\/](npm|npx|pnpm|pnpx|yarn|corepack)(-cli|-[\d.]+)?(\.[cm]?js)?$/i.test(
  process.argv[1] ?? '',
);

/**
 * Who reads a file, as the call's stack tells. Vite, Rollup and webpack compile; for a tool's own use read Vite before it
 * serves anything, the usual readers of such files, and the project's own settings.
 */
const COMPILES =
  /\bloadAndTransform\b|PluginContainer|PluginContext|ModuleLoader|loader-runner|NormalModule|ContextModule/;
const READS_SETTINGS =
  /\b(loadEnvs?|loadConfigFromFile|bundleConfigFile|resolveConfig|runConfigHook|resolveHttpsConfig)\b|[\\/](dotenv|lazy-universal-dotenv|@next[\\/]env|@dotenvx)/;
/** They also hold what later answers pages. */
const IN_SETTINGS = /[\\/]\.storybook[\\/]main\.|\.config\.[cm]?[jt]s/;
/** They read what pages name, also where nothing else of the stack is left: in workers, in answers to a browser. */
const READS_FOR_PAGES =
  /[\\/]node_modules[\\/](vite|@vitejs|@vitest[\\/]browser|rollup|rolldown|webpack|enhanced-resolve|[\w-]+-loader|sass|less|stylus|@tailwindcss|postcss-(import|url|assets|inline-svg)|svelte-preprocess|vite-plugin-svgr|sirv|send)[\\/](?!.*node_modules[\\/])|\bViteManager\b/;
const OPENS_FOR_OTHERS = /\(?node:(?!internal\/modules)|[\\/]graceful-fs[\\/]|[\\/]\.pnp\.c?js/;
const RUNS = /node:internal\/modules/;
/** What tools look for in the folders above them. */
const SETTINGS =
  /^((package|[jt]sconfig.*|npm-shrinkwrap|.*-lock|.*-workspace)\.(json|ya?ml)|(yarn|bun)\.lockb?|\.(browserslist|babel|swc|postcss|svgr)rc(\.\w+)?|[\w-]+\.config\.[cm]?[jt]s)$/i;
const OF_SYSTEM = /^([\\/](usr|etc|lib\d*|opt|System|Library)[\\/]|[a-z]:\\(Windows|Program Files))/i;
const TEMPORARY = realPath(tmpdir()) + sep;
const START = Date.now() - process.uptime() * 1000;
/** Made by the tools themselves, or there for everybody. */
const isOfTools = (path) =>
  OF_SYSTEM.test(path) ||
  (path.startsWith(TEMPORARY) && (fs.statSync(path, { throwIfNoEntry: false })?.ctimeMs ?? 0) >= START);

function callers() {
  const { stackTraceLimit } = Error;
  Error.stackTraceLimit = 100;
  const { stack = '' } = new Error();
  Error.stackTraceLimit = stackTraceLimit;
  return stack;
}

function isForSettings() {
  return readsSettings(callers());
}

function readsSettings(stack) {
  return (READS_SETTINGS.test(stack) || (IN_SETTINGS.test(stack) && !isForRequest())) && !COMPILES.test(stack);
}

/** Whether a file that no page may have is read for one all the same. */
function isForPage(path, isFolder = false) {
  const stack = callers();
  const calls = stack.split('\n').slice(1);
  const reader = calls.find((call) => !call.includes(__dirname) && !OPENS_FOR_OTHERS.test(call)) ?? '';
  const isNamedByPage = READS_FOR_PAGES.test(reader);
  if (RUNS.test(reader) || !(isNamedByPage || COMPILES.test(stack))) return false;
  if (SETTINGS.test(basename(path)) && upwards(process.cwd()).includes(dirname(path))) return false;
  if (readsSettings(stack)) return false;
  return isNamedByPage || isFolder || !isOfTools(path);
}

const refusal = (sentence) => Object.assign(new Error(sentence), { code: 'EACCES' });

/**
 * Fails for a file that stays closed. Answers what checks the content of any other, since some keys are told by nothing
 * else.
 */
function admit(file, isAsked = isForPage) {
  const isPath = typeof file === 'string' || file instanceof URL;
  const path = isPath ? realPath(file instanceof URL ? fileURLToPath(file) : file) : null;
  if (path === null || IN_PACKAGE.test(path)) return (content) => content;
  const refuse = () => {
    throw refusal(`${basename(path)} holds passwords or keys, so no preview shows it.`);
  };
  const isClosed = CLOSED.test(path);
  // To look at a call's stack takes time, and later it is gone.
  const isSettings = (isClosed || /\.(pem|key|crt|cer)$/i.test(path)) && isForSettings();
  if (isClosed && !isSettings) refuse();
  if (!isClosed && !isShown(path) && fs.existsSync(path) && isAsked(path)) {
    throw refusal(
      `${path} lies outside of the project, so no preview shows it. Copy it into the project, or name its folder in the library's settings: for Vite under server.fs.allow, for any Storybook under staticDirs.`,
    );
  }
  return (content) => {
    const beginning = Buffer.isBuffer(content) ? content.toString('latin1', 0, 100) : String(content).slice(0, 100);
    if (!isSettings && KEY.test(beginning)) refuse();
    return content;
  };
}

/** For a function of `fs` that hands its result to its last argument. */
const answering =
  (original) =>
  (file, ...more) => {
    const answer = more.pop();
    const attempt = (step) => {
      try {
        return step();
      } catch (refused) {
        // Vite 5 goes on with the text of a stylesheet although it has failed, and would end for want of one.
        process.nextTick(answer, refused, '');
      }
    };
    const check = attempt(() => admit(file));
    if (!check) return;
    original(file, ...more, (error, result) => {
      if (error) answer(error);
      else if (attempt(() => [check(result)])) answer(null, result);
    });
  };

/** A pattern with which a page imports files finds none there. The names alone tell much. */
function isHidden(folder) {
  const path = typeof folder === 'string' ? realPath(folder) : null;
  return path !== null && !isShown(path) && fs.existsSync(path) && isForPage(path, true);
}

/** Built pages get a public folder as it is. Whether a copy would take what no page may have, perhaps over a link. */
function staysOut(source) {
  const path = resolve(source instanceof URL ? fileURLToPath(source) : `${source}`);
  const real = realPath(path);
  if (IN_PACKAGE.test(path) || IN_PACKAGE.test(real)) return false;
  const isOfProject = isShown(path) || `${path}${sep}`.startsWith(`${process.env.CORVALEN_PROJECT}${sep}`);
  if (!isOfProject || (isShown(real) && !CLOSED.test(real))) return false;
  console.warn(
    `${path} is left out: it ${isShown(real) ? 'holds passwords or keys' : `leads out of the project, to ${real}`}.`,
  );
  return true;
}

function guardCopies() {
  const { copyFile, copyFileSync, cp, cpSync } = fs;
  const { copyFile: copyLater, cp: copyAllLater } = fs.promises;
  const filtered = (options) => ({
    ...options,
    filter: (from, to) => !staysOut(from) && (options?.filter?.(from, to) ?? true),
  });
  Object.assign(fs, {
    copyFileSync: (from, ...more) => staysOut(from) || copyFileSync(from, ...more),
    copyFile: (from, ...more) => (staysOut(from) ? process.nextTick(more.at(-1), null) : copyFile(from, ...more)),
    cpSync: (from, to, options) => cpSync(from, to, filtered(options)),
    cp: (from, to, ...more) => cp(from, to, filtered(more.length > 1 ? more[0] : {}), more.at(-1)),
  });
  Object.assign(fs.promises, {
    copyFile: async (from, ...more) => staysOut(from) || copyLater(from, ...more),
    cp: (from, to, options) => copyAllLater(from, to, filtered(options)),
  });
}

function guardFiles() {
  const { readFileSync, openSync, readFile, open, createReadStream, readdir, readdirSync } = fs;
  const { readFile: readContent, open: openHandle, readdir: listFolder } = fs.promises;
  Object.assign(fs, {
    readFileSync: (file, ...more) => admit(file)(readFileSync(file, ...more)),
    openSync: (file, ...more) => admit(file) && openSync(file, ...more),
    readFile: answering(readFile),
    open: answering(open),
    createReadStream(file, options) {
      try {
        admit(file);
        // It opens the file a little later, when nothing tells any more for whom.
        const own = { fs: { open, read: fs.read, close: fs.close } };
        return createReadStream(file, { ...own, ...(typeof options === 'string' ? { encoding: options } : options) });
      } catch ({ message }) {
        console.warn(message);
        // Vite's server of plain files would end at an error that comes after it has found the file.
        const nothing = createReadStream(devNull);
        const { pipe } = nothing;
        // A browser would wait for the promised length.
        nothing.pipe = (to, ...more) => (to instanceof ServerResponse ? to.destroy() : pipe.call(nothing, to, ...more));
        return nothing;
      }
    },
  });
  Object.assign(fs, {
    readdirSync: (folder, ...more) => (isHidden(folder) ? [] : readdirSync(folder, ...more)),
    readdir: (folder, ...more) =>
      isHidden(folder) ? process.nextTick(more.at(-1), null, []) : readdir(folder, ...more),
  });
  Object.assign(fs.promises, {
    readdir: async (folder, ...more) => (isHidden(folder) ? [] : listFolder(folder, ...more)),
    readFile: async (file, ...more) => {
      const check = admit(file);
      return check(await readContent(file, ...more));
    },
    open: async (file, ...more) => admit(file) && openHandle(file, ...more),
  });
  guardCopies();
  // For whoever imports them by name.
  syncBuiltinESMExports();
}

if (!IS_PACKAGE_MANAGER) {
  if (process.env.CORVALEN_PROJECT) showProject(process.env.CORVALEN_PROJECT);
  guardFiles();
  tameTools({ admit, isClosed: (path) => CLOSED.test(path), isForSettings });
}
