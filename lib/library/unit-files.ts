/** What a sync, a checkout or a build does with the units of one library. It is the same for every kind. */
import { join } from 'node:path';
import type { Content } from '../files/content.ts';
import { isBelow, isWithin } from '../files/portable-path.ts';
import type { FolderRules } from './ignored-files.ts';
import type { Reading } from './unit-content.ts';
import {
  keepUnit,
  type Landing,
  type LandingOptions,
  landUnit,
  removeUnit,
  requireWritable,
  type WrittenFolder,
} from './unit-landing.ts';
import {
  type IsModule,
  keysInUse,
  type MergedSides,
  nowhere,
  readContents,
  readUnit,
  travellingContent,
  type UnitPlace,
} from './unit-place.ts';

/** Components, what a library needs around them, documents: a kind says which units are here, and where their files lie. */
export interface UnitKind {
  list(): string[];
  /** Null for a name of another kind. */
  place(name: string): UnitPlace | null;
}

/** Their names tell the kinds apart. */
export interface UnitFiles {
  /** The units on the disk, in the order of their kinds. */
  list(): string[];
  /** What a unit holds, by the SHAs of its files. Fails with a `LeftOutError` for one that can't travel. */
  look(name: string): Reading;
  /** Whether nobody has made what is here of a unit. */
  isBlank(name: string): boolean;
  /** Whether its files stand for themselves, and are joined one by one. */
  isLoose(name: string): boolean;
  /** Those of the keys in whose place a file or a link lies, whether it could travel or not. */
  inUse(name: string, keys: readonly string[]): string[];
  /** Where a file of a unit lies here; null for one that isn't kept. */
  pathOf(name: string, key: string): string | null;
  /** The contents by the keys of their files, as they travel. */
  read(name: string): Record<string, Content>;
  /** Fails with a `LeftOutError` when a version with these files can't be written here: before its texts are fetched. */
  check(name: string, keys: readonly string[]): void;
  /** Makes a unit the mirror of a version. A file whose content is null stays as it is. */
  write(name: string, version: Readonly<Record<string, Content | null>>, options?: LandingOptions): Promise<Landing>;
  /** For a branch that doesn't have the unit. Answers whether it goes: a library needs some of them to work. */
  remove(name: string, options?: Pick<LandingOptions, 'isInCloud'>): Promise<boolean>;
  /** Keeps what a unit holds and the cloud doesn't, for others who are going to write over it. */
  keep(name: string, options?: Pick<LandingOptions, 'isInCloud'>): Promise<void>;
  /** A content of a unit without what belongs to this machine only. */
  travelling(name: string, content: Content): Content;
  /** One file that this copy and the cloud have both changed; null for a conflict. `base` is what both began from. */
  merge(name: string, key: string, sides: MergedSides): string | null;
  /**
   * `ours` with what `theirs` says of the components that were deleted here only, or of the files of a unit that are about to
   * come; null for a file that names none.
   */
  withDeleted(
    name: string,
    key: string,
    sides: Pick<MergedSides, 'ours' | 'theirs'>,
    coming?: { name: string; keys: readonly string[] },
  ): string | null;
}

export function unitFiles(copy: WrittenFolder, rules: FolderRules, kinds: readonly UnitKind[]): UnitFiles {
  const place = (name: string): UnitPlace => {
    for (const kind of kinds) {
      const found = kind.place(name);
      if (found) return found;
    }
    return nowhere(name, copy.projectRoot);
  };
  return {
    list: () => {
      rules.readAgain();
      return kinds.flatMap((kind) => kind.list());
    },
    look: (name) => readUnit(place(name)),
    isBlank: (name) => place(name).isBlank?.() ?? false,
    isLoose: (name) => place(name).isLoose,
    inUse: (name, keys) => keysInUse(place(name), keys),
    pathOf: (name, key) => place(name).pathFor(key),
    read: (name) => readContents(place(name)),
    check: (name, keys) => void requireWritable(place(name), Object.fromEntries(keys.map((key) => [key, null]))),
    write: (name, version, options) => landUnit(copy, place(name), version, options),
    remove: async (name, options) => {
      const unit = place(name);
      if (!unit.staysWithLibrary) await removeUnit(copy, unit, options);
      return !unit.staysWithLibrary;
    },
    keep: (name, options) => keepUnit(copy, place(name), options),
    travelling: (name, content) => travellingContent(place(name), content),
    merge: (name, key, sides) => place(name).merge?.(key, sides) ?? null,
    withDeleted: (name, key, sides, coming) =>
      place(name).withDeleted?.(key, sides, coming && isModuleIn(place(coming.name), coming.keys)) ?? null,
  };
}

function isModuleIn({ folder, ownsFolder }: UnitPlace, keys: readonly string[]): IsModule {
  const files = keys.map((key) => join(folder, key));
  return (path) =>
    (ownsFolder ? isWithin(folder, path) : isBelow(folder, path)) &&
    files.some((file) => file.startsWith(`${path}.`) || isBelow(path, file));
}
