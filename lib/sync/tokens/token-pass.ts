/**
 * Brings the token documents of a branch in step with the cloud, token by token. What was changed here is kept with its
 * time before anything is asked of the network, and what was heard before it is written: no crash and no cut network
 * makes an edit newer than it is, or takes a teammate's for one that was made here.
 */
import { isInitial } from '../../../common/sync/clock.ts';
import type { ScopedTokenOp, TokenSyncResult } from '../../../common/sync/token-operations.ts';
import { isPushRefusal } from '../../cloud/project-requests.ts';
import { type PulledTokenOps, pullTokenOps } from '../../cloud/token-operations.ts';
import { requireReadableConfig } from '../../layout/corvalen-config.ts';
import { type SyncScope, syncLayerIds } from '../../layout/sync-documents.ts';
import type { Copy } from '../copy.ts';
import { requireOwnFiles } from '../restored-files.ts';
import { pushTokens } from './push-tokens.ts';
import type { SharedDocument } from './shared-document.ts';
import { SharedDocuments } from './shared-documents.ts';
import { findTokenPlaces, type TokenPlaces } from './token-scopes.ts';
import { unsentChanges } from './unsent-tokens.ts';
import { writeDocuments } from './write-documents.ts';

export interface TokenPassEnd extends TokenSyncResult {
  /** Why not everything that was changed here is in the cloud. It is kept and sent again. */
  unsent: Error | null;
}

export async function runTokenSync(copy: Copy): Promise<TokenPassEnd> {
  const { projectRoot } = copy;
  requireReadableConfig(projectRoot);
  const places = await findTokenPlaces(projectRoot);
  const documents = new SharedDocuments(copy);
  const mayChange = () => requireOwnFiles(copy);
  await takeUpEdits(documents, places, mayChange);
  documents.save();

  const heard: ScopedTokenOp[] = [];
  const listen = async () => {
    for (const op of await hear(documents, copy)) heard.push(op);
  };
  const outgoing = () => documents.all.flatMap(({ place, unheard }) => (place ? unheard : []));
  // The cloud knows most of what a new copy holds, which then needs no sending.
  const isNew = outgoing().some(({ op }) => isInitial(op.hlc));
  if (isNew) await listen();
  const sent = outgoing();
  const { stored, unsent } = await send(documents, copy, sent);
  if (!isNew || sent.length > 0) await listen();

  const written = await writeDocuments(documents, places, copy, mayChange);
  documents.save();
  return { pushed: stored, pulled: heard.length, written, unrepresentable: undeclared(heard, places), unsent };
}

/**
 * What the tokens of a branch are to be. What it answers puts that into the files, whatever they hold, and sends
 * nothing: the files are another branch's until then.
 */
export async function fetchTokens(copy: Copy): Promise<() => Promise<SyncScope[]>> {
  const documents = new SharedDocuments(copy);
  const { ops, cursor } = await pull(documents, copy);
  documents.hear(ops, cursor);
  return async () => {
    const places = await findTokenPlaces(copy.projectRoot);
    for (const place of places.listed) await documents.replace(place);
    const written = await writeDocuments(documents, places, copy);
    documents.save();
    return written;
  };
}

async function takeUpEdits(
  documents: SharedDocuments,
  { listed, find }: TokenPlaces,
  mayChange: () => Promise<void>,
): Promise<void> {
  for (const place of listed) documents.of(place).isListed = true;
  const touched: SharedDocument[] = [];
  for (const shared of documents.all) {
    shared.place = await find(shared.scope);
    if (!shared.isListed) documents.leave(shared);
    else if (!(await shared.isUntouched())) touched.push(shared);
  }
  for (const shared of touched) await shared.read();
  // An edit that is taken up is kept, and sent sooner or later.
  if (touched.some((shared) => !shared.placeholders || shared.edits().length > 0)) await mayChange();
  for (const shared of touched) takeUp(documents, shared);
}

function takeUp(documents: SharedDocuments, shared: SharedDocument): void {
  if (!shared.placeholders) {
    documents.takeUp(shared);
    return;
  }
  const edits = shared.edits();
  if (!shared.hasGroupTokens) documents.takeUpGroupTokens(shared);
  documents.edit(shared, edits);
}

async function pull(documents: SharedDocuments, { config, onProject }: Copy): Promise<PulledTokenOps> {
  const pulled = await pullTokenOps(config, documents.cursor);
  const { projectId, unreadable } = pulled;
  onProject(projectId);
  if (unreadable.length > 0) console.warn(`[token-sync] ignored what is no token operation: ${unreadable.join(', ')}`);
  return pulled;
}

async function hear(documents: SharedDocuments, copy: Copy): Promise<ScopedTokenOp[]> {
  const { ops, cursor } = await pull(documents, copy);
  // What was edited here is told by what was known until now.
  for (const shared of new Set(ops.map((op) => documents.of(op)))) {
    if (!shared.isListed || shared.isRead) continue;
    await shared.read();
    takeUp(documents, shared);
  }
  documents.hear(ops, cursor);
  return ops;
}

async function send(documents: SharedDocuments, { config }: Copy, ops: ScopedTokenOp[]) {
  if (ops.length === 0) return { stored: 0, unsent: null };
  const { stored, refused, failure } = await pushTokens(config, ops);
  for (const { op } of refused) documents.of(op).giveUpIfOutdated(op.op);
  const reasons = refused.map(({ op, reason }) => `The cloud refused the change of "${op.op.path}": ${reason}`);
  if (failure && isPushRefusal(failure) && unsentChanges(ops).length === 0) return { stored, unsent: null };
  return { stored, unsent: failure ?? (reasons.length > 0 ? new Error(reasons.join('\n')) : null) };
}

function undeclared(ops: ScopedTokenOp[], { layout }: TokenPlaces): TokenSyncResult['unrepresentable'] {
  const declared = new Set(syncLayerIds(layout));
  const others = ops.filter(({ layer }) => !declared.has(layer));
  return [...Map.groupBy(others, ({ layer }) => layer)].map(([layer, own]) => ({ layer, ops: own.length }));
}
