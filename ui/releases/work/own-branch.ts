/** What a designer does with the branch that is open, until it is in review. */
import type { BranchUpdateResult, TextNews } from '../../../common/sync/branches.ts';
import { counted } from '../../../common/text/counted.ts';
import { branchesNow, moveToBranch, recordOf, startBranch } from '../../branches/branches.ts';
import { getBranchUpdateStatus, updateBranchFromBase } from '../../bridge/branches.ts';
import { createChangeRequest, getUnsharedLocalChanges } from '../../bridge/change-requests.ts';
import { createStore, createTurns } from '../../store/store.ts';
import { tellReplacedFiles, whereCopiesLie } from '../../workspace/library-files.ts';
import { stepsOnBranch } from '../merges/cloud-merge.ts';
import { runMergeLoop } from '../merges/merge-loop.ts';
import { keptOursNote, leftOutNote, overruledNote, takenNote } from '../merges/merge-texts.ts';
import { reloadBranches } from '../review/change-requests.ts';
import { branchReference, branchTitle, isShared } from '../stage/branch-names.ts';
import { forgetSaid, refuse, syncSoon, undertake } from '../stage/undertaking.ts';

/**
 * What the forms, the leaving question and the actions below share. Each of them sets only the
 * fields it names and counts on the others staying as they are.
 */
export interface OwnBranch {
  /** What the branch's base has got since; null when it can't have any news, or nobody knows. */
  update: BranchUpdateResult | null;
  /** The form that is open. */
  form: 'start' | 'share' | null;
  /** As written so far. */
  name: string;
  title: string;
  /** Where one wants to go, though something here was sent to nobody. */
  leaving: { name: string; unsent: readonly string[] } | null;
  /** Why there was nothing to share. */
  unshared: { message: string; files: readonly string[] } | null;
}

const UNTOUCHED: OwnBranch = { update: null, form: null, name: '', title: '', leaving: null, unshared: null };

export const ownBranch = createStore(UNTOUCHED);

/** For whoever leaves the page. What is under way still needs its form. */
export function leaveOwnBranch(): void {
  // `forgetSaid` returns false while something is under way, and then nothing is reset. `update`
  // is carried over, since it tells of the branch and not of what was typed.
  if (forgetSaid()) ownBranch.set({ ...UNTOUCHED, update: ownBranch.get().update });
}

const turn = createTurns();

export async function loadUpdate(): Promise<void> {
  // Taken before the first await, so that turns follow the order of the calls. A slow answer that
  // a later load has overtaken is dropped, or it could put news of a branch left meanwhile in
  // place of the current one's.
  const isNewest = turn();
  const record = recordOf(branchesNow());
  // For a branch that is unknown, not open, shared or without a base nothing is asked, and
  // `update` becomes null.
  const hasBase = record?.status === 'open' && record.base !== null && !isShared(record);
  // A failed request gives null as well, so not knowing looks the same as having no news.
  const update = hasBase ? await getBranchUpdateStatus().catch(() => null) : null;
  if (isNewest()) ownBranch.set({ update });
}

/** With `leavesUnsent`, what was tried on a branch that was only looked at stays behind. */
export function switchTo(name: string, leavesUnsent = false): Promise<void> {
  // An earlier question goes first; if changes are still unsent, the answer of `moveToBranch`
  // below raises it again.
  ownBranch.set({ leaving: null });
  return undertake('switch', 'work', 'Switching failed.', async () => {
    if (name === branchesNow().current) return;
    const move = await moveToBranch(name, leavesUnsent);
    // Unsent changes are a question, not a failure: `LeavingQuestion` shows it and may call this
    // again with `leavesUnsent` set. This must come before the refusal, which would show an error
    // instead.
    if (!move.ok && move.unsent) {
      ownBranch.set({ leaving: { name, unsent: move.unsent } });
      return;
    }
    // `refuse` throws, so past this line the move has succeeded; `undertake` catches the reason
    // and shows it.
    if (!move.ok) refuse(move.reason);
    ownBranch.set({ unshared: null });
    syncSoon();
    return move.replacedIn ? { success: `You are on “${name}” now.${whereCopiesLie(move.replacedIn)}` } : undefined;
  });
}

