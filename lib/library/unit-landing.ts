/**
 * Puts a unit's versions in place on the disk, and removes it: as a mirror, through the turns of its files, and without
 * touching what no version can hold.
 */
import { chmod, rmdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Manifest } from '../../common/sync/components.ts';
import { inLineEndsOf, withLineFeeds } from '../../common/text/line-ends.ts';
import { ownMember } from '../../common/values/records.ts';
import { requireInside } from '../components/rendering-files.ts';
import { inTurn, removeFile, updateFiles } from '../files/atomic-file.ts';
import type { Content } from '../files/content.ts';
import { flushFolders } from '../files/flush.ts';
import { isBelow } from '../files/portable-path.ts';
import { throughGate } from '../files/project-gate.ts';
import { noteReceived } from '../git/received-files.ts';
import { formerPlaces, wayIn } from './moved-components.ts';
import type { ReplacedFiles } from './replaced-files.ts';
import { type FileReading, holds, lookAt, type Reading, readingOf, readingOfContent } from './unit-content.ts';
import { foldersBetween, spelling } from './unit-paths.ts';
import { type Contents, LeftOutError, readUnit, type UnitPlace } from './unit-place.ts';

/** What units are written into: a project's folder, or one that a build has made for itself. */
export interface WrittenFolder {
  projectRoot: string;
  /** Keeps what this undertaking replaces. All of it lies together. */
  replaced: ReplacedFiles;
  /** Set once files have changed that the stylesheets are built from. Whoever undertakes something builds them. */
  stylesheets?: { areOld: boolean };
}

/** How a version has landed. */
export interface Landing {
  /** False when somebody has changed the unit meanwhile: nothing was written. */
  isWritten: boolean;
  /** How files read here that differ from the version's; null for one that is not kept here. */
  differences: Map<string, string | null>;
}

export interface LandingOptions {
  /** What the unit held when it was decided to write it. */
  expected?: Reading | undefined;
  /** The version says all that the unit has to hold, whenever it was made. */
  isWhole?: boolean;
  /** What the unit was last agreed to hold. */
  base?: { files: Manifest; here?: Manifest } | undefined;
  /** Whether the cloud has a content. Whatever it lacks is copied before it is replaced. */
  isInCloud?: ((sha: string) => boolean) | undefined;
}

type Keeping = Pick<LandingOptions, 'isInCloud'>;

/** Where each file of a version belongs, as long as the whole of it can be written. */
export function requireWritable(place: UnitPlace, version: Contents): Map<string, string | null> {
  const places = new Map(Object.keys(version).map((key) => [key, place.pathFor(key)]));
  const kept = [...places].flatMap(([key, path]) => (path === null ? [] : [key]));
  const alike = [...Map.groupBy(kept, spelling).values()].find((keys) => keys.length > 1);
  if (alike) {
    const files = alike.map((key) => `"${key}"`).join(' and ');
    throw new LeftOutError(
      `${place.name} is left as it is, since ${files} are one on macOS and Windows. Give both the same name, or different ones.`,
    );
  }
  place.refuse?.(version);
  return places;
}

/** Makes the unit a mirror of a version. A file whose content is null stays as it is here. */
export async function landUnit(
  { projectRoot, replaced }: WrittenFolder,
  place: UnitPlace,
  version: Contents,
  { expected, isWhole = false, base, isInCloud = () => false }: LandingOptions = {},
): Promise<Landing> {
  const keys = Object.keys(version);
  const spellings = new Set(keys.map(spelling));
  // All keys are looked at before the first file is touched.
  const places = requireWritable(place, version);
  const here = readUnit(place);
  const unwritten: Landing = { isWritten: false, differences: new Map() };
  if (expected && !isSameReading(here, expected)) return unwritten;

  const agreed = base?.here ?? base?.files;
  const isTextsOnly =
    place.isLoose && keys.every((key) => typeof (version[key] ?? '') === 'string' && here.get(key)?.isText !== false);
  const former = [...formerPlaces(version).keys()];
  const isMeant = (key: string) => {
    // What has moved leaves nothing behind but the module that hands it on.
    if (!places.has(key) && former.some((prefix) => key.startsWith(prefix))) return true;
    if (places.has(key) || !(isWhole || place.isDropped(key, keys))) return false;
    // Text studios send no pictures from beside the components: a version of texts alone drops none there.
    const reading = here.get(key) as FileReading;
    if (reading.isText) return true;
    const isAgreed = holds(reading, ownMember(agreed, key));
    // Nobody who goes on from such a version has it to drop.
    const isLeftOut = isAgreed && !Object.hasOwn(base?.files ?? {}, key);
    return !isLeftOut && (!isTextsOnly || (isWhole && !isAgreed));
  };
  const dropped = [...here.keys()].filter(isMeant);

  const differences = new Map<string, string | null>();
  for (const [key, reading] of here) {
    const isKept = !reading.isText && !places.has(key) && !dropped.includes(key);
    if (isKept && holds(reading, ownMember(agreed, key))) differences.set(key, reading.sha);
  }
  const writes = new Map<string, { key: string; content: Content }>();
  for (const [key, path] of places) {
    const content = version[key] ?? null;
    if (content === null) continue;
    if (path === null || (!here.has(key) && isThere(path) && !holdsOnly(here, key, dropped))) {
      differences.set(key, null);
      continue;
    }
    const sent = readingOfContent(content, place.travelling);
    if (sent.rawSha !== sent.sha) differences.set(key, sent.sha);
    const { sha, remainderSha } = here.get(key) ?? {};
    if (![sha, remainderSha].includes(sent.sha)) writes.set(path, { key, content });
  }
  const unsaved = [...[...writes.values()].map(({ key }) => key), ...dropped].filter((key) => {
    const { sha, rawSha } = here.get(key) ?? {};
    return sha !== undefined && !isInCloud(sha) && !isInCloud(rawSha as string);
  });

  const landing = await throughGate(projectRoot, async () => {
    for (const path of [...writes.keys(), ...dropped.map((key) => join(place.folder, key))]) {
      await requireInside(projectRoot, path);
    }
    for (const key of unsaved) await replaced.keep(join(place.folder, key));
    // What only hands a moved component on is nobody's work, and goes with the next move.
    const received = [...writes].filter(([, { content }]) => wayIn(content) === null);
    await noteReceived(projectRoot, [
      ...received.map(([path, { content }]) => ({ path, content })),
      ...dropped.map((key) => ({ path: join(place.folder, key), content: null })),
    ]);
    // Where "Button.tsx" and "button.tsx" are one file, the old name has to go before the new one comes. So has a file
    // in whose place a folder comes, and the other way round.
    const isInTheWay = (key: string) =>
      spellings.has(spelling(key)) || keys.some((other) => other.startsWith(`${key}/`) || key.startsWith(`${other}/`));
    const renamed = dropped.filter(isInTheWay);
    for (const key of renamed) await dropFile(place, key, here, replaced);
    await removeEmptyFolders(place, renamed, false);
    let isWritten = true;
    await updateFiles(
      [...writes.keys()],
      (current) => {
        const files = [...writes].map(([path, write]) => ({ path, ...write, now: current.get(path) ?? null }));
        isWritten = files.every(({ key, now }) => shaOf(place, now) === here.get(key)?.sha);
        if (!isWritten) return new Map();
        const { landing: land = inSameLineEnds } = place;
        return new Map(
          files.map(({ path, content, now }) => {
            const isText = typeof content === 'string';
            return [path, isText ? land(content, typeof now === 'string' ? now : null) : content];
          }),
        );
      },
      { isOwn: false, keepSaved: replaced.take },
    );
    if (!isWritten) return unwritten;
    // No version says which files can be run. One that is here keeps what it has; a script that comes back tells by itself.
    for (const [path, { key, content }] of writes) {
      if (!here.has(key) && typeof content === 'string' && content.startsWith('#!')) await chmod(path, 0o755);
    }
    for (const key of dropped) if (!renamed.includes(key)) await dropFile(place, key, here, replaced);
    await removeEmptyFolders(place, dropped, false);
    return { isWritten, differences };
  });
  if (landing.isWritten) place.onWritten?.(here, readUnit(place));
  return landing;
}

