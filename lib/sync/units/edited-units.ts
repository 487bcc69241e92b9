/** What the next pass would send of a project's libraries, told without the network. */
import { dirname } from 'node:path';
import { type Manifest, UNQUALIFIED_PLATFORM } from '../../../common/sync/components.ts';
import { isInfrastructureSyncName, unitLabel } from '../../../common/sync/unit-names.ts';
import { ownMember } from '../../../common/values/records.ts';
import type { Content } from '../../files/content.ts';
import { isOfSystem } from '../../files/expected-failure.ts';
import { takingPauses } from '../../files/pauses.ts';
import { portableRelative } from '../../files/portable-path.ts';
import { listSyncablePlatforms } from '../../layout/platform-context.ts';
import { type Library, openLibrary, projectDocsPlatform } from '../../library/library.ts';
import { type FileReading, holds, isLost, manifestOf, type Reading } from '../../library/unit-content.ts';
import { LeftOutError } from '../../library/unit-place.ts';
import type { FoundSpec } from '../../library/unit-specs.ts';
import type { LocalCopy } from '../copy.ts';
import type { BranchSlice, ComponentBase, ComponentBases } from '../state/sync-file.ts';
import { copyNotes } from '../state/sync-notes.ts';
import { withoutCarried, withoutCarrier } from './shared-specs.ts';
import { usableBase } from './unit-decision.ts';

/** A change with an id of its own: another change of the same unit has another one. */
export interface Edit {
  id: string;
  /** What a designer calls it. */
  name: string;
  /** What was changed, by its hashes; `known` is what the sync knew. */
  changes: { known: string | null; now: string }[];
  /** The files that were changed, by their paths in the project. */
  files: string[];
  /** What was changed, as it is by now. */
  contents(): Promise<Content[]>;
  /** Nothing was changed, but files are gone that belong to the unit. */
  isRemoval?: true;
}

interface UnitHere {
  name: string;
  platform: string;
  /** Under which its base is kept. */
  rendering: string;
  base: ComponentBase | undefined;
  here: Reading;
  spec: FoundSpec | null;
  library: Library;
}

/** Those `withRemovals` are edits, too, for whoever has to know who has made them. */
export async function findEditedUnits(copy: LocalCopy, { withRemovals = false } = {}): Promise<Edit[]> {
  const { takenSpecs } = copyNotes(copy.index);
  const edits: Edit[] = [];
  const specEdits = new Map<string, Edit>();
  const inProject = (path: string | null) => (path === null ? [] : [portableRelative(copy.projectRoot, path)]);
  for await (const { name, platform, base, here, spec, library } of unitsHere(copy)) {
    const { files, specs } = library;
    if (!base && files.isBlank(name)) continue;
    const known = base?.here ?? base?.files;
    // Text studios send texts alone: no other file that the cloud doesn't know was put here by anybody else.
    const isNews = (key: string, { isText }: FileReading) => !isText && !Object.hasOwn(known ?? {}, key);
    const changed = [...here].filter(
      ([key, reading]) =>
        !holds(reading, ownMember(known, key)) && !isNews(key, reading) && !isLost(reading, ownMember(known, key)),
    );
    if (changed.length > 0) {
      const id = JSON.stringify([platform, name, ...changed.map(([, { sha }]) => sha)]);
      edits.push({
        id,
        name: unitLabel(name),
        changes: changed.map(([key, { sha }]) => ({ known: ownMember(known, key) ?? null, now: sha })),
        files: changed.flatMap(([key]) => inProject(files.pathOf(name, key))),
        contents: async () => changed.map(([key]) => files.read(name)[key] ?? ''),
      });
    } else if (
      base &&
      spec &&
      !holds(spec, base.specSha) &&
      spec.sha !== takenSpecs?.[spec.file] &&
      !isLost(spec, base.specSha)
    ) {
      // All platforms share it.
      const id = JSON.stringify([spec.file, spec.sha]);
      specEdits.set(spec.file, {
        id,
        name: unitLabel(name),
        changes: [{ known: base.specSha ?? null, now: spec.sha }],
        files: inProject(await specs.pathOf(name)),
        contents: async () => [(await specs.read(name)) ?? ''],
      });
    }
    const removed = withRemovals && known ? removedKeys(name, known, here, files) : [];
    if (removed.length > 0) {
      edits.push({
        id: JSON.stringify([platform, name, 'removed', ...removed]),
        name: unitLabel(name),
        changes: [],
        files: removed.flatMap((key) => inProject(files.pathOf(name, key))),
        contents: async () => [],
        isRemoval: true,
      });
    }
  }
  return [...edits, ...specEdits.values()];
}

/** Folders that are gone are components as a rule, and their deletion never travels. */
function removedKeys(name: string, known: Manifest, here: Reading, files: Library['files']): string[] {
  const gone = Object.keys(known).filter((key) => !here.has(key));
  if (gone.length === 0) return [];
  const folders = new Set([...here.keys()].map((key) => dirname(key)));
  const travelling = gone.filter((key) => isInfrastructureSyncName(name) || folders.has(dirname(key)));
  const inUse = files.inUse(name, travelling);
  return travelling.filter((key) => !inUse.includes(key));
}

/** From here on the cloud's versions take the place of whatever the units that it knows hold here. */
export async function distrustUnits(copy: LocalCopy): Promise<void> {
  const renderings: BranchSlice['renderings'] = {};
  for await (const { name, rendering, base, here, spec } of unitsHere(copy)) {
    if (!base) continue;
    // No version has this number, so that every head is news.
    const known = { baseVersion: 0, files: manifestOf(here), specSha: spec?.sha ?? null };
    renderings[rendering] = { ...renderings[rendering], [name]: known };
  }
  copy.index.replaceBases(renderings);
}

/** All units of the project's libraries, with what the cloud and this copy have last agreed on. */
export async function* unitsHere(copy: LocalCopy): AsyncGenerator<UnitHere> {
  const { projectRoot, index } = copy;
  const slice = ownMember(index.readFile()?.branches, index.branch);
  if (!slice) return;
  const docsPlatform = await projectDocsPlatform(projectRoot);
  const isOwnSpec = withoutCarrier(Object.values(slice.renderings).flatMap(specCarriers));
  const pause = takingPauses();
  for (const platform of await listSyncablePlatforms(projectRoot)) {
    const library = await openLibrary(copy, platform, docsPlatform, isOwnSpec).catch(passOverLeftOut);
    if (!library) continue;
    const isNamed = platform in slice.renderings || slice.platform !== platform;
    const rendering = isNamed ? platform : UNQUALIFIED_PLATFORM;
    const bases = ownMember(slice.renderings, rendering);
    for (const name of await withoutCarried(library.files.list(), library)) {
      const here = lookAt(name, library);
      const spec = await library.specs.look(name);
      yield { name, platform, rendering, base: usableBase(ownMember(bases, name)), here, spec, library };
      await pause();
    }
  }
}

const specCarriers = (bases: ComponentBases): string[] =>
  Object.entries(bases).flatMap(([name, base]) => (usableBase(base)?.specSha ? [name] : []));

function lookAt(name: string, { files }: Library): Reading {
  try {
    return files.look(name);
  } catch (error) {
    return passOverLeftOut(error) ?? new Map();
  }
}

/** What can't be synced isn't sent either. */
function passOverLeftOut(error: unknown): undefined {
  if (!(error instanceof LeftOutError || isOfSystem(error))) throw error;
}
