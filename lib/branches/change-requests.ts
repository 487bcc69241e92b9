/**
 * Asks for the current branch to be added to "main", and adds it. The cloud knows only what the branch holds there, so that
 * everything is sent first. Whoever calls what sends has the sync's turn.
 */
import type { NewChangeRequest, RebasedUnit, TextChoice } from '../../common/contract/change-requests.ts';
import type { MergeConflict } from '../../common/sync/branches.ts';
import type {
  ChangeRequest,
  ChangeRequestDiff,
  MergeAttempt,
  OpenedChangeRequest,
  TextDifference,
} from '../../common/sync/change-requests.ts';
import { getBranchUpdateStatus, listBranches, updateBranchFromBase } from '../cloud/branches.ts';
import * as cloud from '../cloud/change-requests.ts';
import { getActivePlatformContext } from '../layout/platform-context.ts';
import { compareTexts, differenceOf, isChangedOnBranch, joinWithMain } from '../sync/branch-texts.ts';
import { finishCheckout } from '../sync/checkout.ts';
import { inTurnToSettle, meetsMoves, pushRebasedComponent } from '../sync/conflicts.ts';
import type { Copy } from '../sync/copy.ts';
import { flushBranch } from '../sync/flush.ts';
import { undertake } from '../sync/undertaking.ts';
import { byComponent, holdingsOn } from './changed-components.ts';
import { findOverruledTokens } from './overruled-tokens.ts';
import { skippedReason } from './unsent-work.ts';

export async function listChangeRequests({ config, index }: Copy) {
  return { changeRequests: await cloud.listChangeRequests(config), currentBranch: index.currentBranch() };
}

export function createChangeRequest(copy: Copy, request: NewChangeRequest): Promise<OpenedChangeRequest> {
  return withEverythingSent(copy, ({ config }) =>
    cloud.createChangeRequest(config, { ...request, source: config.branch }),
  );
}

type ChangedUnit = ChangeRequestDiff['components'][number];

export async function getDifference(copy: Copy, id: ChangeRequest['id']): Promise<ChangeRequestDiff> {
  const { config } = copy;
  const [diff, request] = await Promise.all([cloud.getChangeRequestDiff(config, id), findRequest(copy, id)]);
  if (!request) return { ...diff, texts: [] };
  const [texts, overruledTokens, update, before, now] = await Promise.all([
    compareTexts(copy, request.source),
    findOverruledTokens(copy, request.source, request.target),
    getBranchUpdateStatus(config, request.source).catch(() => null),
    holdingsOn(copy, request.target),
    holdingsOn(copy, request.source),
  ]);
  // Of a folder that both have changed, nobody can tell which of them has changed a component.
  const isOfBoth = ({ name, platform }: ChangedUnit) =>
    !update || update.conflicts.some((conflict) => conflict.name === name && conflict.platform === platform);
  const own = diff.components.filter((unit) => !isOfBoth(unit));
  const named = await byComponent(copy, own, { sourceVersion: 0, targetVersion: 0 }, before, now);
  const components = [...diff.components.filter(isOfBoth), ...named];
  return { ...diff, overruledTokens, components, texts: texts.filter(isChangedOnBranch).map(differenceOf) };
}

/** With the settings and the guidance of both sides, for which `choices` say whose words count where they clash. */
export function attemptMerge(
  copy: Copy,
  id: ChangeRequest['id'],
  choices: readonly TextChoice[] = [],
): Promise<MergeAttempt> {
  return withEverythingSent(copy, async ({ config }): Promise<UnitsMerge> => {
    const request = await findRequest(copy, id);
    const texts = request ? (await compareTexts(copy, request.source)).filter(isChangedOnBranch) : [];
    // Before the branch gets any of them.
    const tokens = request ? await findOverruledTokens(copy, request.source, request.target) : [];
    const overruled = tokens.length > 0 && { overruledTokens: tokens };
    if (request && texts.length > 0 && (await mayBeAdded(copy, request))) {
      const undecided = texts.filter(
        ({ clashes, seen }) => clashes.length > 0 && !choices.some((made) => made.seen === seen),
      );
      if (undecided.length > 0) return { ok: false, conflicts: [], texts: undecided.map(differenceOf) };
      // The branch may be one that is only looked at here.
      const open = { ...copy, config: { ...config, http: copy.openHttp } };
      const update = () => updateBranchFromBase(open.config, request.source);
      await joinWithMain(open, request.source, texts, choices, update);
      if (request.source === config.branch) await flushBranch(copy);
    }
    const merge = await cloud.mergeChangeRequest(config, id);
    if (merge.ok) return { ...merge, ...overruled };
    if (request?.source === config.branch && (await meetsMoves(copy, merge.conflicts))) {
      await updateBranchFromBase(config, config.branch);
      await flushBranch(copy);
    }
    return { ...merge, ...overruled, conflicts: await inTurnToSettle(copy, merge.conflicts) };
  });
}

type UnitsMerge = Pick<MergeAttempt, 'overruledTokens'> &
  ({ ok: true } | { ok: false; conflicts: MergeConflict[]; texts?: TextDifference[] });

async function findRequest({ config }: Copy, id: ChangeRequest['id']): Promise<ChangeRequest | undefined> {
  return (await cloud.listChangeRequests(config)).find((request) => request.id === id);
}

/** A branch isn't changed for a merge that is then refused. */
async function mayBeAdded({ config }: Copy, { status, target }: ChangeRequest): Promise<boolean> {
  if (status === 'approved') return true;
  return !(await listBranches(config)).find(({ name }) => name === target)?.requiresReview;
}

/**
 * Sends a unit whose files hold by now what two branches have made of it. The next merge then goes through. Of a library's
 * own files, `kept` names those that both have changed, and that stayed as they are here.
 */
export async function pushMergedUnit(
  copy: Copy,
  { name, lineageParent, summary, platform, branch, targetManifest }: RebasedUnit,
): Promise<{ version: number; kept: string[] }> {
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
    theirs: targetManifest,
  });
  if (!outcome.ok) throw new Error(`The rebased push for ${name} was refused — sync and try again.`);
  const { version, kept = [], folder } = outcome;
  return { version, kept, ...(folder && { folder }) };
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
