/**
 * Components that were moved into a folder that sorts them, or out of one. Everybody else has them in their former place
 * still, and files that import them from there: modules stay behind that hand them on.
 */
import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join, posix } from 'node:path';
import { namesMatch } from '../../common/components/component-names.ts';
import { isScript, isSource } from '../../common/components/file-kinds.ts';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import { componentLocation, isInfrastructureSyncName, RECIPE_PREFIX } from '../../common/sync/unit-names.ts';
import { isComponentDirectory, sharesFolder } from '../components/component-paths.ts';
import { formerPlaceText, formerStylesheetText, handedOnTo } from '../components/former-places.ts';
import { holdsStories } from '../components/grouped-components.ts';
import { moduleExports } from '../components/module-exports.ts';
import type { Content } from '../files/content.ts';
import { portableRelative } from '../files/portable-path.ts';
import { indexFileIn } from '../layout/library-root.ts';
import { spelling } from './unit-paths.ts';

/** A component's own folder, by where its keys begin in those of a unit. */
export interface ComponentPlace {
  unit: string;
  /** Ends with "/", unless it is the unit's own folder. */
  prefix: string;
}

/** What a unit was last agreed to hold, and holds by now, by the hashes of its files. */
export interface ComparedUnit {
  name: string;
  agreed: ReadonlyMap<string, string>;
  found: ReadonlyMap<string, string>;
}

const ENDING = /\.[^.]+$/;
const HANDING_ON = /\.([cm]?[jt]sx?|css)$/;
const INDEX = /(^|\/)index\.\w+$/;

/** The folders that hold a component each, those within others included: these come first. */
export function componentPlaces(conventions: PlatformConventions, unit: string, keys: Iterable<string>): string[] {
  if (isInfrastructureSyncName(unit) || sharesFolder(conventions)) return [];
  /** By folder, what lies directly in it. */
  const names = new Map<string, Set<string>>();
  for (const key of keys) {
    const steps = key.split('/');
    for (const [depth, name] of steps.entries()) {
      const prefix = steps
        .slice(0, depth)
        .map((step) => `${step}/`)
        .join('');
      names.set(prefix, (names.get(prefix) ?? new Set()).add(name));
    }
  }
  return [...names].flatMap(([prefix, inside]) =>
    isComponentDirectory(conventions, folderName({ unit, prefix }), [...inside]) || holdsStories([...inside])
      ? [prefix]
      : [],
  );
}

/** Without those that lie in another one of them. */
export const outermost = (prefixes: readonly string[]): string[] =>
  prefixes.filter((prefix) => !prefixes.some((other) => other !== prefix && prefix.startsWith(other)));

/**
 * What is gone from its folder while one of the same name has come into another one. A copy that was made first, and shared,
 * is told by its files.
 */
export function findMoved(
  conventions: PlatformConventions,
  units: readonly ComparedUnit[],
  /** Former places that lead to where nothing is any more. */
  movedOn: readonly ComponentPlace[] = [],
): { from: ComponentPlace; to: ComponentPlace }[] {
  const lacking = units.filter(({ agreed, found }) => [...agreed.keys()].some((key) => !found.has(key)));
  const goneNow = lacking.flatMap(({ name: unit, agreed, found }) =>
    outermost(componentPlaces(conventions, unit, agreed.keys()).filter((prefix) => !holdsBelow(found, prefix))).map(
      (prefix) => ({ unit, prefix, files: new Set(valuesBelow(agreed, prefix)) }),
    ),
  );
  const gone = [...goneNow, ...movedOn.map((place) => ({ ...place, files: null }))];
  if (gone.length === 0) return [];
  const here = units.flatMap(({ name: unit, agreed, found }) => {
    const before = componentPlaces(conventions, unit, agreed.keys());
    // Nobody on macOS or Windows gets one beside which the same name is spelt otherwise.
    const isAlone = (prefix: string) =>
      ![...found.keys()].some((key) => !key.startsWith(prefix) && spelling(key).startsWith(spelling(prefix)));
    const places = componentPlaces(conventions, unit, found.keys()).filter(isAlone);
    return places.map((prefix) => {
      return { unit, prefix, isNew: !before.includes(prefix), files: valuesBelow(found, prefix) };
    });
  });
  return gone.flatMap(({ files, ...from }) => {
    // It may have got other capital letters on the way. Where nothing else has changed, it hasn't moved.
    const isSame = (to: ComponentPlace) =>
      spelling(folderName(to)) === spelling(folderName(from)) &&
      spelling(join(to.unit, to.prefix)) !== spelling(join(from.unit, from.prefix)) &&
      componentLocation(to.unit).isRecipe === componentLocation(from.unit).isRecipe;
    const to = here.find(
      (place) => isSame(place) && (!files || place.isNew || place.files.some((sha) => files.has(sha))),
    );
    return to ? [{ from, to: { unit: to.unit, prefix: to.prefix } }] : [];
  });
}

