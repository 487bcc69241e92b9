/** Sends and fetches the versions of single units, and remembers what this copy and the cloud have agreed on. */
import type { ComponentSyncResult } from '../../../common/sync/components.ts';
import { withLineFeeds } from '../../../common/text/line-ends.ts';
import { ownMember } from '../../../common/values/records.ts';
import { fetchComponentFiles } from '../../cloud/components.ts';
import { isPushRefusal } from '../../cloud/project-requests.ts';
import { blobSha, type Content } from '../../files/content.ts';
import { isDependencyUnit, isLockUnit } from '../../library/lock-file.ts';
import { sharedFolder } from '../../library/moved-components.ts';
import { holds, isSentAs } from '../../library/unit-content.ts';
import { savedJustNow } from '../../library/unit-place.ts';
import type { UnitContent } from '../state/sync-file.ts';
import { isOnlyLeftOut, mendUnit } from './damaged-files.ts';
import { expectSpecs, nameAgain, withDeleted, withoutDeleted } from './deleted-components.ts';
import { type JoinedUnit, joinUnit } from './joined-unit.ts';
import type { PlatformCopy } from './platform-copy.ts';
import { findOwnVersion } from './unit-clash.ts';
import {
  conflictOf,
  contentHere,
  decide,
  type Head,
  headOf,
  isSameContents,
  isSpecContested,
  isVersion,
  type LandingNote,
  landingOf,
  makeBase,
  neverHere,
  replaced,
  specLanding,
  type UnitState,
  withSpecFrom,
} from './unit-decision.ts';
import type { UnitMemory } from './unit-memory.ts';
import { requireSpec, sendVersion, specToSend, toVersion, unsoundSpec } from './unit-version.ts';

type Contents = Readonly<Record<string, Content | null>>;

/** A head that moves on each time is left to the next pass. */
const MAX_ATTEMPTS = 4;

/** The clashes that were looked into and are conflicts. A look costs many requests. */
const examined = new Map<string, { content: string; contested: string[] }>();

export class UnitExchange {
  readonly #copy: PlatformCopy;
  readonly #result: ComponentSyncResult;
  readonly #memory: UnitMemory;
  /** Units that aren't sent yet, since something has moved between them and another one. */
  readonly waiting = new Set<string>();
  /** Files of a moved component that a teammate has changed otherwise where it was. */
  disputed: ReadonlyMap<string, string[]> = new Map();
  /** Units between which something has moved here. */
  readonly moved = new Set<string>();
  #lockRenewal: Promise<boolean> | undefined;

  constructor(copy: PlatformCopy, result: ComponentSyncResult, memory: UnitMemory) {
    this.#copy = copy;
    this.#result = result;
    this.#memory = memory;
  }

