/*
 * Carries out what the user has decided about one conflict and puts the outcome into words. Taking
 * theirs ends with the local replacement. Keeping one's own or combining both first records the
 * decision and then goes through `push`, which syncs everything and looks in the result for what
 * became of this unit. Combining records its decision only once the agent has finished; until then
 * the conflict stays open.
 */
import type { ComponentConflict, ComponentSyncResult, FileChoice } from '../../../common/sync/components.ts';
import { cloudFailureText } from '../../bridge/cloud-failure.ts';
import { openBothVersions, readUnitFiles, resolveComponentConflict, syncComponents } from '../../bridge/sync.ts';
import { noteCopies, whereCopiesLie } from '../../workspace/library-files.ts';
import { combineVersions, isForAgent } from '../merge-request.ts';
import { type ConflictChoice, conflictKey, theirVersion } from './conflict-list.ts';

export interface ConflictOutcome {
  notice: string;
  /** Not all has gone as the user has chosen. */
  isFailure?: boolean;
  /** What there is to settle now, this conflict included when it goes on. */
  conflicts: readonly ComponentConflict[];
}

/**
 * A bump that isn't listed, or none at all, adds nothing to the notice.
 */
const BUMPS: Partial<Record<string, string>> = {
  major: ' (a breaking change)',
  minor: ' (a feature change)',
  patch: ' (a patch)',
};

export async function resolveSyncConflict(
  conflict: ComponentConflict,
  choice: ConflictChoice,
  chosen: FileChoice = {},
  combine = combineVersions,
): Promise<ConflictOutcome> {
  const { name, platform, contested, folder } = conflict;
  const { currentVersion } = conflict.conflict;
  // Names the version that the user was shown, so the decision is about that one, even if a newer
  // one has been saved since.
  const theirs = theirVersion(conflict);
  // Of a library's own files, only these are decided about.
  const label = `${contested?.join(', ') || name} (${platform})`;
  if (choice === 'theirs') {
    const replacedIn = await resolveComponentConflict({ ...theirs, resolution: 'theirs' });
    noteCopies(replacedIn);
    const notice = `${label} now matches their v${currentVersion} — your local copy was replaced.`;
    return { notice: notice + whereCopiesLie(replacedIn), conflicts: [] };
  }
  if (choice === 'mine') {
    const replacedIn = await resolveComponentConflict({ ...theirs, resolution: 'mine' });
    return push(conflict, replacedIn, {
      done: `${label} kept your version`,
      pushed: ({ version, bump }) => ` — pushed as v${version} on top of their v${currentVersion}${bump}.`,
    });
  }

  // Has to be read before both versions are opened: it is the state that `combine` gets as
  // `before`.
  const before = await readUnitFiles(name, platform);
  const { replacedIn, files } = await openBothVersions({ ...theirs, chosen });
  const end = await combine({ name, platform, before, folder }, files);
  // Returns before anything is recorded or synced, and hands the same conflict back so that it can
  // be settled again.
  if (end.how !== 'finished') {
    const notice = `${label} couldn't be combined — the agent didn't finish, so nothing was pushed. The conflict is still open.`;
    const reason = end.how === 'failed' ? ` ${end.reason}` : '';
    return { notice: `${notice}${reason} Your version is as it was.`, isFailure: true, conflicts: [conflict] };
  }
  // What lies here now is the combined version, so it is kept as this user's own on top of theirs.
  // The copies to name in the notice are those from openBothVersions, made before the combining.
  await resolveComponentConflict({ ...theirs, resolution: 'mine' });
  return push(conflict, replacedIn, {
    done: isForAgent(files) ? `${label} was combined by the agent` : `${label} has the pictures that you chose`,
    pushed: ({ version, bump }) => ` and pushed as v${version}${bump}.`,
  });
}

/**
 * `done` is true as soon as the decision is recorded; `pushed` is added only when the sync has
 * sent the unit.
 */
interface Words {
  done: string;
  pushed: (sent: { version: number; bump: string }) => string;
}

/** What was decided holds from here on, also when it can't be sent now. */
async function push(
  { name, platform }: ComponentConflict,
  replacedIn: string | null,
  { done, pushed }: Words,
): Promise<ConflictOutcome> {
  noteCopies(replacedIn);
  const copies = whereCopiesLie(replacedIn);
  let result: ComponentSyncResult;
  try {
    result = await syncComponents();
  } catch (error) {
    const notice = `${done} — it will push on the next sync.${copies} This one has failed: ${cloudFailureText(error)}`;
    return { notice, isFailure: true, conflicts: [] };
  }
  // The sync covers all units, so each list is searched for this one by platform and name. The
  // conflicts of the others are passed on as they are.
  const { conflicts, invalidSpecs = [], leftOut = [], heldBack = [], unchanged } = result;
  const isUnit = (other: { name: string; platform: string }) => conflictKey(other) === conflictKey({ name, platform });
  const sent = result.pushed.find(isUnit);
  if (sent) {
    const { version, bump } = sent;
    return { notice: done + pushed({ version, bump: BUMPS[bump ?? ''] ?? '' }) + copies, conflicts };
  }
  const again = conflicts.find(isUnit);
  if (again) {
    const newer = `but a teammate has saved v${again.conflict.currentVersion} meanwhile. Settle it once more.`;
    return { notice: `${done}, ${newer}${copies}`, isFailure: true, conflicts };
  }
  // Not a failure: the version is kept here as chosen, and only the branch doesn't take it.
  if (heldBack.some(isUnit)) {
    return {
      notice: `${done} on this computer. “Start new work” on the Releases page takes it along.${copies}`,
      conflicts,
    };
  }
  const hindrance = [...invalidSpecs, ...leftOut].find(isUnit)?.message;
  // What was chosen may be what the cloud has.
  const isThere = unchanged.includes(name);
  const notice = hindrance
    ? `${done}, but it can't be pushed yet: ${hindrance}`
    : `${done}${isThere ? '.' : ' — it will push on the next sync.'}`;
  // Only a hindrance with a message counts as a failure. A unit that is unchanged or still waits
  // for the next sync has gone as chosen.
  return { notice: notice + copies, isFailure: hindrance !== undefined, conflicts };
}
