import { stat } from 'node:fs/promises';
import { encodeHlc, initialHlc, isInitial } from '../../../common/sync/clock.ts';
import type { ScopedTokenOp, TokenOp } from '../../../common/sync/token-operations.ts';
import {
  getByDotPath,
  isGroupToken,
  parentPaths,
  type TokenDocument,
  type TokenLeaf,
} from '../../../common/tokens/token-tree.ts';
import { isSameValue } from '../../../common/values/records.ts';
import { passOver } from '../../files/expected-failure.ts';
import { isSettled, stampOf } from '../../files/file-stamp.ts';
import { isLeftEmpty } from '../../files/left-empty.ts';
import type { SyncScope } from '../../layout/sync-documents.ts';
import { readTokenDocument } from '../../tokens/read-document.ts';
import { inOrder } from '../../tokens/token-order.ts';
import type { TokenWrite } from '../state/sync-file.ts';
import { type Difference, emptyGroups, findChanges, findEdits, sharedTokens } from './document-changes.ts';
import { decidedOrder } from './document-order.ts';
import type { TokenCrdt } from './token-register.ts';
import type { TokenPlace } from './token-scopes.ts';

/** One token document, as the cloud knows it and as it stands here. */
export class SharedDocument {
  readonly scope: SyncScope;
  /** What the cloud has sent. */
  readonly heard: TokenCrdt;
  /** Null where it takes no part. */
  place: TokenPlace | null = null;
  /** The document's brand is one of the project's. */
  isListed = false;
  /** The groups that held nothing when the document was taken up. Undefined before that. */
  placeholders: string[] | undefined;
  /** Also the tokens that groups have of their own were taken up, which text studios pass over. */
  hasGroupTokens = false;
  /** The stamp of the file in which all stood as it is known. While it is the same one, there is nothing to read. */
  stamp: string | undefined;
  /** Null without a file, and before it was read. */
  document: TokenDocument | null = null;
  isRead = false;
  /** A power cut has emptied the file. Nobody has taken the tokens away. */
  isLost = false;
  /** A teammate has changed it in this pass. */
  isNews = false;
  /** It may hold tokens that no edit accounts for, and that the cloud has otherwise. */
  isUnsure = false;
  /** What was changed here and hasn't come back from the cloud, the oldest first. */
  #unheard: TokenOp[] = [];
  #known: TokenCrdt | undefined;
  #look: Look = { stamp: undefined, isFresh: false };
  #tokens = new Map<string, TokenLeaf>();
  /** What was being written when a pass broke off, and what stood there. */
  readonly #unfinished = new Map<string, Pick<TokenWrite, 'from' | 'to'>>();
  /** Tokens that were taken away here and made again, so that they may have left their places. */
  readonly #strays = new Set<string>();
  /** The groups that had no tokens for a moment, as the cloud has heard. */
  readonly #emptied = new Set<string>();

  constructor(scope: SyncScope, heard: TokenCrdt) {
    this.scope = scope;
    this.heard = heard;
  }

  get unheard(): ScopedTokenOp[] {
    return this.#unheard.map((op) => ({ ...this.scope, op }));
  }

  /** What this copy is to hold. */
  get known(): TokenCrdt {
    this.#known ??= this.heard.with(this.#unheard);
    return this.#known;
  }

  /** The tokens of the file. */
  get tokens(): ReadonlyMap<string, TokenLeaf> {
    return this.#tokens;
  }

  /** Whether the file is the one that a pass has left in step. */
  async isUntouched(): Promise<boolean> {
    const isAtRest =
      this.placeholders !== undefined && this.hasGroupTokens && this.#unfinished.size + this.#emptied.size === 0;
    return isAtRest && this.stamp !== undefined && this.stamp === (await lookAt(this.place)).stamp;
  }

  async read(): Promise<void> {
    // Before the text: one that is saved in between is read again.
    this.#look = await lookAt(this.place);
    this.stamp = undefined;
    const { place, scope } = this;
    this.isLost = place !== null && this.placeholders !== undefined && isLeftEmpty(place.path);
    const isThere = place !== null && !this.isLost;
    this.document = isThere ? await readTokenDocument(place.path, `Token layer "${scope.layer}"`) : null;
    this.#tokens = sharedTokens(this.document ?? {});
    this.isRead = true;
  }

  /** The file holds, as it was read, what is known of the document, and nothing else. */
  rest(): void {
    this.stamp = this.#look.stamp;
  }

