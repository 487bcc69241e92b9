/** Which folder holds the settings of the Storybook that runs in a folder. */
import type { Dirent } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { parsedJson } from '../../common/text/json-text.ts';
import { fieldsOf } from '../../common/values/records.ts';

const USUAL = '.storybook';
const MAIN = /^main\.[cm]?[jt]sx?$/;
/** As deep as "tools/config/storybook" lies. */
const DEEPEST = 3;
/** The value may be quoted, and stand behind a "=". */
const CONFIG_DIR = /(?:^|\s)(?:-c|--config-dir)(?:\s+|=)(?:"([^"]+)"|'([^']+)'|(\S+))/;
const STORYBOOK = /(?:^|[\s/\\])(?:start-)?storybook(?:\.cmd)?(?=\s|$)/;

export interface StorybookSettings {
  /** Absolute, whether it is there or not. */
  folder: string;
  /** The file that Storybook begins with; null without any settings. */
  main: string | null;
  /** Folders of which only the library's people know which is meant. */
  candidates: string[];
}

/**
 * The folder that the package's own scripts name, else Storybook's usual one, else the only other one that holds such
 * settings.
 */
export async function storybookSettings(cwd: string): Promise<StorybookSettings> {
  const usual = join(cwd, USUAL);
  for (const folder of [...(await namedInScripts(cwd)), usual]) {
    const main = await mainIn(folder);
    if (main) return { folder, main, candidates: [] };
  }
  const [found, ...more] = await search(cwd, DEEPEST);
  if (!found) return { folder: usual, main: null, candidates: [] };
  return more.length === 0
    ? { ...found, candidates: [] }
    : { folder: usual, main: null, candidates: [found, ...more].map(({ folder }) => folder) };
}

/** What tells Storybook itself, where it wouldn't find them. */
export function settingsOption(cwd: string, { folder }: StorybookSettings): string[] {
  return folder === join(cwd, USUAL) ? [] : ['--config-dir', folder];
}

/** A script of the tool's own name comes first: others may start a second Storybook. */
async function namedInScripts(cwd: string): Promise<string[]> {
  const manifest = parsedJson(await readFile(join(cwd, 'package.json'), 'utf8').catch(() => ''));
  const { storybook, ...others } = fieldsOf(fieldsOf(manifest).scripts);
  return [storybook, ...Object.values(others)].flatMap((script) =>
    String(script ?? '')
      .split(/&&|\|\||[;|&\n]/)
      .flatMap((command) => {
        const start = command.search(STORYBOOK);
        const [, ...values] = (start >= 0 && CONFIG_DIR.exec(command.slice(start))) || [];
        const value = values.find(Boolean);
        return value ? resolve(cwd, value) : [];
      }),
  );
}

async function search(folder: string, depth: number): Promise<{ folder: string; main: string }[]> {
  const entries = await entriesOf(folder);
  const below = entries.filter((entry) => entry.isDirectory() && !/^(\..*|node_modules|dist|build)$/.test(entry.name));
  const found = await Promise.all(
    below.map(async ({ name }) => {
      const path = join(folder, name);
      const own = await entriesOf(path);
      // A package of its own has a Storybook of its own.
      if (own.some((entry) => entry.name === 'package.json')) return [];
      const main = await mainIn(path, own);
      // An application begins with a "main", too.
      if (main && /\bstories\b\s*[:,]/.test(await readFile(main, 'utf8').catch(() => '')))
        return [{ folder: path, main }];
      return depth > 1 ? search(path, depth - 1) : [];
    }),
  );
  return found.flat();
}

async function mainIn(folder: string, entries?: Dirent[]): Promise<string | null> {
  const main = (entries ?? (await entriesOf(folder))).find((entry) => MAIN.test(entry.name));
  return main ? join(folder, main.name) : null;
}

const entriesOf = (folder: string) => readdir(folder, { withFileTypes: true }).catch((): Dirent[] => []);
