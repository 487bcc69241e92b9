/** The token documents of one branch, as they are kept between two passes. */
import { compareHlc, isInitial, localTick, receiveTick } from '../../../common/sync/clock.ts';
import { canBeHeld, canTravel, type Hlc, type ScopedTokenOp } from '../../../common/sync/token-operations.ts';
import { isGroupToken } from '../../../common/tokens/token-tree.ts';
import { isSameValue, ownMember } from '../../../common/values/records.ts';
import type { SyncScope } from '../../layout/sync-documents.ts';
import type { LocalCopy } from '../copy.ts';
import type { BranchNotes, KnownTokenOp, TokenWrite } from '../state/sync-file.ts';
import { type Difference, emptyGroups } from './document-changes.ts';
import { findMadeAgain } from './document-order.ts';
import { SharedDocument } from './shared-document.ts';
import { TokenCrdt } from './token-register.ts';
import type { TokenPlace } from './token-scopes.ts';

export class SharedDocuments {
  readonly #copy: LocalCopy;
  readonly #nodeId: string;
  readonly #takenUp: NonNullable<BranchNotes['tokenDocuments']>;
  readonly #documents = new Map<string, SharedDocument>();
  /** Edits that are found late go by what their maker knew, not by what was heard meanwhile. */
  #edited: Hlc;
  /** Up to where the cloud was heard. */
  #cursor: string;
  #heard: Hlc | undefined;
  #isSaved = true;
  #heardAnywhere: Map<string, KnownTokenOp[]> | undefined;
  #writes: TokenWrite[];

  constructor(copy: LocalCopy) {
    this.#copy = copy;
    const { state, notes } = copy.index.loadWithNotes();
    // Text studios keep whatever comes.
    const isSound = ({ op }: ScopedTokenOp) => canBeHeld(op);
    this.#nodeId = state.nodeId;
    this.#edited = state.hlc;
    this.#cursor = state.cursor;
    const { tokenDocuments } = notes;
    const tokenWrites = (notes.tokenWrites ?? []).filter(({ path }) => canTravel(path));
    const known = Map.groupBy(state.ops.filter(isSound), nameOf);
    // A state from before this was noted has taken up every document that it knows.
    this.#takenUp = tokenDocuments ?? Object.fromEntries([...known.keys()].map((name) => [name, { placeholders: [] }]));
    for (const ops of known.values()) this.#open(ops[0] as KnownTokenOp, ops);
    for (const own of Map.groupBy(state.outbox.filter(isSound), nameOf).values()) {
      this.of(own[0] as ScopedTokenOp).edit(own.map(({ op }) => op));
    }
    for (const { path, from, to, ...scope } of tokenWrites) this.of(scope).resume(path, { from, to });
    this.#writes = tokenWrites;
  }

  get cursor(): string {
    return this.#cursor;
  }

