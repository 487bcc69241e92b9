/**
 * Where the sync of a project folder left off. The file knows branches and platforms; whoever syncs sees the flat state
 * of the one branch and platform that an index is made for.
 */
import { createHash, randomUUID } from 'node:crypto';
import { join, resolve } from 'node:path';
import { DEFAULT_BRANCH, TEXT_KINDS, type TextKind } from '../../common/sync/branches.ts';
import { UNQUALIFIED_PLATFORM } from '../../common/sync/components.ts';
import type { Hlc, ScopedTokenOp } from '../../common/sync/token-operations.ts';
import { filterMembers, mapMembers, ownMember } from '../../common/values/records.ts';
import { getOrCreateInstallId } from '../account/terms.ts';
import { readSettings } from '../settings/settings-store.ts';
import {
  type BranchNotes,
  type BranchSlice,
  type ComponentBases,
  type CopyNotes,
  emptySlice,
  type KnownTokenOp,
  readSyncFile,
  SCHEMA_VERSION,
  type SyncFile,
  writeSyncFile,
} from './state/sync-file.ts';
import { isFromBefore } from './tokens/unsent-tokens.ts';

export interface SyncState {
  /** This copy of the project, as the clock names it. */
  nodeId: string;
  hlc: Hlc;
  cursor: string;
  ops: KnownTokenOp[];
  outbox: ScopedTokenOp[];
  components: ComponentBases;
  /** The platform whose library the branch's history from before platforms had names holds. */
  platform?: string | undefined;
}

export interface SyncScope {
  /** The one that the files on disk belong to, when left out. */
  branch?: string | undefined;
  /** The history from before platforms had names, when left out. */
  platform?: string | undefined;
}

export function indexPath(projectRoot: string): string {
  return join(projectRoot, '.corvalen', 'sync.json');
}

/** The index of an open project. It knows where it is, so that a copied folder gets a node id of its own. */
export async function openSyncIndex(projectRoot: string): Promise<SyncIndex> {
  const installation = await getOrCreateInstallId(await readSettings());
  const home = createHash('sha256')
    .update(`${installation}\0${resolve(projectRoot)}`)
    .digest('hex');
  return new SyncIndex(indexPath(projectRoot), {}, home);
}

/** Reads the file at every call and changes it without a pause, so that any number of these may be in use. */
export class SyncIndex {
  readonly filePath: string;
  readonly platform: string;
  readonly #branch: string | undefined;
  readonly #home: string | undefined;

  constructor(filePath: string, { branch, platform = UNQUALIFIED_PLATFORM }: SyncScope = {}, home?: string) {
    this.filePath = filePath;
    this.platform = platform;
    this.#branch = branch;
    this.#home = home;
  }

  get branch(): string {
    return this.#branch ?? this.currentBranch();
  }

