import { encodeHlc, initialHlc, isInitial } from '../../../common/sync/clock.ts';
import type { ScopedTokenOp, TokenOp } from '../../../common/sync/token-operations.ts';
import { flattenTokens, parentPaths, type TokenDocument } from '../../../common/tokens/token-tree.ts';
import { isSameValue } from '../../../common/values/records.ts';
import type { SyncScope } from '../../layout/sync-documents.ts';
import { readTokenDocument } from '../../tokens/read-document.ts';
import { inOrder } from '../../tokens/token-order.ts';
import type { TokenWrite } from '../state/sync-file.ts';
import { type Difference, emptyGroups, findChanges, findEdits, sharedTokens } from './document-changes.ts';
import type { TokenCrdt } from './token-register.ts';
import type { TokenPlace } from './token-scopes.ts';

/** One token document, as the cloud knows it and as it stands here. */
export class TokenCopy {
  readonly scope: SyncScope;
  /** What the cloud has sent. */
  readonly heard: TokenCrdt;
  /** What was changed here and hasn't come back from the cloud, the oldest first. */
  unheard: TokenOp[] = [];
  /** Null where it takes no part. */
  place: TokenPlace | null = null;
  /** As last read; null without a file. */
  document: TokenDocument | null = null;
  /** The groups that held nothing when the document was taken up. Undefined before that. */
  placeholders: string[] | undefined;
  /** What was being written when a pass broke off, and what stood there. */
  readonly unfinished = new Map<string, Pick<TokenWrite, 'from' | 'to'>>();
  /** The groups that a pass found without tokens, if only for a moment. */
  readonly emptied = new Set<string>();
  /** Its brand is one of the project's. */
  isListed = false;
  /** A teammate has changed it in this pass. */
  isNews = false;
  /** It may hold tokens that no edit accounts for, and that the cloud has otherwise. */
  isUnsure = false;

  constructor(scope: SyncScope, heard: TokenCrdt) {
    this.scope = scope;
    this.heard = heard;
  }

  /** What this copy is to hold. */
  known(): TokenCrdt {
    return this.heard.with(this.unheard);
  }

  /**
   * From now on what changes here is an edit. What it holds until then may be older than the cloud's: it only adds what the
   * cloud doesn't know.
   */
  takeUp(node: string): void {
    const document = this.document ?? {};
    const { registers } = this.known();
    const unknown = [...sharedTokens(document)].filter(([path]) => !registers.has(path));
    this.unheard.push(...unknown.map(([path, value]) => ({ path, value, hlc: initialHlc(node) })));
    this.placeholders = emptyGroups(document);
    this.isUnsure = true;
  }

  /** A change that a pass broke off at. */
  resume(path: string, write: Pick<TokenWrite, 'from' | 'to'>): void {
    const [, group] = /^(.+)\.\$[^.]*$/.exec(path) ?? [];
    if (group === undefined) this.unfinished.set(path, write);
    else this.emptied.add(group);
  }

  /** What was changed here since the last pass. */
  edits(): Difference[] {
    // A mode's document goes with its last token, a layer's own doesn't.
    if (this.document === null && !this.place?.place.mode) return [];
    return findEdits(this.document ?? {}, this.known().live()).filter(({ path, value }) => {
      const write = this.unfinished.get(path);
      return !write || ![write.from, write.to].some((state) => isSameValue(state, value));
    });
  }

  /** Reads the file again, and answers what was changed in it meanwhile. */
  async readAgain(): Promise<Difference[]> {
    const before = this.document;
    await this.read();
    return before && this.document ? findEdits(this.document, sharedTokens(before)) : [];
  }

  async read(): Promise<void> {
    this.document = this.place && (await readTokenDocument(this.place.path, `Token layer "${this.scope.layer}"`));
  }

  hear(ops: readonly TokenOp[]): void {
    const own = new Set(this.unheard.map(nameOf));
    const come = new Set(ops.map(nameOf));
    const tokens = this.heard.countByGroup();
    for (const op of ops) {
      const had = this.heard.isLive(op.path);
      if (!this.heard.applyOp(op)) continue;
      this.isNews ||= !own.has(nameOf(op));
      const more = Number(this.heard.isLive(op.path)) - Number(had);
      for (const group of parentPaths(op.path)) {
        tokens.set(group, (tokens.get(group) ?? 0) + more);
        if (more < 0 && tokens.get(group) === 0) this.emptied.add(group);
      }
    }
    // Nobody can tell which words of a document from elsewhere are older than that.
    if (this.isUnsure) this.emptied.clear();
    this.unheard = this.unheard.filter(
      (op) => !come.has(nameOf(op)) && !(isInitial(op.hlc) && this.heard.registers.has(op.path)),
    );
    this.noteOrder();
  }

  /** Remembers how the tokens stand in the file, and answers whether that is otherwise than before. */
  noteOrder(): boolean {
    return this.document !== null && this.heard.arrange([...sharedTokens(this.document).keys()]);
  }

  /** An operation that the cloud will not have, ever. It is sent again until there is a later one of the same token. */
  giveUpIfOutdated(op: TokenOp): void {
    const isOutdated = this.unheard.findLast(({ path }) => path === op.path) !== op;
    if (isOutdated) this.unheard = this.unheard.filter((other) => other !== op);
  }

  /** What the file lacks to hold what is known. */
  changes(): Difference[] {
    const { placeholders = [], emptied } = this;
    return findChanges(this.document ?? {}, this.known(), { placeholders, emptied });
  }

  /**
   * The tokens whose places are decided here: those that were added stand as the cloud heard of them. One that was there
   * from the first, and comes back, finds its place among all others.
   */
  order(): string[] {
    const known = this.known();
    const live = [...known.live().keys()];
    const isAdded = (path: string) => known.registers.get(path)?.isAdded === true;
    const added = live.filter(isAdded);
    const document = this.document ?? {};
    const present = sharedTokens(document);
    const back = new Map<string, string[]>();
    let waiting: string[] = [];
    for (const path of live.filter((path) => !isAdded(path))) {
      if (present.has(path)) {
        back.set(path, waiting);
        waiting = [];
      } else waiting.push(path);
    }
    if (waiting.length === 0 && [...back.values()].every((before) => before.length === 0)) return added;
    const others = flattenTokens(document).map(({ path }) => path);
    return [
      ...others.filter((path) => !isAdded(path)).flatMap((path) => [...(back.get(path) ?? []), path]),
      ...waiting,
      ...added,
    ];
  }

  isInOrder(): boolean {
    const document = this.document ?? {};
    return JSON.stringify(inOrder(document, this.order())) === JSON.stringify(document);
  }

  scoped(op: TokenOp): ScopedTokenOp {
    return { ...this.scope, op };
  }
}

const nameOf = ({ path, hlc }: TokenOp) => `${encodeHlc(hlc)} ${path}`;
