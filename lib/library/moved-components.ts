/**
 * Components that were moved into a folder that sorts them, or out of one. Everybody else has them in their former place
 * still, and files that import them from there: modules stay behind that hand them on.
 */
import { basename, posix } from 'node:path';
import type { PlatformConventions } from '../../common/platforms/platform-conventions.ts';
import type { Manifest } from '../../common/sync/components.ts';
import { componentLocation, isInfrastructureSyncName, RECIPE_PREFIX } from '../../common/sync/unit-names.ts';
import { sharesFolder } from '../components/component-paths.ts';
import { handedOnTo } from '../components/former-places.ts';
import { componentsAmong } from '../components/library-components.ts';
import type { Content } from '../files/content.ts';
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
  /**
   * Where components have left here, by their prefixes, and the places that they went to. What is missing there was here, and
   * goes for everybody.
   */
  left?: Readonly<Record<string, string>>;
}

/** Where a component lies on each side. */
export interface MovedComponent {
  known: ComponentPlace;
  ours: ComponentPlace;
  theirs: ComponentPlace;
}

type Side = 'known' | 'ours' | 'theirs';

const HANDING_ON = /\.([cm]?[jt]sx?|css)$/;
const INDEX = /(^|\/)index\.\w+$/;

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

/** Where the component lies in its unit to which all these files belong; null for one that has the unit to itself, too. */
export function sharedFolder(
  conventions: PlatformConventions,
  unit: string,
  files: readonly string[],
  all: readonly string[],
): string | null {
  const around = componentPlaces(conventions, unit, all).filter((prefix) =>
    files.every((key) => key.startsWith(prefix)),
  );
  const nearest = around.sort((one, other) => other.length - one.length)[0];
  return files.length > 0 && nearest ? nearest.slice(0, -1) : null;
}

/** Without those that lie in another one of them. */
export const outermost = (prefixes: readonly string[]): string[] =>
  prefixes.filter((prefix) => !prefixes.some((other) => other !== prefix && prefix.startsWith(other)));

/** By the former places of components, where each side says that they are now. What was moved by hand says nothing yet. */
export type Ways = Record<'ours' | 'theirs', ReadonlyMap<string, ComponentPlace>>;

/** Whether all that both sides knew is where it was. */
export const isWhole = ({ known, ours, theirs }: UnitSides): boolean =>
  Object.keys(known).every((key) => Object.hasOwn(ours, key) && Object.hasOwn(theirs, key));

/** The components that lie elsewhere by now, here or on the other side. One that is only gone was deleted. */
export function findMoved(conventions: PlatformConventions, units: readonly UnitSides[], ways: Ways): MovedComponent[] {
  const placesOn = (side: Side) => {
    const places = units.flatMap((unit) =>
      componentPlaces(conventions, unit.name, Object.keys(unit[side])).map((prefix) => ({ unit: unit.name, prefix })),
    );
    return Map.groupBy(places, nameKey);
  };
  const sides = { known: placesOn('known'), ours: placesOn('ours'), theirs: placesOn('theirs') };
  /** Null where it is nowhere. One of its name that both sides know as well is another one, unless it is on its way back. */
  const follow = (side: keyof Ways, from: ComponentPlace, other?: ComponentPlace | null): ComponentPlace | null => {
    const places = sides[side].get(nameKey(from)) ?? [];
    if (places.some((place) => isSamePlace(place, from))) return from;
    const handedOn = ways[side].get(pathOf(from));
    const told = handedOn && sides[side].get(nameKey(handedOn))?.find((place) => isSamePlace(place, handedOn));
    if (told) return told;
    const isKnown = (place: ComponentPlace) => sides.known.get(nameKey(from))?.some((one) => isSamePlace(one, place));
    const hasLeftFor = ({ unit, prefix }: ComponentPlace) =>
      units.find(({ name }) => name === unit)?.left?.[prefix] === pathOf(from);
    const possible = [...places.filter((place) => !isKnown(place)), ...places.filter(hasLeftFor)];
    return possible.find((place) => !other || !isSamePlace(place, other)) ?? possible[0] ?? null;
  };
  const moved = [...sides.known.values()].flat().flatMap((from): MovedComponent[] => {
    const there = follow('theirs', from, follow('ours', from));
    const here = follow('ours', from, there);
    if (!there || !here || (isSamePlace(there, from) && isSamePlace(here, from))) return [];
    return [{ known: from, ours: here, theirs: there }];
  });
  // Those within another one go along with it.
  const isWithin = (one: ComponentPlace, other: ComponentPlace) =>
    one.unit === other.unit && one.prefix !== other.prefix && one.prefix.startsWith(other.prefix);
  return moved.filter((one) => !moved.some((other) => isWithin(one.known, other.known)));
}

/** It may have got other capital letters on the way. */
const nameKey = (place: ComponentPlace) => `${componentLocation(place.unit).isRecipe} ${spelling(folderName(place))}`;

/** Below the folder of all components, or of all recipes. */
export const pathOf = ({ unit, prefix }: ComponentPlace): string => `${unit}/${prefix}`.slice(0, -1);

/** Where a way leads from a component's folder. */
export function placeBeyond(from: ComponentPlace, way: string): ComponentPlace {
  const { dirName, isRecipe } = componentLocation(from.unit);
  const [top = '', ...deeper] = posix.join(dirName, from.prefix, way).split('/');
  return { unit: (isRecipe ? RECIPE_PREFIX : '') + top, prefix: deeper.map((folder) => `${folder}/`).join('') };
}

/** Where only capital letters have changed, nothing has moved. */
export const isSamePlace = (one: ComponentPlace, other: ComponentPlace): boolean =>
  spelling(pathOf(one)) === spelling(pathOf(other));

/** Whether a unit holds a component that isn't there in another version of it. */
export function holdsMore(conventions: PlatformConventions, unit: string, files: Manifest, others: Manifest): boolean {
  const [own, there] = [files, others].map((manifest) => componentPlaces(conventions, unit, Object.keys(manifest)));
  return own?.some((prefix) => !there?.includes(prefix)) ?? false;
}

/** The units between which components were moved here, in groups. Those that such a component has come to are first. */
export function linkedByMoves(moves: readonly MovedComponent[]): string[][] {
  const groups: Set<string>[] = [];
  for (const { known, ours } of moves) {
    const group = new Set([ours.unit, known.unit]);
    for (const other of groups.filter((one) => [...group].some((unit) => one.has(unit)))) {
      for (const unit of other) group.add(unit);
      groups.splice(groups.indexOf(other), 1);
    }
    groups.push(group);
  }
  const isTarget = (unit: string) => moves.some(({ ours }) => ours.unit === unit);
  return groups.map((group) => [...group].sort((one, other) => Number(isTarget(other)) - Number(isTarget(one))));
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

export const folderName = ({ unit, prefix }: ComponentPlace): string =>
  prefix === '' ? componentLocation(unit).dirName : basename(prefix);
/** The files in a folder of a unit, by their names there. */
export const below = <Value>(files: Readonly<Record<string, Value>>, prefix: string): Record<string, Value> =>
  Object.fromEntries(
    Object.entries(files).flatMap(([key, value]) =>
      key.startsWith(prefix) ? [[key.slice(prefix.length), value]] : [],
    ),
  );