  get all(): SharedDocument[] {
    return [...this.#documents.values()];
  }

  of(scope: SyncScope): SharedDocument {
    return this.#documents.get(nameOf(scope)) ?? this.#open(scope);
  }

  takeUp(shared: SharedDocument): void {
    shared.takeUp(this.#nodeId);
    this.#isSaved = false;
  }

  takeUpGroupTokens(shared: SharedDocument, isMeant?: (path: string) => boolean): void {
    shared.takeUpGroupTokens(this.#nodeId, isMeant);
    this.#isSaved = false;
  }

  /** Reads a document of the project that holds another branch's tokens. Nothing in it is an edit. */
  async replace(place: TokenPlace): Promise<void> {
    const shared = this.of(place);
    shared.isListed = true;
    shared.place = place;
    await shared.read();
    shared.placeholders ??= emptyGroups(shared.document ?? {});
    // A branch of text studios says nothing of groups' own tokens: they stay as they are here, but for those of another.
    if ([...shared.known.registers.keys()].some(isGroupToken)) shared.hasGroupTokens = true;
    else this.takeUpGroupTokens(shared, (path) => !this.#isAdded(shared, path));
    shared.isUnsure = !this.#isHeard(shared);
  }

  /** Whether the cloud has said all that a document holds, on whatever branch. */
  #isHeard({ scope, tokens, known }: SharedDocument): boolean {
    const heard = Map.groupBy(this.#heardOf(scope), ({ op }) => op.path);
    return [...tokens].every(
      ([path, token]) =>
        isSameValue(known.registers.get(path)?.value, token) ||
        heard.get(path)?.some(({ op }) => isSameValue(op.value, token)),
    );
  }

  /** The document is only now about to come here: whatever else it holds from then on is an edit. */
  expect(shared: SharedDocument): void {
    shared.placeholders = emptyGroups(shared.document ?? {});
    shared.hasGroupTokens = true;
    this.#isSaved = false;
  }

  /** Whether a token was made on some branch after the document was shared, and no branch has had it from before. */
  #isAdded({ scope }: SharedDocument, path: string): boolean {
    const heard = this.#heardOf(scope).filter(({ op }) => op.path === path);
    return heard.length > 0 && heard.every(({ op, isAdded }) => isAdded && !isInitial(op.hlc));
  }

  /** On whatever branch. */
  #heardOf(scope: SyncScope): KnownTokenOp[] {
    this.#heardAnywhere ??= Map.groupBy(
      Object.values(this.#copy.index.readFile()?.branches ?? {}).flatMap(({ ops }) => ops),
      nameOf,
    );
    return this.#heardAnywhere.get(nameOf(scope)) ?? [];
  }

  /** The document isn't among the project's any more. Should it come back, it may be an older one. */
  leave(shared: SharedDocument): void {
    if (shared.placeholders) this.#isSaved = false;
    shared.placeholders = undefined;
  }

  /** What was done to a document here. Each operation has a time of its own. */
  edit(shared: SharedDocument, edits: readonly Difference[]): void {
    // An editor builds nothing, and no later pass sees what it has changed, though this one may not reach the cloud.
    if (edits.length > 0) this.#copy.stylesheets.areOld = true;
    const now = this.#copy.now();
    const set = edits.flatMap(({ path, value }) => (value === null ? [] : [path]));
    const again = findMadeAgain(shared.tokens.keys(), set, shared.known);
    const steps = edits.flatMap((edit) => (again.has(edit.path) ? [{ ...edit, value: null }, edit] : [edit]));
    const ops = steps.map((edit) => {
      this.#edited = localTick(this.#edited, now);
      return { ...edit, hlc: this.#edited };
    });
    shared.edit(ops);
    if (shared.noteOrder() || ops.length > 0) this.#isSaved = false;
  }

  /** As `SharedDocument.rest`. */
  rest(shared: SharedDocument): void {
    shared.rest();
    if (shared.stamp !== ownMember(this.#takenUp, nameOf(shared.scope))?.stamp) this.#isSaved = false;
  }

  /** What the cloud has sent, all of it up to the cursor. */
  hear(ops: readonly ScopedTokenOp[], cursor: string): void {
    for (const own of Map.groupBy(ops, nameOf).values()) {
      this.of(own[0] as ScopedTokenOp).hear(own.map(({ op }) => op));
    }
    for (const { hlc } of ops.map(({ op }) => op)) {
      if (!this.#heard || compareHlc(hlc, this.#heard) > 0) this.#heard = hlc;
    }
    if (ops.length === 0 && ['', this.#cursor].includes(cursor)) return;
    this.#cursor = cursor || this.#cursor;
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
    const hlc = isBehind ? receiveTick(this.#edited, this.#heard as Hlc, this.#copy.now()) : this.#edited;
    const ops = this.all.flatMap(({ scope, heard }) =>
      [...heard.registers].map(([path, { value, hlc, isAdded }]) => ({
        ...scope,
        op: { path, value, hlc },
        ...(isAdded && { isAdded }),
      })),
    );
    const outbox = this.all.flatMap(({ unheard }) => unheard);
    const takenUp = this.all.flatMap(({ scope, placeholders, stamp, hasGroupTokens }) =>
      placeholders ? [[nameOf(scope), { placeholders, stamp, hasGroupTokens }] as const] : [],
    );
    const notes = { tokenDocuments: Object.fromEntries(takenUp), tokenWrites: this.#writes };
    this.#copy.index.save({ nodeId: this.#nodeId, hlc, cursor: this.#cursor, ops, outbox }, notes);
    this.#isSaved = true;
  }

  #open({ brand, layer }: SyncScope, ops: readonly KnownTokenOp[] = []): SharedDocument {
    const registers = ops.map(({ op: { path, ...op }, isAdded = false }) => [path, { ...op, isAdded }] as const);
    const shared = new SharedDocument({ brand, layer }, new TokenCrdt(registers));
    Object.assign(shared, ownMember(this.#takenUp, nameOf(shared.scope)));
    this.#documents.set(nameOf(shared.scope), shared);
    return shared;
  }
}

const nameOf = ({ brand, layer }: SyncScope) => `${brand}/${layer}`;
