/** Branches that are to be added to the shared one. */
import type { TextChoice } from '../../../common/contract/change-requests.ts';
import type { ChangeRequest, ChangeRequestDiff } from '../../../common/sync/change-requests.ts';
import { branchesNow, loadAnew, moveToBranch } from '../../branches/branches.ts';
import { attemptCrMerge, getChangeRequestDiff, listChangeRequests } from '../../bridge/change-requests.ts';
import { cloudFailureText } from '../../bridge/cloud-failure.ts';
import { createStore, createTurns } from '../../store/store.ts';
import { tellReplacedFiles, whereCopiesLie } from '../../workspace/library-files.ts';
import { stepsOnBranch } from '../merges/cloud-merge.ts';
import { runMergeLoop } from '../merges/merge-loop.ts';
import { keptOursNote, leftOutNote, overruledNote, takenNote } from '../merges/merge-texts.ts';
import { loadReleases } from '../published/published-releases.ts';
import { branchReference, branchTitle, unitLabel } from '../stage/branch-names.ts';
import { branchWork, endWaiting, refuse, syncSoon, undertake } from '../stage/undertaking.ts';

/**
 * The object itself serves as a token: openConfirmation compares by identity to tell whether the
 * question it opened is still the current one, so changes are made by setting a new object, not by
 * editing this one.
 */
export interface Confirmation {
  id: ChangeRequest['id'];
  /** Null while nobody has worked it out. */
  diff: ChangeRequestDiff | null;
  /** Why nobody can. */
  error: string | null;
  /** What was chosen where the texts of both branches clash. */
  choices: TextChoice[];
}

export interface ChangeRequests {
  /**
   * Holds requests of every status as they were listed; readers filter with isActive.
   */
  all: readonly ChangeRequest[];
  /** There may be others than these. */
  isUnknown: boolean;
  /**
   * There is room for one, so opening a question for another request replaces the one before.
   */
  confirmation: Confirmation | null;
}

export const changeRequests = createStore<ChangeRequests>({ all: [], isUnknown: false, confirmation: null });

const turn = createTurns();

/** When they can't be had, those that are known stay. */
export async function loadChangeRequests(): Promise<void> {
  // The turn is taken before the listing starts, so when two loads overlap, an older answer that
  // arrives late is dropped instead of overwriting the newer one.
  const isNewest = turn();
  const found = await listChangeRequests().catch(() => null);
  if (!isNewest()) return;
  // A failed listing sets just the flag. The last known requests stay, and endWaiting is skipped
  // because nothing new is known about any branch.
  if (!found) return changeRequests.set({ isUnknown: true });
  const all = found.changeRequests;
  changeRequests.set({ all, isUnknown: false });
  // The test holds for a branch only while a request from it has the status 'open'; an approved
  // one, or one with changes asked for, doesn't count.
  endWaiting((branch) => all.some(({ source, status }) => source === branch && status === 'open'));
}

export async function reloadBranches(): Promise<void> {
  await Promise.all([loadAnew(), loadChangeRequests()]);
}

/**
 * Requests that are open, approved or sent back for changes are all still active.
 */
export const isActive = ({ status }: ChangeRequest): boolean => status !== 'merged' && status !== 'closed';

/**
 * Gives the first match in list order, and undefined when the branch has only merged or closed
 * requests.
 */
export const requestFrom = (all: readonly ChangeRequest[], branch: string): ChangeRequest | undefined =>
  all.find((request) => isActive(request) && request.source === branch);

/** Asks before the shared branch changes, and shows by how much. */
export async function openConfirmation({ id }: ChangeRequest): Promise<void> {
  // Nothing is asked while other work is under way, so a caller that wants the question back must
  // wait until its own work has ended.
  if (branchWork.get().underWay !== null) return;
  const opened: Confirmation = { id, diff: null, error: null, choices: [] };
  changeRequests.set({ confirmation: opened });
  // Both outcomes become a part of a Confirmation, so the spread below fills in either diff or
  // error and leaves the other null. A failure therefore never rejects here.
  const found = await getChangeRequestDiff(id).then(
    (diff) => ({ diff }),
    (error) => ({ error: cloudFailureText(error) }),
  );
  // If the question was closed or opened again meanwhile, even for the same request, the stored
  // object is another one and this answer is dropped.
  if (changeRequests.get().confirmation === opened) changeRequests.set({ confirmation: { ...opened, ...found } });
}