  /** Reads the file once more, and answers what was changed in it meanwhile. */
  async readAgain(): Promise<Difference[]> {
    const [before, tokens] = [this.document, this.#tokens];
    await this.read();
    return before && this.document ? findEdits(this.document, tokens, this.#tokens) : [];
  }

  /** What was changed here since the last pass. */
  edits(): Difference[] {
    // A mode's document goes with its last token, a layer's own doesn't.
    if (this.document === null && (this.isLost || !this.place?.place.mode)) return [];
    return findEdits(this.document ?? {}, this.known.live(), this.#tokens).filter(({ path, value }) => {
      const isKnown = value !== null && this.known.registers.has(path);
      if (!this.hasGroupTokens && isGroupToken(path) && !isKnown) return false;
      const write = this.#unfinished.get(path);
      return !write || ![write.from, write.to].some((state) => isSameValue(state, value));
    });
  }

  /**
   * From now on what changes here is an edit. What the document holds until then may be older than the cloud's: it only
   * adds what the cloud doesn't know.
   */
  takeUp(node: string): void {
    this.#takeUpUnknown(node);
    this.placeholders = emptyGroups(this.document ?? {});
    this.hasGroupTokens = true;
    this.isUnsure = true;
  }

  /** As `takeUp`, of the tokens that groups have of their own. */
  takeUpGroupTokens(node: string, isMeant = (_: string) => true): void {
    this.#takeUpUnknown(node, (path) => isGroupToken(path) && isMeant(path));
    this.hasGroupTokens = true;
  }

  #takeUpUnknown(node: string, isMeant = (_: string) => true): void {
    const { registers } = this.known;
    const unknown = [...this.#tokens].filter(([path]) => isMeant(path) && !registers.has(path));
    this.edit(unknown.map(([path, value]) => ({ path, value, hlc: initialHlc(node) })));
  }

  edit(ops: readonly TokenOp[]): void {
    this.#unheard = [...this.#unheard, ...ops];
    for (const { path, value } of ops) if (value === null) this.#strays.add(path);
    // A pass that took the document up and didn't reach the cloud leaves the same behind.
    this.isUnsure ||= ops.some(({ hlc }) => isInitial(hlc));
    this.#known = undefined;
  }

  hear(ops: readonly TokenOp[]): void {
    const own = new Set(this.#unheard.map(nameOf));
    const come = new Set(ops.map(nameOf));
    const tokens = this.heard.countByGroup();
    for (const op of ops) {
      const had = this.heard.isLive(op.path);
      if (!this.heard.applyOp(op)) continue;
      this.isNews ||= !own.has(nameOf(op));
      const more = Number(this.heard.isLive(op.path)) - Number(had);
      for (const group of parentPaths(op.path)) {
        tokens.set(group, (tokens.get(group) ?? 0) + more);
        if (more < 0 && tokens.get(group) === 0) this.#emptied.add(group);
      }
    }
    // Nobody can tell whether the words of a document from elsewhere are older than that.
    if (this.isUnsure) for (const group of this.#emptied) if (tokens.get(group)) this.#emptied.delete(group);
    this.#unheard = this.#unheard.filter(
      (op) => !come.has(nameOf(op)) && !(isInitial(op.hlc) && this.heard.registers.has(op.path)),
    );
    this.noteOrder();
    this.#known = undefined;
  }

  /** Remembers how the tokens stand in the file, and answers whether that is otherwise than before. */
  noteOrder(): boolean {
    const settled = [...this.#tokens.keys()].filter((path) => !this.#strays.has(path));
    const isNew = this.document !== null && this.heard.arrange(settled);
    if (isNew) this.#known = undefined;
    return isNew;
  }

  /** An operation that the cloud will not have, ever. It is sent again until there is a later one of the same token. */
  giveUpIfOutdated(op: TokenOp): void {
    const isOutdated = this.#unheard.findLast(({ path }) => path === op.path) !== op;
    if (isOutdated) this.#unheard = this.#unheard.filter((other) => other !== op);
  }

  /** A change that a pass broke off at. */
  resume(path: string, write: Pick<TokenWrite, 'from' | 'to'>): void {
    const [, group] = /^(.+)\.\$[^.]*$/.exec(path) ?? [];
    if (group !== undefined && !isGroupToken(path)) {
      this.#emptied.add(group);
      return;
    }
    this.#unfinished.set(path, write);
    this.#strays.add(path);
  }

  /** What the file lacks to hold what is known. */
  changes(): Difference[] {
    const paths = [...this.known.registers.keys()];
    const mayStay = (group: string) =>
      (this.#look.isFresh || this.placeholders?.includes(group)) && !paths.some((path) => path.startsWith(`${group}.`));
    return findChanges(this.document ?? {}, this.known, { emptied: this.#emptied, mayStay });
  }

  /** Whether anything that the file holds gives way. */
  replaces(): boolean {
    return this.changes().some(({ path }) => getByDotPath(this.document ?? {}, path) !== undefined);
  }

  /** As `changes`, with what stands there. */
  writes(): TokenWrite[] {
    return this.changes().map(({ path, value }) => ({
      ...this.scope,
      path,
      from: this.#tokens.get(path) ?? null,
      to: value,
    }));
  }

  order(): string[] {
    return decidedOrder(this.document ?? {}, this.known, this.#strays);
  }

  isInOrder(): boolean {
    const document = this.document ?? {};
    const order = this.order();
    return order.length === 0 || JSON.stringify(inOrder(document, order)) === JSON.stringify(document);
  }
}

const nameOf = ({ path, hlc }: TokenOp) => `${encodeHlc(hlc)} ${path}`;

interface Look {
  /** Undefined while the file may change without showing it. */
  stamp: string | undefined;
  /** Somebody may be at work on the file, and about to fill a group that is empty now. */
  isFresh: boolean;
}

const FRESH_MS = 60_000;

async function lookAt(place: TokenPlace | null): Promise<Look> {
  const stats = place && (await stat(place.path).catch(passOver('ENOENT', 'ENOTDIR')));
  if (!stats) return { stamp: '', isFresh: false };
  const now = Date.now();
  const isFresh = now - stats.mtimeMs < FRESH_MS;
  return { stamp: isSettled(stats, now) && !isFresh ? stampOf(stats) : undefined, isFresh };
}