const LONGEST_NAME = 100;

/** What stays of a name for a new branch as it is typed: the letters of every script. */
export const branchNameAsTyped = (typed: string): string =>
  typed
    .normalize('NFC')
    .replace(/[^\p{L}\p{M}\p{N}_-]/gu, '-')
    .toLowerCase()
    .slice(0, LONGEST_NAME);

export async function startNewWork(): Promise<void> {
  // Dashes at the ends are cut only here, as cutting them during typing would make “button-hover”
  // impossible to write. “-hover-fix-” becomes “hover-fix”, and “---” becomes empty and is
  // refused.
  const name = ownBranch.get().name.replace(/^-+|-+$/g, '');
  await undertake('start', 'work', 'Creating the working copy failed.', async () => {
    if (!name) refuse('A copy needs a name with at least one letter or number.');
    const move = await startBranch(name);
    // Set before the refusal throws, so that the form, which stays open, offers the proposed name
    // for the next try.
    if (!move.ok && move.proposal) ownBranch.set({ name: move.proposal });
    if (!move.ok) refuse(move.reason || 'Creating the working copy failed.');
    ownBranch.set({ unshared: null, name: '', form: null, leaving: null });
    await reloadBranches();
    syncSoon();
    const copies = whereCopiesLie(move.replacedIn);
    // Both can be there at once: a remark is shown as an error although the copy was started.
    return {
      ...(copies && { success: `You are on “${move.name}” now.${copies}` }),
      ...(move.remark !== undefined && { error: move.remark }),
    };
  });
}

export function shareForReview(): Promise<void> {
  return undertake('share', 'work', 'Sharing for review failed.', async () => {
    // An empty title gives way to the branch's name in words: `fix-button_hover` is shared as “Fix
    // button hover”.
    const title = ownBranch.get().title.trim() || branchTitle(branchesNow().current);
    // The same words again would be no news to a screen reader.
    ownBranch.set({ unshared: null });
    const outcome = await createChangeRequest({ title });
    const { unflushed } = outcome;
    // Told on both ways out: beside the success, or alone when no request came about.
    const leftOut = unflushed.length > 0 ? { error: leftOutNote(unflushed) } : {};
    if (!outcome.ok) {
      // The explanation is fetched only when nothing was left out, since otherwise `leftOut`
      // already has something to say.
      if (unflushed.length === 0) ownBranch.set({ unshared: await explainNothing() });
      return leftOut;
    }
    // Cleared only now, so that a failure doesn't cost the words typed.
    ownBranch.set({ title: '', form: null });
    await reloadBranches();
    const success = `Shared for review — "${title}" is now waiting in step 2 for your teammates.`;
    // Because `success` is set, `undertake` notes the current branch as waiting, and `endWaiting`
    // can later take the message back.
    return { success, ...leftOut };
  });
}

async function explainNothing(): Promise<OwnBranch['unshared']> {
  // A failed lookup counts as an empty list and doesn't make the sharing fail.
  const files = (await getUnsharedLocalChanges().catch(() => null)) ?? [];
  const message =
    files.length > 0
      ? "None of your changes on this copy are shared through Corvalen, so there is nothing to review yet. Corvalen shares tokens, components, recipes, specs, corvalen.yml and each library's own files — these files changed but stay on this computer:"
      : 'Nothing has changed on this copy yet — make some changes first, then share them.';
  return { message, files };
}

/** What there is of it, each for an enumeration. */
export function newsParts({
  components,
  tokens,
  texts,
}: {
  components: number;
  tokens: number;
  texts: readonly TextNews[];
}) {
  // A set, because several merge attempts may bring news of the same text: two of kind `guidance`
  // give “the guidance” once. Contested texts are left to `contestedNote`.
  const joined = new Set(texts.filter(({ isContested }) => !isContested).map(({ kind }) => TEXT_NAMES[kind]));
  return [
    ...(components > 0 ? [counted(components, 'component')] : []),
    ...(tokens > 0 ? [counted(tokens, 'token')] : []),
    ...joined,
  ];
}

