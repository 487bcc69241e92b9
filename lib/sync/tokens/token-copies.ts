/** The token documents of one branch, as they are kept between two passes. */
import { randomUUID } from 'node:crypto';
import { compareHlc, localTick, receiveTick } from '../../../common/sync/clock.ts';
import { canBeHeld, canTravel, type Hlc, type ScopedTokenOp } from '../../../common/sync/token-operations.ts';
import { isGroupToken } from '../../../common/tokens/token-tree.ts';
import { isSameValue, ownMember } from '../../../common/values/records.ts';
import type { SyncScope } from '../../layout/sync-documents.ts';
import type { BranchNotes, KnownTokenOp, TokenWrite } from '../state/sync-file.ts';
import type { SyncIndex, SyncState } from '../sync-state.ts';
import { type Difference, emptyGroups } from './document-changes.ts';
import { findMadeAgain } from './document-order.ts';
import { TokenCopy } from './token-copy.ts';
import { TokenCrdt } from './token-register.ts';
import type { TokenPlace } from './token-scopes.ts';

export class TokenCopies {
  readonly #index: SyncIndex;
  readonly #now: () => number;
  readonly #onEdits: () => void;
  readonly #state: SyncState;
  readonly #takenUp: NonNullable<BranchNotes['tokenDocuments']>;
  readonly #copies = new Map<string, TokenCopy>();
  /** Edits that are found late go by what their maker knew, not by what was heard meanwhile. */
  #edited: Hlc;
  #heard: Hlc | undefined;
  #isSaved = true;
  #heardAnywhere: Map<string, KnownTokenOp[]> | undefined;
  #writes: TokenWrite[];

