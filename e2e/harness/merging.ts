/*
 * Runs the studio's merge loop without its interface, in either direction between a branch and
 * "main". Both directions share `merge` and differ only in the attempt that they hand it: one
 * updates the branch from its base, the other merges a change request. Where an attempt reports
 * conflicts, the loop opens both versions, lets `combine` write one out of them and pushes that.
 * The copy is opened anew for each of these steps instead of being kept.
 */
import type { MergeConflict } from '../../common/sync/branches.ts';
import type { ComparedFile } from '../../common/sync/components.ts';
import { updateBranchFromBase } from '../../lib/branches/branches.ts';
import { attemptMerge, createChangeRequest, pushMergedUnit } from '../../lib/branches/change-requests.ts';
import { openBothVersions } from '../../lib/sync/conflicts.ts';
import type { Copy } from '../../lib/sync/copy.ts';
import type { CloudProject } from '../../stand-ins/cloud/cloud-project.ts';
import { type MergeLoopOptions, runMergeLoop } from '../../ui/releases/merges/merge-loop.ts';

/** Writes one version out of two, as the agent does. */
export type Combine = (name: string, files: readonly ComparedFile[]) => Promise<void>;

/** Merges as the studio does. Fails where that doesn't go through. */
async function merge(
  open: () => Promise<Copy>,
  attempt: MergeLoopOptions['attemptMerge'],
  combine: Combine,
): Promise<void> {
  // Describes the target's side of a conflict as a version that can be opened beside the local
  // one. A conflict without a platform is treated as one of `react`.
  const versionOf = ({ name, platform, ...target }: MergeConflict) => ({
    name,
    platform: platform || 'react',
    version: target.targetVersion,
    manifest: target.targetManifest,
    specSha: target.targetSpecSha,
    isMerge: true,
  });
  const { merged, reason } = await runMergeLoop({
    attemptMerge: attempt,
    isAgentFree: () => true,
    openBoth: async (conflict) => {
      const { files } = await openBothVersions(await open(), versionOf(conflict));
      return { files, before: {} };
    },
    // The files are written by `combine` itself. The loop only learns that this is done, and a
    // failure in it rejects.
    combine: async ({ name }, { files }) => {
      await combine(name, files);
      return { how: 'finished' };
    },
    // The target's version is named as the parent, so the pushed unit follows on from what it was
    // combined with.
    push: async ({ name, platform, targetVersion: lineageParent, targetManifest }, summary) =>
      pushMergedUnit(await open(), { name, platform, lineageParent, targetManifest, summary }),
  });
  if (!merged) throw new Error(`Nothing was merged: ${reason}`);
}

/** Brings the branch that is open what "main" has got since. */
export function getLatest(open: () => Promise<Copy>, combine: Combine): Promise<void> {
  // Conflicts are an answer that the loop can work on, so they are returned. An update that was
  // refused can't be solved by combining and throws.
  const attempt = async () => {
    const update = await updateBranchFromBase(await open());
    if (!update.ok) throw new Error(update.reason);
    return update.conflicts.length > 0 ? { ok: false as const, conflicts: update.conflicts } : { ok: true as const };
  };
  return merge(open, attempt, combine);
}

/** Adds the branch that is open to "main", after a teammate has approved it. */
export async function addForEveryone(
  open: () => Promise<Copy>,
  project: CloudProject,
  title: string,
  combine: Combine,
): Promise<void> {
  const opened = await createChangeRequest(await open(), { title });
  // Without a change request there is nothing to merge, and this ends without an error.
  if (!opened.ok) return;
  const { id } = opened.changeRequest;
  Object.assign(project.changeRequests.find((request) => request.id === id) ?? {}, { status: 'approved' });
  await merge(open, async () => attemptMerge(await open(), id), combine);
}
