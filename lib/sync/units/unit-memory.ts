import type { Manifest } from '../../../common/sync/components.ts';
import { ownMember } from '../../../common/values/records.ts';
import { componentPlaces, outermost, type UnitSides } from '../../library/moved-components.ts';
import { holds, isSentAs, type Reading } from '../../library/unit-content.ts';
import type { UnitFiles } from '../../library/unit-files.ts';
import { spelling } from '../../library/unit-paths.ts';
import type { BranchSlice, ComponentBase, UnitNote } from '../state/sync-file.ts';
import { noteOnCopy, noteUnits, unitNotes } from '../state/sync-notes.ts';
import type { SyncIndex, SyncState } from '../sync-state.ts';
import { withGone } from './left-out-pictures.ts';
import type { PlatformCopy } from './platform-copy.ts';
import { sharedSpecs } from './shared-specs.ts';
import { type Head, type SharedSpec, type UnitState, usableBase } from './unit-decision.ts';

/** The state is saved after each unit, as long as that takes no more than this part of the time. */
const SAVING_SHARE = 0.1;

/** What is agreed on with the cloud about a platform's units, and what is under way with them. */
export class UnitMemory {
  readonly #copy: PlatformCopy;
  readonly #now: () => number;
  readonly #bases: Map<string, ComponentBase>;
  readonly #notes: Map<string, UnitNote>;
  readonly #takenSpecs: Map<string, string | null>;
  readonly #sharedSpecOf: (name: string) => SharedSpec;
  /** The units of which nothing is under way any more. */
  readonly #settled = new Set<string>();
  #agreed: ReadonlySet<string> | undefined;
  #areBasesSaved: boolean;
  #areTakenSpecsSaved = true;
  #savedAt: number;
  #savingMs = 0;

  constructor(copy: PlatformCopy, state: SyncState) {
    const { index, platform, isNamed, now } = copy;
    this.#copy = copy;
    this.#now = now;
    this.#savedAt = now();
    const file = index.readFile();
    const stored = Object.entries(state.components);
    this.#bases = new Map(stored.filter(([, base]) => usableBase(base)));
    const isOwnerSaved = isNamed || state.platform === platform;
    this.#areBasesSaved = file !== undefined && this.#bases.size === stored.length && isOwnerSaved;
    this.#notes = new Map(Object.entries(unitNotes(index, file)));
    this.#takenSpecs = new Map(Object.entries(file?.copy?.takenSpecs ?? {}));
    this.#sharedSpecOf = sharedSpecs(index, file);
  }

  /** Whether the cloud holds a content. Whatever it lacks is copied before it is replaced. */
  isInCloud(sha: string, head?: Head): boolean {
    this.#agreed ??= agreedContents(this.#copy.index);
    return this.#agreed.has(sha) || head?.specSha === sha || Object.values(head?.manifest ?? {}).includes(sha);
  }

  noteOf(name: string): UnitNote | undefined {
    return this.#notes.get(name);
  }

