/** What a unit needs, told by what it holds here, what the cloud has, and what the two last agreed on. */
import type { Manifest, ServerHead } from '../../../common/sync/components.ts';
import { isRecord, isSameValue } from '../../../common/values/records.ts';
import { holds, isSameAs, isSentAs, manifestOf, type Reading } from '../../library/unit-content.ts';
import type { FoundSpec } from '../../library/unit-specs.ts';
import type { ComponentBase, UnitContent, UnitNote } from '../state/sync-file.ts';

export type LandingNote = NonNullable<UnitNote['landing']>;

/** A version in the cloud. */
export interface Head {
  version: number;
  manifest: Manifest;
  specSha: string | null;
}

export interface UnitState {
  name: string;
  base: ComponentBase | undefined;
  /** Undefined for a unit that the cloud doesn't list. */
  head: Head | undefined;
  /** What lies in its place, though it may be less than a unit. */
  found: Reading;
  /** Null for a unit that isn't on this disk. */
  here: Reading | null;
  /** What it has in the cloud and can't have here, or can't send from here. A version carries it on as it was. */
  stays: Manifest;
  /** Of these, the files of components that were deleted here. */
  deleted: readonly string[];
  spec: FoundSpec | null;
  /** What a sync has last put into the spec's file. It is no edit, whichever platform's version it came with. */
  takenSpec: string | undefined;
  sharedSpec: SharedSpec;
}

/**
 * One spec belongs to the libraries of all platforms, and travels with each one's versions. What it says is settled with
 * the first platform, by name, whose component has it in the cloud; the versions of the others only carry it along.
 */
export interface SharedSpec {
  /** As it was agreed on with that first platform; undefined for the platform itself. */
  leading: string | undefined;
  /** As it was agreed on with any other platform. */
  agreed: readonly string[];
}

/** `take` brings the head here, as far as it differs. A `clash` needs a closer look before it is a conflict. */
export type Decision = 'unchanged' | 'take' | 'push' | 'clash';

export function decide(unit: UnitState): Decision {
  const { base, head, here, sharedSpec } = unit;
  const isMoved = head !== undefined && head.version !== (base?.baseVersion ?? 0);
  // What was deleted here stays in the cloud, and comes back when somebody changes it.
  if (!here) return isMoved ? 'take' : 'unchanged';
  const areFilesEdited = !base || !isHereAs(unit, base.here ?? base.files);
  const hasEditedSpec = isSpecEdited(unit);
  const isLed = sharedSpec.leading !== undefined;
  if (!areFilesEdited && !hasEditedSpec) {
    const lacksSpec = head && base.specSha === undefined && !isLed;
    return isMoved || lacksSpec ? 'take' : 'unchanged';
  }
  if (!head) return 'push';
  if (
    (isLed || !hasEditedSpec) &&
    isMoved &&
    (!areFilesEdited || isHereAs(unit, head.manifest, base ? holds : isSentAs))
  )
    return 'take';
  const isSpecUnknown = hasEditedSpec && !isLed && base?.specSha === undefined && head.specSha !== null;
  return isMoved || isSpecUnknown ? 'clash' : 'push';
}

export function isSpecEdited({ base, head, spec, takenSpec, sharedSpec }: UnitState): boolean {
  const { leading, agreed } = sharedSpec;
  if (spec === null) return leading === undefined && typeof base?.specSha === 'string' && head?.specSha !== null;
  if (holds(spec, head?.specSha) || holds(spec, base?.specSha) || spec.sha === takenSpec) return false;
  return leading === undefined ? !agreed.includes(spec.sha) : spec.sha === leading;
}

/** Both sides have changed what the spec says, and it is settled with this unit. */
export function isSpecContested(unit: UnitState): boolean {
  const { head, sharedSpec } = unit;
  const isTheirs = head && head.specSha !== null && !isMadeFrom(unit, head.specSha);
  return Boolean(isTheirs) && sharedSpec.leading === undefined && isSpecEdited(unit);
}

/** Whether the spec here goes back to that text, whichever way it came. */
const isMadeFrom = ({ base, takenSpec, sharedSpec }: UnitState, specSha: string) =>
  specSha === base?.specSha ||
  specSha === takenSpec ||
  (typeof base?.specSha !== 'string' && sharedSpec.agreed.includes(specSha));

