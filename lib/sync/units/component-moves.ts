/** A component that was moved into another folder is moved for everybody, with all that still imports it from its former place. */
import { dirname } from 'node:path';
import { applyPatch, structuredPatch } from 'diff';
import type { PlatformConventions } from '../../../common/platforms/platform-conventions.ts';
import type { Manifest } from '../../../common/sync/components.ts';
import { isInfrastructureSyncName } from '../../../common/sync/unit-names.ts';
import { isSameValue } from '../../../common/values/records.ts';
import { type ComponentTransport, fetchComponentFiles } from '../../cloud/components.ts';
import type { Content } from '../../files/content.ts';
import {
  type ComparedUnit,
  type ComponentPlace,
  componentPlaces,
  findMoved,
  formerPlaces,
  handingOn,
  placeFrom,
  possibleFormerPlaces,
  wayIn,
} from '../../library/moved-components.ts';
import { manifestOf } from '../../library/unit-content.ts';
import type { UnitFiles } from '../../library/unit-files.ts';
import { savedJustNow } from '../../library/unit-place.ts';
import { requireOwnFiles } from '../restored-files.ts';
import type { PlatformCopy } from './platform-copy.ts';
import type { Head, UnitState } from './unit-decision.ts';
import type { UnitMemory } from './unit-memory.ts';

type Contents = Readonly<Record<string, Content>>;

const MOST_MOVES = 10;

/**
 * Leaves modules in the former place of what was moved here. Answers the units that this has changed, and whether any holds
 * such a place.
 */
export async function leaveModules(
  copy: PlatformCopy,
  memory: UnitMemory,
  units: readonly UnitState[],
): Promise<{ changed: Set<string>; isAnyMoved: boolean }> {
  const { library } = copy;
  const compared = units.map((unit) => comparedHere(unit, memory));
  const cleared: string[] = [];
  for (const unit of compared) if (await clearReturned(copy, unit)) cleared.push(unit.name);
  const isThere = ({ unit, prefix }: ComponentPlace) =>
    units.some(({ name, found }) => name === unit && [...found.keys()].some((key) => key.startsWith(prefix)));
  const former = units.flatMap(({ name: unit, found }) => {
    if (modulesLeft(library.conventions, unit, found.keys()).size === 0) return [];
    return [...formerPlaces(library.files.read(unit))].map(([prefix, way]) => ({ unit, prefix, way }));
  });
  // Of one that is moved again before anybody has heard of it, the place between was never shared.
  const movedOn = former.flatMap(({ way, ...from }) => {
    const place = placeFrom(from, way);
    return place && !isThere(place) ? [from] : [];
  });
  const moves = findMoved(library.conventions, compared, movedOn);
  if (moves.length > 0) await requireOwnFiles(copy);
  for (const { from, to } of moves) await leaveModule(copy, from, to);
  return {
    changed: new Set([...cleared, ...moves.map(({ from }) => from.unit)]),
    isAnyMoved: former.length + moves.length > 0,
  };
}

export function comparedHere({ name, found }: UnitState, memory: UnitMemory): ComparedUnit {
  const base = memory.baseOf(name);
  return {
    name,
    agreed: new Map(base?.baseVersion ? Object.entries(base.here ?? base.files) : []),
    found: new Map(Object.entries(manifestOf(found))),
  };
}

/** What may be modules in former places, by these: nothing there is named as a component's source. */
function modulesLeft(conventions: PlatformConventions, unit: string, found: Iterable<string>): Map<string, string[]> {
  if (isInfrastructureSyncName(unit)) return new Map();
  const keys = [...found];
  const places = possibleFormerPlaces(keys);
  if (places.size > 0) for (const prefix of componentPlaces(conventions, unit, keys)) places.delete(prefix);
  return places;
}