export function chooseText(choice: TextChoice): void {
  const { confirmation } = changeRequests.get();
  if (!confirmation) return;
  // There is one choice for each value of seen. With choices for A and B, choosing again for A
  // leaves B and the new A.
  const others = confirmation.choices.filter(({ seen }) => seen !== choice.seen);
  changeRequests.set({ confirmation: { ...confirmation, choices: [...others, choice] } });
}

export const closeConfirmation = (): void => changeRequests.set({ confirmation: null });

export async function addForEveryone(request: ChangeRequest): Promise<void> {
  const { id, title, source, target } = request;
  // The choices must be read before closeConfirmation sets the confirmation to null. Without an
  // open question the list is empty.
  const { choices = [] } = changeRequests.get().confirmation ?? {};
  // Lives outside the callback because it is read once undertake has finished.
  let isUndecided = false;
  closeConfirmation();
  await undertake('add', 'review', 'Adding the changes failed.', async (onProgress) => {
    const { current, all } = branchesNow();
    const isOnSource = current === source;
    // Sets, because several attempts can report the same folder or token, and each should be told
    // once.
    const copies = new Set<string>();
    const overruled = new Set<string>();
    let unflushed: string[] = [];
    try {
      // The spread comes first, so the members written out after it win over any of the same name
      // from stepsOnBranch.
      const { merged, reason, kept, taken } = await runMergeLoop({
        ...stepsOnBranch({ branch: source, other: target }, (folder) => folder && copies.add(folder)),
        onProgress,
        async attemptMerge() {
          const attempt = await attemptCrMerge({ id, choices });
          // Replaced on each attempt rather than collected: only what the last attempt left unsent
          // counts.
          unflushed = attempt.unflushed;
          for (const token of attempt.overruledTokens ?? []) overruled.add(token);
          if (attempt.replacedIn) copies.add(attempt.replacedIn);
          // Texts on a failed attempt mean that a person has to choose. The flag is set before
          // refuse is called, so that it stands however refuse ends the attempt.
          isUndecided = !attempt.ok && attempt.texts !== undefined;
          if (isUndecided) refuse('The two copies say different things. Choose whose words count, then add them.');
          return attempt;
        },
        refusalOf(conflicts) {
          // Null means no refusal. Away from the source branch, the conflicts are named and the
          // reader is told to switch there.
          if (isOnSource) return null;
          const labels = conflicts.map(({ name }) => unitLabel(name)).join(', ');
          return `“${title}” and ${branchReference(target, all)} both changed ${labels}. Switch to “${branchTitle(source)}” and add the changes from there, so they can be combined with that copy's work.`;
        },
      });
      const shared = branchReference(target, all);
      // The notes are joined without separators, here and in the messages below, so each has to
      // bring its own leading space.
      const settled = overruledNote(overruled, shared) + keptOursNote(kept) + takenNote(taken, shared);
      const replaced = [...copies].map(whereCopiesLie).join('');
      if (!merged) return { error: (reason ?? 'The changes were not added.') + settled + replaced };
      const more = settled + replaced;
      const added = `Done — "${title}" is now in the shared copy`;
      // Another branch's files would take the place of what wasn't sent.
      if (isOnSource && unflushed.length > 0) {
        return { success: `${added}.${more}`, error: leftOutNote(unflushed, 'takes them along to a new copy') };
      }
      // A rejected move is turned into the same shape as a refused one. The merge has already
      // happened by then, so it must still be reported as a success.
      const move = await moveToBranch(target).catch((error) => ({
        ok: false as const,
        reason: cloudFailureText(error),
      }));
      if (!move.ok) return { success: `${added}.${more}`, error: move.reason };
      return { success: `${added}, and you're back on it.${more}${whereCopiesLie(move.replacedIn)}` };
    } finally {
      // Runs on every way out, failures included, and the result waits until branches and requests
      // have been reloaded.
      await reloadBranches();
      tellReplacedFiles();
      syncSoon();
      // There may be more for the next version now.
      void loadReleases();
    }
  });
  // Asks again with a freshly loaded diff and no choices. It has to come after undertake, since
  // openConfirmation does nothing while work is under way.
  if (isUndecided) await openConfirmation(request);
}