/** Keeps what nobody else has. */
export async function keepUnit(
  { replaced }: WrittenFolder,
  place: UnitPlace,
  { isInCloud = () => false }: Keeping = {},
): Promise<void> {
  for (const [key, { sha, rawSha }] of readUnit(place)) {
    if (!isInCloud(sha) && !isInCloud(rawSha)) await replaced.keep(join(place.folder, key));
  }
}

/** Only what travels goes, and the folders that this leaves empty. */
export async function removeUnit(
  { projectRoot, replaced }: WrittenFolder,
  place: UnitPlace,
  { isInCloud = () => false }: Keeping = {},
): Promise<void> {
  const here = readUnit(place);
  await throughGate(projectRoot, async () => {
    await noteReceived(
      projectRoot,
      [...here.keys()].map((key) => ({ path: join(place.folder, key), content: null })),
    );
    for (const [key, { sha, rawSha }] of here) {
      const path = join(place.folder, key);
      await requireInside(projectRoot, path);
      if (!isInCloud(sha) && !isInCloud(rawSha)) await replaced.keep(path);
      await dropFile(place, key, here, replaced);
    }
    await removeEmptyFolders(place, [...here.keys()], place.ownsFolder);
  });
}

function isSameReading(one: Reading, other: Reading): boolean {
  return one.size === other.size && [...one].every(([key, { sha }]) => other.get(key)?.sha === sha);
}

/** A file that was edited since stays, and is then one that this copy has added. */
function dropFile(place: UnitPlace, key: string, here: Reading, replaced: ReplacedFiles): Promise<void> {
  const path = join(place.folder, key);
  const known = here.get(key)?.sha;
  return inTurn(path, async () => {
    if (readingOf(path, place.travelling)?.sha !== known) return;
    await removeFile(path, (content) => shaOf(place, content) === known, replaced.take);
  });
}

async function removeEmptyFolders({ folder }: UnitPlace, dropped: string[], withOwn: boolean): Promise<void> {
  if (dropped.length === 0 && !withOwn) return;
  const parents = dropped.map((key) => dirname(join(folder, key))).filter((path) => isBelow(folder, path));
  const below = [...new Set(parents.flatMap((path) => foldersBetween(folder, path)))];
  const deepestFirst = below.sort((one, other) => other.length - one.length);
  for (const path of withOwn ? [...deepestFirst, folder] : deepestFirst) await rmdir(path).catch(() => {});
  // After a power cut, files that are back would count as new ones.
  await flushFolders([...deepestFirst, folder, dirname(folder)].filter(isThere));
}

function shaOf({ travelling }: UnitPlace, content: Content | null): string | undefined {
  return content === null ? undefined : readingOfContent(content, travelling).sha;
}

function inSameLineEnds(text: string, here: string | null): string {
  return here === null ? text : inLineEndsOf(here, withLineFeeds(text));
}

/** Whether all that lies in a folder of that name is about to go. */
function holdsOnly(here: Reading, folder: string, dropped: readonly string[]): boolean {
  const inside = [...here.keys()].filter((key) => key.startsWith(`${folder}/`));
  return inside.length > 0 && inside.every((key) => dropped.includes(key));
}

function isThere(path: string): boolean {
  return lookAt(path) !== undefined;
}