  constructor(index: SyncIndex, now: () => number, onEdits = () => {}) {
    this.#index = index;
    this.#now = now;
    this.#onEdits = onEdits;
    const { state, notes } = index.loadWithNotes(randomUUID);
    // Studios up to 0.1.0 keep whatever comes.
    const isSound = ({ op }: ScopedTokenOp) => canBeHeld(op);
    this.#state = { ...state, ops: state.ops.filter(isSound), outbox: state.outbox.filter(isSound) };
    this.#edited = this.#state.hlc;
    const { tokenDocuments } = notes;
    const tokenWrites = (notes.tokenWrites ?? []).filter(({ path }) => canTravel(path));
    const known = Map.groupBy(this.#state.ops, nameOf);
    // A state from before this was noted has taken up every document that it knows.
    this.#takenUp = tokenDocuments ?? Object.fromEntries([...known.keys()].map((name) => [name, { placeholders: [] }]));
    for (const ops of known.values()) this.#open(ops[0] as KnownTokenOp, ops);
    for (const own of Map.groupBy(this.#state.outbox, nameOf).values()) {
      this.of(own[0] as ScopedTokenOp).edit(own.map(({ op }) => op));
    }
    for (const { path, from, to, ...scope } of tokenWrites) this.of(scope).resume(path, { from, to });
    this.#writes = tokenWrites;
  }

  get cursor(): string {
    return this.#state.cursor;
  }

  get all(): TokenCopy[] {
    return [...this.#copies.values()];
  }

  of(scope: SyncScope): TokenCopy {
    return this.#copies.get(nameOf(scope)) ?? this.#open(scope);
  }

  takeUp(copy: TokenCopy): void {
    copy.takeUp(this.#state.nodeId);
    this.#isSaved = false;
  }

  takeUpGroupTokens(copy: TokenCopy): void {
    copy.takeUpGroupTokens(this.#state.nodeId);
    this.#isSaved = false;
  }

  /** Reads a document of the project that holds another branch's tokens. Nothing in it is an edit. */
  async replace(place: TokenPlace): Promise<void> {
    const copy = this.of(place);
    copy.isListed = true;
    copy.place = place;
    await copy.read();
    copy.placeholders ??= emptyGroups(copy.document ?? {});
    // A branch of studios up to 0.1.0 says nothing of groups' own tokens: they stay as they are here.
    if ([...copy.known.registers.keys()].some(isGroupToken)) copy.hasGroupTokens = true;
    else this.takeUpGroupTokens(copy);
    copy.isUnsure = !this.#isHeard(copy);
  }

  /** Whether the cloud has said all that a document holds, on whatever branch. */
  #isHeard({ scope, tokens, known }: TokenCopy): boolean {
    this.#heardAnywhere ??= Map.groupBy(
      Object.values(this.#index.readFile()?.branches ?? {}).flatMap(({ ops }) => ops),
      nameOf,
    );
    const heard = Map.groupBy(this.#heardAnywhere.get(nameOf(scope)) ?? [], ({ op }) => op.path);
    return [...tokens].every(
      ([path, token]) =>
        isSameValue(known.registers.get(path)?.value, token) ||
        heard.get(path)?.some(({ op }) => isSameValue(op.value, token)),
    );
  }

  /** The document isn't among the project's any more. Should it come back, it may be an older one. */
  leave(copy: TokenCopy): void {
    if (copy.placeholders) this.#isSaved = false;
    copy.placeholders = undefined;
  }

  /** What was done to a document here. Each operation has a time of its own. */
  edit(copy: TokenCopy, edits: readonly Difference[]): void {
    if (edits.length > 0) this.#onEdits();
    const now = this.#now();
    const set = edits.flatMap(({ path, value }) => (value === null ? [] : [path]));
    const again = findMadeAgain(copy.tokens.keys(), set, copy.known);
    const steps = edits.flatMap((edit) => (again.has(edit.path) ? [{ ...edit, value: null }, edit] : [edit]));
    const ops = steps.map((edit) => {
      this.#edited = localTick(this.#edited, now);
      return { ...edit, hlc: this.#edited };
    });
    copy.edit(ops);
    if (copy.noteOrder() || ops.length > 0) this.#isSaved = false;
  }

  /** As `TokenCopy.rest`. */
  rest(copy: TokenCopy): void {
    copy.rest();
    if (copy.stamp !== ownMember(this.#takenUp, nameOf(copy.scope))?.stamp) this.#isSaved = false;
  }

  /** What the cloud has sent, all of it up to the cursor. */
  hear(ops: readonly ScopedTokenOp[], cursor: string): void {
    for (const own of Map.groupBy(ops, nameOf).values()) {
      this.of(own[0] as ScopedTokenOp).hear(own.map(({ op }) => op));
    }
    for (const { hlc } of ops.map(({ op }) => op)) {
      if (!this.#heard || compareHlc(hlc, this.#heard) > 0) this.#heard = hlc;
    }
    if (ops.length === 0 && ['', this.cursor].includes(cursor)) return;
    this.#state.cursor = cursor || this.cursor;
    this.#isSaved = false;
  }

  /** What is being put into the files from here on; an empty list once it is there. */
  noteWrites(writes: TokenWrite[]): void {
    if (writes.length + this.#writes.length > 0) this.#isSaved = false;
    this.#writes = writes;
  }

  save(): void {
    if (this.#isSaved) return;
    const isBehind = this.#heard && compareHlc(this.#heard, this.#edited) > 0;
    this.#state.hlc = isBehind ? receiveTick(this.#edited, this.#heard as Hlc, this.#now()) : this.#edited;
    this.#state.ops = this.all.flatMap(({ scope, heard }) =>
      [...heard.registers].map(([path, { value, hlc, isAdded }]) => ({
        ...scope,
        op: { path, value, hlc },
        ...(isAdded && { isAdded }),
      })),
    );
    this.#state.outbox = this.all.flatMap(({ unheard }) => unheard);
    const takenUp = this.all.flatMap(({ scope, placeholders, stamp, hasGroupTokens }) =>
      placeholders ? [[nameOf(scope), { placeholders, stamp, hasGroupTokens }] as const] : [],
    );
    // Units may have been saved meanwhile.
    const { components, platform } = this.#index.load(randomUUID);
    const notes = { tokenDocuments: Object.fromEntries(takenUp), tokenWrites: this.#writes };
    this.#index.save({ ...this.#state, components, platform }, notes);
    this.#isSaved = true;
  }

  #open({ brand, layer }: SyncScope, ops: readonly KnownTokenOp[] = []): TokenCopy {
    const registers = ops.map(({ op: { path, ...op }, isAdded = false }) => [path, { ...op, isAdded }] as const);
    const copy = new TokenCopy({ brand, layer }, new TokenCrdt(registers));
    Object.assign(copy, ownMember(this.#takenUp, nameOf(copy.scope)));
    this.#copies.set(nameOf(copy.scope), copy);
    return copy;
  }
}

const nameOf = ({ brand, layer }: SyncScope) => `${brand}/${layer}`;
