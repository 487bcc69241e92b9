/**
 * Loaded into every process that compiles a library's stories, whatever bundler it uses: a story that imports a file
 * with passwords or keys shows it to the page, and the page can send it anywhere. The tools themselves still read their
 * settings. Plain JavaScript, since a library may run on an old Node.js.
 */
const fs = require('node:fs');
const { registerHooks, syncBuiltinESMExports } = require('node:module');
const { devNull, homedir } = require('node:os');
const { basename, join, relative, resolve } = require('node:path');
const { fileURLToPath } = require('node:url');

const CLOSED = new RegExp(process.env.CORVALEN_CLOSED_FILES || '(?!)', 'i');
const KEY = new RegExp(process.env.CORVALEN_KEY_BEGINNING || '(?!)');
const HOME = realPath(homedir());
const IN_PACKAGE = /[\\/]node_modules[\\/]/;
/** Signs in with what its settings hold, and shows no stories. */
const IS_PACKAGE_MANAGER = /[\\/](npm|npx|pnpm|pnpx|yarn|corepack)(-cli)?(\.[cm]?js)?$/i.test(process.argv[1] ?? '');

/**
 * Who reads a file, as the call's stack tells. Vite and webpack compile; for a tool's own use read Vite before it serves
 * anything, the usual readers of such files, and the project's own settings.
 */
const COMPILES = /\bloadAndTransform\b|PluginContainer|PluginContext|loader-runner|NormalModule/;
const READS_SETTINGS =
  /\b(loadEnvs?|resolveConfig|runConfigHook|resolveHttpsConfig)\b|[\\/](dotenv|lazy-universal-dotenv|@next[\\/]env|@dotenvx)|[\\/]\.storybook[\\/]main\.|\.config\.[cm]?[jt]s/;

function callers() {
  const { stackTraceLimit } = Error;
  Error.stackTraceLimit = 100;
  const { stack = '' } = new Error();
  Error.stackTraceLimit = stackTraceLimit;
  return stack;
}

function isForSettings() {
  const stack = callers();
  return READS_SETTINGS.test(stack) && !COMPILES.test(stack);
}

/** Programs keep their passwords in hidden folders of the home folder. A project may lie in one, too. */
function isOfUser(path) {
  const [top = ''] = relative(HOME, path).split(/[\\/]/);
  return /^\.[^.]/.test(top) && !process.cwd().startsWith(join(HOME, top)) && !IN_PACKAGE.test(path);
}

/** A link is as secret as what it leads to. */
function realPath(file) {
  const path = file instanceof URL ? fileURLToPath(file) : resolve(file);
  try {
    return fs.realpathSync.native(path);
  } catch {
    return path;
  }
}

/**
 * Fails for a file that stays closed. Answers what checks the content of any other, since some keys are told by nothing
 * else.
 */
function admit(file, isCompiling = () => COMPILES.test(callers())) {
  const path = typeof file === 'string' || file instanceof URL ? realPath(file) : null;
  if (path === null || IN_PACKAGE.test(path)) return (content) => content;
  const refuse = () => {
    const error = new Error(`${basename(path)} holds passwords or keys, so no preview shows it.`);
    throw Object.assign(error, { code: 'EACCES' });
  };
  const isClosed = CLOSED.test(path);
  // To look at a call's stack takes time, and later it is gone.
  const isSettings = (isClosed || /\.(pem|key|crt|cer)$/i.test(path)) && isForSettings();
  if (isClosed ? !isSettings : isOfUser(path) && isCompiling()) refuse();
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
      } catch (refusal) {
        process.nextTick(answer, refusal);
      }
    };
    const check = attempt(() => admit(file));
    if (!check) return;
    original(file, ...more, (error, result) => {
      if (error) answer(error);
      else if (attempt(() => [check(result)])) answer(null, result);
    });
  };

function guardFiles() {
  const { readFileSync, openSync, readFile, open, createReadStream } = fs;
  const { readFile: readContent, open: openHandle } = fs.promises;
  Object.assign(fs, {
    readFileSync: (file, ...more) => admit(file)(readFileSync(file, ...more)),
    openSync: (file, ...more) => admit(file) && openSync(file, ...more),
    readFile: answering(readFile),
    open: answering(open),
    createReadStream(file, ...more) {
      try {
        admit(file);
        if (!isOfUser(realPath(file))) return createReadStream(file, ...more);
      } catch {}
      // Vite's server of plain files would end at an error that comes after it has found the file.
      return createReadStream(devNull);
    },
  });
  Object.assign(fs.promises, {
    readFile: async (file, ...more) => {
      const check = admit(file);
      return check(await readContent(file, ...more));
    },
    open: async (file, ...more) => admit(file) && openHandle(file, ...more),
  });
  // For whoever imports them by name.
  syncBuiltinESMExports();
}

const CLOSED_FILES = {
  name: 'closed-files',
  load(id) {
    if (!id.startsWith('\0')) admit(id.replace(/[?#].*/, ''), () => true);
  },
};

/** Functions of tools that do for a page what no page shall have done, by their modules. */
const TOOLS = {
  // Vite's bundler reads modules by itself, past Node.js. It asks its plugins first.
  rolldown: {
    module: /[\\/]rolldown[\\/]dist[\\/]index\.mjs$/,
    tame: (bundle) => (options) =>
      bundle(isForSettings() ? options : { ...options, plugins: [CLOSED_FILES, options.plugins] }),
  },
  // A story can have Storybook start Vitest, and there write any file, such as settings that run at the next start.
  createVitest: {
    module: /[\\/]vitest[\\/]dist[\\/]node\.js$/,
    tame:
      (create) =>
      (mode, options, ...more) =>
        create(mode, { ...options, api: { ...options?.api, allowWrite: false, allowExec: false } }, ...more),
  },
};

function tameTools() {
  const shared = Symbol.for('corvalen.preview-guard');
  globalThis[shared] = TOOLS;
  // Node.js 20, which somebody may have chosen instead of ours, has none: there these tools stay as they are.
  registerHooks?.({
    load(url, context, next) {
      const name = Object.keys(TOOLS).find((tool) => TOOLS[tool].module.test(url));
      if (!name) return next(url, context);
      const own = JSON.stringify(`${url}?own`);
      const source = `export * from ${own};
import { ${name} as wild } from ${own};
export const ${name} = globalThis[Symbol.for('${shared.description}')].${name}.tame(wild);`;
      return { format: 'module', shortCircuit: true, source };
    },
  });
}

if (!IS_PACKAGE_MANAGER) {
  guardFiles();
  tameTools();
}
