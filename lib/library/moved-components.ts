/**
 * Components that were moved into a folder that sorts them, or out of one. Everybody else has them in their former place
 * still, and files that import them from there: modules stay behind that hand them on.
 */
import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { namesMatch } from '../../common/components/component-names.ts';
import { isScript, isSource } from '../../common/components/file-kinds.ts';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import type { Manifest } from '../../common/sync/components.ts';
import { componentLocation, isInfrastructureSyncName } from '../../common/sync/unit-names.ts';
import { isComponentDirectory, sharesFolder } from '../components/component-paths.ts';
import { formerPlaceText, formerStylesheetText, handedOnTo } from '../components/former-places.ts';
import { componentsAmong } from '../components/library-components.ts';
import { moduleExports } from '../components/module-exports.ts';
import { blobSha, type Content } from '../files/content.ts';
import { portableRelative } from '../files/portable-path.ts';
import { indexFileIn } from '../layout/library-root.ts';
import { spelling } from './unit-paths.ts';

/** A component's own folder, by where its keys begin in those of a unit. */
export interface ComponentPlace {
  unit: string;
  /** Ends with "/", unless it is the unit's own folder. */
  prefix: string;
}

/** A unit's files as both sides last knew them, here and on the other side, by their hashes. */
export interface UnitSides {
  name: string;
  known: Manifest;
  ours: Manifest;
  theirs: Manifest;
  /** Where components have left, by their prefixes. What is missing there was here, and goes for everybody. */
  left?: string[];
}

/** Where a component lies on each side. */
export interface MovedComponent {
  known: ComponentPlace;
  ours: ComponentPlace;
  theirs: ComponentPlace;
}

type Side = 'known' | 'ours' | 'theirs';

const ENDING = /\.[^.]+$/;
const HANDING_ON = /\.([cm]?[jt]sx?|css)$/;
const INDEX = /(^|\/)index\.\w+$/;
const EMPTY = blobSha('');

/** The folders that hold components, those within others included, by where their keys begin. */
export function componentPlaces(conventions: PlatformConventions, unit: string, keys: Iterable<string>): string[] {
  if (isInfrastructureSyncName(unit) || sharesFolder(conventions)) return [];
  const { dirName } = componentLocation(unit);
  const components = componentsAmong(
    conventions,
    [...keys].map((key) => `${dirName}/${key}`),
  );
  return [...new Set(components.map(({ folder }) => `${folder}/`.slice(dirName.length + 1)))];
}

/** Without those that lie in another one of them. */
export const outermost = (prefixes: readonly string[]): string[] =>
  prefixes.filter((prefix) => !prefixes.some((other) => other !== prefix && prefix.startsWith(other)));

/** The components that lie elsewhere by now, here or on the other side. One that is only gone was deleted. */
export function findMoved(conventions: PlatformConventions, units: readonly UnitSides[]): MovedComponent[] {
  const isWhole = ({ known, ours, theirs }: UnitSides) =>
    Object.keys(known).every((key) => Object.hasOwn(ours, key) && Object.hasOwn(theirs, key));
  if (units.every(isWhole)) return [];
  const placesOn = (side: Side) => {
    const places = units.flatMap((unit) =>
      componentPlaces(conventions, unit.name, Object.keys(unit[side])).map((prefix) => {
        return { unit: unit.name, prefix, files: below(unit[side], prefix) };
      }),
    );
    return Map.groupBy(places, nameKey);
  };
  const [known, ours, theirs] = (['known', 'ours', 'theirs'] as const).map(placesOn) as [Places, Places, Places];
  /** Null where it is nowhere. A copy that was made first, and shared, is told by its files. */
  const follow = (side: Places, from: Place, other?: ComponentPlace | null): ComponentPlace | null => {
    const places = side.get(nameKey(from)) ?? [];
    if (places.some((place) => isSamePlace(place, from))) return from;
    const before = known.get(nameKey(from)) ?? [];
    const contents = new Set(tellingContents(from));
    const possible = places.filter(
      (place) =>
        !before.some((one) => isSamePlace(one, place)) || tellingContents(place).some((sha) => contents.has(sha)),
    );
    return possible.find((place) => !other || !isSamePlace(place, other)) ?? possible[0] ?? null;
  };
  const moved = [...known.values()].flat().flatMap((from): MovedComponent[] => {
    const there = follow(theirs, from, follow(ours, from));
    const here = follow(ours, from, there);
    if (!there || !here || (isSamePlace(there, from) && isSamePlace(here, from))) return [];
    return [{ known: toPlace(from), ours: toPlace(here), theirs: toPlace(there) }];
  });
  // Those within another one go along with it.
  const isWithin = (one: ComponentPlace, other: ComponentPlace) =>
    one.unit === other.unit && one.prefix !== other.prefix && one.prefix.startsWith(other.prefix);
  return moved.filter((one) => !moved.some((other) => isWithin(one.known, other.known)));
}

/** Any two components of one name may have the same index, which hands on "./Button", and files that are empty. */
const tellingContents = ({ files }: Place): string[] =>
  Object.entries(files).flatMap(([key, sha]) => (INDEX.test(key) || sha === EMPTY ? [] : sha));

type Place = ComponentPlace & { files: Manifest };
type Places = Map<string, Place[]>;
const toPlace = ({ unit, prefix }: ComponentPlace): ComponentPlace => ({ unit, prefix });

/** It may have got other capital letters on the way. */
const nameKey = (place: ComponentPlace) => `${componentLocation(place.unit).isRecipe} ${spelling(folderName(place))}`;

/** Where only capital letters have changed, nothing has moved. */
export const isSamePlace = (one: ComponentPlace, other: ComponentPlace): boolean =>
  spelling(join(one.unit, one.prefix)) === spelling(join(other.unit, other.prefix));

/** Whether a unit holds a component that isn't there in another version of it. */
export function holdsMore(conventions: PlatformConventions, unit: string, files: Manifest, others: Manifest): boolean {
  const [own, there] = [files, others].map((manifest) => componentPlaces(conventions, unit, Object.keys(manifest)));
  return own?.some((prefix) => !there?.includes(prefix)) ?? false;
}

/** The units between which components have moved here, in groups. Those that such a component has come to are first. */
export function linkedByMoves(conventions: PlatformConventions, units: readonly UnitSides[]): string[][] {
  const places = units.map(({ name: unit, known, ours }) => {
    const [before, now] = [known, ours].map((files) =>
      componentPlaces(conventions, unit, Object.keys(files)).map((prefix) => nameKey({ unit, prefix })),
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

const folderName = ({ unit, prefix }: ComponentPlace): string =>
  prefix === '' ? componentLocation(unit).dirName : basename(dirname(join(prefix, 'file')));
/** The files in a folder of a unit, by their names there. */
export const below = <Value>(files: Readonly<Record<string, Value>>, prefix: string): Record<string, Value> =>
  Object.fromEntries(
    Object.entries(files).flatMap(([key, value]) =>
      key.startsWith(prefix) ? [[key.slice(prefix.length), value]] : [],
    ),
  );
