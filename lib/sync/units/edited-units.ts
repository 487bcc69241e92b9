/** What the next pass would send of a project's libraries, told without the network. */
import { setImmediate as breathe } from 'node:timers/promises';
import { UNQUALIFIED_PLATFORM } from '../../../common/sync/components.ts';
import { ownMember } from '../../../common/values/records.ts';
import { listSyncablePlatforms } from '../../layout/platform-context.ts';
import { type Library, openLibrary, projectDocsPlatform } from '../renderings.ts';
import type { BranchSlice, ComponentBases, SyncFile } from '../state/sync-file.ts';
import type { SyncIndex } from '../sync-state.ts';
import { holds } from './unit-content.ts';
import { usableBase } from './unit-decision.ts';
import { LeftOutError } from './unit-place.ts';

/** A change with an id of its own: another change of the same unit has another one. */
export interface Edit {
  id: string;
  /** The texts that were changed. */
  texts(): Promise<string[]>;
}

/** The work on the disk is done in one go for so long, and then lets others have their turn. */
const BUSY_MS = 10;

export async function findEditedUnits(projectRoot: string, index: SyncIndex): Promise<Edit[]> {
  const file = index.readFile();
  const slice = file && ownMember(file.branches, index.activeBranch(file));
  if (!slice) return [];
  const docsPlatform = await projectDocsPlatform(projectRoot);
  const edits: Edit[] = [];
  const specs = new Map<string, Edit>();
  for (const platform of await listSyncablePlatforms(projectRoot)) {
    try {
      const library = await openLibrary(projectRoot, platform, docsPlatform);
      edits.push(...(await editsIn(library, platform, basesOf(slice, platform), file, specs)));
    } catch (error) {
      // What can't be synced isn't sent either.
      if (!(error instanceof LeftOutError)) throw error;
    }
  }
  return [...edits, ...specs.values()];
}

function basesOf({ renderings, platform: owner }: BranchSlice, platform: string): ComponentBases {
  const unnamed = owner === platform ? renderings[UNQUALIFIED_PLATFORM] : undefined;
  return ownMember(renderings, platform) ?? unnamed ?? {};
}

async function editsIn(
  { files, specs }: Required<Library>,
  platform: string,
  bases: ComponentBases,
  { copy }: SyncFile,
  editedSpecs: Map<string, Edit>,
): Promise<Edit[]> {
  const edits: Edit[] = [];
  let busySince = Date.now();
  for (const name of files.list()) {
    const base = usableBase(ownMember(bases, name));
    const here = lookAt(name, files);
    const known = base?.here ?? base?.files;
    const changed = [...here].filter(([key, reading]) => !holds(reading, ownMember(known, key)));
    if (changed.length > 0) {
      const id = JSON.stringify([platform, name, ...changed.map(([, { sha }]) => sha)]);
      edits.push({ id, texts: async () => changed.map(([key]) => files.read(name)[key] ?? '') });
    }
    const spec = await specs.look(name);
    const isSpecKnown = !spec || holds(spec, base?.specSha) || spec.sha === copy?.takenSpecs?.[spec.file];
    // A spec travels with its component, whichever platform's that is.
    if (changed.length === 0 && base && !isSpecKnown) {
      const id = JSON.stringify([spec.file, spec.sha]);
      editedSpecs.set(spec.file, { id, texts: async () => [(await specs.read(name)) ?? ''] });
    }
    if (Date.now() - busySince < BUSY_MS) continue;
    await breathe();
    busySince = Date.now();
  }
  return edits;
}

function lookAt(name: string, files: Library['files']): ReturnType<Library['files']['look']> {
  try {
    return files.look(name);
  } catch (error) {
    if (error instanceof LeftOutError) return new Map();
    throw error;
  }
}