const TEXT_NAMES = { guidance: 'the guidance', config: 'the settings' };

function contestedNote(texts: readonly TextNews[]): string {
  const names = new Set(texts.filter(({ isContested }) => isContested).map(({ kind }) => TEXT_NAMES[kind]));
  // The note is appended to a sentence, so it is empty without contested texts and otherwise
  // begins with its own space.
  if (names.size === 0) return '';
  return ` You both changed the same words of ${[...names].join(' and ')}: you choose between them when this copy is added.`;
}

/** Brings this branch what its base has got since. */
export function getLatest(): Promise<void> {
  return undertake('latest', 'work', 'Getting the latest changes failed.', async (onProgress) => {
    const now = branchesNow();
    // The base named by the loaded update comes before the one in the record. If neither is known,
    // `branchReference` makes “the shared copy” of null.
    const other = ownBranch.get().update?.base ?? recordOf(now)?.base ?? null;
    const base = branchReference(other, now.all);
    // Gathered outside the loop, since `attemptMerge` may run more than once: the sums grow with
    // each run, and the sets keep a folder or token from being named twice.
    const brought = { components: 0, tokens: 0 };
    let texts: readonly TextNews[] = [];
    const copies = new Set<string>();
    const overruled = new Set<string>();
    const noteCopies = (folder: string | null | undefined) => void (folder && copies.add(folder));
    // Until it is known that there is no news.
    let hasNews = true;
    // Counts towards `hasNews` but is in no message, so files can be told of and synced even when
    // the text says “Already up to date.”
    let tokensWritten = 0;
    try {
      const { merged, reason, rebased, kept, taken } = await runMergeLoop({
        ...stepsOnBranch({ branch: now.current, other }, noteCopies),
        unfinishedNote: 'your copy keeps its own version',
        onProgress,
        async attemptMerge() {
          const update = await updateBranchFromBase();
          // Throws out of the loop while `hasNews` is still true. Earlier attempts may have
          // written files, so `finally` then tells of them and syncs all the same.
          if (!update.ok) refuse(update.reason);
          noteCopies(update.replacedIn);
          brought.components += update.components.length;
          brought.tokens += update.tokens;
          tokensWritten += update.tokensWritten;
          texts = [...texts, ...update.texts];
          for (const token of update.overruledTokens ?? []) overruled.add(token);
          // Conflicts go back to the loop as a result, not as an error, so that it can deal with
          // them.
          return update.conflicts.length > 0 ? { ok: false, conflicts: update.conflicts } : { ok: true };
        },
      });
      const parts = newsParts({ ...brought, texts });
      hasNews = parts.length + rebased.length + kept.length + taken.length + tokensWritten > 0;
      const replaced = [...copies].map(whereCopiesLie).join('');
      const settled = overruledNote(overruled, base) + keptOursNote(kept) + takenNote(taken, base);
      // Returned and not thrown, so that the notes on what was settled and where the copies lie
      // reach the designer along with the error.
      if (!merged) return { error: (reason ?? 'Getting the latest changes did not finish.') + settled + replaced };
      const combined = rebased.length > 0 ? ` Combined your changes to ${rebased.join(', ')} with theirs.` : '';
      const more = combined + settled + contestedNote(texts);
      // Nothing brought in isn't enough for this answer: something combined, settled or contested
      // needs the longer one below.
      if (parts.length === 0 && !more) return { success: `Already up to date.${replaced}` };
      const news = parts.length > 0 ? ` — brought in ${parts.join(' and ')}` : '';
      return { success: `Up to date with ${base}${news}.${more}${replaced}` };
    } finally {
      // Reached on every way out, also after a throw, and skipped only once the counts have shown
      // that nothing came.
      if (hasNews) {
        tellReplacedFiles();
        syncSoon();
      }
    }
  });
}