  /** The same file for another branch or platform. What is left out stays as it is here. */
  scopedTo(scope: SyncScope): SyncIndex {
    return new SyncIndex(this.filePath, { branch: this.#branch, platform: this.platform, ...scope }, this.#home);
  }

  /** There has to be a file in which can be noted which project answers, and what is under way. */
  ensureFile(): SyncFile {
    if (!this.readFile()) this.save({});
    return this.readFile() as SyncFile;
  }

  /** Without a file that can be used, a state from which everything is pulled. Never fails. */
  load(newNodeId: () => string = randomUUID): SyncState {
    return this.loadWithNotes(newNodeId).state;
  }

  /** As `load`, with what is noted on the branch. */
  loadWithNotes(newNodeId: () => string = randomUUID): { state: SyncState; notes: BranchNotes } {
    const file = this.readFile();
    if (!file) return { state: emptyState(newNodeId()), notes: {} };
    return { state: this.#stateIn(file, newNodeId), notes: ownMember(file.notes, this.branch) ?? {} };
  }

  /**
   * Keeps what else the file holds as it is by now: other branches, and the bases of other platforms. What is noted
   * with the state is there exactly when the state is.
   */
  save(change: Partial<SyncState>, noted?: BranchNotes): void {
    const { nodeId, hlc, cursor, ops, outbox, components, platform } = { ...this.load(), ...change };
    const { branch } = this;
    const known = this.readFile() ?? { branch, branches: {} };
    const file: SyncFile = { ...known, schemaVersion: SCHEMA_VERSION, nodeId, hlc };
    const before = this.slice(file);
    const slice: BranchSlice = {
      ...before,
      cursor,
      ops,
      outbox,
      renderings: { ...before.renderings, [this.platform]: components },
      platform: this.platform === UNQUALIFIED_PLATFORM ? platform : before.platform,
    };
    const notes = noted && { ...file.notes, [branch]: { ...ownMember(file.notes, branch), ...noted } };
    this.writeFile({ ...this.#withSlice(file, slice), home: this.#home ?? file.home, ...(notes && { notes }) });
  }

  /** That the files on disk belong to. */
  currentBranch(): string {
    return this.readFile()?.branch ?? DEFAULT_BRANCH;
  }

  /**
   * From here on the files are about to become the branch's, which stays noted until it is over. Of a branch that the cloud
   * doesn't have any more, nothing counts as agreed on.
   */
  beginCheckout(name: string, { isFormerGone = false } = {}): void {
    const file = this.readFile();
    // Whoever has fetched a branch has saved one.
    if (!file) throw new Error('Cannot switch branches before the first sync has initialised the project.');
    const isGone = (branch: string) => isFormerGone && branch === file.branch;
    // One that was never here before starts from nothing.
    const branches = { [name]: emptySlice(), ...filterMembers(file.branches, (_, branch) => !isGone(branch)) };
    const notes = filterMembers(file.notes ?? {}, (_, branch) => !isGone(branch));
    this.writeFile({ ...file, branch: name, branches, notes, copy: { ...file.copy, checkout: name } });
  }

  /**
   * Moves to a branch that was just cut from "main", with the files as they are. What this copy has of `base`, and the
   * new branch hasn't, counts as changed here.
   */
  forkBranch(name: string, base: string): void {
    const file = this.readFile();
    if (!file) throw new Error('Cannot fork a branch before the first sync has initialised the project.');
    const own = ownMember(file.branches, base) ?? emptySlice();
    const main = ownMember(file.branches, DEFAULT_BRANCH) ?? emptySlice();
    const { units, ...noted } = ownMember(file.notes, base) ?? {};
    const isFromMain = base === DEFAULT_BRANCH;
    const start = isFromMain ? own : { ...main, cursor: '', ops: [], outbox: [...own.ops.map(asSent), ...own.outbox] };
    const versions = TEXT_KINDS.map((kind) => [`${kind}Version`, file[`${kind}Version`]] as const);
    const branches = {
      ...file.branches,
      // Nor must these be sent from the base as well, once that takes changes again.
      [base]: { ...own, cursor: '', ops: [], outbox: own.outbox.filter(isFromBefore) },
      [name]: { ...start, ...Object.fromEntries(versions) },
    };
    const notes = {
      ...file.notes,
      [base]: { ...noted, tokenDocuments: {}, tokenWrites: undefined },
      [name]: { ...noted, standing: 'own' as const, ...(isFromMain && units && { units }) },
    };
    // What is now different was not brought by git. Nor is a spec of the base one that "main" is known to have.
    const unknown = { gitHead: undefined, ...(!isFromMain && { takenSpecs: undefined }) };
    this.writeFile({ ...file, branch: name, branches, notes, copy: { ...file.copy, ...unknown } as CopyNotes });
  }

  /** What was changed on the branch and not sent never will be. */
  forgetUnsent(): void {
    const file = this.readFile();
    if (file) this.writeFile(this.#withSlice(file, { ...this.slice(file), outbox: [] }));
  }

  /** The history from before platforms had names becomes this platform's, on every branch. */
  adoptPlatform(name: string): void {
    if (name === UNQUALIFIED_PLATFORM) return;
    this.#changePlatforms(({ [UNQUALIFIED_PLATFORM]: own, ...named }) => (own ? { [name]: own, ...named } : named));
  }

  /** Forgets a platform's library on every branch. */
  dropRendering(name: string): void {
    this.#changePlatforms(({ [name]: _, ...others }) => others);
  }

  /** Replaces what was agreed on for all platforms' units on the branch. */
  replaceBases(renderings: BranchSlice['renderings']): void {
    const file = this.readFile();
    if (file) this.writeFile(this.#withSlice(file, { ...this.slice(file), renderings }));
  }

  /** Answers whether the state was another project's. It is then as if no branch had ever been synced. */
  adoptProject(projectId: string): boolean {
    const file = this.readFile();
    if (!file || file.projectId === projectId) return false;
    const isAnother = file.projectId !== undefined;
    this.writeFile({ ...file, projectId, ...(isAnother && { branches: {}, notes: {} }) });
    return isAnother;
  }

  /** The version of a text that was last agreed on. A branch that has none of its own agrees with "main". */
  textVersion(kind: TextKind): number {
    const file = this.readFile();
    if (!file) return 0;
    const member = `${kind}Version` as const;
    const own = this.branch === DEFAULT_BRANCH ? undefined : this.slice(file)[member];
    return own ?? file[member] ?? 0;
  }

  /** Creates no file, which would take a node id with it. */
  setTextVersion(kind: TextKind, version: number): void {
    const file = this.readFile();
    if (!file) return;
    const versions = { [`${kind}Version`]: version };
    const isDefault = this.branch === DEFAULT_BRANCH;
    this.writeFile(isDefault ? { ...file, ...versions } : this.#withSlice(file, { ...this.slice(file), ...versions }));
  }

  /** What the file has of the branch. */
  slice(file = this.readFile()): BranchSlice {
    return ownMember(file?.branches, this.branch) ?? emptySlice();
  }

  readFile(): SyncFile | undefined {
    return readSyncFile(this.filePath);
  }

  writeFile(file: SyncFile): void {
    writeSyncFile(this.filePath, file);
  }

  #stateIn(file: SyncFile, newNodeId: () => string): SyncState {
    // Two copies with one id would each take the other's edits for their own.
    const isCopied = file.home !== undefined && this.#home !== undefined && file.home !== this.#home;
    const nodeId = isCopied ? newNodeId() : file.nodeId;
    const hlc = { ...emptyState(nodeId).hlc, ...file.hlc, ...(isCopied && { node: nodeId }) };
    const { cursor, ops, outbox, platform, renderings } = this.slice(file);
    const components = ownMember(renderings, this.platform) ?? {};
    return { nodeId, hlc, cursor, ops, outbox, components, platform };
  }

  #withSlice(file: SyncFile, slice: BranchSlice): SyncFile {
    return { ...file, branches: { ...file.branches, [this.branch]: slice } };
  }

  #changePlatforms(change: <Units>(byPlatform: Record<string, Units>) => Record<string, Units>): void {
    const file = this.readFile();
    if (!file) return;
    const branches = mapMembers(file.branches, (slice) => {
      const renderings = change(slice.renderings);
      const isAdopted = UNQUALIFIED_PLATFORM in slice.renderings && !(UNQUALIFIED_PLATFORM in renderings);
      return { ...slice, renderings, ...(isAdopted && { platform: undefined }) };
    });
    const notes = mapMembers(file.notes ?? {}, (note) => ({ ...note, units: change(note.units ?? {}) }));
    this.writeFile({ ...file, branches, notes });
  }
}

export function emptyState(nodeId: string): SyncState {
  const hlc = { millis: 0, counter: 0, node: nodeId };
  return { nodeId, cursor: '', hlc, ops: [], outbox: [], components: {} };
}

/** The cloud stores what it knows already only once. */
const asSent = ({ brand, layer, op }: KnownTokenOp): ScopedTokenOp => ({ brand, layer, op });