/** What had stayed in a former place would hide the component that was put back beside it. Answers whether any did. */
async function clearReturned(copy: PlatformCopy, { name, agreed, found }: ComparedUnit): Promise<boolean> {
  const { conventions, files } = copy.library;
  const places = modulesLeft(conventions, name, agreed.keys());
  if (places.size === 0) return false;
  const returned = componentPlaces(conventions, name, found.keys()).flatMap((prefix) => places.get(prefix) ?? []);
  if (!returned.some((key) => found.has(key))) return false;
  const own = files.read(name);
  const others = Object.keys(own).filter((key) => !returned.includes(key) || wayIn(own[key]) === null);
  if (others.length === Object.keys(own).length) return false;
  await requireOwnFiles(copy);
  const asHere = Object.fromEntries(others.map((key) => [key, null]));
  const landing = { expected: files.look(name), isInCloud: () => true };
  if (!(await files.write(name, asHere, landing)).isWritten) throw savedJustNow({ name });
  return true;
}

async function leaveModule(copy: PlatformCopy, from: ComponentPlace, to: ComponentPlace): Promise<void> {
  const [before, after] = [from, to].map((place) => folderOf(copy, place));
  if (!before || !after) return;
  await writeInPlace(copy, from, await handingOn(copy.library.conventions, before, after));
}

/** Beside whatever else the unit holds. */
async function writeInPlace(
  { library: { files } }: PlatformCopy,
  { unit, prefix }: ComponentPlace,
  contents: Contents,
): Promise<void> {
  const found = files.look(unit);
  const others = [...found.keys()].filter((key) => !key.startsWith(prefix)).map((key) => [key, null] as const);
  const own = Object.entries(contents).map(([key, content]) => [prefix + key, content] as const);
  const version = Object.fromEntries<Content | null>([...others, ...own]);
  // What gives way is in its new place.
  const landing = { expected: found, isInCloud: () => true };
  if (!(await files.write(unit, version, landing)).isWritten) throw savedJustNow({ name: unit });
}

function folderOf({ library }: PlatformCopy, { unit, prefix }: ComponentPlace): string | null {
  const path = library.files.pathOf(unit, `${prefix}index.ts`);
  return path && dirname(path);
}

/** Whether a version holds modules that hand on what was moved from there. */
export async function holdsFormerPlace(manifest: Manifest, transport: ComponentTransport): Promise<boolean> {
  return (await formerPlacesIn(manifest, transport)).size > 0;
}

/** Whether a version has no more than modules left of a component that is whole here, or that went elsewhere. */
export function isMovedAway(
  conventions: PlatformConventions,
  { name, found }: Pick<UnitState, 'name' | 'found'>,
  manifest: Manifest = {},
): boolean {
  const here = manifestOf(found);
  return [...modulesLeft(conventions, name, Object.keys(manifest)).keys()].some(
    (prefix) => !isSameValue(below(here, prefix), below(manifest, prefix)),
  );
}

/**
 * Whether the head has a component again where only modules are left here that hand it on, and still has it in its new place,
 * too. Otherwise it was moved back.
 */
export function returnsToFormerPlace(
  { name, head, found }: UnitState,
  { conventions, files }: PlatformCopy['library'],
  heads: ReadonlyMap<string, Head>,
): boolean {
  const isWhole = ({ unit, prefix }: ComponentPlace, { manifest = {} }: Partial<Head> = {}) =>
    componentPlaces(conventions, unit, Object.keys(manifest)).includes(prefix);
  const isBack = (prefix: string) => isWhole({ unit: name, prefix }, head);
  if (![...possibleFormerPlaces([...found.keys()]).keys()].some(isBack)) return false;
  return [...formerPlaces(files.read(name))].some(([prefix, way]) => {
    const now = isBack(prefix) ? whereNow(files, { unit: name, prefix }, way) : null;
    return now !== null && isWhole(now, heads.get(now.unit));
  });
}

export interface BroughtAlong {
  unit: UnitState;
  /** What both sides have in common from here on. */
  known: Manifest;
  /** It has moved here, so that what is here counts in its former place. */
  hasMovedHere: boolean;
  /** Both have changed more than its place. */
  isContested: boolean;
}

/**
 * Takes what one side has changed of a component in its former place to where the other has moved it. Where both have changed
 * more than its place, somebody has to decide first.
 */
