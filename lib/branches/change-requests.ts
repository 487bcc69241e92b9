/**
 * Asks for the current branch to be added to "main", and adds it. The cloud knows only what the branch holds there, so that
 * everything is sent first. Whoever calls what sends has the sync's turn.
 */
import type { NewChangeRequest, RebasedUnit } from '../../common/contract/change-requests.ts';
import type { ChangeRequest, MergeAttempt, OpenedChangeRequest } from '../../common/sync/change-requests.ts';
import { isInfrastructureSyncName } from '../../common/sync/unit-names.ts';
import * as cloud from '../cloud/change-requests.ts';
import type { TransportConfig } from '../cloud/project-requests.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { finishCheckout } from '../sync/checkout.ts';
import { pushRebasedComponent } from '../sync/conflicts.ts';
import { flushBranch } from '../sync/flush.ts';
import { openSyncIndex } from '../sync/sync-state.ts';
import { type Connection, undertake } from '../sync/undertaking.ts';
import { skippedReason } from './unsent-work.ts';

export async function listChangeRequests(projectRoot: string, config: TransportConfig) {
  const changeRequests = await cloud.listChangeRequests(config);
  return { changeRequests, currentBranch: (await openSyncIndex(projectRoot)).currentBranch() };
}

export function createChangeRequest(
  projectRoot: string,
  config: TransportConfig,
  request: NewChangeRequest,
  connection?: Connection,
): Promise<OpenedChangeRequest> {
  return withEverythingSent(projectRoot, config, connection, (source) =>
    cloud.createChangeRequest(config, { ...request, source }, connection?.http),
  );
}

export function attemptMerge(
  projectRoot: string,
  config: TransportConfig,
  id: ChangeRequest['id'],
  connection?: Connection,
): Promise<MergeAttempt> {
  return withEverythingSent(projectRoot, config, connection, () =>
    cloud.mergeChangeRequest(config, id, connection?.http),
  );
}

/** Sends a unit whose files hold by now what two branches have made of it. The next merge then goes through. */
export async function pushMergedUnit(
  projectRoot: string,
  config: TransportConfig,
  { name, lineageParent, summary, platform, branch, targetManifest }: RebasedUnit,
  connection?: Connection,
): Promise<{ version: number }> {
  await finishCheckout(projectRoot, config, connection);
  const current = (await openSyncIndex(projectRoot)).currentBranch();
  if (branch !== undefined && branch !== current) {
    throw new Error(`Switch to “${branch}” to combine ${name} — this copy is on “${current}”.`);
  }
  const unit = {
    name,
    platform: platform || (await getActivePlatformContext(projectRoot)).id,
    lineageParent,
    summary,
    theirs: isInfrastructureSyncName(name) ? targetManifest : undefined,
  };
  const outcome = await pushRebasedComponent(projectRoot, { ...config, branch: current }, unit, connection);
  if (!outcome.ok) throw new Error(`The rebased push for ${name} was refused — sync and try again.`);
  return { version: outcome.version };
}

async function withEverythingSent<End extends object>(
  projectRoot: string,
  config: TransportConfig,
  connection: Connection | undefined,
  ask: (branch: string) => Promise<End>,
): Promise<End & { unflushed: string[] }> {
  return undertake(projectRoot, connection, async (shared) => {
    await finishCheckout(projectRoot, config, connection);
    const branch = (await openSyncIndex(projectRoot)).currentBranch();
    const { unsent, skipped } = await flushBranch(projectRoot, { ...config, branch }, shared);
    // A merge would pass over a whole library without a word.
    if (skipped) throw new Error(skippedReason(skipped, 'working with change requests'));
    return { ...(await ask(branch)), unflushed: [...new Set(unsent.map(({ platform }) => platform))].sort() };
  });
}
