/**
 * Brings the units of one platform's library in step with the cloud, each as a whole: what only teammates have changed
 * comes here, what only this copy has changed goes there, and what both have changed is a conflict for the user.
 */
import { sep } from 'node:path';
import type { ComponentSyncResult } from '../../../common/sync/components.ts';
import {
  isInfrastructureSyncName,
  PLATFORM_FILE_UNIT,
  SOURCES_UNIT,
  SPEC_PREFIX,
} from '../../../common/sync/unit-names.ts';
import { failureText } from '../../../common/text/failure-text.ts';
import { TransportError, UnansweredError } from '../../account/control-plane.ts';
import { takingPauses } from '../../files/pauses.ts';
import { isLockUnit } from '../../library/lock-file.ts';
import { linkedByMoves, type UnitSides } from '../../library/moved-components.ts';
import { manifestOf } from '../../library/unit-content.ts';
import { LeftOutError } from '../../library/unit-place.ts';
import { requireOwnFiles } from '../restored-files.ts';
import type { UnitNote } from '../state/sync-file.ts';
import type { SyncState } from '../sync-state.ts';
import { ComponentMoves } from './component-moves.ts';
import { fetchContents, lackingHere } from './contents.ts';
import { mendUnit } from './damaged-files.ts';
import { type FittingListing, requireTeamsSpelling } from './files-elsewhere.ts';
import { refillUnit } from './lost-files.ts';
import type { PlatformCopy } from './platform-copy.ts';
import { remainingFiles } from './remaining-files.ts';
import { withoutCarried } from './shared-specs.ts';
import { emptyResult, foreignPlatform } from './single-unit.ts';
import {
  contentHere,
  type Decision,
  decide,
  type Head,
  isVersion,
  landingOf,
  makeBase,
  neverHere,
  type UnitState,
} from './unit-decision.ts';
import { UnitExchange } from './unit-exchange.ts';
import { UnitMemory } from './unit-memory.ts';

export async function syncUnits(copy: PlatformCopy): Promise<ComponentSyncResult> {
  const { index, platform, transport, isNamed } = copy;
  const state = index.load();
  const indexedPlatform = foreignPlatform(state, platform, isNamed);
  if (indexedPlatform !== null) {
    return { ...emptyResult(), skipped: { platform, indexedPlatform } };
  }
  return new UnitPass(copy, state).run(await transport.list());
}

interface DueUnit {
  unit: UnitState;
  decision: Decision;
}

class UnitPass {
  readonly #copy: PlatformCopy;
  readonly #result = emptyResult();
  #heads: ReadonlyMap<string, Head> = new Map();
  /** The cloud has failed over one unit. The next one tells whether that was the unit's fault. */
  #hasCloudFailed = false;
  readonly #memory: UnitMemory;
  readonly #exchange: UnitExchange;

  constructor(copy: PlatformCopy, state: SyncState) {
    // One of its own, since the library may be opened anew.
    this.#copy = { ...copy };
    this.#memory = new UnitMemory(this.#copy, state);
    this.#exchange = new UnitExchange(this.#copy, this.#result, this.#memory);
  }