  notes(): [name: string, note: UnitNote][] {
    return [...this.#notes];
  }

  /** The unit as it is by now. One that isn't listed may still have left files behind. */
  async look(name: string, head: Head | undefined, isListed = true): Promise<UnitState> {
    const { files, specs } = this.#copy.library;
    const found = files.look(name);
    const spec = await specs.look(name);
    const takenSpec = (spec && this.#takenSpecs.get(spec.file)) ?? undefined;
    const sharedSpec = this.#sharedSpecOf(name);
    const { base, deleted } = withoutDeletedComponents(this.#bases.get(name), this.#deletedFiles(name, found), head);
    const stays = staying(name, files, found, base);
    const isHere = isListed && (base !== undefined || !files.isBlank(name));
    return { name, base, head, found, here: isHere ? found : null, stays, deleted, spec, takenSpec, sharedSpec };
  }

  /** What was last agreed on, whatever has been deleted here since. */
  baseOf(name: string): ComponentBase | undefined {
    return this.#bases.get(name);
  }

  agreedFiles(name: string): Manifest {
    return this.#bases.get(name)?.files ?? {};
  }

  /** Has other files count as agreed on, as if they had been in the version that was, and here where components have left. */
  know(name: string, files: Manifest, left: UnitSides['left'] = {}): void {
    const base = this.#bases.get(name) ?? { baseVersion: 0, files: {} };
    const hasJustLeft = Object.keys(left).filter((prefix) => left[prefix] !== base.left?.[prefix]);
    const isNews = (key: string) =>
      ownMember(files, key) !== ownMember(base.files, key) || hasJustLeft.some((prefix) => key.startsWith(prefix));
    const news = Object.keys({ ...base.files, ...files }).filter(isNews);
    const own = Object.entries(files).filter(([key]) => news.includes(key));
    const here = base.here && { here: { ...omit(base.here, news), ...Object.fromEntries(own) } };
    this.#bases.set(name, { ...base, files, ...here, ...(Object.keys(left).length > 0 && { left }) });
    this.#areBasesSaved = false;
  }

  /** By the folders of the components that were deleted here, and that others lie beside. */
  #deletedFiles(name: string, found: Reading): string[][] {
    const agreed = Object.keys(this.#bases.get(name)?.files ?? {});
    if (!agreed.some((key) => key.includes('/') && !found.has(key))) return [];
    const { conventions } = this.#copy.library;
    // One that has got other capital letters isn't deleted.
    const here = [...found.keys()].map(spelling);
    const gone = outermost(componentPlaces(conventions, name, agreed)).filter(
      (prefix) => prefix !== '' && !here.some((key) => key.startsWith(spelling(prefix))),
    );
    return gone.map((prefix) => agreed.filter((key) => key.startsWith(prefix)));
  }

  agree(name: string, base: ComponentBase): void {
    // A version may hold no more than what remains of a file that is whole here.
    const found = this.#copy.library.files.look(name);
    const whole = [...found].filter(([key, reading]) => {
      const sha = ownMember(base.files, key);
      return !holds(reading, sha) && isSentAs(reading, sha);
    });
    const here = { ...(base.here ?? base.files), ...Object.fromEntries(whole.map(([key, { sha }]) => [key, sha])) };
    const agreed = whole.length > 0 ? { ...base, here } : base;
    this.#bases.set(name, withGone(agreed, this.#bases.get(name), found));
    this.#areBasesSaved = false;
  }

  forget(name: string): void {
    if (this.#bases.delete(name)) this.#areBasesSaved = false;
  }

  /** For all units but those that a branch has. */
  forgetOthers(names: ReadonlySet<string>): void {
    for (const name of this.#bases.keys()) if (!names.has(name)) this.forget(name);
  }

  /** At once: after a crash the next pass can tell our own work from an edit. */
  note(changes: readonly (readonly [name: string, note: UnitNote | undefined])[]): void {
    if (changes.length === 0) return;
    const { index } = this.#copy;
    // A note takes the place of an older one, by which a base may just have been found.
    this.#saveBases();
    noteUnits(index, Object.fromEntries(changes));
    for (const [name, note] of changes) {
      if (note) this.#notes.set(name, note);
      else this.#notes.delete(name);
    }
  }

  /** Null for a spec that was decided for here: the versions of other platforms have yet to get it. */
  noteTakenSpec(file: string, sha: string | null): void {
    this.#takenSpecs.set(file, sha);
    this.#areTakenSpecsSaved = false;
  }

  settled(name: string): void {
    this.#settled.add(name);
    // What a crash leaves unsaved may be edited before the next pass, which then can't tell the two apart.
    if ((this.#now() - this.#savedAt) * SAVING_SHARE >= this.#savingMs) this.save();
  }

  /** The bases first: a note that is left behind does no harm. */
  save(): void {
    const begunAt = this.#now();
    this.#saveBases();
    if (!this.#areTakenSpecsSaved) {
      noteOnCopy(this.#copy.index, { takenSpecs: Object.fromEntries(this.#takenSpecs) });
    }
    this.#areTakenSpecsSaved = true;
    this.note([...this.#settled].filter((name) => this.#notes.has(name)).map((name) => [name, undefined]));
    this.#settled.clear();
    this.#savedAt = this.#now();
    this.#savingMs = this.#savedAt - begunAt;
  }

  #saveBases(): void {
    const { index, platform } = this.#copy;
    if (!this.#areBasesSaved) index.save({ components: Object.fromEntries(this.#bases), platform });
    this.#areBasesSaved = true;
  }
}

/**
 * A component that is deleted here stays with everybody else. It comes back with the next change of it, as if it were a new
 * one, and not with one of those beside it.
 */
function withoutDeletedComponents(
  base: ComponentBase | undefined,
  gone: readonly string[][],
  head: Head | undefined,
): { base: ComponentBase | undefined; deleted: string[] } {
  if (!base || gone.length === 0) return { base, deleted: [] };
  const isChanged = (keys: string[]) => head && keys.some((key) => ownMember(head.manifest, key) !== base.files[key]);
  const back = gone.filter(isChanged).flat();
  const here = omit(base.here ?? base.files, gone.flat());
  return {
    base: { ...base, files: omit(base.files, back), here },
    deleted: gone.flat().filter((key) => !back.includes(key)),
  };
}

const omit = (files: Manifest, keys: readonly string[]): Manifest =>
  Object.fromEntries(Object.entries(files).filter(([key]) => !keys.includes(key)));

/** Only a file that was here, and is gone from the disk, is a deleted one. */
function staying(name: string, files: UnitFiles, found: Reading, base: ComponentBase | undefined): Manifest {
  if (!base) return {};
  const absent = Object.keys(base.files).filter((key) => !found.has(key));
  if (absent.length === 0) return {};
  const inUse = files.inUse(name, absent);
  const stays = absent.filter((key) => inUse.includes(key) || (base.here && !Object.hasOwn(base.here, key)));
  return Object.fromEntries(stays.map((key) => [key, base.files[key] as string]));
}

/** All that this copy and the cloud have agreed on, on whatever branch. */
export function agreedContents(index: SyncIndex): ReadonlySet<string> {
  return new Set(Object.values(index.readFile()?.branches ?? {}).flatMap(contentsOf));
}

/** Version 0 stands for what the cloud may never have had. */
function contentsOf({ renderings }: BranchSlice): string[] {
  const bases = Object.values(renderings).flatMap((units) =>
    Object.values(units).filter((base) => usableBase(base)?.baseVersion),
  );
  return bases.flatMap(({ files, here, specSha }) => [
    ...Object.values(files),
    ...Object.values(here ?? {}),
    ...(specSha ? [specSha] : []),
  ]);
}
