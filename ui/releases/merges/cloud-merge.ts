/** What a merge of two of the cloud's branches needs of this copy, whichever way it goes. */
import type { MergeConflict } from '../../../common/sync/branches.ts';
import { unitSpecFile } from '../../../common/sync/unit-names.ts';
import { agentRun } from '../../agent/run.ts';
import { pushRebasedComponent } from '../../bridge/change-requests.ts';
import { fetchComponentFiles, fetchComponentHistory, openBothVersions, readUnitFiles } from '../../bridge/sync.ts';
import { combineVersions } from '../../cloud/merge-request.ts';
import { platforms } from '../../workspace/platforms.ts';
import { unitLabel } from '../stage/copy-texts.ts';
import type { BothSides, MergeLoopOptions } from './merge-loop.ts';

type Steps = Pick<MergeLoopOptions, 'isAgentFree' | 'obstacleTo' | 'openBoth' | 'combine' | 'push'>;

/**
 * For units that this copy, being on `branch`, sends there. `noteCopies` hears of each folder with copies of what only this
 * disk had.
 */
export function stepsOnBranch(branch: string, noteCopies: (folder: string | null | undefined) => void): Steps {
  return {
    isAgentFree: () => !agentRun.get().isRunning,
    obstacleTo,
    async openBoth(conflict) {
      const { replacedIn, ...sides } = await openBoth(conflict);
      noteCopies(replacedIn);
      return sides;
    },
    combine: (conflict, { before, ...sides }) =>
      combineVersions({ name: conflict.name, platform: platformOf(conflict), before }, sides),
    push: ({ name, platform, targetVersion: lineageParent, targetManifest }, summary) =>
      pushRebasedComponent({ name, platform, lineageParent, summary, branch, targetManifest }),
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

async function openBoth(conflict: MergeConflict): Promise<BothSides & { replacedIn: string | null }> {
  const { name, targetVersion: version, targetManifest: manifest, targetSpecSha } = conflict;
  const platform = platformOf(conflict);
  const before = await readUnitFiles(name, platform);
  const changedBy = await whoChangedTheSpec(conflict, platform);
  const specSha = changedBy === 'them' ? targetSpecSha : null;
  const { theirs, mine, replacedIn } = await openBothVersions({ name, platform, version, manifest, specSha });
  if (changedBy !== 'both') return { theirs, mine, before, replacedIn };
  const file = unitSpecFile(name);
  const theirSpec = await fetchComponentFiles({ [file]: targetSpecSha as string });
  return { theirs: { ...theirs, ...theirSpec }, mine: { ...mine, [file]: before[file] ?? '' }, before, replacedIn };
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