  async settle(unit: UnitState, decision = decide(unit), attempt = 1): Promise<void> {
    if (decision === 'push') await this.#push(unit, attempt);
    else if (decision === 'clash') await this.#clash(unit, attempt);
    else if (decision !== 'take' || !(await this.#bringHere(unit))) this.#result.unchanged.push(unit.name);
  }

  /** As `take`, with what its texts name. Whoever went on without that would send the next version without it. */
  async #bringHere(unit: UnitState, joined?: JoinedUnit): Promise<boolean> {
    const { library, transport } = this.#copy;
    const own = joined ? {} : await withoutDeleted(unit, library.files, transport);
    if (!(await this.take(unit, own, joined && { joined }))) return false;
    this.#result.pulled.push({ name: unit.name, version: (unit.head as Head).version });
    await mendUnit(this.#copy, this.#memory, await this.#memory.look(unit.name, unit.head), { hasCome: true });
    return true;
  }

  /**
   * Brings the head here, with some contents in place of its own, or all that it was `joined` to. Answers whether that has
   * changed anything.
   */
  async take(
    unit: UnitState,
    own: Contents = {},
    {
      isDecided = false,
      isWhole = false,
      joined,
      beside = {},
    }: { isDecided?: boolean; isWhole?: boolean; joined?: JoinedUnit; beside?: Readonly<Record<string, Content>> } = {},
  ): Promise<boolean> {
    const { library, transport } = this.#copy;
    const { files, specs } = library;
    const { name, found, spec, base } = unit;
    const head = unit.head as Head;
    const { isWritten, specSha } = specLanding(unit);
    const landing = landingOf(unit);
    const stays = Object.keys(unit.stays).filter((key) => Object.hasOwn(head.manifest, key));
    if (!landing && !joined && Object.keys({ ...own, ...beside }).length === 0) {
      this.#memory.agree(name, makeBase(head, specSha, new Map(stays.map((key) => [key, null]))));
      return false;
    }
    files.check(name, Object.keys(joined?.version ?? head.manifest));
    const left = Object.fromEntries(isWhole ? [] : unit.deleted.map((key) => [key, null]));
    const version = joined?.version ?? { ...(await this.#download(unit, { ...left, ...own })), ...beside };
    const yaml = isWritten && head.specSha !== null ? String(await transport.download(head.specSha)) : null;
    if (yaml !== null) requireSpec(name, yaml);
    // What was joined can be joined again after a crash. Brought to its end, the head would undo what was deleted here.
    if (landing && !joined && !this.#memory.noteOf(name)?.landing) this.#memory.note([[name, { landing }]]);

    // Another branch brings its own list of exports.
    if (!isWhole) await nameAgain(unit, version, this.#copy, this.#memory);
    if (!isWhole) expectSpecs(unit, version, this.#copy, this.#memory);
    const isInCloud = (sha: string) => joined?.carried.includes(sha) || this.#memory.isInCloud(sha, head);
    const landed = await files.write(name, version, { expected: found, isInCloud, isWhole, base });
    // Somebody saves it just now; the next pass looks again.
    if (!landed.isWritten) return false;
    let agreedSpec = specSha;
    if (yaml !== null) {
      const file = await specs.write(name, yaml, { expected: spec?.sha ?? null, isInCloud });
      if (file === null) agreedSpec = undefined;
      else this.#memory.noteTakenSpec(file, isDecided ? null : blobSha(withLineFeeds(yaml)));
    }
    const absent = stays.flatMap((key) => ((version[key] ?? null) === null ? [[key, null] as const] : []));
    const more = Object.entries(beside).map(([key, content]) => [key, blobSha(content)] as const);
    this.#memory.agree(name, makeBase(head, agreedSpec, new Map([...absent, ...more, ...landed.differences])));
    return true;
  }

  /**
   * Puts a version in place of whatever the unit holds here, as the user has decided or because it is another branch's.
   * Answers whether that has changed anything. What lies `beside` the version belongs to it here.
   */
  async replaceBy(unit: UnitState, isDecided = true, beside: Readonly<Record<string, Content>> = {}): Promise<boolean> {
    const given = replaced(unit);
    const isThere = landingOf(given) === undefined;
    const hasChanged = await this.take(given, {}, { isDecided, isWhole: !isDecided, beside });
    if (hasChanged || isThere) return hasChanged;
    throw savedJustNow(unit);
  }

  /** After a crash a file may be the old one, the new one, or edited since. */
  async finishLanding(name: string, { from, version, files: manifest, specSha }: LandingNote): Promise<void> {
    const unit = await this.#memory.look(name, { version, manifest, specSha });
    const here = unit.found;
    const keys = [...new Set([...here.keys(), ...Object.keys(manifest), ...Object.keys(from.files)])];
    const sides = (key: string) => [ownMember(from.files, key), ownMember(manifest, key)];
    const edited = keys.filter((key) => {
      const reading = here.get(key);
      return reading ? !sides(key).some((sha) => holds(reading, sha)) : !sides(key).includes(undefined);
    });
    // Whether an edit was made on top of the old or the new text, nobody knows: it has to meet the new one.
    if (edited.some((key) => sides(key)[0] !== sides(key)[1])) return;
    const kept = Object.fromEntries(edited.map((key) => [key, null]));
    if (await this.take(withSpecFrom(unit, from.specSha), kept)) this.#result.pulled.push({ name, version });
  }

  /** What the head holds, as far as it differs from what is here. */
  async #download({ head, found }: UnitState, own: Contents): Promise<Contents> {
    const { manifest } = head as Head;
    const missing = Object.entries(manifest).filter(
      ([key, sha]) => !Object.hasOwn(own, key) && !isSentAs(found.get(key), sha),
    );
    const fetched = await fetchComponentFiles(Object.fromEntries(missing), this.#copy.transport);
    const asHere = Object.keys(manifest).map((key) => [key, null] as const);
    return { ...Object.fromEntries(asHere), ...own, ...fetched };
  }

  async #push(unit: UnitState, attempt: number): Promise<void> {
    const { library, platform, summary, transport } = this.#copy;
    const { files } = library;
    const { name, base } = unit;
    const own = files.read(name);
    const here = toVersion(own, await specToSend(unit, this.#copy), unit.stays);
    const found: UnitContent = { files: here.manifest, specSha: here.specSha };
    // It is being changed just now, or removed file by file.
    if (!isSameContents(found, contentHere(unit)) || Object.keys(found.files).length === 0) {
      this.#result.unchanged.push(name);
      return;
    }
    const deleted = await withDeleted(unit, own, files, transport);
    const version = toVersion({ ...own, ...deleted }, here.yaml, unit.stays);
    const content: UnitContent = { files: version.manifest, specSha: version.specSha };
    const unnamed = Object.keys(deleted).map((key) => [key, here.manifest[key] ?? null] as const);
    const differences = new Map([...neverHere(unit), ...unnamed]);
    if (unit.head && isVersion(unit.head, content)) {
      this.#memory.agree(name, makeBase(unit.head, content.specSha, differences));
      this.#result.unchanged.push(name);
      return;
    }
    const message = unsoundSpec(name, version.yaml, own);
    if (message !== null) {
      this.#result.invalidSpecs = [...(this.#result.invalidSpecs ?? []), { name, platform, message }];
      return;
    }
    if (this.#result.heldBack) {
      this.#result.heldBack.push({ name, platform });
      return;
    }
    if (this.waiting.has(name)) return;
    if (unit.head && (await isOnlyLeftOut(unit, version, this.#copy))) {
      const here = new Map([...Object.entries(content.files), ...differences]);
      this.#memory.agree(name, makeBase(unit.head, content.specSha, here));
      this.#result.unchanged.push(name);
      return;
    }
    if (!isSameContents(content, this.#memory.noteOf(name)?.pushed)) this.#memory.note([[name, { pushed: content }]]);
    const push = { parentVersion: base?.baseVersion ?? 0, summary };
    const outcome = await sendVersion(transport, name, version, push).catch((error) => {
      if (isPushRefusal(error)) return null;
      throw error;
    });
    if (outcome === null) {
      // What teammates have changed arrives all the same.
      this.#result.heldBack = [{ name, platform }];
      return;
    }
    if (!outcome.ok) {
      const newest = headOf(outcome.conflict);
      // A teammate may have moved the same: only the next pass, which looks at all units, can tell where to.
      if (this.moved.has(name) && !isVersion(newest, content)) {
        this.waiting.add(name);
        return;
      }
      return this.settle({ ...unit, head: newest }, undefined, attempt + 1);
    }
    const head = { version: outcome.version, manifest: content.files, specSha: content.specSha };
    this.#memory.agree(name, makeBase(head, content.specSha, differences));
    this.#result.pushed.push({ name, version: outcome.version, bump: outcome.bump, platform });
  }

  async #clash(unit: UnitState, attempt: number): Promise<void> {
    const { index, transport, platform, library } = this.#copy;
    const { name } = unit;
    const head = unit.head as Head;
    const conflict = { name, base: unit.base?.baseVersion ?? 0, conflict: conflictOf(head), platform };
    const disputed = this.disputed.get(name);
    if (disputed) {
      this.#result.conflicts.push({ ...conflict, contested: disputed });
      return;
    }
    const place = JSON.stringify([index.filePath, index.branch, index.platform, name]);
    const content = JSON.stringify([head.version, contentHere(unit)]);
    const isKnown = examined.get(place)?.content === content || attempt > MAX_ATTEMPTS;
    const own = isKnown ? null : await findOwnVersion(unit, this.#memory.noteOf(name)?.pushed, transport);
    if (own) {
      const base = makeBase(own, own.specSha, new Map(neverHere(unit)));
      this.#memory.agree(name, base);
      return this.settle({ ...unit, base }, undefined, attempt + 1);
    }
    // It only looked like one, since the answer to a push was lost: that push has never arrived.
    if (decide(unit) !== 'clash') return this.settle(unit, undefined, attempt + 1);
    const isLoose = library.files.isLoose(name);
    const joined = isKnown || isSpecContested(unit) ? null : await this.#join(unit);
    if (joined && isJoined(joined, isLoose)) {
      await this.#bringHere(unit, joined);
      if (isDependencyUnit(name) && !(await this.#renewLock()) && isLockUnit(name)) {
        await this.replaceBy(await this.#memory.look(name, head));
      }
      return this.settle(await this.#memory.look(name, head), undefined, attempt + 1);
    }
    if (joined) examined.set(place, { content, contested: joined.contested });
    const { contested = [] } = joined ?? examined.get(place) ?? {};
    const folder = isLoose && sharedFolder(library.conventions, name, contested, Object.keys(head.manifest));
    this.#result.conflicts.push({ ...conflict, ...(isLoose && { contested }), ...(folder && { folder }) });
  }

  /** As `replaceBy`, or so that the files here count, for a unit whose files are joined: it is decided only about those that can't be. */
  async joinAs(given: UnitState, prefers: 'ours' | 'theirs'): Promise<void> {
    // A component's former place still has its spec along.
    const specSha = prefers === 'ours' ? given.head?.specSha : given.spec?.sha;
    const unit = withSpecFrom(given, specSha ?? null);
    await this.#bringHere(unit, await this.#join(unit, prefers));
  }

  /** Once for all that a pass has joined. */
  #renewLock(): Promise<boolean> {
    this.#lockRenewal ??= this.#copy.library.renewLock();
    return this.#lockRenewal;
  }

  #join(unit: UnitState, prefers?: 'ours' | 'theirs'): Promise<JoinedUnit> {
    const { library, transport } = this.#copy;
    const side = { known: unit.base?.files ?? {}, theirs: (unit.head as Head).manifest, prefers };
    return joinUnit(unit, side, library.files, transport);
  }
}

/**
 * What a library needs around its components is joined file by file. The files of a component belong together: it is joined
 * only where one side has changed them, beside its record and pictures that the cloud has never had.
 */
function isJoined({ contested, ours, theirs }: JoinedUnit, isLoose: boolean): boolean {
  return contested.length === 0 && (isLoose || ours.length === 0 || theirs.length === 0);
}