/** Whether the head's spec is written here, and what the base then says of it. */
export function specLanding(unit: UnitState): { isWritten: boolean; specSha?: string | null } {
  const { base, head, spec, takenSpec, sharedSpec } = unit;
  if (!head) return { isWritten: false };
  const { specSha } = head;
  if (sharedSpec.leading !== undefined) return { isWritten: false, specSha };
  if (spec === null) return { isWritten: specSha !== null, specSha };
  const isOurs = !holds(spec, base?.specSha) && spec.sha !== takenSpec && !sharedSpec.agreed.includes(spec.sha);
  // A spec that was removed there stays here. One that the cloud never had is still to be sent.
  if (specSha === null) return { isWritten: false, specSha: isOurs ? null : spec.sha };
  // Only we have changed it, or nobody has.
  if (holds(spec, specSha) || base?.specSha === specSha || (isOurs && isMadeFrom(unit, specSha)))
    return { isWritten: false, specSha };
  // It was written for another platform's component, say: the two have yet to be compared.
  return isOurs ? { isWritten: false } : { isWritten: true, specSha };
}

/** What taking the head is going to write; undefined for nothing. */
export function landingOf(unit: UnitState): LandingNote | undefined {
  const { head, here } = unit;
  if (!head || (here && isHereAs(unit, head.manifest, isSentAs) && !specLanding(unit).isWritten)) return undefined;
  const { version, manifest: files, specSha } = head;
  return { version, files, specSha, from: contentHere(unit) };
}

/** The unit as if nothing had been changed here. */
export const replaced = (unit: UnitState) => withSpecFrom(unit, unit.spec?.sha ?? null);

/** The unit as if its spec had been agreed on, so that the head's takes its place. */
export function withSpecFrom(unit: UnitState, specSha: string | null): UnitState {
  const isReplaced = unit.head?.specSha != null;
  return isReplaced ? { ...unit, base: { baseVersion: 0, files: {}, ...unit.base, specSha } } : unit;
}

/** Whether the unit is here as a manifest says, as far as it can be. */
export function isHereAs({ here, stays }: UnitState, manifest: Manifest, isSame = holds): boolean {
  const possible = Object.entries(manifest).filter(([key]) => !Object.hasOwn(stays, key));
  return here !== null && isSameAs(here, Object.fromEntries(possible), isSame);
}

/** What a unit holds here, as a push sends it. */
export function contentHere(unit: UnitState): UnitContent {
  return {
    files: { ...manifestOf(unit.found), ...unit.stays },
    specSha: isSpecOpen(unit) ? (unit.head?.specSha ?? null) : (unit.spec?.sha ?? null),
  };
}

/** What the spec says is not settled yet, so that a version carries on the one that it had. */
export function isSpecOpen({ spec, sharedSpec }: UnitState): boolean {
  return sharedSpec.leading !== undefined && spec?.sha !== sharedSpec.leading;
}

export function isSameContents(one: UnitContent, other: UnitContent | undefined): boolean {
  return other !== undefined && one.specSha === other.specSha && isSameValue(one.files, other.files);
}

export function isVersion({ manifest, specSha }: Head, content: UnitContent | undefined): boolean {
  return isSameContents({ files: manifest, specSha }, content);
}

/** Undefined for one that nothing can be told by. */
export function usableBase(stored: unknown): ComponentBase | undefined {
  const isUsable = isRecord(stored) && Number.isFinite(stored.baseVersion) && isRecord(stored.files);
  return isUsable ? (stored as unknown as ComponentBase) : undefined;
}

/**
 * `differences` are the files that are not kept here as the version has them; null stands for none. Those that the version
 * lacks stay beside it.
 */
export function makeBase(
  { version, manifest }: Head,
  specSha: string | null | undefined,
  differences: ReadonlyMap<string, string | null> = new Map(),
): ComponentBase {
  const base: ComponentBase = { baseVersion: version, files: manifest };
  if (specSha !== undefined) base.specSha = specSha;
  if (differences.size > 0) {
    const here = Object.entries({ ...manifest, ...Object.fromEntries(differences) });
    base.here = Object.fromEntries(here.flatMap(([key, sha]) => (sha === null ? [] : [[key, sha]])));
  }
  return base;
}

/** The files in the cloud that have never come here. Each new base has to say so, or they would count as deleted here. */
export function neverHere({ base, stays }: UnitState): [key: string, sha: null][] {
  return Object.keys(stays).flatMap((key) => (base?.here && !Object.hasOwn(base.here, key) ? [[key, null]] : []));
}

export function headOf({ currentVersion, currentManifest, currentSpecSha }: ServerHead): Head {
  return { version: currentVersion, manifest: currentManifest, specSha: currentSpecSha };
}

export function conflictOf(head: Head): ServerHead {
  return { currentVersion: head.version, currentManifest: head.manifest, currentSpecSha: head.specSha };
}
