/** What the user, or the agent in their name, decides about single units that both sides have changed. */
import type { ConflictResolution, ConflictVersion, OpenedConflict } from '../../common/contract/sync.ts';
import { DEFAULT_BRANCH, type MergeConflict } from '../../common/sync/branches.ts';
import type { BothVersions, ComparedFile, Manifest, MergedPush, UnitContents } from '../../common/sync/components.ts';
import { isInfrastructureSyncName, unitSpecFile } from '../../common/sync/unit-names.ts';
import { listComponentsWithProject } from '../cloud/components.ts';
import { fromAddress, toAddress, toAddresses } from '../files/content.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { type Library, openLibrary } from '../library/library.ts';
import { holdsMore } from '../library/moved-components.ts';
import { manifestOf } from '../library/unit-content.ts';
import { type Copy, type LocalCopy, onBranch } from './copy.ts';
import { forgetSent } from './restored-files.ts';
import { commonFiles } from './units/common-version.ts';
import { type ComparedContent, compareSpec, compareUnit } from './units/compared-unit.ts';
import type { OtherBranch } from './units/component-moves.ts';
import { openPlatform, type PlatformCopy } from './units/platform-copy.ts';
import { withUnit } from './units/single-unit.ts';
import { UnitMemory } from './units/unit-memory.ts';

/**
 * "theirs" puts the cloud's version in place of the files here, which are kept; the answer names their folder. "mine"
 * lets the next pass send the files here as the version after it.
 */
export async function resolveComponentConflict(
  copy: Copy,
  { name, version, manifest, resolution, platform, specSha = null }: ConflictResolution,
): Promise<{ replacedIn: string | null }> {
  const own = await platformCopy(copy, platform);
  const prefers = resolution === 'theirs' ? 'theirs' : 'ours';
  await withUnit(own, name, { version, manifest, specSha }, async (given, { exchange, merge }) => {
    const unit = await merge.follow(given, prefers);
    if (own.library.files.isLoose(name)) await exchange.joinAs(unit, prefers);
    else if (resolution === 'theirs') await exchange.replaceBy(unit);
    else await merge.keepOver(unit);
  });
  await forgetSent(copy);
  return { replacedIn: copy.replaced.folder };
}

/** Both versions of a unit, for a look at them. Of what a library needs around its components, only what can't be joined. */
export async function compareVersions(copy: Copy, conflict: ConflictVersion): Promise<ComparedFile[]> {
  const own = await platformCopy(copy, conflict.platform);
  const { library, transport } = own;
  // Without the turn of those who write: nothing is saved.
  const unit = await new UnitMemory(own, own.index.load()).look(conflict.name, headOf(conflict));
  const other = conflict.isMerge ? await otherBranch(copy, own, conflict) : undefined;
  const side = { known: other?.common ?? unit.base?.files ?? {}, theirs: conflict.manifest };
  const { compared } = await compareUnit(unit, side, library.files, transport);
  if (library.files.isLoose(conflict.name)) {
    return compared.filter(({ changedBy }) => changedBy === 'both').map(toComparedFile);
  }
  const spec = await compareSpec(unit, library.specs, transport);
  return [...(spec ? [spec] : []), ...compared].map(toComparedFile);
}

/**
 * The two versions of a component or a recipe, for whoever combines them and writes the result over the one here. A copy
 * stays of what the cloud doesn't have. The specs are left out unless both sides have changed theirs.
 */
export async function openBothVersions(copy: Copy, conflict: OpenedConflict): Promise<BothVersions> {
  const own = await platformCopy(copy, conflict.platform);
  const compared = await withUnit(own, conflict.name, headOf(conflict), async (unit, { merge }) =>
    merge.openBoth(unit, conflict.isMerge ? await otherBranch(copy, own, conflict) : undefined, conflict.chosen),
  );
  return { files: compared.map(toComparedFile), replacedIn: copy.replaced.folder };
}

const headOf = ({ version, manifest, specSha = null }: ConflictVersion) => ({ version, manifest, specSha });

const toComparedFile = ({ theirs, mine, ...file }: ComparedContent): ComparedFile => {
  return { ...file, theirs: theirs && toAddress(theirs), mine: mine && toAddress(mine) };
};

async function otherBranch(
  copy: Copy,
  own: PlatformCopy,
  { name, manifest }: Pick<ConflictVersion, 'name' | 'manifest'>,
): Promise<OtherBranch> {
  const { transport } = await platformCopy(onBranch(copy, DEFAULT_BRANCH), own.platform);
  const [common, { components }] = await Promise.all([commonFiles(name, own.transport, transport), transport.list()]);
  return { common, heads: new Map([...components, { name, manifest }].map((head) => [head.name, head.manifest])) };
}

