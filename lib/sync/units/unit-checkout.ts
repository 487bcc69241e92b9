/** Puts the units of a branch onto the disk, whatever lies there. Nothing is sent. */

import { isInfrastructureSyncName, PLATFORM_FILE_UNIT } from '../../../common/sync/unit-names.ts';
import { inParallel } from '../../../common/values/in-parallel.ts';
import { ownMember } from '../../../common/values/records.ts';
import type { RemoteComponent } from '../../cloud/components.ts';
import { blobSha, type Content } from '../../files/content.ts';
import type { Library } from '../../library/library.ts';
import { holds, isSameAs, manifestOf, type Reading } from '../../library/unit-content.ts';
import { LeftOutError } from '../../library/unit-place.ts';
import type { FoundSpec } from '../../library/unit-specs.ts';
import { fetchContents, keepContent, lackingHere } from './contents.ts';
import { mendLater } from './damaged-files.ts';
import { fetchPicturesBeside } from './left-out-pictures.ts';
import type { PlatformCopy } from './platform-copy.ts';
import { withoutCarried } from './shared-specs.ts';
import { assertOwnPlatform, emptyResult } from './single-unit.ts';
import { type Head, landingOf, makeBase, replaced, type UnitState, usableBase } from './unit-decision.ts';
import { UnitExchange } from './unit-exchange.ts';
import { UnitMemory } from './unit-memory.ts';

const FILES_AT_ONCE = 8;

export interface LandedUnits {
  written: string[];
  /** The units that were here and that the branch doesn't have. Library files among them stay all the same. */
  removed: string[];
  /** All that the branch has. */
  onBranch: string[];
  /** Those of them that have a spec there. */
  specified: string[];
  leftOut: { name: string; message: string }[];
}

/**
 * Fetches what the branch has and this disk lacks, and answers how to write it: without a request, so that it can be
 * done behind the project's closed gate. The index is the branch's. A library that lies elsewhere by then is given
 * anew. Where platforms share specs, they land in the order of their names.
 */
export async function fetchUnits(given: PlatformCopy): Promise<(library?: Library) => Promise<LandedUnits>> {
  const { index, platform, isNamed, transport, library } = given;
  assertOwnPlatform(index.load(), platform, isNamed);
  const { components, unreadable } = await transport.list();
  const heads = new Map(components.map((head) => [head.name, head]));
  const names = [...new Set([...heads.keys(), ...library.files.list()])];
  const { components: bases } = index.load();
  const pictures = new Map<string, Record<string, Content>>();
  const lacking = await inParallel(FILES_AT_ONCE, names, async (name) => {
    const head = heads.get(name);
    const here = lookLeniently(() => library.files.look(name));
    const spec = await library.specs.look(name);
    await keepWhatGives(given, name, { head, here, spec });
    if (!head) return [];
    pictures.set(name, await fetchPicturesBeside(given, name, head, usableBase(ownMember(bases, name))));
    return lackingHere(head, here, spec);
  });
  const contents = await fetchContents(lacking.flat(), transport.download, given.onProgress);

  return async (now = library) => {
    const fetched = async (sha: string) => contents.get(sha) ?? transport.download(sha);
    const copy = { ...given, library: now, transport: { ...transport, download: fetched } };
    const memory = new UnitMemory(copy, index.load());
    const exchange = new UnitExchange(copy, emptyResult(), memory);
    const onBranch = new Set([...components.map(({ name }) => name), ...unreadable]);
    const specified = components.flatMap(({ name, specSha }) => (specSha === null ? [] : [name]));
    const landed: LandedUnits = { written: [], removed: [], onBranch: [...onBranch], specified, leftOut: [] };
    const guarded = async (name: string, work: () => Promise<void>) => {
      try {
        await work();
      } catch (error) {
        if (!(error instanceof LeftOutError)) throw error;
        landed.leftOut.push({ name, message: error.message });
        // The former branch's files are still there, and are no edit of what this one had at an earlier visit.
        memory.forget(name);
      }
    };
    try {
      const land = async (heads: RemoteComponent[]) => {
        const due: UnitState[] = [];
        for (const head of heads) {
          await guarded(head.name, async () => {
            // What was deleted here on this branch, or on another one, comes back.
            due.push(replaced({ ...(await memory.look(head.name, head)), stays: {}, deleted: [] }));
          });
        }
        const landings = due.flatMap((unit) => {
          const landing = landingOf(unit);
          return landing ? [[unit.name, { landing }] as const] : [];
        });
        // In one step before the first change.
        memory.note(landings);
        const replaceBy = (unit: UnitState) =>
          guarded(unit.name, async () => {
            if (!(await exchange.replaceBy(unit, false, pictures.get(unit.name)))) return;
            landed.written.push(unit.name);
            mendLater(copy, unit.name);
          });
        // Each component has files of its own, and a disk takes several at once.
        await inParallel(
          FILES_AT_ONCE,
          due.filter(({ name }) => !isInfrastructureSyncName(name)),
          replaceBy,
        );
        for (const unit of due) if (isInfrastructureSyncName(unit.name)) await replaceBy(unit);
        for (const [name] of landings) memory.settled(name);
      };
      // It says where all others belong.
      const isFirst = ({ name }: { name: string }) => name === PLATFORM_FILE_UNIT;
      await land(components.filter(isFirst));
      if (landed.written.length > 0) copy.library = await copy.reopen();
      await land(components.filter((head) => !isFirst(head)));
      const { files } = copy.library;
      const isInCloud = (sha: string) => memory.isInCloud(sha);
      const staying: string[] = [];
      for (const name of await withoutCarried(files.list(), copy.library)) {
        if (onBranch.has(name)) continue;
        await guarded(name, async () => {
          if (!(await files.remove(name, { isInCloud }))) staying.push(name);
          landed.removed.push(name);
        });
      }
      memory.forgetOthers(onBranch);
      for (const name of unreadable) memory.forget(name);
      // What stays here belongs to another branch, and must not reach this one as if somebody had just made it.
      for (const name of staying) {
        const manifest = manifestOf(files.look(name));
        memory.agree(name, makeBase({ version: 0, manifest, specSha: null }, null));
      }
    } finally {
      memory.save();
    }
    return landed;
  };
}

/** Whoever comes back needs it again. */
async function keepWhatGives(
  { projectRoot, library: { files, specs } }: PlatformCopy,
  name: string,
  { head, here, spec }: { head: Head | undefined; here: Reading | undefined; spec: FoundSpec | null },
): Promise<void> {
  const texts = here && !isSameAs(here, head?.manifest ?? {}) ? Object.values(files.read(name)) : [];
  if (spec && !holds(spec, head?.specSha)) texts.push((await specs.read(name)) ?? '');
  for (const text of texts) keepContent(projectRoot, blobSha(text), text);
}

function lookLeniently<Found>(look: () => Found): Found | undefined {
  try {
    return look();
  } catch (error) {
    if (error instanceof LeftOutError) return undefined;
    throw error;
  }
}
