/**
 * Puts a branch onto the disk. Whatever lies there gives way, and a copy stays of what the cloud doesn't have. Nothing is
 * touched until the network has given all of it. What then breaks off is noted, so that it can be finished.
 */
import type { TransportConfig } from '../cloud/project-requests.ts';
import { withGateClosed } from '../files/project-gate.ts';
import { refreshConsumerGuidanceIfEnabled } from '../guidance/consumer-guidance.ts';
import { fetchComponentCheckout } from './component-checkout.ts';
import type { FlushOptions } from './flush.ts';
import { copyNotes, noteOnCopy } from './state/sync-notes.ts';
import { openSyncIndex } from './sync-state.ts';
import { fetchTokenCheckout, type TokensEnd } from './token-sync.ts';
import { type Connection, undertake } from './undertaking.ts';

export async function checkOutBranch(
  projectRoot: string,
  config: TransportConfig & { branch: string },
  { onTokens = () => {}, ...options }: FlushOptions = {},
  former: { isFormerGone?: boolean } = {},
): Promise<void> {
  const index = await openSyncIndex(projectRoot);
  const writeTokens = await fetchTokenCheckout(projectRoot, config, options);
  const writeComponents = await fetchComponentCheckout(projectRoot, config, options);
  await withGateClosed(projectRoot, async () => {
    index.beginCheckout(config.branch, former);
    let tokens: TokensEnd | undefined;
    try {
      tokens = await writeTokens();
      await writeComponents();
    } finally {
      if (!tokens || tokens.tokensWritten > 0 || tokens.layoutChanged) onTokens();
    }
    noteOnCopy(index, { checkout: undefined });
  });
  await refreshConsumerGuidanceIfEnabled(projectRoot);
}

/** Whether a crash or a full disk has left a branch half written. */
export async function isCheckoutUnfinished(projectRoot: string): Promise<boolean> {
  return copyNotes(await openSyncIndex(projectRoot)).checkout !== undefined;
}

/** Belongs before whatever takes the files on disk for those of a branch. Answers null where nothing was left to do. */
export async function finishCheckout(
  projectRoot: string,
  config: TransportConfig,
  connection?: Connection,
): Promise<{ replacedIn?: string } | null> {
  const branch = copyNotes(await openSyncIndex(projectRoot)).checkout;
  if (branch === undefined) return null;
  return undertake(projectRoot, connection, async (shared) => {
    // What was written before it broke off is in no stylesheet yet.
    shared.onTokens();
    await checkOutBranch(projectRoot, { ...config, branch }, shared);
    return {};
  });
}
