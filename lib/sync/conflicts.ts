/** What the user, or the agent in their name, decides about single units that both sides have changed. */
import type { ConflictResolution, ConflictVersion } from '../../common/contract/sync.ts';
import { DEFAULT_BRANCH } from '../../common/sync/branches.ts';
import type { BothVersions, Manifest, PushOutcome, UnitTexts } from '../../common/sync/components.ts';
import { isInfrastructureSyncName, unitSpecFile } from '../../common/sync/unit-names.ts';
import { listComponentsWithProject } from '../cloud/components.ts';
import { textsOf } from '../files/content.ts';
import { type Copy, type LocalCopy, onBranch } from './copy.ts';
import { openLibrary } from './library.ts';
import { commonFiles } from './units/common-version.ts';
import { openPlatform, type PlatformCopy } from './units/platform-copy.ts';
import { fetchComponentFiles } from './units/unit-clash.ts';
import { withUnit } from './units/unit-pass.ts';

export { fetchComponentFiles };

/**
 * "theirs" puts the cloud's version in place of the files here, of which copies stay; the answer names their folder. "mine"
 * lets the next pass send the files here as the version after it.
 */
export async function resolveComponentConflict(
  copy: Copy,
  { name, version, manifest, resolution, platform, specSha = null }: ConflictResolution,
): Promise<{ replacedIn: string | null }> {
  await withUnit(await platformCopy(copy, platform), name, { version, manifest, specSha }, async (exchange, unit) => {
    if (isInfrastructureSyncName(name)) await exchange.joinAs(unit, resolution === 'theirs' ? 'theirs' : 'ours');
    else if (resolution === 'theirs') await exchange.replaceBy(unit);
    else await exchange.keepOver(unit);
  });
  return { replacedIn: copy.replaced.folder };
}

/**
 * The two versions of a component or a recipe, for whoever combines them and writes the result over the one here. A copy
 * stays of what the cloud doesn't have. The specs are left out unless both sides have changed theirs.
 */
export async function openBothVersions(
  copy: Copy,
  { name, version, manifest, platform, specSha = null }: ConflictVersion,
): Promise<BothVersions> {
  const head = { version, manifest, specSha };
  const both = await withUnit(await platformCopy(copy, platform), name, head, (exchange, unit) =>
    exchange.openBoth(unit),
  );
  return { ...both, replacedIn: copy.replaced.folder };
}

/** The texts of a unit as they would be sent from here, with its spec. */
export async function readUnitFiles(copy: LocalCopy, name: string, platform: string): Promise<UnitTexts> {
  const { files, specs } = await openLibrary(copy, platform);
  const spec = await specs.read(name);
  return { ...textsOf(files.read(name)), ...(spec !== null && { [unitSpecFile(name)]: spec }) };
}

/** Makes a component or a recipe again what `readUnitFiles` has read of it. */
export async function restoreUnitFiles(
  copy: LocalCopy,
  { name, platform, texts }: { name: string; platform: string; texts: UnitTexts },
): Promise<void> {
  const { files, specs } = await openLibrary(copy, platform);
  const { [unitSpecFile(name)]: spec, ...version } = texts;
  const others = Object.entries(files.read(name)).filter(([, content]) => typeof content !== 'string');
  const asHere = Object.fromEntries(others.map(([key]) => [key, null]));
  await files.write(name, { ...asHere, ...version }, { isWhole: true });
  const now = await specs.look(name);
  if (spec !== undefined && (await specs.read(name)) !== spec) {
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
    /** That version's files, where nobody has merged them with those here. */
    theirs?: Manifest | undefined;
  },
): Promise<PushOutcome> {
  const own = await platformCopy(copy, platform);
  const { transport: base } = await platformCopy(onBranch(copy, DEFAULT_BRANCH), platform);
  const other = theirs && { theirs, known: await commonFiles(name, own.transport, base) };
  return withUnit({ ...own, summary }, name, undefined, (exchange, unit) =>
    exchange.pushMerged(unit, lineageParent, other),
  );
}

async function platformCopy(copy: Copy, platform: string): Promise<PlatformCopy> {
  copy.index.ensureFile();
  // A conflict from before the history had platforms lies there still, though it names one.
  const { multiPlatform } = await listComponentsWithProject(copy.config, copy.http);
  return openPlatform(copy, platform, { areNamed: multiPlatform });
}
