/** What a line such as "npm run format" stands for: scripts of `package.json`, which change without it. */
import { glob } from 'node:fs/promises';
import { dirname, join, matchesGlob, resolve } from 'node:path';
import { parsedJson } from '../../common/text/json-text.ts';
import { fieldsOf, isRecord } from '../../common/values/records.ts';
import { upwards } from '../files/folders.ts';
import type { Command } from './agent-files.ts';

export interface PackageScript extends Command {
  name: string;
}

/** A file as it is, or as it would be after a change. */
export type Read = (file: string) => Promise<string>;

const STARTS_SCRIPTS =
  /(^|[\s"'/\\])(npm|pnpm|yarn|bun|corepack|npm-run-all2?|run-[sp]|concurrently|turbo|nx|lerna|wireit)(\.cmd)?(?=\s|$|["'])|--run\b/;
const IN_OTHER_PACKAGES =
  /(^|\s)(-w|-ws|-r|--workspaces?|--recursive|--filter|-F|workspaces?|turbo|nx|lerna)(?=[\s=]|$)/;
const INSTALLS = /(^|\s)(i|ci|install|add|pack|publish|rebuild)(\s|$)|\byarn\s*($|[&;|]|-)/;
/** Run by themselves when packages are installed or packed. */
const WITH_PACKAGES =
  'preinstall install postinstall prepublish preprepare prepare postprepare prepack postpack prepublishOnly'.split(' ');

/** The scripts that the lines start, with those that run before and after them, and what all of these start. */
export async function scriptsBehind(commands: readonly Command[], read: Read): Promise<PackageScript[]> {
  const found: PackageScript[] = [];
  const open: Command[] = [...commands];
  for (const command of open) {
    for (const script of await scriptsOfLine(command, read)) {
      if (found.some(({ name, cwd }) => name === script.name && cwd === script.cwd)) continue;
      found.push(script);
      open.push(script);
    }
  }
  return found;
}

async function scriptsOfLine({ line, cwd }: Command, read: Read): Promise<PackageScript[]> {
  if (!STARTS_SCRIPTS.test(line)) return [];
  const words = line.split(/[\s'"=;&|()]+/).filter(Boolean);
  const isElsewhere = IN_OTHER_PACKAGES.test(line);
  // As "nx run ui:build" and "turbo run ui#build" name one.
  const names = isElsewhere ? words.flatMap((word) => [word, word.replace(/^.*?[:#]/, '')]) : words;
  const isNamed = namesOf(names, INSTALLS.test(line));
  // It may go into another folder first, by "cd" or by an option.
  const own = await Promise.all(['.', ...words].map((word) => packageAround(resolve(cwd, word), word === '.', read)));
  const folders = new Set(own.filter((folder) => folder !== null));
  if (isElsewhere) {
    // From inside a package they reach its neighbours, too.
    for (const folder of [...folders].flatMap(upwards)) {
      for (const other of await workspacesOf(folder, read)) folders.add(other);
    }
  }
  const scripts = (await Promise.all([...folders].map((folder) => scriptsIn(folder, read)))).flat();
  return scripts.filter(({ name }) => isNamed(name));
}

function namesOf(words: readonly string[], installs: boolean): (name: string) => boolean {
  const aliases: Record<string, string[]> = { t: ['test'], tst: ['test'], restart: ['stop', 'start'] };
  const named = words.flatMap((word) => [word, word.replace(/^npm:/, ''), ...(aliases[word] ?? [])]);
  const isMeant = (name: string) =>
    named.some((word) => matchesGlob(name.replaceAll(':', '/'), word.replaceAll(':', '/')));
  return (name) =>
    isMeant(name) || isMeant(name.replace(/^(pre|post)/, '')) || (installs && WITH_PACKAGES.includes(name));
}

/** Package managers look in the folders above, too. */
async function packageAround(folder: string, looksAbove: boolean, read: Read): Promise<string | null> {
  if ((await read(join(folder, 'package.json'))) !== '') return folder;
  const above = dirname(folder);
  return looksAbove && above !== folder ? packageAround(above, true, read) : null;
}

/** Of the repository that the package belongs to. */
async function workspacesOf(folder: string, read: Read): Promise<string[]> {
  const manifest = fieldsOf(parsedJson(await read(join(folder, 'package.json'))));
  const declared = isRecord(manifest.workspaces) ? manifest.workspaces.packages : manifest.workspaces;
  const listed = [...(await read(join(folder, 'pnpm-workspace.yaml'))).matchAll(/^\s*-\s*["']?([^"'\s!][^"'\s]*)/gm)];
  const patterns = [...(Array.isArray(declared) ? declared.map(String) : []), ...listed.map(([, path = '']) => path)];
  if (patterns.length === 0) return [];
  const manifests = patterns.map((pattern) => `${pattern.replace(/\/$/, '')}/package.json`);
  const found: string[] = [];
  for await (const path of glob(manifests, { cwd: folder, exclude: ['**/node_modules/**'] })) found.push(path);
  return found.map((path) => dirname(join(folder, path)));
}

export async function scriptsIn(folder: string, read: Read): Promise<PackageScript[]> {
  const manifest = fieldsOf(parsedJson(await read(join(folder, 'package.json'))));
  return Object.entries(fieldsOf(manifest.scripts)).map(([name, line]) => ({ name, line: String(line), cwd: folder }));
}
