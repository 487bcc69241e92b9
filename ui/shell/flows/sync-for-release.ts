import { branchesNow } from '../../branches/branches.ts';
import { backgroundSync, sync } from '../../cloud/background-sync.ts';
import type { SyncOutcome } from '../../releases/releases-page.tsx';

/** Brings this copy's work into the cloud: a version is cut from what is there. */
export async function syncForRelease(): Promise<SyncOutcome> {
  const summary = await sync({ isAfresh: true });
  const { current: branch } = branchesNow();
  if (summary) return { branch, components: summary.components, failures: summary.tokens.failures ?? [] };
  // Without an error, nobody has tried.
  const failure = backgroundSync.get().error ?? 'Sign in to Corvalen to sync your design system.';
  return { branch, components: null, failures: [failure] };
}