export async function bringAlong(
  copy: PlatformCopy,
  memory: UnitMemory,
  given: UnitState,
  { decided, common }: { decided?: 'mine' | 'theirs'; common?: Manifest } = {},
): Promise<BroughtAlong> {
  const { name, head, base } = given;
  const known = common ?? base?.files ?? {};
  const answer: BroughtAlong = { unit: given, known, hasMovedHere: false, isContested: false };
  if (!head || !base || isInfrastructureSyncName(name)) return answer;
  const { files } = copy.library;
  const own = files.read(name);
  const sent = await possibleModules(head.manifest, copy.transport);
  const [here, there] = [formerPlaces(own), formerPlaces({ ...asNull(head.manifest), ...sent })];
  const movedHere: string[] = [];
  const movedBack: string[] = [];
  for (const prefix of new Set([...here.keys(), ...there.keys()])) {
    const former = { unit: name, prefix };
    // Where the component lies by now, for us and for them.
    const [ours, theirs] = [here.get(prefix), there.get(prefix)].map((way) =>
      way === undefined ? former : whereNow(files, former, way),
    );
    const isOnlyOurs = theirs === former;
    const isAsCommon = (side: Manifest) => isSameValue(below(side, prefix), common && below(common, prefix));
    const isMovedBack = isOnlyOurs && (!ours || isAsCommon(manifestOf(given.found)));
    if (isMovedBack) movedBack.push(prefix);
    // Theirs would lead from here to where a module leads back.
    const isWhole = Object.keys(below(manifestOf(given.found), prefix)).length > 0;
    if (common && !theirs && ours === former && isWhole) movedHere.push(prefix);
    if (!ours || !theirs || isMovedBack || isSameValue(ours, theirs) || isAsCommon(head.manifest)) continue;
    if (isOnlyOurs) movedHere.push(prefix);
    if (decided !== undefined && decided !== (isOnlyOurs ? 'theirs' : 'mine')) continue;
    const agreed = { name, known, version: base.baseVersion };
    const before = await fetchComponentFiles(await lastWhole(agreed, prefix, copy.transport), copy.transport);
    const after = isOnlyOurs
      ? await fetchComponentFiles(below(head.manifest, prefix), copy.transport)
      : contentsBelow(files.read(ours.unit), ours.prefix);
    const change = { before, after, hasMoved: ours !== former && !isOnlyOurs, isDecided: decided !== undefined };
    const isThere = await changeThere(copy, memory, isOnlyOurs ? ours : theirs, change);
    answer.isContested ||= !isThere;
    if (!isThere || isOnlyOurs) continue;
    // Nothing of it is left to be done where it was.
    if (ours !== former) await leaveModule(copy, ours, theirs);
    await writeInPlace(copy, former, contentsBelow(sent, prefix));
  }
  answer.hasMovedHere = movedHere.length > 0;
  const isIn = (prefixes: readonly string[]) => (key: string) => prefixes.some((prefix) => key.startsWith(prefix));
  if (answer.hasMovedHere && !answer.isContested) {
    // Theirs is known from here on, and what is here comes after it.
    const isOther = (key: string) => !isIn(movedHere)(key);
    const files = { ...pick(known, isOther), ...pick(head.manifest, isIn(movedHere)) };
    answer.known = files;
    // Two branches have versions of their own.
    if (!common) {
      const own = base.here && { here: { ...files, ...pick(base.here, isOther) } };
      memory.agree(name, { ...base, files, ...own });
    }
  }
  if (common) {
    // The module that is still here is no edit, or nobody would have the component any more.
    const isBack = isIn(movedBack);
    answer.known = {
      ...pick(answer.known, (key) => !isBack(key)),
      ...pick(manifestOf(given.found), isBack),
    };
  }
  answer.unit = await memory.look(name, head);
  return answer;
}

/** It may have been moved on since. Null where it is back, or was never here. */
function whereNow(files: UnitFiles, from: ComponentPlace, way: string): ComponentPlace | null {
  let place = placeFrom(from, way);
  for (let steps = 0; place && !isSameValue(place, from) && steps < MOST_MOVES; steps += 1) {
    const next = formerPlaces(files.read(place.unit)).get(place.prefix);
    if (next === undefined) return place;
    place = placeFrom(place, next);
  }
  return null;
}

