/**
 * Brings the units of one platform's library in step with the cloud, each as a whole: what only teammates have changed
 * comes here, what only this copy has changed goes there, and what both have changed is a conflict for the user.
 */
import { setImmediate as breathe } from 'node:timers/promises';
import type { ComponentSyncResult } from '../../../common/sync/components.ts';
import { PLATFORM_FILE_UNIT } from '../../../common/sync/unit-names.ts';
import { TransportError, UnansweredError } from '../../account/control-plane.ts';
import type { ComponentListing } from '../../cloud/components.ts';
import type { ComponentBase, UnitNote } from '../state/sync-file.ts';
import { noteOnCopy, noteUnits, unitNotes } from '../state/sync-notes.ts';
import type { SyncState } from '../sync-state.ts';
import type { UnitPassOptions } from './pass-options.ts';
import { sharedSpecs } from './shared-specs.ts';
import {
  contentHere,
  type Decision,
  decide,
  type Head,
  isVersion,
  makeBase,
  type SharedSpec,
  type UnitState,
  usableBase,
} from './unit-decision.ts';
import { landingOf, UnitExchange } from './unit-exchange.ts';
import { LeftOutError } from './unit-place.ts';

export interface UnitPassEnd {
  result: ComponentSyncResult;
  /** What kept single units from being read or written here. All others are in step. */
  failures: Error[];
}

/** So that a crash in a long pass costs little of it. */
const SAVED_EVERY_MS = 1000;
const BUSY_MS = 10;

export async function syncUnits(options: UnitPassOptions): Promise<UnitPassEnd> {
  const { index, platform, newNodeId, transport, isQualified = false } = options;
  const state = index.load(newNodeId);
  const result: ComponentSyncResult = { pushed: [], pulled: [], conflicts: [], unchanged: [] };
  const indexedPlatform = foreignPlatform(state, platform, isQualified);
  if (indexedPlatform !== null) return { result: { ...result, skipped: { platform, indexedPlatform } }, failures: [] };
  const listing = await transport.list();
  return new UnitPass(options, state, result).run(listing);
}

/** Whose library the history from before platforms had names holds, when it is another's. */
export function foreignPlatform(state: SyncState, platform: string, isQualified: boolean): string | null {
  return isQualified || !state.platform || state.platform === platform ? null : state.platform;
}

export function assertOwnPlatform(state: SyncState, platform: string, isQualified: boolean): void {
  const recorded = foreignPlatform(state, platform, isQualified);
  if (recorded === null) return;
  throw new Error(
    `This project's synced history belongs to the "${recorded}" library, but "${platform}" is active. Switch back to ${recorded} to continue.`,
  );
}

type UnitWork<Answer> = (exchange: UnitExchange, unit: UnitState) => Promise<Answer>;

/** Does something with one unit outside a pass. Fails when the history in question is another platform's. */
export function withUnit<Answer>(
  options: UnitPassOptions,
  name: string,
  head: Head | undefined,
  work: UnitWork<Answer>,
): Promise<Answer> {
  const state = options.index.load(options.newNodeId);
  assertOwnPlatform(state, options.platform, options.isQualified ?? false);
  return new UnitPass(options, state, { pushed: [], pulled: [], conflicts: [], unchanged: [] }).alone(name, head, work);
}

class UnitPass {
  readonly #options: UnitPassOptions;
  readonly #now: () => number;
  readonly #state: SyncState;
  readonly #result: ComponentSyncResult;
  readonly #bases: Map<string, ComponentBase>;
  readonly #failures: Error[] = [];
  readonly #exchange: UnitExchange;
  readonly #takenSpecs: Map<string, string | null>;
  readonly #sharedSpecOf: (name: string) => SharedSpec;
  #notes: Map<string, UnitNote>;
  /** Of which nothing is under way any more. */
  readonly #settled = new Set<string>();
  #areBasesSaved: boolean;
  #areTakenSpecsSaved = true;
  #savedAt: number;

