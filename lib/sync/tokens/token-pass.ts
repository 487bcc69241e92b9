/**
 * Brings the token documents of a branch in step with the cloud, token by token. What was changed here is kept with its
 * time before anything is asked of the network, and what was heard before it is written: no crash and no cut network
 * makes an edit newer than it is, or takes a teammate's for one that was made here.
 */
import { isInitial } from '../../../common/sync/clock.ts';
import type { ScopedTokenOp, TokenSyncResult } from '../../../common/sync/token-operations.ts';
import { makeTokenTransport, type PulledTokenOps, type TokenTransport } from '../../cloud/token-operations.ts';
import { requireReadableConfig } from '../../layout/corvalen-config.ts';
import { type SyncScope, syncLayerIds } from '../../layout/sync-documents.ts';
import type { Copy } from '../copy.ts';
import { requireOwnFiles } from '../restored-files.ts';
import { pushTokens } from './push-tokens.ts';
import { TokenCopies } from './token-copies.ts';
import type { TokenCopy } from './token-copy.ts';
import { findTokenPlaces, type TokenPlaces } from './token-scopes.ts';
import { writeCopies } from './write-copies.ts';

export interface TokenPassEnd extends TokenSyncResult {
  /** Why not everything that was changed here is in the cloud. It is kept and sent again. */
  unsent: Error | null;
}

export async function runTokenSync(copy: Copy): Promise<TokenPassEnd> {
  const { projectRoot, index, stylesheets, now = Date.now } = copy;
  requireReadableConfig(projectRoot);
  const transport = transportOf(copy);
  const places = await findTokenPlaces(projectRoot);
  // An editor builds nothing, and no later pass sees what it has changed, though this one may not reach the cloud.
  const onEdits = () => {
    stylesheets.areOld = true;
  };
  const copies = new TokenCopies(index, now, onEdits);
  const mayChange = () => requireOwnFiles(copy);
  await takeUpEdits(copies, places, mayChange);
  copies.save();

  const heard: ScopedTokenOp[] = [];
  const listen = async () => {
    for (const op of await hear(copies, transport)) heard.push(op);
  };
  const outgoing = () => copies.all.flatMap(({ place, unheard }) => (place ? unheard : []));
  // The cloud knows most of what a new copy holds, which then needs no sending.
  const isNew = outgoing().some(({ op }) => isInitial(op.hlc));
  if (isNew) await listen();
  const sent = outgoing();
  const { stored, unsent } = await send(copies, transport, sent);
  if (!isNew || sent.length > 0) await listen();

  const written = await writeCopies(copies, places, copy, mayChange);
  copies.save();
  return { pushed: stored, pulled: heard.length, written, unrepresentable: undeclared(heard, places), unsent };
}

/**
 * What the tokens of a branch are to be. What it answers puts that into the files, whatever they hold, and sends
 * nothing: the files are another branch's until then.
 */
export async function fetchTokens(copy: Copy): Promise<() => Promise<SyncScope[]>> {
  const { projectRoot, index, now = Date.now } = copy;
  const copies = new TokenCopies(index, now);
  const { ops, cursor } = await pull(copies, transportOf(copy));
  copies.hear(ops, cursor);
  return async () => {
    const places = await findTokenPlaces(projectRoot);
    for (const place of places.listed) await copies.replace(place);
    const written = await writeCopies(copies, places, copy);
    copies.save();
    return written;
  };
}

const transportOf = ({ config, onProject }: Copy) => makeTokenTransport(config, onProject);

async function takeUpEdits(
  copies: TokenCopies,
  { listed, find }: TokenPlaces,
  mayChange: () => Promise<void>,
): Promise<void> {
  for (const place of listed) copies.of(place).isListed = true;
  const touched: TokenCopy[] = [];
  for (const copy of copies.all) {
    copy.place = await find(copy.scope);
    if (!copy.isListed) copies.leave(copy);
    else if (!(await copy.isUntouched())) touched.push(copy);
  }
  for (const copy of touched) await copy.read();
  // An edit that is taken up is kept, and sent sooner or later.
  if (touched.some((copy) => !copy.placeholders || copy.edits().length > 0)) await mayChange();
  for (const copy of touched) takeUp(copies, copy);
}

function takeUp(copies: TokenCopies, copy: TokenCopy): void {
  if (!copy.placeholders) {
    copies.takeUp(copy);
    return;
  }
  if (!copy.hasGroupTokens) copies.takeUpGroupTokens(copy);
  copies.edit(copy, copy.edits());
}

async function pull(copies: TokenCopies, transport: TokenTransport): Promise<PulledTokenOps> {
  const pulled = await transport.pull(copies.cursor);
  const { unreadable } = pulled;
  if (unreadable.length > 0) console.warn(`[token-sync] ignored what is no token operation: ${unreadable.join(', ')}`);
  return pulled;
}

async function hear(copies: TokenCopies, transport: TokenTransport): Promise<ScopedTokenOp[]> {
  const { ops, cursor } = await pull(copies, transport);
  // What was edited here is told by what was known until now.
  for (const copy of new Set(ops.map((op) => copies.of(op)))) {
    if (!copy.isListed || copy.isRead) continue;
    await copy.read();
    takeUp(copies, copy);
  }
  copies.hear(ops, cursor);
  return ops;
}

async function send(copies: TokenCopies, transport: TokenTransport, ops: ScopedTokenOp[]) {
  if (ops.length === 0) return { stored: 0, unsent: null };
  const { stored, refused, failure } = await pushTokens(transport, ops);
  for (const { op } of refused) copies.of(op).giveUpIfOutdated(op.op);
  const reasons = refused.map(({ op, reason }) => `The cloud refused the change of "${op.op.path}": ${reason}`);
  return { stored, unsent: failure ?? (reasons.length > 0 ? new Error(reasons.join('\n')) : null) };
}

function undeclared(ops: ScopedTokenOp[], { layout }: TokenPlaces): TokenSyncResult['unrepresentable'] {
  const declared = new Set(syncLayerIds(layout));
  const others = ops.filter(({ layer }) => !declared.has(layer));
  return [...Map.groupBy(others, ({ layer }) => layer)].map(([layer, own]) => ({ layer, ops: own.length }));
}
