/** One version out of two that both have changed, as the user has decided, or is about to write it. */
import type { FileChoice, MergedPush } from '../../../common/sync/components.ts';
import { SOURCES_UNIT, SPEC_PREFIX } from '../../../common/sync/unit-names.ts';
import { ownMember } from '../../../common/values/records.ts';
import { fetchComponentFiles } from '../../cloud/components.ts';
import type { Content } from '../../files/content.ts';
import { isDependencyUnit } from '../../library/lock-file.ts';
import { sharedFolder } from '../../library/moved-components.ts';
import { savedJustNow } from '../../library/unit-place.ts';
import { type ComparedContent, compareSpec, compareUnit } from './compared-unit.ts';
import { followMovesOf, type OtherBranch } from './component-moves.ts';
import { mendUnit } from './damaged-files.ts';
import { nameAgain, withDeleted } from './deleted-components.ts';
import { joinUnit } from './joined-unit.ts';
import type { PlatformCopy } from './platform-copy.ts';
import { type Head, makeBase, neverHere, specLanding, type UnitState } from './unit-decision.ts';
import type { UnitMemory } from './unit-memory.ts';
import { sendVersion, specProblem, specToSend, toVersion } from './unit-version.ts';

export class UnitMerge {
  readonly #copy: PlatformCopy;
  readonly #memory: UnitMemory;

  constructor(copy: PlatformCopy, memory: UnitMemory) {
    this.#copy = copy;
    this.#memory = memory;
  }

