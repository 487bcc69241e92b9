/**
 * Puts a branch onto the disk. Whatever lies there gives way, and what the cloud doesn't have is kept. Nothing is
 * touched until the network has given all of it. What then breaks off is noted, so that it can be finished.
 */
import { withGateClosed } from '../files/project-gate.ts';
import { refreshConsumerGuidanceIfEnabled } from '../guidance/consumer-guidance.ts';
import { fetchComponentCheckout } from './component-checkout.ts';
import { type Copy, type LocalCopy, onBranch } from './copy.ts';
import { copyNotes, noteOnCopy } from './state/sync-notes.ts';
import { fetchTokenCheckout } from './token-sync.ts';
import { undertake } from './undertaking.ts';

/** The branch is the given copy's. */
export async function checkOutBranch(copy: Copy, former: { isFormerGone?: boolean } = {}): Promise<void> {
  const { projectRoot, config, index, stylesheets } = copy;
  const writeTokens = await fetchTokenCheckout(copy);
  const writeComponents = await fetchComponentCheckout(copy);
  copy.onProgress?.({ step: 'placing' });
  await withGateClosed(projectRoot, async () => {
    index.beginCheckout(config.branch, former);
    try {
      await writeTokens();
    } catch (error) {
      stylesheets.areOld = true;
      throw error;
    }
    await writeComponents();
    noteOnCopy(index, { checkout: undefined });
  });
  await refreshConsumerGuidanceIfEnabled(projectRoot);
}

/** The branch that a crash or a full disk has left half written. */
export function unfinishedCheckout({ index }: LocalCopy): string | undefined {
  return copyNotes(index).checkout;
}

/** Belongs before whatever takes the files on disk for those of a branch. Answers null where nothing was left to do. */
export async function finishCheckout(copy: Copy): Promise<{ replacedIn?: string } | null> {
  const branch = unfinishedCheckout(copy);
  if (branch === undefined) return null;
  return undertake(copy, async () => {
    // What was written before it broke off is in no stylesheet yet.
    copy.stylesheets.areOld = true;
    await checkOutBranch(onBranch(copy, branch));
    return {};
  });
}
