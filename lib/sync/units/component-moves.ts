/**
 * A component that one side has moved into another folder is moved for both, with what the other side has changed of it.
 * From then on its files are compared like all others.
 */
import { dirname } from 'node:path';
import { applyPatch, structuredPatch } from 'diff';
import { namesMatch } from '../../../common/components/component-names.ts';
import type { Manifest } from '../../../common/sync/components.ts';
import { isInfrastructureSyncName } from '../../../common/sync/unit-names.ts';
import { isSameValue, ownMember } from '../../../common/values/records.ts';
import { fetchComponentFiles } from '../../cloud/components.ts';
import { handingOn } from '../../components/former-places.ts';
import { renamedFile, renamedFiles, renamedPath } from '../../components/renamed-files.ts';
import type { Content } from '../../files/content.ts';
import {
  below,
  type ComponentPlace,
  componentPlaces,
  findMoved,
  folderName,
  isSamePlace,
  isWhole,
  type MovedComponent,
  pathOf,
  possibleFormerPlaces,
  type UnitSides,
  wayIn,
} from '../../library/moved-components.ts';
import { manifestOf } from '../../library/unit-content.ts';
import { savedJustNow } from '../../library/unit-place.ts';
import { requireOwnFiles } from '../restored-files.ts';
import type { ComparedContent } from './compared-unit.ts';
import { findWays } from './former-ways.ts';
import type { PlatformCopy } from './platform-copy.ts';
import type { UnitState } from './unit-decision.ts';
import type { UnitMemory } from './unit-memory.ts';

type Contents = Readonly<Record<string, Content>>;
type File = Content | undefined;

/** What is to be merged with the branch of this copy. */
export interface OtherBranch {
  /** The unit's files as both branches last had them. */
  common: Manifest;
  /** By unit, what the other one has. */
  heads: ReadonlyMap<string, Manifest>;
}

/** For a single unit that both sides have changed. Answers what they have in common from here on. */
export async function followMovesOf(
  copy: PlatformCopy,
  memory: UnitMemory,
  { name, head }: Pick<UnitState, 'name' | 'head'>,
  prefers: 'ours' | 'theirs',
  { common, heads }: Partial<OtherBranch> = {},
): Promise<{ known: Manifest; contested: ComparedContent[] }> {
  const { files } = copy.library;
  const names = [...new Set([name, ...files.list(), ...(heads?.keys() ?? [])])];
  const units = names
    .filter((other) => !isInfrastructureSyncName(other))
    .map((other): UnitSides => {
      const agreed = common ? {} : memory.agreedFiles(other);
      const [known, theirs] = other === name ? [common ?? agreed, head?.manifest] : [agreed, heads?.get(other)];
      const { left } = memory.baseOf(other) ?? {};
      return {
        name: other,
        known,
        ours: manifestOf(files.look(other)),
        theirs: theirs ?? agreed,
        ...(left && { left }),
      };
    });
  const moves = new ComponentMoves(copy, memory, units, prefers);
  const changed = await moves.follow();
  for (const unit of common ? [] : units) if (changed.has(unit.name)) memory.know(unit.name, unit.known, unit.left);
  const own = units.find((unit) => unit.name === name);
  return { known: own?.known ?? common ?? memory.agreedFiles(name), contested: moves.contested };
}

export class ComponentMoves {
  /** The files that both have changed, wherever they are now. */
  readonly contested: ComparedContent[] = [];
  /** By the units that they have left, the files of those that only we have moved, where somebody has to choose. */
  readonly disputed = new Map<string, string[]>();
  /** Those that only we have moved. */
  readonly unsent: MovedComponent[] = [];
  readonly #copy: PlatformCopy;
  readonly #memory: UnitMemory;
  readonly #units: ReadonlyMap<string, UnitSides>;
  /** Whose text counts where both have changed the same. Without it, that is a conflict. */
  readonly #prefers: 'ours' | 'theirs' | undefined;
  readonly #changed = new Set<string>();

  constructor(copy: PlatformCopy, memory: UnitMemory, units: readonly UnitSides[], prefers?: 'ours' | 'theirs') {
    this.#copy = copy;
    this.#memory = memory;
    this.#units = new Map(units.map((unit) => [unit.name, unit]));
    this.#prefers = prefers;
  }

