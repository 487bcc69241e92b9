/**
 * Which files of a project run on this machine: what its commands name, also behind `npm run`, the settings of its tools,
 * what stylesheets name as a program, and whatever these import. What a tool only bundles, tests or shows is none of them.
 */
import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { basename, dirname, join, resolve } from 'node:path';
import { parseSync } from 'oxc-parser';
import { makesOtherFile } from '../../common/project/file-rule.ts';
import { parsedJson } from '../../common/text/json-text.ts';
import { isRecord } from '../../common/values/records.ts';
import { isBelow } from '../files/portable-path.ts';
import { storybookCwd } from '../layout/library-root.ts';
import type { PlatformContext } from '../layout/platform-context.ts';
import { projectCommands } from './project-commands.ts';

const MODULE = /\.[cm]?[jt]sx?$/i;
const ENDINGS = ['ts', 'tsx', 'mts', 'cts', 'js', 'jsx', 'mjs', 'cjs'];

/** They load what stands behind their options, and only read, bundle or test what else they are given. */
const HARMLESS =
  /^(vite|vitest|storybook|tsc|vue-tsc|svelte-check|eslint|prettier|biome|stylelint|esbuild|tsup|tsdown|rollup|rolldown|webpack|parcel|sass|lessc|tailwindcss|postcss|jest|playwright|typedoc|style-dictionary|rm|rimraf|cp|cat|echo|mkdir)$/;
/** What comes before a program's name. */
const STARTERS = /^(npx|npm|pnpm|yarn|bunx|exec|dlx|cross-env|-.*)$/;
const LOADING = /^(-c|-r|-p|--config|--require|--import|--loader|--plugin)$/;

/** Whether the file runs on this machine once some command or tool of the project is started. */
export async function runsInNode(projectRoot: string, platform: PlatformContext, file: string): Promise<boolean> {
  const folders = [projectRoot, platform.dsLibDir, storybookCwd(platform.dsLibDir, platform.conventions)];
  const commands = [
    ...(await projectCommands(projectRoot)),
    ...(await Promise.all([...new Set(folders)].map(scriptsOf))).flat(),
  ];
  const named = commands.flatMap(({ line, cwd }) => startedBy(line).map((word) => resolve(cwd, word)));
  if (named.some((path) => means(path, file))) return true;
  if (!MODULE.test(file)) return false;
  const settings = (await Promise.all(folders.map(settingsIn))).flat();
  const programs = await programsOfStyles(platform);
  return isImported(file, [...named, ...settings, ...programs], projectRoot);
}

async function scriptsOf(folder: string): Promise<{ line: string; cwd: string }[]> {
  const manifest = parsedJson(await textOf(join(folder, 'package.json')));
  const scripts = isRecord(manifest) && isRecord(manifest.scripts) ? Object.values(manifest.scripts) : [];
  return scripts.map((line) => ({ line: String(line), cwd: folder }));
}

/** The words of a command that may name what it runs. */
function startedBy(line: string): string[] {
  return line.split(/&&|\|\||[;|&\n]/).flatMap((part) => {
    const words = part.split(/[\s'"]+/).filter(Boolean);
    const program = words.find((word) => !/^\w+=/.test(word) && !STARTERS.test(word)) ?? '';
    const values = words.flatMap((word) => word.split('='));
    return HARMLESS.test(basename(program))
      ? values.filter((_, index) => LOADING.test(values[index - 1] ?? ''))
      : values;
  });
}

/** As "vite.config.ts" and ".eslintrc.js", and what Storybook's server begins with. */
async function settingsIn(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => []);
  const settings = names.filter(
    (name) => MODULE.test(name) && /\.(config|workspace)\.|^\..*rc\.|file\.[jt]s$/.test(name),
  );
  return [...settings, '.storybook/main'].map((name) => join(folder, name));
}

/** Modules that write a stylesheet, and what a stylesheet itself can name as a program with Tailwind and Less. */
async function programsOfStyles({ dsLibDir, componentsDir }: PlatformContext): Promise<string[]> {
  const folders = [dsLibDir, ...(isBelow(dsLibDir, componentsDir) ? [] : [componentsDir])];
  const files = (await Promise.all(folders.map(filesBelow))).flat();
  const writers = files.filter(makesOtherFile);
  if (!/tailwind|"less"/.test(await textOf(join(dsLibDir, 'package.json')))) return writers;
  const named = files
    .filter((file) => /\.(css|p(ost)?css|less|vue|svelte)$/i.test(file))
    .map(async (file) =>
      [...(await textOf(file)).matchAll(/@(?:plugin|config)\b[^"';]*["']([^"']+)/gi)].map(([, path = '']) =>
        resolve(dirname(file), path),
      ),
    );
  return [...writers, ...(await Promise.all(named)).flat()];
}

async function filesBelow(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const below = entries.map((entry) => {
    const path = join(entry.parentPath, entry.name);
    if (!entry.isDirectory()) return [path];
    return /^(node_modules|dist|\..*)$/.test(entry.name) ? [] : filesBelow(path);
  });
  return (await Promise.all(below)).flat();
}

/** Whether one of the modules imports the file, directly or by way of others. The file needn't be there yet. */
async function isImported(file: string, modules: string[], projectRoot: string): Promise<boolean> {
  const seen = new Set<string>();
  if (modules.some((path) => means(path, file))) return true;
  const open = modules.flatMap(stoodFor);
  for (let path = open.pop(); path !== undefined; path = open.pop()) {
    if (seen.has(path) || !isBelow(projectRoot, path) || path.includes('node_modules') || !existsSync(path)) continue;
    seen.add(path);
    const imports = await importsOf(path);
    if (imports.some((one) => means(one, file))) return true;
    open.push(...imports.flatMap(stoodFor));
  }
  return false;
}

async function importsOf(file: string): Promise<string[]> {
  const source = await textOf(file);
  const { staticImports, staticExports, dynamicImports } = parseSync(file, source).module;
  const specifiers = [
    ...staticImports.map(({ moduleRequest }) => moduleRequest.value),
    ...staticExports.flatMap(({ entries }) => entries.flatMap(({ moduleRequest }) => moduleRequest?.value ?? [])),
    ...dynamicImports.map(({ moduleRequest: { start, end } }) => source.slice(start + 1, end - 1)),
    ...[...source.matchAll(/\b(?:require|resolve|URL)\(\s*["'`]([^"'`]+)/g)].map(([, path = '']) => path),
  ];
  const require = createRequire(file);
  return specifiers.flatMap((path) => {
    if (/^(\.{0,2}\/|\.\.?$)/.test(path)) return resolve(dirname(file), path);
    try {
      // A package of the same workspace, or the library itself by its name.
      return require.resolve(path);
    } catch {
      return [];
    }
  });
}

/** The files that Node and the bundlers of settings take for a path: with an ending, a folder's index, ".js" for ".ts". */
function stoodFor(path: string): string[] {
  const bare = path.replace(/\.([cm]?)jsx?$/, '');
  return [
    path,
    ...ENDINGS.flatMap((ending) => [`${path}.${ending}`, join(path, `index.${ending}`)]),
    ...(bare === path ? [] : ENDINGS.map((ending) => `${bare}.${ending}`)),
  ];
}

/** Disks of macOS and Windows find a file by any spelling. */
function means(path: string, file: string): boolean {
  return stoodFor(path).some((one) => one.toLowerCase() === file.toLowerCase());
}

const textOf = (file: string) => readFile(file, 'utf8').catch(() => '');
