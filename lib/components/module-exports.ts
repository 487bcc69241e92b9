/** What a module hands on to those who import it, told without running any code. */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { isSingleFile } from '../../common/components/file-kinds.ts';
import { parseModule, resolveModule } from './public-component-exports.ts';

/** Where a name comes from. */
export interface Origin {
  /** The absolute path of the file that defines it, or the name of another package. */
  module: string;
  /** Its name there: "default" for the default export, "*" for all of them as one object. */
  name: string;
  isType: boolean;
}

type Exports = Map<string, Origin>;

/** By the name under which each is handed on. What other packages hand on as a whole isn't known. */
export async function moduleExports(path: string, seen = new Map<string, Exports>()): Promise<Exports> {
  const known = seen.get(path);
  if (known) return known;
  const found: Exports = new Map();
  // Known from here on, so that modules that name each other come to an end.
  seen.set(path, found);
  if (isSingleFile(path)) return found.set('default', { module: path, name: 'default', isType: false });

  const stars: { target: string; isType: boolean }[] = [];
  for (const { exportName, importName, moduleRequest, isType } of (await parsed(path)).staticExports.flatMap(
    ({ entries }) => entries,
  )) {
    const name = exportName.kind === 'Default' ? 'default' : exportName.name;
    const target = moduleRequest && resolveModule(path, moduleRequest.value);
    if (name === null) {
      if (target) stars.push({ target, isType });
    } else if (!moduleRequest) {
      found.set(name, { module: path, name, isType });
    } else if (importName.kind === 'All' || !moduleRequest.value.startsWith('.')) {
      found.set(name, { module: target ?? moduleRequest.value, name: importName.name ?? '*', isType });
    } else {
      const origin = target && (await moduleExports(target, seen)).get(importName.name ?? '');
      if (origin) found.set(name, { ...origin, isType: isType || origin.isType });
    }
  }
  for (const [name, origin] of await fromStars(stars, seen)) if (!found.has(name)) found.set(name, origin);
  return found;
}

/** A name that two of them have, each for something else, is handed on by neither. */
async function fromStars(stars: readonly { target: string; isType: boolean }[], seen: Map<string, Exports>) {
  const found: Exports = new Map();
  const unclear = new Set<string>();
  for (const { target, isType } of stars) {
    for (const [name, origin] of await moduleExports(target, seen)) {
      const other = found.get(name);
      if (name === 'default') continue;
      if (other && (other.module !== origin.module || other.name !== origin.name)) unclear.add(name);
      found.set(name, { ...origin, isType: isType || origin.isType });
    }
  }
  for (const name of unclear) found.delete(name);
  return found;
}

/** Whether all that a module imports, over however many files, is there and fits. Packages always do. */
export async function importsOnly(path: string, fits: (file: string) => boolean, seen = new Set<string>()) {
  if (seen.has(path)) return true;
  seen.add(path);
  if (!fits(path)) return false;
  if (isSingleFile(path)) return true;
  for (const request of await relativeImports(path)) {
    const target = resolveModule(path, request);
    if (!(target ? await importsOnly(target, fits, seen) : leadsToFile(path, request))) return false;
  }
  return true;
}

/** As a module names them, those that it only hands on included. */
export async function relativeImports(path: string): Promise<string[]> {
  const { staticImports, staticExports } = await parsed(path);
  const requests = [...staticImports, ...staticExports.flatMap(({ entries }) => entries)].flatMap(
    ({ moduleRequest }) => moduleRequest?.value ?? [],
  );
  return [...new Set(requests.filter((one) => one.startsWith('.')))];
}

/** Also to a picture, a stylesheet or types. */
export function leadsToFile(importer: string, request: string): boolean {
  const path = resolve(dirname(importer), request.replace(/\?.*$/, ''));
  return (
    resolveModule(importer, request) !== null || ['', '.json', '.d.ts'].some((ending) => existsSync(path + ending))
  );
}

async function parsed(path: string) {
  const text = await readFile(path, 'utf8');
  if (!isSingleFile(path)) return parseModule(path, text).module;
  const scripts = [...text.matchAll(/<script\b[^>]*>(.*?)<\/script>/gs)].map((match) => match[1]);
  return parseModule(`${path}.ts`, scripts.join('\n')).module;
}
