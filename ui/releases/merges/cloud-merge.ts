/** What a merge of two of the cloud's branches needs of this copy, whichever way it goes. */
import type { ConflictVersion } from '../../../common/contract/sync.ts';
import type { MergeConflict } from '../../../common/sync/branches.ts';
import type { FileChoice } from '../../../common/sync/components.ts';
import { isInfrastructureSyncName, unitLabel, unitSpecFile } from '../../../common/sync/unit-names.ts';
import { agentRun } from '../../agent/run.ts';
import { branchesNow } from '../../branches/branches.ts';
import { pushRebasedComponent } from '../../bridge/change-requests.ts';
import {
  compareVersions,
  fetchComponentFiles,
  fetchComponentHistory,
  openBothVersions,
  readUnitFiles,
  restoreUnitFiles,
} from '../../bridge/sync.ts';
import { combineVersions } from '../../cloud/merge-request.ts';
import { choosePictures } from '../../cloud/picture-question.ts';
import { versionQuestion } from '../../cloud/version-question.ts';
import { platforms } from '../../workspace/platforms.ts';
import { branchReference } from '../stage/branch-names.ts';
import type { BothSides, MergeLoopOptions } from './merge-loop.ts';

type Steps = Pick<
  MergeLoopOptions,
  'isAgentFree' | 'obstacleTo' | 'choosePictures' | 'openBoth' | 'combine' | 'settle' | 'push'
>;

/**
 * For units that this copy, being on `branch`, sends there. They are to be merged with the version of `other`, which is null
 * for the shared branch. `noteCopies` hears of each folder with copies of what only this disk had.
 */
export function stepsOnBranch(
  { branch, other }: { branch: string; other: string | null },
  noteCopies: (folder: string | null | undefined) => void,
): Steps {
  return {
    isAgentFree: () => !agentRun.get().isRunning,
    obstacleTo,
    choosePictures: (conflicts) => choosePictures(conflicts.map(versionOf)),
    async openBoth(conflict, chosen) {
      const { replacedIn, ...sides } = await openBoth(conflict, chosen);
      noteCopies(replacedIn);
      return sides;
    },
    combine: (conflict, { before, files }) =>
      combineVersions({ name: conflict.name, platform: platformOf(conflict), before }, files),
    async settle(conflict, why) {
      const { all } = branchesNow();
      const copies = { theirs: branchReference(other, all), mine: branchReference(branch, all) };
      const side = await versionQuestion.ask({ conflict: versionOf(conflict), why, copies });
      if (side === 'theirs') await takeTheirs(conflict);
      return side;
    },
    async push(conflict, summary) {
      const { name, platform, targetVersion: lineageParent, targetManifest } = conflict;
      const merged = { name, platform, lineageParent, summary, branch };
      // Told before that version counts as taken in.
      const isSorting = conflict.isLoose && !isInfrastructureSyncName(name);
      const contested = isSorting ? await compareVersions(versionOf(conflict)) : [];
      const sent = await pushRebasedComponent({ ...merged, targetManifest });
      if (!sent.folder || agentRun.get().isRunning) return sent;
      const unit = { name, platform: platformOf(conflict), folder: sent.folder };
      const before = await readUnitFiles(name, unit.platform);
      const { how } = await combineVersions({ ...unit, before }, contested);
      if (how !== 'finished') return sent;
      await pushRebasedComponent(merged);
      return { kept: [] };
    },
  };
}

/** The history from before platforms had names belongs to the one that is active. */
const platformOf = ({ platform }: MergeConflict) => platform || platforms.get().active;

function obstacleTo(conflict: MergeConflict): string | null {
  const platform = platformOf(conflict);
  const { active, all } = platforms.get();
  if (platform === active) return null;
  const name = all.find(({ id }) => id === platform)?.name ?? platform;
  return `${unitLabel(conflict.name)} was changed on both sides for ${name}. The agent combines the active platform’s components: switch to ${name} and try again.`;
}

function versionOf(conflict: MergeConflict): ConflictVersion {
  const { name, targetVersion: version, targetManifest: manifest, targetSpecSha: specSha } = conflict;
  return { name, platform: platformOf(conflict), version, manifest, specSha, isMerge: true };
}

async function openBoth(
  conflict: MergeConflict,
  chosen: FileChoice = {},
): Promise<BothSides & { replacedIn: string | null }> {
  const { name, targetSpecSha } = conflict;
  const version = versionOf(conflict);
  const before = await readUnitFiles(name, version.platform);
  const changedBy = await whoChangedTheSpec(conflict, version.platform);
  const specSha = changedBy === 'them' ? targetSpecSha : null;
  const { files, replacedIn } = await openBothVersions({ ...version, specSha, chosen });
  if (changedBy !== 'both') return { files, before, replacedIn };
  const spec = unitSpecFile(name);
  const { [spec]: theirs = null } = await fetchComponentFiles({ [spec]: targetSpecSha as string });
  return { files: [...files, { name: spec, theirs, mine: before[spec] ?? '', changedBy }], before, replacedIn };
}

/** What was here is in the cloud: it was sent before the merge began. */
async function takeTheirs(conflict: MergeConflict): Promise<void> {
  const { name, targetManifest, targetSpecSha } = conflict;
  const spec = targetSpecSha === null ? {} : { [unitSpecFile(name)]: targetSpecSha };
  await restoreUnitFiles(name, platformOf(conflict), await fetchComponentFiles({ ...targetManifest, ...spec }));
}

/** Since the branch was cut, with which its history begins. "us" also where there is nothing to take over. */
async function whoChangedTheSpec(
  { name, targetSpecSha: theirs }: MergeConflict,
  platform: string,
): Promise<'us' | 'them' | 'both'> {
  if (theirs === null) return 'us';
  const { history } = await fetchComponentHistory(name, platform);
  const [own, origin] = [history[0], history.at(-1)].map((version) => version?.specSha ?? null);
  if (theirs === own || theirs === origin) return 'us';
  return own === origin ? 'them' : 'both';
}
