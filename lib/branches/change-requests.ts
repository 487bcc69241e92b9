/**
 * Asks for the current branch to be added to "main", and adds it. The cloud knows only what the branch holds there, so that
 * everything is sent first. Whoever calls what sends has the sync's turn.
 */
import type { NewChangeRequest, RebasedUnit } from '../../common/contract/change-requests.ts';
import type { ChangeRequest, MergeAttempt, OpenedChangeRequest } from '../../common/sync/change-requests.ts';
import { isInfrastructureSyncName } from '../../common/sync/unit-names.ts';
import * as cloud from '../cloud/change-requests.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { finishCheckout } from '../sync/checkout.ts';
import { pushRebasedComponent } from '../sync/conflicts.ts';
import type { Copy } from '../sync/copy.ts';
import { flushBranch } from '../sync/flush.ts';
import { undertake } from '../sync/undertaking.ts';
import { skippedReason } from './unsent-work.ts';

export async function listChangeRequests({ config, http, index }: Copy) {
  return { changeRequests: await cloud.listChangeRequests(config, http), currentBranch: index.currentBranch() };
}

export function createChangeRequest(copy: Copy, request: NewChangeRequest): Promise<OpenedChangeRequest> {
  return withEverythingSent(copy, ({ config, http }) =>
    cloud.createChangeRequest(config, { ...request, source: config.branch }, http),
  );
}

export function attemptMerge(copy: Copy, id: ChangeRequest['id']): Promise<MergeAttempt> {
  return withEverythingSent(copy, ({ config, http }) => cloud.mergeChangeRequest(config, id, http));
}

/** Sends a unit whose files hold by now what two branches have made of it. The next merge then goes through. */
export async function pushMergedUnit(
  copy: Copy,
  { name, lineageParent, summary, platform, branch, targetManifest }: RebasedUnit,
): Promise<{ version: number }> {
  await finishCheckout(copy);
  const current = copy.config.branch;
  if (branch !== undefined && branch !== current) {
    throw new Error(`Switch to “${branch}” to combine ${name} — this copy is on “${current}”.`);
  }
  const outcome = await pushRebasedComponent(copy, {
    name,
    platform: platform || (await getActivePlatformContext(copy.projectRoot)).id,
    lineageParent,
    summary,
    theirs: isInfrastructureSyncName(name) ? targetManifest : undefined,
  });
  if (!outcome.ok) throw new Error(`The rebased push for ${name} was refused — sync and try again.`);
  return { version: outcome.version };
}

async function withEverythingSent<End extends object>(
  copy: Copy,
  ask: (copy: Copy) => Promise<End>,
): Promise<End & { unflushed: string[] }> {
  return undertake(copy, async () => {
    await finishCheckout(copy);
    const { unsent, skipped } = await flushBranch(copy);
    // A merge would pass over a whole library without a word.
    if (skipped) throw new Error(skippedReason(skipped, 'working with change requests'));
    return { ...(await ask(copy)), unflushed: [...new Set(unsent.map(({ platform }) => platform))].sort() };
  });
}