/** The units between which components have moved, in groups. Those that such a component has come to are first. */
export function linkedByMoves(conventions: PlatformConventions, units: readonly ComparedUnit[]): string[][] {
  const places = units.map(({ name: unit, agreed, found }) => {
    const [before, now] = [agreed, found].map((files) =>
      componentPlaces(conventions, unit, files.keys()).map((prefix) => spelling(folderName({ unit, prefix }))),
    ) as [string[], string[]];
    const [lost, gained] = [before.filter((name) => !now.includes(name)), now.filter((name) => !before.includes(name))];
    return { unit, lost, gained };
  });
  const groups: Set<string>[] = [];
  for (const { unit: to, gained } of places) {
    const sources = places.filter(({ lost }) => lost.some((name) => gained.includes(name)));
    if (sources.length === 0) continue;
    const group = new Set([to, ...sources.map(({ unit }) => unit)]);
    for (const other of groups.filter((one) => [...one].some((unit) => group.has(unit)))) {
      for (const unit of other) group.add(unit);
      groups.splice(groups.indexOf(other), 1);
    }
    groups.push(group);
  }
  const isTarget = (unit: string) => places.some((one) => one.unit === unit && one.gained.length > 0);
  return groups.map((group) => [...group].sort((one, other) => Number(isTarget(other)) - Number(isTarget(one))));
}

/**
 * The texts for the former place, by the names of their files: its index, and those for whoever imports the source itself,
 * as "../Button/Button", or its stylesheet. Both are absolute folders.
 */
export async function handingOn(
  conventions: PlatformConventions,
  from: string,
  to: string,
): Promise<Record<string, string>> {
  const [index, source] = [indexFileIn(to), await sourceIn(to)];
  const sourceName = basename(source).replace(ENDING, '');
  const modules = new Map([['index', existsSync(index) ? index : source]]);
  // Imports name the ending of "Button.svelte", and find "Button.svelte.ts" by it.
  if (sourceName !== 'index') modules.set(isScript(source) ? sourceName : basename(source), source);
  const texts: Record<string, string> = {};
  for (const [name, module] of modules) {
    const target = module === index ? to : isScript(module) ? module.replace(ENDING, '') : module;
    const way = portableRelative(from, target);
    const names = await moduleExports(module).catch(() => new Map());
    const lines = [`export * from '${way}';`, ...(names.has('default') ? [`export { default } from '${way}';`] : [])];
    const endings = /\.[cm]?jsx?$/.test(module) ? ['js', 'jsx', 'mjs'] : ['ts', 'tsx', 'mts'];
    // Imports leave the ending out. With the library's own one, the folder would count as a component's.
    const files = endings.map((ending) => `${name}.${ending}`);
    const file = files.find((one) => !isComponentDirectory(conventions, basename(from), [one])) as string;
    texts[file] = formerPlaceText(portableRelative(from, to), lines);
  }
  const stylesheet = `${basename(source).replace(ENDING, '')}.css`;
  if (existsSync(join(to, stylesheet))) {
    texts[stylesheet] = formerStylesheetText(portableRelative(from, to), stylesheet);
  }
  return texts;
}

async function sourceIn(folder: string): Promise<string> {
  const files = (await readdir(folder)).filter(isSource);
  const named = (ending: RegExp) => files.find((file) => namesMatch(file.replace(ending, ''), basename(folder)));
  // "Button.styles.ts" may lie beside it.
  return join(folder, named(ENDING) ?? named(/\..*$/) ?? files[0] ?? 'index.ts');
}

/** The folders that may be former places by the names in them, with their files: an index, and two more at most. */
export function possibleFormerPlaces(keys: readonly string[]): Map<string, string[]> {
  const places = new Map<string, string[]>();
  for (const index of keys.filter((key) => INDEX.test(key))) {
    const prefix = index.slice(0, index.lastIndexOf('/') + 1);
    const inside = keys.filter((key) => key.startsWith(prefix));
    const isMeant = (key: string) => HANDING_ON.test(key) && !key.includes('/', prefix.length);
    if (inside.length <= 3 && inside.every(isMeant)) places.set(prefix, inside);
  }
  return places;
}

/** The former places among a unit's files, with the way from there to where each component lies now. */
export function formerPlaces(files: Readonly<Record<string, Content | null>>): Map<string, string> {
  const found = [...possibleFormerPlaces(Object.keys(files))].flatMap(([prefix, keys]) => {
    const ways = keys.map((key) => wayIn(files[key]));
    return ways[0] && !ways.includes(null) ? [[prefix, ways[0]] as const] : [];
  });
  return new Map(found);
}

export const wayIn = (content: Content | null | undefined): string | null =>
  typeof content === 'string' ? handedOnTo(content) : null;

/** The component's place by the way to it from another one; null for a way that leads out of the components. */
export function placeFrom({ unit, prefix }: ComponentPlace, way: string): ComponentPlace | null {
  const { dirName, isRecipe } = componentLocation(unit);
  const [first = '', ...deeper] = posix.join(dirName, prefix, way).split('/').filter(Boolean);
  if (first === '..') return null;
  return { unit: (isRecipe ? RECIPE_PREFIX : '') + first, prefix: deeper.map((folder) => `${folder}/`).join('') };
}

const folderName = ({ unit, prefix }: ComponentPlace): string =>
  prefix === '' ? componentLocation(unit).dirName : basename(dirname(join(prefix, 'file')));
const holdsBelow = (files: ReadonlyMap<string, string>, prefix: string): boolean =>
  [...files.keys()].some((key) => key.startsWith(prefix));
const valuesBelow = (files: ReadonlyMap<string, string>, prefix: string): string[] =>
  [...files].flatMap(([key, sha]) => (key.startsWith(prefix) ? [sha] : []));
