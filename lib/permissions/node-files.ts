/**
 * Which files of a project run on this machine: what its commands name, also behind `npm run`, the settings of its tools,
 * what stylesheets name as a program, and whatever these import. What a tool only bundles, tests or shows is none of them.
 */
import { statSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { basename, dirname, join, resolve } from 'node:path';
import { parseSync } from 'oxc-parser';
import { programsNamedIn } from '../../common/project/compiled-texts.ts';
import { isManifest, isToolFile, makesOtherFile } from '../../common/project/file-rule.ts';
import type { FileOfAgent } from '../../common/project/project-scripts.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import { isBelow, portableRelative } from '../files/portable-path.ts';
import { storybookCwd } from '../layout/library-root.ts';
import { type PlatformContext, projectOf } from '../layout/platform-context.ts';
import { storybookSettings } from '../layout/storybook-settings.ts';
import { type Command, commandsOfAgent, filesOfAgent } from './agent-files.ts';
import { type Read, scriptsBehind, scriptsIn } from './package-scripts.ts';
import { projectCommands } from './project-commands.ts';
import { isTest, runTests } from './test-runs.ts';

const MODULE = /\.[cm]?[jt]sx?$/i;
const SHELL_SCRIPT = /(\.(ba|z)?sh|[\\/][^.\\/]+)$/i;
const STYLESHEET = /\.(css|p(ost)?css|less|vue|svelte)$/i;
const ENDINGS = ['ts', 'tsx', 'mts', 'cts', 'js', 'jsx', 'mjs', 'cjs'];

/** They load what stands behind their options, and only read, bundle or test what else they are given. */
const HARMLESS =
  /^(vite|vitest|storybook|tsc|vue-tsc|svelte-check|eslint|prettier|biome|stylelint|esbuild|tsup|tsdown|rollup|rolldown|webpack|parcel|sass|lessc|tailwindcss|postcss|jest|playwright|typedoc|style-dictionary|git|gh|ls|tree|find|grep|rg|wc|head|tail|diff|sort|uniq|stat|file|du|jq|test|touch|rm|rimraf|cp|mv|cat|echo|mkdir)$/;
/** With these some of them run others. */
const RUNNING_OTHERS = /\s--?exec|\sbisect\s/;
/** What comes before a program's name. */
const STARTERS = /^(npx|npm|pnpm|yarn|bunx|exec|dlx|cross-env|-.*)$/;
const LOADING = /^(-c|-r|-p|--config|--require|--import|--loader|--plugin)$/;

/** Whether the file runs on this machine once some command or tool of the project is started. */
export async function runsInNode(platform: PlatformContext, file: string): Promise<boolean> {
  const { named, started } = await beginnings(platform, readTextLeniently);
  if (named.some((path) => means(path, file))) return true;
  if (!MODULE.test(file)) return false;
  const paths = await pathsBehind([...named, ...started], projectOf(platform));
  return [...paths].some((path) => means(path, file));
}

/** The project's own files that run only once this change is made. */
export async function startedByChange(platform: PlatformContext, file: string, after: string): Promise<string[]> {
  const project = projectOf(platform);
  const read: Read = async (path) => (path === file ? after : readTextLeniently(path));
  const [now, then] = await Promise.all([beginnings(platform, readTextLeniently), beginnings(platform, read)]);
  const running = await filesBehind([...now.named, ...now.started], project);
  const next = await filesBehind([...then.named, ...then.started, ...begunBy(file, after, project)], project, read);
  return next.filter((path) => path !== file && !running.includes(path));
}

/** What a command runs of all that the agent has written. */
export async function agentFilesOfCommand(projectRoot: string, command: Command): Promise<FileOfAgent[]> {
  const commands = await commandsBehind([command], projectRoot, readTextLeniently);
  const files = await filesBehind(commands.flatMap(startedBy), projectRoot);
  const written = new Set(await filesOfAgent(projectRoot));
  if (await runTests([command])) files.push(...[...written].filter(isTest).map((path) => resolve(projectRoot, path)));
  const found = [...new Set(files)]
    .filter((file) => isOwn(file, projectRoot))
    .map((file) => ({ file, path: portableRelative(projectRoot, file) }));
  const shown = found.filter(({ path }) => written.has(path));
  return Promise.all(shown.map(async ({ file, path }) => ({ path, content: await readTextLeniently(file) })));
}

/** What the project's commands name, and where its tools begin by themselves. */
async function beginnings(platform: PlatformContext, read: Read): Promise<{ named: string[]; started: string[] }> {
  const project = projectOf(platform);
  const folders = [...new Set([project, platform.dsLibDir, storybookCwd(platform.dsLibDir, platform.conventions)])];
  const scripts = (await Promise.all(folders.map((folder) => scriptsIn(folder, read)))).flat();
  // They run whenever the studio commits.
  const hooks = (await readdir(join(project, '.husky')).catch(() => [])).map((name) => join('.husky', name));
  const commands = await commandsBehind(
    [
      ...(await projectCommands(project)),
      ...commandsOfAgent(project),
      ...scripts,
      ...hooks.map((line) => ({ line, cwd: project })),
    ],
    project,
    read,
  );
  const settings = (await Promise.all(folders.map(settingsIn))).flat();
  return {
    named: commands.flatMap(startedBy),
    started: [...settings, ...(await programsOfStyles(platform, read))],
  };
}

/** With the scripts that they start, as "npm run icons" does, and what scripts for the shell run. */
async function commandsBehind(commands: readonly Command[], projectRoot: string, read: Read): Promise<Command[]> {
  const found = [...commands];
  // What is found on the way is gone through as well.
  for (const { line, cwd } of found) {
    const files = startedBy({ line, cwd }).filter((path) => SHELL_SCRIPT.test(path) && isOwn(path, projectRoot));
    const texts = await Promise.all(files.map(read));
    const next = [...(await scriptsBehind([{ line, cwd }], read)), ...texts.map((text) => ({ line: text, cwd }))];
    found.push(...next.filter((command) => !found.some((one) => one.line === command.line)));
  }
  return found;
}

/** The words of a command that may name what it runs, as paths. */
function startedBy({ line, cwd }: Command): string[] {
  let folder = cwd;
  return line.split(/&&|\|\||[;|&\n]/).flatMap((part) => {
    const words = part.split(/[\s'"]+/).filter(Boolean);
    if (words[0] === 'cd') folder = resolve(folder, words[1] ?? '');
    const program = words.find((word) => !/^\w+=/.test(word) && !STARTERS.test(word)) ?? '';
    const values = words.flatMap((word) => word.split('='));
    const meant =
      HARMLESS.test(basename(program)) && !RUNNING_OTHERS.test(part)
        ? values.filter((_, index) => LOADING.test(values[index - 1] ?? ''))
        : values;
    return meant.map((word) => resolve(folder, word));
  });
}

/** As "vite.config.ts" and ".eslintrc.js", and what Storybook's server begins with. */
async function settingsIn(folder: string): Promise<string[]> {
  const [names, storybook] = await Promise.all([readdir(folder).catch(() => []), storybookSettings(folder)]);
  const folders = [storybook.folder, ...storybook.candidates];
  const settings = names.filter(
    (name) => MODULE.test(name) && /\.(config|workspace)\.|^\..*rc\.|file\.[jt]s$/.test(name),
  );
  return [...settings.map((name) => join(folder, name)), ...folders.map((one) => join(one, 'main'))];
}

/** Modules that write a stylesheet, and what a stylesheet itself can name as a program with Tailwind and Less. */
async function programsOfStyles({ dsLibDir, componentsDir }: PlatformContext, read: Read): Promise<string[]> {
  const folders = [dsLibDir, ...(isBelow(dsLibDir, componentsDir) ? [] : [componentsDir])];
  const files = (await Promise.all(folders.map(filesBelow))).flat();
  const writers = files.filter(makesOtherFile);
  if (!/tailwind|"less"/.test(await read(join(dsLibDir, 'package.json')))) return writers;
  const named = files.filter((file) => STYLESHEET.test(file)).map(async (file) => programsOf(file, await read(file)));
  return [...writers, ...(await Promise.all(named)).flat()];
}

const programsOf = (file: string, text: string) => programsNamedIn(text).map((path) => resolve(dirname(file), path));

/** A file that is known to no tool yet may be there for one all the same, such as the settings of git's hooks. */
function begunBy(file: string, text: string, projectRoot: string): string[] {
  if (MODULE.test(file)) return isToolFile(file) ? [file] : [];
  if (STYLESHEET.test(file)) return programsOf(file, text);
  if (isManifest(file) || /\.md$/i.test(file)) return [];
  return [dirname(file), projectRoot].flatMap((cwd) => text.split('\n').flatMap((line) => startedBy({ line, cwd })));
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

/** All of these paths, and whatever the files there import. What is imported needn't be there yet. */
async function pathsBehind(
  paths: readonly string[],
  projectRoot: string,
  read: Read = readTextLeniently,
): Promise<Set<string>> {
  const found = new Set<string>();
  const open = [...paths];
  for (let path = open.pop(); path !== undefined; path = open.pop()) {
    if (found.has(path)) continue;
    found.add(path);
    const files = stoodFor(path).filter((file) => MODULE.test(file) && isOwn(file, projectRoot));
    open.push(...(await Promise.all(files.map((file) => importsOf(file, read)))).flat());
  }
  return found;
}

async function filesBehind(
  paths: readonly string[],
  projectRoot: string,
  read: Read = readTextLeniently,
): Promise<string[]> {
  const found = [...(await pathsBehind(paths, projectRoot, read))]
    .flatMap(stoodFor)
    .filter((path) => MODULE.test(path));
  // A program takes a file of any kind that it is given.
  return [...new Set([...paths, ...found])].filter((file) => isOwn(file, projectRoot));
}

const isOwn = (file: string, projectRoot: string) =>
  isBelow(projectRoot, file) &&
  !file.includes('node_modules') &&
  statSync(file, { throwIfNoEntry: false })?.isFile() === true;

async function importsOf(file: string, read: Read): Promise<string[]> {
  const source = await read(file);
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
