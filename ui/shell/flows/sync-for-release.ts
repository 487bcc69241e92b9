import { branchesNow } from '../../branches/branches.ts';
import { backgroundSync, sync } from '../../cloud/background-sync.ts';
import { reasonsOf } from '../../cloud/reasons.ts';
import type { SyncOutcome } from '../../releases/releases-page.tsx';

/** Brings this copy's work into the cloud: a version is cut from what is there. */
export async function syncForRelease(): Promise<SyncOutcome> {
  const summary = await sync({ isAfresh: true });
  const { current: branch } = branchesNow();
  const reasons = reasonsOf(backgroundSync.get());
  // Without an error, nobody has tried.
  const isSignedOut = summary === null && backgroundSync.get().error === null;
  const message = 'Sign in to Corvalen to sync your design system.';
  return { branch, reasons: isSignedOut ? [{ kind: 'session-ended', message }] : reasons };
}