  /** Answers the units that have changed. What both sides know of them is said anew. */
  async follow(): Promise<Set<string>> {
    const units = [...this.#units.values()];
    for (const unit of units) await this.#clearReturned(unit);
    if (units.every(isWhole)) return this.#changed;
    const ways = await findWays(this.#copy, units);
    for (const moved of findMoved(this.#copy.library.conventions, units, ways)) {
      const isOurs = isSamePlace(moved.theirs, moved.known);
      if (isOurs) this.unsent.push(moved);
      await (isOurs ? this.#takeAlong(moved) : this.#goAlong(moved));
    }
    return this.#changed;
  }

  /** Only we have moved it: theirs comes to where it is now. */
  async #takeAlong({ known, ours }: MovedComponent): Promise<void> {
    const [before, theirs] = (['known', 'theirs'] as const).map((side) => this.#filesAt(known, side)) as [
      Manifest,
      Manifest,
    ];
    if (!isSameValue(before, theirs)) {
      const fetched = await this.#fetch(before, theirs);
      const [was, is] = fetched.map((contents) => renamed(contents, known, ours)) as [Contents, Contents];
      const { joined, contested } = this.#join(was, { ours: this.#contentsAt(ours), theirs: is }, 'theirs');
      await this.#write(ours, joined, this.#carried(ours));
      const isContested = (key: string) => contested.includes(renamedKey(key, known, ours));
      const disputed = Object.keys(theirs).filter(isContested);
      if (disputed.length > 0) {
        const keys = disputed.map((key) => known.prefix + key);
        this.disputed.set(known.unit, [...(this.disputed.get(known.unit) ?? []), ...keys]);
      }
      this.#know(known, { ...without(theirs, isContested), ...only(before, isContested) });
    }
    await this.#leaveModules(known, ours);
    const sides = this.#units.get(known.unit);
    if (sides) sides.left = { ...sides.left, [known.prefix]: pathOf(ours) };
  }

  /** They have moved it: ours goes to where they have it. */
  async #goAlong({ known, ours, theirs }: MovedComponent): Promise<void> {
    const [before, sent] = [this.#filesAt(known, 'known'), this.#filesAt(theirs, 'theirs')];
    const modules = this.#filesAt(known, 'theirs');
    const [was, is, left] = await this.#fetch(before, sent, modules);
    const isLanded = !isSamePlace(ours, theirs) && this.#isWhole(theirs);
    const own = renamed(this.#contentsAt(ours), ours, theirs);
    const sides = { ours: own, theirs: isLanded ? this.#contentsAt(theirs) : is };
    const { joined, contested } = this.#join(renamed(was, known, theirs), sides, 'ours');
    const carried = this.#carried(ours);
    await this.#write(theirs, joined, carried);
    await this.#write(known, left, carried);
    // Ours may export more, which others import by its old name.
    if (!namesMatch(folderName(known), folderName(theirs))) await this.#leaveModules(known, theirs);
    if (!isSamePlace(ours, known) && !isSamePlace(ours, theirs)) {
      await this.#write(ours, {}, carried);
      await this.#leaveModules(ours, theirs);
    }
    const isContested = (key: string) => contested.includes(key);
    const common = renamedFiles(before, folderName(known), folderName(theirs));
    this.#know(theirs, { ...without(sent, isContested), ...only(common, isContested) });
    this.#know(known, modules);
  }

  /** The change that one side has made in the former place, made to the files in the new one. */
  #join(was: Contents, sides: Record<'ours' | 'theirs', Contents>, edited: 'ours' | 'theirs') {
    const there = edited === 'ours' ? 'theirs' : 'ours';
    const joined: Record<string, Content> = {};
    const contested: string[] = [];
    for (const key of new Set(Object.values(sides).flatMap(Object.keys))) {
      const of = (contents: Contents) => ownMember(contents, key);
      let file = joinFile(of(was), of(sides[edited]), of(sides[there]));
      if (file === null) {
        const [mine, theirs] = [of(sides.ours) ?? null, of(sides.theirs) ?? null];
        this.contested.push({ name: key, mine, theirs, changedBy: 'both' });
        if (!this.#prefers) contested.push(key);
        file = of(sides[this.#prefers ?? 'ours']);
      }
      if (file !== undefined) joined[key] = file;
    }
    return { joined, contested };
  }

  /** Whatever imports the component from where it was still gets it. */
  async #leaveModules(from: ComponentPlace, to: ComponentPlace): Promise<void> {
    const { conventions, files } = this.#copy.library;
    const [before, after] = [from, to].map(({ unit, prefix }) => files.pathOf(unit, `${prefix}index.ts`));
    if (!before || !after) return;
    const here = this.#contentsAt(from);
    const modules = await handingOn(conventions, dirname(before), dirname(after));
    const others = Object.entries(here).filter(([, content]) => wayIn(content) === null);
    const next = { ...Object.fromEntries(others), ...modules };
    if (!isSameValue(here, next)) await this.#write(from, next);
  }

  /** What had stayed in a former place would hide the component that was put back beside it. */
  async #clearReturned({ name, known, ours }: UnitSides): Promise<void> {
    if (Object.keys(ours).every((key) => Object.hasOwn(known, key))) return;
    const { conventions, files } = this.#copy.library;
    const former = possibleFormerPlaces(Object.keys(known));
    for (const prefix of former.size > 0 ? componentPlaces(conventions, name, Object.keys(ours)) : []) {
      const here = below(files.read(name), prefix);
      const own = Object.entries(here).filter(([, content]) => wayIn(content) === null);
      if (former.has(prefix) && own.length < Object.keys(here).length) {
        await this.#write({ unit: name, prefix }, Object.fromEntries(own));
      }
    }
  }

  /** The texts here of which all changes are in what was joined, so that no copy is owed. */
  #carried({ unit, prefix }: ComponentPlace): string[] {
    return this.#prefers === 'theirs' ? [] : Object.values(below(this.#units.get(unit)?.ours ?? {}, prefix));
  }

  /** Beside whatever else the unit holds. */
  async #write({ unit, prefix }: ComponentPlace, contents: Contents, carried: readonly string[] = []): Promise<void> {
    if (this.#changed.size === 0) await requireOwnFiles(this.#copy);
    const { files } = this.#copy.library;
    const found = files.look(unit);
    const others = [...found.keys()].filter((key) => !key.startsWith(prefix)).map((key) => [key, null] as const);
    const own = Object.entries(contents).map(([key, content]) => [prefix + key, content] as const);
    const version = Object.fromEntries<Content | null>([...others, ...own]);
    const isInCloud = (sha: string) => carried.includes(sha) || this.#memory.isInCloud(sha);
    const landing = { expected: found, isWhole: true, isInCloud };
    if (!(await files.write(unit, version, landing)).isWritten) throw savedJustNow({ name: unit });
    this.#changed.add(unit);
    const sides = this.#units.get(unit);
    if (sides) sides.ours = manifestOf(files.look(unit));
  }

  #isWhole({ unit, prefix }: ComponentPlace): boolean {
    const keys = Object.keys(this.#units.get(unit)?.ours ?? {});
    return componentPlaces(this.#copy.library.conventions, unit, keys).includes(prefix);
  }

  #know({ unit, prefix }: ComponentPlace, files: Manifest): void {
    const sides = this.#units.get(unit);
    if (!sides) return;
    const others = Object.entries(sides.known).filter(([key]) => !key.startsWith(prefix));
    const own = Object.entries(files).map(([key, sha]) => [prefix + key, sha] as const);
    sides.known = Object.fromEntries([...others, ...own]);
    this.#changed.add(unit);
  }

  #filesAt = ({ unit, prefix }: ComponentPlace, side: 'known' | 'theirs'): Manifest =>
    below(this.#units.get(unit)?.[side] ?? {}, prefix);

  #contentsAt = ({ unit, prefix }: ComponentPlace): Contents => below(this.#copy.library.files.read(unit), prefix);

  #fetch = <Manifests extends Manifest[]>(...manifests: Manifests) =>
    Promise.all(manifests.map((files) => fetchComponentFiles(files, this.#copy.transport))) as Promise<{
      [Index in keyof Manifests]: Contents;
    }>;
}

/** Undefined for a file that goes, and null where both have changed it. */
function joinFile(was: File, edited: File, there: File): File | null {
  if (isSameBut(edited, there) || isSameBut(was, edited)) return there;
  if (isSame(was, there)) return edited;
  if (!isSameBut(was, there) || typeof was !== 'string' || typeof edited !== 'string') return null;
  return applyPatch(there as string, structuredPatch('', '', was, edited, '', '', { context: 1 })) || null;
}

/** From another folder, a component imports the others by other paths, and they may have been moved as well. */
const withoutWays = (text: string) => text.replace(/(?<=['"(])(?:\.\.\/)+(?:[^'")\s/]+\/)*/g, './');
const isSameBut = (one: File, other: File): boolean =>
  typeof one === 'string' && typeof other === 'string' ? withoutWays(one) === withoutWays(other) : isSame(one, other);
const isSame = (one: File, other: File): boolean =>
  one === other || (Buffer.isBuffer(one) && Buffer.isBuffer(other) && one.equals(other));

const only = (files: Manifest, isMeant: (key: string) => boolean): Manifest =>
  Object.fromEntries(Object.entries(files).filter(([key]) => isMeant(key)));
const without = (files: Manifest, isMeant: (key: string) => boolean): Manifest => only(files, (key) => !isMeant(key));

/** What a component's files are in another place, where it may have got a new name. */
function renamed(contents: Contents, from: ComponentPlace, to: ComponentPlace): Contents {
  const [before, after] = [folderName(from), folderName(to)];
  return renamedFiles(contents, before, after, (content, path) =>
    typeof content === 'string' ? renamedFile(path, content, before, after) : content,
  );
}
const renamedKey = (key: string, from: ComponentPlace, to: ComponentPlace) =>
  renamedPath(key, folderName(from), folderName(to));