  /** Once the user has decided whose version counts where both have changed a component that was moved. */
  async follow(unit: UnitState, prefers: 'ours' | 'theirs'): Promise<UnitState> {
    await followMovesOf(this.#copy, this.#memory, unit, prefers);
    return this.#memory.look(unit.name, unit.head);
  }

  /** Lets the files here follow the head, which the next push then replaces. A spec that only others changed is taken. */
  async keepOver(unit: UnitState): Promise<void> {
    const head = unit.head as Head;
    await this.#takeSpec(unit);
    this.#memory.agree(unit.name, makeBase(head, head.specSha, new Map(neverHere(unit))));
  }

  /**
   * The head and what is here, for somebody who writes one version out of both in place of what is here, which is kept.
   * What the head alone has changed comes here, and of what both have, the files that were `chosen` so.
   */
  async openBoth(given: UnitState, other?: OtherBranch, chosen: FileChoice = {}): Promise<ComparedContent[]> {
    const { known, contested } = await followMovesOf(this.#copy, this.#memory, given, 'ours', other);
    const unit = await this.#asAgreed(await this.#memory.look(given.name, given.head));
    const { library, transport } = this.#copy;
    const { files, specs } = library;
    const { name, found } = unit;
    const head = unit.head as Head;
    const { joined, compared } = await compareUnit(unit, { known, theirs: head.manifest }, files, transport);
    for (const file of compared) {
      const side = file.changedBy === 'both' ? ownMember(chosen, file.name) : undefined;
      if (side === undefined) continue;
      file.changedBy = side;
      if (side === 'theirs') joined[file.name] = file.theirs;
    }
    const spec = await compareSpec(unit, specs, transport);
    const keeping = { isInCloud: (sha: string) => this.#memory.isInCloud(sha, head) };
    await files.keep(name, keeping);
    await specs.keep(name, keeping);
    if (!(await files.write(name, joined, { ...keeping, expected: found })).isWritten) throw savedJustNow(unit);
    await this.#takeSpec(unit);
    return [...contested, ...compared, ...(spec?.changedBy === 'both' ? [spec] : [])];
  }

  /** A component that was deleted here stays with everybody else, so that there is a version of ours to combine. */
  async #asAgreed(unit: UnitState): Promise<UnitState> {
    const { library, transport } = this.#copy;
    const { name, base, found, head } = unit;
    if (!base || found.size > 0 || library.files.isLoose(name)) return unit;
    const version = await fetchComponentFiles(base.files, transport);
    await nameAgain(unit, version, this.#copy, this.#memory);
    await library.files.write(name, version, { expected: found });
    return this.#memory.look(name, head);
  }

  /** A spec that only others have changed. */
  async #takeSpec(unit: UnitState): Promise<void> {
    const { transport, library } = this.#copy;
    const { name, spec } = unit;
    const head = unit.head as Head;
    if (!specLanding(unit).isWritten || head.specSha === null) return;
    const yaml = String(await transport.download(head.specSha));
    const file = await library.specs.write(name, yaml, {
      expected: spec?.sha ?? null,
      isInCloud: (sha) => this.#memory.isInCloud(sha, head),
    });
    if (file !== null) this.#memory.noteTakenSpec(file, null);
  }

  /**
   * Sends what was merged with a version of the branch that this one was cut from, and comes to this one with it. Where
   * nobody has merged the files, `other` says what that branch has of them. The answer names those of them that both have
   * changed, and that stayed as they are here.
   */
  async pushMerged(given: UnitState, lineageParent: number, other?: OtherBranch): Promise<MergedPush> {
    const { library, transport, summary } = this.#copy;
    const { files } = library;
    const { name, base } = given;
    const kept = other ? await this.#joinHere(given, other) : [];
    const unit = other ? await this.#memory.look(name, undefined) : given;
    const own = files.read(name);
    // What either branch exports of components that were deleted here.
    const named: Record<string, Content> = {};
    for (const manifest of other ? [base?.files ?? {}, other.heads.get(name) ?? {}] : []) {
      const head = { version: 0, manifest, specSha: null };
      Object.assign(named, await withDeleted({ ...unit, head }, { ...own, ...named }, files, transport));
    }
    const version = toVersion({ ...own, ...named }, await specToSend(unit, this.#copy), unit.stays);
    if (Object.keys(version.manifest).length === 0) throw new Error(`Component ${name} has no local files to push.`);
    const problem = version.yaml === null ? null : specProblem(name, version.yaml);
    if (problem !== null) throw new Error(problem);
    const parentVersion = base?.baseVersion ?? 0;
    const send = (parent: number) =>
      sendVersion(transport, name, version, { parentVersion: parent, summary, lineageParent });
    let outcome = await send(parentVersion);
    // A spec that goes along with its component by now is one that this copy follows no versions of.
    if (!outcome.ok && !base && name.startsWith(SPEC_PREFIX)) outcome = await send(outcome.conflict.currentVersion);
    if (outcome.ok) {
      const { manifest, specSha } = version;
      const here = Object.keys(named).map((key) => [key, unit.found.get(key)?.sha ?? null] as const);
      const absent = Object.keys(unit.stays).map((key) => [key, null] as const);
      const head = { version: outcome.version, manifest, specSha };
      this.#memory.agree(name, makeBase(head, specSha, new Map([...here, ...absent])));
    }
    const folder = sharedFolder(library.conventions, name, kept, Object.keys(version.manifest));
    return { ...outcome, ...(kept.length > 0 && { kept }), ...(folder && { folder }) };
  }

  /** Gives the files here what the other branch alone has changed. Answers which ones nothing could join. */
  async #joinHere(given: UnitState, other: OtherBranch): Promise<string[]> {
    const { library, transport } = this.#copy;
    const { files } = library;
    const { name } = given;
    const theirs = other.heads.get(name) ?? {};
    const head = { version: 0, manifest: theirs, specSha: null };
    const moved = await followMovesOf(this.#copy, this.#memory, { name, head }, 'ours', other);
    const unit = await this.#memory.look(name, undefined);
    const side = { known: moved.known, theirs, prefers: 'ours' as const };
    const { version, contested } = await joinUnit(unit, side, files, transport);
    const own = files.read(name);
    for (const [key, joined] of Object.entries(version)) {
      const [mine, sha] = [own[key], ownMember(side.known, key)];
      const isOfExports =
        typeof mine === 'string' && files.withDeleted(name, key, { ours: mine, theirs: mine }) !== null;
      if (!isOfExports || typeof joined !== 'string') continue;
      const before = sha === undefined ? null : String(files.travelling(name, await transport.download(sha)));
      // Here it names only what is here: the other branch's components have yet to come.
      version[key] = files.merge(name, key, { base: before, ours: joined, theirs: mine }) ?? joined;
    }
    await nameAgain(unit, version, this.#copy, this.#memory);
    const isInCloud = (sha: string) => this.#memory.isInCloud(sha);
    const { isWritten } = await files.write(name, version, { isInCloud, expected: unit.found });
    if (!isWritten) throw savedJustNow(unit);
    await mendUnit(this.#copy, this.#memory, await this.#memory.look(name, head), { hasCome: true });
    if (isDependencyUnit(name)) await library.renewLock();
    if (name === SOURCES_UNIT) await library.followMoves(async () => {});
    return [...moved.contested.map((file) => file.name), ...contested];
  }
}