/** Answers whether the change could be made there. */
async function changeThere(
  { library: { files } }: PlatformCopy,
  memory: UnitMemory,
  { unit, prefix }: ComponentPlace,
  { before, after, hasMoved, isDecided }: { before: Contents; after: Contents; hasMoved: boolean; isDecided: boolean },
): Promise<boolean> {
  const found = files.look(unit);
  const now = files.read(unit);
  // It may come with what the same merge has yet to join.
  if (Object.keys(contentsBelow(now, prefix)).length === 0) return false;
  const next: Record<string, Content> = {};
  for (const key of new Set([...Object.keys(before), ...Object.keys(after)])) {
    const [was, is, there] = [before[key], after[key], now[prefix + key]];
    if (is === undefined || isSameBut(is, there) || (hasMoved ? isSameBut(was, is) : isSameContent(was, is))) continue;
    const changed = isDecided || isSameBut(was, there) ? changedText(was, is, there) : null;
    if (changed === null && !isDecided) return false;
    next[prefix + key] = changed ?? is;
  }
  const asHere = Object.fromEntries(Object.keys(now).map((key) => [key, null]));
  const landing = { expected: found, isInCloud: (sha: string) => memory.isInCloud(sha) };
  if (!(await files.write(unit, { ...asHere, ...next }, landing)).isWritten) throw savedJustNow({ name: unit });
  return true;
}

/** The change, made to a text that differs in other lines. */
function changedText(was: Content | undefined, is: Content, there: Content | undefined): Content | null {
  if (isSameContent(was, there)) return is;
  if (typeof was !== 'string' || typeof is !== 'string' || typeof there !== 'string') return null;
  return applyPatch(there, structuredPatch('', '', was, is, '', '', { context: 1 })) || null;
}

/** From another folder, a component imports the others by other paths, and they may have been moved as well. */
const withoutWays = (text: string) => text.replace(/(?<=['"(])(?:\.\.\/)+(?:[^'")\s/]+\/)*/g, './');
const isSameBut = (one: Content | undefined, other: Content | undefined): boolean =>
  typeof one === 'string' && typeof other === 'string'
    ? withoutWays(one) === withoutWays(other)
    : isSameContent(one, other);
const isSameContent = (one: Content | undefined, other: Content | undefined): boolean =>
  one === other || (Buffer.isBuffer(one) && Buffer.isBuffer(other) && one.equals(other));

/** What the component held before it was moved, as both sides knew it. */
async function lastWhole(
  { name, known, version: newest }: { name: string; known: Manifest; version: number },
  prefix: string,
  transport: ComponentTransport,
): Promise<Manifest> {
  const agreed = below(known, prefix);
  const isFormer = async (manifest: Manifest) => (await formerPlacesIn(manifest, transport)).has('');
  if (!(await isFormer(agreed))) return agreed;
  const { history } = await transport.detail(name);
  const older = history.filter(({ version }) => version < newest);
  for (const { version } of older.toSorted((one, other) => other.version - one.version)) {
    const manifest = below((await transport.version(name, version)).manifest, prefix);
    if (Object.keys(manifest).length > 0 && !(await isFormer(manifest))) return manifest;
  }
  return {};
}

const formerPlacesIn = async (manifest: Manifest, transport: ComponentTransport) =>
  formerPlaces({ ...asNull(manifest), ...(await possibleModules(manifest, transport)) });

const possibleModules = (manifest: Manifest, transport: ComponentTransport): Promise<Record<string, Content>> => {
  const modules = [...possibleFormerPlaces(Object.keys(manifest)).values()].flat();
  return fetchComponentFiles(
    pick(manifest, (key) => modules.includes(key)),
    transport,
  );
};

const contentsBelow = (contents: Contents, prefix: string): Record<string, Content> =>
  Object.fromEntries(
    Object.entries(contents).flatMap(([key, content]) =>
      key.startsWith(prefix) ? [[key.slice(prefix.length), content]] : [],
    ),
  );
const below = (files: Manifest, prefix: string): Manifest =>
  Object.fromEntries(
    Object.entries(files).flatMap(([key, sha]) => (key.startsWith(prefix) ? [[key.slice(prefix.length), sha]] : [])),
  );
const pick = (files: Manifest, isMeant: (key: string) => boolean): Manifest =>
  Object.fromEntries(Object.entries(files).filter(([key]) => isMeant(key)));
const asNull = (files: Manifest) => Object.fromEntries(Object.keys(files).map((key) => [key, null]));