/** The files of a unit as they would be sent from here, with its spec. */
export async function readUnitFiles(copy: LocalCopy, name: string, platform: string): Promise<UnitContents> {
  const { files, specs } = await openLibrary(copy, platform);
  const spec = await specs.read(name);
  return { ...toAddresses(files.read(name)), ...(spec !== null && { [unitSpecFile(name)]: spec }) };
}

/** Makes a component or a recipe again what `readUnitFiles` has read of it. */
export async function restoreUnitFiles(
  copy: LocalCopy,
  { name, platform, files: before }: { name: string; platform: string; files: UnitContents },
): Promise<void> {
  const { files, specs } = await openLibrary(copy, platform);
  const { [unitSpecFile(name)]: spec, ...version } = before;
  const contents = Object.entries(version).map(([key, content]) => [key, fromAddress(content)] as const);
  await files.write(name, Object.fromEntries(contents), { isWhole: true });
  const now = await specs.look(name);
  if (typeof spec === 'string' && (await specs.read(name)) !== spec) {
    await specs.write(name, spec, { expected: now?.sha ?? null });
  }
}

/** Sends a unit after it was merged with `lineageParent`, a version of the branch that this one was cut from. */
export async function pushRebasedComponent(
  copy: Copy,
  {
    name,
    platform,
    lineageParent,
    summary,
    theirs,
  }: {
    name: string;
    platform: string;
    lineageParent: number;
    summary?: string | undefined;
    /** That version's files. Those of a component were merged with the ones here by somebody. */
    theirs?: Manifest | undefined;
  },
): Promise<MergedPush> {
  const own = await platformCopy(copy, platform);
  const other =
    theirs && own.library.files.isLoose(name) ? await otherBranch(copy, own, { name, manifest: theirs }) : undefined;
  return withUnit({ ...own, summary }, name, undefined, (unit, { merge }) =>
    merge.pushMerged(unit, lineageParent, other),
  );
}

/** Whether either branch has moved one of these components. What was changed can go along once all that was moved is here. */
export async function meetsMoves(copy: Copy, conflicts: readonly MergeConflict[]): Promise<boolean> {
  for (const [platform, own] of Map.groupBy(conflicts, (conflict) => conflict.platform)) {
    const id = platform || (await getActivePlatformContext(copy.projectRoot)).id;
    const { conventions, files } = await openLibrary(copy, id);
    for (const { name, targetManifest } of own) {
      const sides = [manifestOf(files.look(name)), targetManifest] as const;
      if (holdsMore(conventions, name, ...sides) || holdsMore(conventions, name, sides[1], sides[0])) return true;
    }
  }
  return false;
}

/**
 * The conflicts in the order in which they can be settled: what was changed of a component goes along once its new place is
 * here. A folder that components share has a name like theirs, and only this copy knows which of the two it is.
 */
export async function inTurnToSettle(copy: LocalCopy, conflicts: readonly MergeConflict[]): Promise<MergeConflict[]> {
  const platforms = [...new Set(conflicts.map(({ platform }) => platform))];
  const libraries = new Map<string, Library | null>();
  for (const platform of platforms) {
    const id = platform || (await getActivePlatformContext(copy.projectRoot)).id;
    // Whoever settles the conflict opens it as well, and says what is wrong with it.
    libraries.set(platform, await openLibrary(copy, id).catch(() => null));
  }
  const filesOf = ({ platform }: MergeConflict) => libraries.get(platform)?.files;
  const isLeft = ({ platform, name, targetManifest }: MergeConflict) => {
    const library = libraries.get(platform);
    if (!library) return false;
    return holdsMore(library.conventions, name, manifestOf(library.files.look(name)), targetManifest);
  };
  // What the library says of its components comes once they are there.
  const rank = (one: MergeConflict) => (isInfrastructureSyncName(one.name) ? 2 : Number(isLeft(one)));
  const ranked = conflicts.map((conflict) => ({ conflict, rank: rank(conflict) }));
  return ranked
    .toSorted((one, other) => one.rank - other.rank)
    .map(({ conflict }) => {
      return { ...conflict, isLoose: filesOf(conflict)?.isLoose(conflict.name) ?? false };
    });
}

async function platformCopy(copy: Copy, platform: string): Promise<PlatformCopy> {
  copy.index.ensureFile();
  // A conflict from before the history had platforms lies there still, though it names one.
  const { multiPlatform } = await listComponentsWithProject(copy.config);
  return openPlatform(copy, platform, { areNamed: multiPlatform });
}
