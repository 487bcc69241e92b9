/**
 * Makes a merge go through though both sides have changed the same units. Of each, a version made from both is sent to the
 * side that is to be merged, which the next attempt takes for the successor of the other side's.
 */
import { type MergeConflict, mergedSummary } from '../../../common/sync/branches.ts';
import type { ComparedFile, FileChoice, FileSide, UnitContents } from '../../../common/sync/components.ts';
import {
  componentLocation,
  isInfrastructureSyncName,
  PACKAGE_FILE_UNIT,
  unitLabel,
} from '../../../common/sync/unit-names.ts';
import type { ErrandEnd } from '../../agent/errand.ts';

const MOST_ATTEMPTS = 3;
const UNFINISHED = 'the change request stays open';

export interface BothSides {
  files: readonly ComparedFile[];
  /** What the unit held here at first. */
  before: UnitContents;
}

export interface MergeLoopOptions {
  attemptMerge: () => Promise<{ ok: true } | { ok: false; conflicts: readonly MergeConflict[] }>;
  /** Why these can't be settled from here. Nothing is sent then. */
  refusalOf?: (conflicts: readonly MergeConflict[]) => string | null;
  /** Why the agent can't combine a unit now. Those that it can are combined first. */
  obstacleTo?: (conflict: MergeConflict) => string | null;
  isAgentFree: () => boolean;
  /** Asks whose pictures stay, since nobody can combine them. Answers for each unit, and null when the user breaks it off. */
  choosePictures?: (conflicts: readonly MergeConflict[]) => Promise<readonly FileChoice[] | null>;
  openBoth: (conflict: MergeConflict, chosen?: FileChoice) => Promise<BothSides>;
  /** Writes one version out of both. */
  combine: (conflict: MergeConflict, sides: BothSides) => Promise<ErrandEnd>;
  /**
   * Asks whose version stays where the agent couldn't do that, and puts it in place. `why` is what the agent's end has to
   * say. Null when the user breaks it off.
   */
  settle?: (conflict: MergeConflict, why: string) => Promise<FileSide | null>;
  /**
   * Sends the unit as it stands here, as made from the other side's version too. A library's own files are joined on the
   * way; the answer names those that both have changed, and that stayed as they are here.
   */
  push: (conflict: MergeConflict, summary: string) => Promise<{ kept: readonly string[] }>;
  /** What holds after the agent didn't finish. */
  unfinishedNote?: string;
  onProgress?: (text: string) => void;
}

export interface MergeLoopResult {
  merged: boolean;
  /** The units that were combined. */
  rebased: string[];
  /** The files of a library that both have changed, and of which this copy's version was sent. */
  kept: string[];
  /** The units of which the other side's version was taken. */
  taken: string[];
  /** Why it wasn't merged. */
  reason?: string;
}

/** Fails only where one of its steps does. What it has sent stays, and a later merge goes on from there. */
export async function runMergeLoop(options: MergeLoopOptions): Promise<MergeLoopResult> {
  const { attemptMerge, refusalOf, push, onProgress = () => {} } = options;
  const rebased = new Set<string>();
  const kept = new Set<string>();
  const taken = new Set<string>();
  const end = (reason?: string): MergeLoopResult => ({
    merged: reason === undefined,
    rebased: [...rebased],
    kept: [...kept],
    taken: [...taken],
    ...(reason !== undefined && { reason }),
  });
  for (let attempt = 1; attempt <= MOST_ATTEMPTS; attempt += 1) {
    onProgress(
      attempt === 1 ? 'Checking what changed on each side…' : 'Checking again now that your changes are combined…',
    );
    const outcome = await attemptMerge();
    if (outcome.ok) return end();
    const refusal = refusalOf?.(outcome.conflicts) ?? null;
    if (refusal !== null) return end(refusal);

    const isJoined = ({ name, isLoose }: MergeConflict) => isLoose || isInfrastructureSyncName(name);
    for (const conflict of outcome.conflicts.filter(isJoined).sort(packagesFirst)) {
      const label = unitLabel(conflict.name);
      onProgress(`You both changed ${label}. Putting both together…`);
      const files = await push(conflict, mergedSummary(conflict));
      rebased.add(inPlatform(conflict, label));
      for (const file of files.kept) kept.add(inPlatform(conflict, file));
    }
    const units = outcome.conflicts.filter((conflict) => !isJoined(conflict));
    const results = { both: rebased, mine: kept, theirs: taken };
    const hindrance = await combineUnits(units, options, (conflict, stays) =>
      results[stays].add(inPlatform(conflict, conflict.name)),
    );
    if (hindrance !== null) return end(hindrance);
  }
  return end('The merge kept conflicting after rebasing — the target branch is moving; try again.');
}

