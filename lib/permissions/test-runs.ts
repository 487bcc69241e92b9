/** Whether tests run without anybody looking at them: by git's hooks, or by a command that was allowed before. */
import { readdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { parsedJson } from '../../common/text/json-text.ts';
import { fieldsOf } from '../../common/values/records.ts';
import { readTextLeniently } from '../files/atomic-file.ts';
import { folderWith } from '../files/own-saves.ts';
import { type Command, commandsOfAgent } from './agent-files.ts';
import { areApproved } from './approved-commands.ts';
import { scriptsBehind } from './package-scripts.ts';
import { projectCommands } from './project-commands.ts';

const TEST = /\.(test|spec)\.[cm]?[jt]sx?$|(^|[\\/])__tests__[\\/].*\.[cm]?[jt]sx?$/i;
const RUNS_TESTS =
  /\b(vitest|jest|mocha|ava|jasmine|uvu|karma|cypress|wtr|web-test-runner)\b|playwright test|--test\b|\bbun test/;
/** What tools for hooks go by, beside what they put into git's own folder. */
const HOOK_SETTINGS =
  /^\.?(lefthook(-local)?\.ya?ml|pre-commit-config\.yaml|lintstagedrc.*|lint-staged\.config\..*|simple-git-hooks\..*)$/;
const IN_MANIFEST = ['lint-staged', 'simple-git-hooks', 'husky', 'pre-commit', 'gitHooks'];

export const isTest = (path: string): boolean => TEST.test(path);

export async function doTestsRun(projectRoot: string): Promise<boolean> {
  const named = await projectCommands(projectRoot);
  const approved = await Promise.all(named.map((command) => areApproved(projectRoot, [command])));
  const commands = [...commandsOfAgent(projectRoot), ...named.filter((_, index) => approved[index])];
  return runTests([...commands, ...(await hooksOf(projectRoot))]);
}

/** Also by scripts of `package.json`, as "npm test" does. */
export async function runTests(commands: readonly Command[]): Promise<boolean> {
  const scripts = await scriptsBehind(commands, readTextLeniently);
  return [...commands, ...scripts].some(({ line }) => RUNS_TESTS.test(line));
}

async function hooksOf(projectRoot: string): Promise<Command[]> {
  const top = folderWith('.git', projectRoot);
  if (top === null) return [];
  const [, named] =
    /^\s*hookspath\s*=\s*"?([^"\n]+)/im.exec(await readTextLeniently(join(top, '.git', 'config'))) ?? [];
  const folders = ['.git/hooks', '.husky', ...(named ? [named.trim()] : [])].map((folder) => resolve(top, folder));
  const hooks = await Promise.all(folders.map(filesIn));
  const settings = (await filesIn(top)).filter((path) => HOOK_SETTINGS.test(path.slice(top.length + 1)));
  const manifest = fieldsOf(parsedJson(await readTextLeniently(join(top, 'package.json'))));
  const texts = await Promise.all([...hooks.flat(), ...settings].map(readTextLeniently));
  return [...texts, ...IN_MANIFEST.map((name) => JSON.stringify(manifest[name] ?? ''))].map((line) => ({
    line,
    cwd: top,
  }));
}

/** Git brings examples that don't run. */
async function filesIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries.flatMap((entry) =>
    entry.isFile() && !entry.name.endsWith('.sample') ? join(folder, entry.name) : [],
  );
}