  async run({ components, unreadable, elsewhere = new Map() }: FittingListing): Promise<ComponentSyncResult> {
    this.#heads = new Map(components.map((head) => [head.name, head]));
    const left = new Set(unreadable);
    try {
      if (this.#memory.notes().some(([, { landing }]) => landing)) await requireOwnFiles(this.#copy);
      for (const [name, { landing }] of this.#memory.notes()) {
        if (!landing) continue;
        // What a crash has interrupted is written to its end.
        const isOver = await this.#guarded(name, async () => {
          await this.#exchange.finishLanding(name, landing);
        });
        if (isOver) this.#memory.settled(name);
        else left.add(name);
      }
      this.#memory.save();
      for (const name of unreadable) {
        this.#leaveOut(name, `The cloud's version of ${name} can't be read, so it is left as it is here.`);
      }
      for (const [name, files] of elsewhere) {
        const names = Object.keys(files).join(', ');
        this.#leaveOut(
          name,
          `Windows can't have a file of this name, so it stays in the cloud: ${names}. Rename it on a Mac.`,
        );
      }
      // It says where all others belong.
      if (!left.has(PLATFORM_FILE_UNIT)) {
        const isHere = this.#copy.library.files.look(PLATFORM_FILE_UNIT).size > 0;
        await this.#bringInStep(isHere ? [PLATFORM_FILE_UNIT] : [], (name) => name === PLATFORM_FILE_UNIT);
        left.add(PLATFORM_FILE_UNIT);
        if (this.#result.pulled.length > 0) this.#copy.library = await this.#copy.reopen();
      }
      const { library } = this.#copy;
      const listed = library.files.list();
      const here = await withoutCarried(listed, library);
      if (here !== listed) for (const name of listed) if (!here.includes(name)) left.add(name);
      await this.#bringInStep(here, (name) => !left.has(name));
      // Where two lists of exports became one, on whichever road, it may name a moved component in both of its places.
      await library.followMoves(() => requireOwnFiles(this.#copy), { onlyLost: true });
    } finally {
      this.#memory.save();
    }
    return this.#result;
  }

  async #bringInStep(here: readonly string[], isMeant: (name: string) => boolean): Promise<void> {
    const heads = this.#heads;
    const listed = new Set(here);
    const meant = [...new Set([...here, ...heads.keys()])].filter(isMeant);
    // What the library says of its components comes once they are there, and the lock file follows from the packages.
    const rank = (name: string) => (isLockUnit(name) ? 2 : Number(isInfrastructureSyncName(name)));
    const names = [0, 1, 2].flatMap((own) => meant.filter((name) => rank(name) === own));
    const due: DueUnit[] = [];
    const pause = takingPauses();
    for (const name of names) {
      await this.#guarded(name, async () => {
        if (!heads.has(name)) requireTeamsSpelling(name, listed, heads.keys());
        const look = () => this.#memory.look(name, heads.get(name), listed.has(name));
        const found = await look();
        const isMended =
          found.here !== null &&
          ((await refillUnit(this.#copy, found)) || (await mendUnit(this.#copy, this.#memory, found)));
        const unit = isMended ? await look() : found;
        if (isMended) this.#result.pulled.push({ name, version: heads.get(name)?.version ?? 0 });
        this.#tellWhatStays(unit);
        due.push({ unit, decision: this.#decide(unit) });
      });
      await pause();
    }
    const sides = due.map(({ unit }) => this.#sidesOf(unit));
    const moves = new ComponentMoves(this.#copy, this.#memory, sides);
    const changed = await moves.follow();
    this.#exchange.disputed = moves.disputed;
    for (const { name, known, left } of sides) if (changed.has(name)) this.#memory.know(name, known, left);
    if (changed.size > 0) this.#memory.save();
    for (const one of due) {
      if (!changed.has(one.unit.name)) continue;
      one.unit = await this.#memory.look(one.unit.name, one.unit.head);
      one.decision = this.#decide(one.unit);
    }
    const isAnyDue = due.some(({ decision }) => decision !== 'unchanged');
    if (isAnyDue) {
      this.#memory.save();
      await requireOwnFiles(this.#copy);
      await this.#copy.library.followMoves(() => requireOwnFiles(this.#copy));
    }
    // In one step before the first change.
    this.#memory.note(due.flatMap(({ unit, decision }) => noteFor(unit, decision) ?? []));
    const taken = due.flatMap(({ unit, decision }) =>
      decision === 'take' && unit.head ? [{ ...unit, head: unit.head }] : [],
    );
    const lacking = taken.flatMap(({ head, found, spec }) => lackingHere(head, found, spec));
    // Ahead, since that takes a fraction of the time. Whoever needs one that can't be had will say so.
    await fetchContents(lacking, this.#copy.transport.download, this.#copy.onProgress).catch(() => {});
    const { waiting } = this.#exchange;
    const edited = due.flatMap(({ unit, decision }) => (decision === 'push' || decision === 'clash' ? unit : []));
    const linked = linkedByMoves(moves.unsent).map((names) =>
      names.flatMap((name) => edited.find((unit) => unit.name === name) ?? []),
    );
    for (const unit of linked.flat()) {
      waiting.add(unit.name);
      this.#exchange.moved.add(unit.name);
    }
    for (const one of due) if (rank(one.unit.name) === 0) await this.#settle(one);
    for (const units of linked) {
      let isStuck = units.some(({ name }) => this.#isStuck(name)) || (await this.#isOvertaken(units));
      for (const unit of units) {
        if (isStuck) break;
        waiting.delete(unit.name);
        await this.#settle({ unit, decision: 'push' }, true);
        isStuck = waiting.has(unit.name);
      }
      // The list of exports names what others don't have yet.
      if (isStuck) waiting.add(SOURCES_UNIT);
    }
    for (const one of due) if (rank(one.unit.name) > 0) await this.#settle(one);
  }

  async #settle({ unit, decision }: DueUnit, isLater = false): Promise<void> {
    const isOver = await this.#guarded(unit.name, async () => {
      const isDeletedSpec = unit.here === null && unit.name.startsWith(SPEC_PREFIX);
      if (unit.name !== SOURCES_UNIT && !isDeletedSpec && !isLater) return this.#exchange.settle(unit, decision);
      // Components that have come meanwhile are named there, and bring their specs.
      const now = await this.#memory.look(unit.name, unit.head, unit.here !== null);
      await this.#exchange.settle(now, this.#decide(now));
    });
    if (isOver && !this.#exchange.waiting.has(unit.name)) this.#memory.settled(unit.name);
  }

  #sidesOf({ name, found, head }: UnitState): UnitSides {
    const known = this.#memory.agreedFiles(name);
    const { left } = this.#memory.baseOf(name) ?? {};
    return { name, known, ours: manifestOf(found), theirs: head?.manifest ?? known, ...(left && { left }) };
  }

  /** Whether teammates have sent more since the pass began. */
  async #isOvertaken(units: readonly UnitState[]): Promise<boolean> {
    const { components } = await this.#copy.transport.list();
    const newest = new Map(components.map(({ name, version }) => [name, version]));
    return units.some(({ name, head }) => newest.get(name) !== head?.version);
  }

  #isStuck(name: string): boolean {
    const { conflicts, invalidSpecs = [], leftOut = [], heldBack = [] } = this.#result;
    return [...conflicts, ...invalidSpecs, ...leftOut, ...heldBack].some((unit) => unit.name === name);
  }

  #decide(unit: UnitState): Decision {
    const { name, head, base } = unit;
    const pushed = this.#memory.noteOf(name)?.pushed;
    const isMoved = head && head.version !== (base?.baseVersion ?? 0);
    if (!pushed || !isMoved) return decide(unit);
    // The answer to a push was lost. Where others have gone on from there, its version has to be looked for.
    if (!isVersion(head, pushed)) return unit.here ? 'clash' : decide(unit);
    const own = makeBase(head, pushed.specSha, new Map(neverHere(unit)));
    this.#memory.agree(name, own);
    unit.base = own;
    return decide(unit);
  }

  /**
   * One unit that can't be read or written must not keep all others from their versions. Answers whether it is over.
   */
  async #guarded(name: string, work: () => Promise<void>): Promise<boolean> {
    const { pushed, pulled } = this.#result;
    const exchanged = pushed.length + pulled.length;
    try {
      await work();
      if (pushed.length + pulled.length > exchanged) this.#hasCloudFailed = false;
      return true;
    } catch (error) {
      const isCloudFailure = error instanceof TransportError && error.status >= 500;
      if (endsPass(error) || (isCloudFailure && this.#hasCloudFailed)) throw error;
      this.#hasCloudFailed ||= isCloudFailure;
      this.#leaveOut(name, failureText(error).replaceAll(`${this.#copy.projectRoot}${sep}`, ''));
      return error instanceof LeftOutError;
    }
  }

  #tellWhatStays(unit: UnitState): void {
    const { damaged, leftBehind } = remainingFiles(this.#copy, unit);
    if (damaged.length > 0) this.#result.damaged = [...(this.#result.damaged ?? []), ...damaged];
    if (leftBehind.length > 0) this.#result.leftBehind = [...(this.#result.leftBehind ?? []), ...leftBehind];
  }

  #leaveOut(name: string, message: string): void {
    this.#result.leftOut = [...(this.#result.leftOut ?? []), { name, platform: this.#copy.platform, message }];
  }
}

function noteFor(unit: UnitState, decision: Decision): [name: string, note: UnitNote][] | undefined {
  if (decision === 'push') return [[unit.name, { pushed: contentHere(unit) }]];
  const landing = decision === 'take' ? landingOf(unit) : undefined;
  return landing && [[unit.name, { landing }]];
}

/** What would meet the next unit as well. */
function endsPass(error: unknown): boolean {
  if (error instanceof UnansweredError) return true;
  return error instanceof TransportError && [401, 403, 429].includes(error.status);
}