/** The lock file is written anew along with `package.json`, and sent as it is then. */
const packagesFirst = (one: MergeConflict, other: MergeConflict) =>
  Number(other.name === PACKAGE_FILE_UNIT) - Number(one.name === PACKAGE_FILE_UNIT);

const inPlatform = ({ platform }: MergeConflict, name: string) => (platform ? `${platform}/${name}` : name);

/** Hears whose version was sent. */
type OnSettled = (conflict: MergeConflict, stays: FileSide | 'both') => void;

/** Answers why it had to stop; null when all are combined and sent. */
async function combineUnits(
  units: readonly MergeConflict[],
  { obstacleTo = () => null, isAgentFree, choosePictures = async () => [], ...options }: MergeLoopOptions,
  onSettled: OnSettled,
): Promise<string | null> {
  if (units.length > 0 && !isAgentFree()) {
    const names = units.map(({ name }) => name).join(', ');
    return `Components changed on both branches (${names}) and agent-rebase is unavailable.`;
  }
  const possible = units.filter((conflict) => obstacleTo(conflict) === null);
  const pictures = await choosePictures(possible);
  if (!pictures) return `No picture was chosen, so nothing was combined — ${options.unfinishedNote ?? UNFINISHED}.`;
  for (const [index, conflict] of possible.entries()) {
    const count = possible.length > 1 ? ` (${index + 1} of ${possible.length})` : '';
    const hindrance = await combineUnit(conflict, count, pictures[index], options, onSettled);
    if (hindrance !== null) return hindrance;
  }
  const obstacles = units.map(obstacleTo).filter((obstacle) => obstacle !== null);
  return obstacles[0] ?? null;
}

async function combineUnit(
  conflict: MergeConflict,
  count: string,
  chosen: FileChoice | undefined,
  {
    openBoth,
    combine,
    settle = async () => null,
    push,
    unfinishedNote = UNFINISHED,
    onProgress = () => {},
  }: Omit<MergeLoopOptions, 'isAgentFree'>,
  onSettled: OnSettled,
): Promise<string | null> {
  const { dirName: name } = componentLocation(conflict.name);
  onProgress(`You both changed '${name}'${count}. Fetching their version…`);
  const sides = await openBoth(conflict, chosen);
  const isSame = sides.files.every(({ changedBy }) => changedBy === null);
  let stays: FileSide | 'both' | null = 'both';
  if (!isSame) {
    onProgress(`The agent is combining your changes to '${name}' with theirs${count}. This can take a few minutes.`);
    const end = await combine(conflict, sides);
    if (end.how !== 'finished') {
      // More sentences may follow it.
      const why = end.how === 'failed' ? end.reason.replace(/([^.!?])$/, '$1.') : '';
      stays = await settle(conflict, why);
      if (stays === null) {
        const unfinished = `The agent didn't finish combining '${conflict.name}', so nothing was pushed — ${unfinishedNote}.`;
        return `${unfinished} ${why}`.trimEnd();
      }
    }
  }
  onProgress(`Saving the combined '${name}'…`);
  await push(conflict, mergedSummary(conflict));
  if (!isSame) onSettled(conflict, stays);
  return null;
}