  constructor(options: UnitPassOptions, state: SyncState, result: ComponentSyncResult) {
    const { index, platform, isQualified = false } = options;
    // Its own, since the library may be opened anew.
    this.#options = { ...options };
    this.#state = state;
    this.#result = result;
    this.#now = options.now ?? Date.now;
    this.#savedAt = this.#now();
    const file = index.readFile();
    const stored = Object.entries(state.components);
    this.#bases = new Map(stored.filter(([, base]) => usableBase(base)));
    const isOwnerSaved = isQualified || state.platform === platform;
    this.#areBasesSaved = file !== undefined && this.#bases.size === stored.length && isOwnerSaved;
    this.#notes = new Map(Object.entries(unitNotes(index, file)));
    this.#takenSpecs = new Map(Object.entries(file?.copy?.takenSpecs ?? {}));
    this.#sharedSpecOf = sharedSpecs(index, file);
    this.#exchange = new UnitExchange(this.#options, result, {
      baseOf: (name) => this.#bases.get(name),
      noteOf: (name) => this.#notes.get(name),
      note: (name, note) => this.#note([[name, note]]),
      agree: (name, base) => this.#agree(name, base),
      noteTakenSpec: (file, sha) => {
        this.#takenSpecs.set(file, sha);
        this.#areTakenSpecsSaved = false;
      },
      look: (name, head) => this.#look(name, true, head),
    });
  }

  async run({ components, unreadable }: Pick<ComponentListing, 'components' | 'unreadable'>): Promise<UnitPassEnd> {
    const { only = () => true, reopen } = this.#options;
    const heads = new Map(components.map((head) => [head.name, head]));
    const left = new Set(unreadable);
    try {
      for (const [name, { landing }] of [...this.#notes].filter(([unit]) => only(unit))) {
        // What a crash has interrupted is written to its end.
        if (!landing) continue;
        const isOver = await this.#guarded(name, () => this.#exchange.finishLanding(name, landing));
        (isOver ? this.#settled : left).add(name);
      }
      this.#save();
      for (const name of unreadable.filter(only)) {
        this.#leaveOut(name, `The cloud's version of ${name} can't be read, so it is left as it is here.`);
      }
      // It says where all others belong.
      if (only(PLATFORM_FILE_UNIT) && !left.has(PLATFORM_FILE_UNIT)) {
        const isHere = this.#options.library.files.look(PLATFORM_FILE_UNIT).size > 0;
        await this.#bringInStep(isHere ? [PLATFORM_FILE_UNIT] : [], heads, (name) => name === PLATFORM_FILE_UNIT);
        left.add(PLATFORM_FILE_UNIT);
        if (reopen && this.#result.pulled.length > 0) this.#options.library = await reopen();
      }
      await this.#bringInStep(this.#options.library.files.list(), heads, (name) => only(name) && !left.has(name));
    } finally {
      this.#save();
    }
    return { result: this.#result, failures: this.#failures };
  }

  async #bringInStep(
    here: readonly string[],
    heads: ReadonlyMap<string, Head>,
    isMeant: (name: string) => boolean,
  ): Promise<void> {
    const listed = new Set(here);
    const names = [...new Set([...here, ...heads.keys()])].filter(isMeant);
    const due: { unit: UnitState; decision: Decision }[] = [];
    let busySince = Date.now();
    for (const name of names) {
      await this.#guarded(name, async () => {
        const unit = await this.#look(name, listed.has(name), heads.get(name));
        due.push({ unit, decision: this.#decide(unit) });
      });
      if (Date.now() - busySince < BUSY_MS) continue;
      await breathe();
      busySince = Date.now();
    }
    this.#noteWhatIsDue(due);
    for (const { unit, decision } of due) {
      const isOver = await this.#guarded(unit.name, () => this.#exchange.settle(unit, decision));
      if (isOver) this.#settled.add(unit.name);
      if (this.#now() - this.#savedAt > SAVED_EVERY_MS) this.#save();
    }
  }

  /** For a single unit, as the user has asked for it. */
  async alone<Answer>(name: string, head: Head | undefined, work: UnitWork<Answer>): Promise<Answer> {
    try {
      const answer = await work(this.#exchange, await this.#look(name, true, head));
      this.#settled.add(name);
      return answer;
    } finally {
      this.#save();
    }
  }

  async #look(name: string, isListed: boolean, head: Head | undefined): Promise<UnitState> {
    const { files, specs } = this.#options.library;
    const found = files.look(name);
    const here = isListed ? found : null;
    const spec = specs && (await specs.look(name));
    const takenSpec = (spec && this.#takenSpecs.get(spec.file)) ?? undefined;
    return {
      name,
      base: this.#bases.get(name),
      head,
      found,
      here,
      spec,
      takenSpec,
      sharedSpec: this.#sharedSpecOf(name),
    };
  }

  #decide(unit: UnitState): Decision {
    const { name, head, base } = unit;
    const pushed = this.#notes.get(name)?.pushed;
    const isMoved = head && head.version !== (base?.baseVersion ?? 0);
    if (!pushed || !isMoved) return decide(unit);
    // The answer to a push was lost. Where others have gone on from there, its version has to be looked for.
    if (!isVersion(head, pushed)) return unit.here ? 'clash' : decide(unit);
    const own = makeBase(head, unit.spec === undefined ? undefined : pushed.specSha);
    this.#agree(name, own);
    unit.base = own;
    return decide(unit);
  }

  /** One unit that can't be read or written must not keep all others from their versions. Answers whether it is over. */
  async #guarded(name: string, work: () => Promise<void>): Promise<boolean> {
    try {
      await work();
      return true;
    } catch (error) {
      if (endsPass(error)) throw error;
      if (error instanceof LeftOutError) this.#leaveOut(name, error.message);
      else this.#failures.push(error as Error);
      return error instanceof LeftOutError;
    }
  }

  /** In one step before the first change: after a crash the next pass can tell our own work from an edit. */
  #noteWhatIsDue(due: { unit: UnitState; decision: Decision }[]): void {
    const notes = due.flatMap(({ unit, decision }): [string, UnitNote][] => {
      if (decision === 'push') return [[unit.name, { pushed: contentHere(unit) }]];
      const landing = decision === 'take' ? landingOf(unit) : undefined;
      return landing ? [[unit.name, { landing }]] : [];
    });
    if (notes.length > 0) this.#note(notes);
  }

  #leaveOut(name: string, message: string): void {
    this.#result.leftOut = [...(this.#result.leftOut ?? []), { name, platform: this.#options.platform, message }];
  }

  #agree(name: string, base: ComponentBase): void {
    this.#bases.set(name, base);
    this.#areBasesSaved = false;
  }

  #note(changes: [string, UnitNote | undefined][]): void {
    const { index } = this.#options;
    if (index.readFile() === undefined) index.save(this.#state);
    noteUnits(index, Object.fromEntries(changes));
    for (const [name, note] of changes) {
      if (note) this.#notes.set(name, note);
      else this.#notes.delete(name);
    }
  }

  /** The bases first: a note that is left behind does no harm. */
  #save(): void {
    const { index, platform } = this.#options;
    this.#savedAt = this.#now();
    if (!this.#areBasesSaved) index.save({ ...this.#state, components: Object.fromEntries(this.#bases), platform });
    if (!this.#areTakenSpecsSaved) noteOnCopy(index, { takenSpecs: Object.fromEntries(this.#takenSpecs) });
    this.#areBasesSaved = true;
    this.#areTakenSpecsSaved = true;
    const over = [...this.#settled].filter((name) => this.#notes.has(name));
    if (over.length > 0) this.#note(over.map((name) => [name, undefined]));
    this.#settled.clear();
  }
}

/** What would meet the next unit as well. */
function endsPass(error: unknown): boolean {
  if (error instanceof UnansweredError) return true;
  return error instanceof TransportError && ([401, 403, 429].includes(error.status) || error.status >= 500);
}
