import { createStore } from '../../store/store.ts';
import { finishMergedGitBranch, gitState, setPanelOpen, switchGitBranch } from '../git-state.ts';
import { inPlainWords } from '../plain-words.ts';

/** What the panel does and says. It outlives the panel, which may be closed while git is at work. */
interface GitWork {
  busy: boolean;
  error: string | null;
  notice: string | null;
  /** The change that uncommitted work is in the way of: the designer decides. */
  question: BranchChange | null;
}

interface BranchChange {
  branch: string;
  /** The branch that is left for good. */
  merged?: string | undefined;
}

interface Outcome extends Partial<Omit<GitWork, 'busy'>> {
  /** The designer has to hear of it, as of every failure. */
  isNews?: boolean;
}

const SILENCE = { error: null, notice: null, question: null };

export const gitWork = createStore<GitWork>({ busy: false, ...SILENCE });

/** For a panel that goes away. What git still does is told once it is done. */
export function forgetMessages(): void {
  gitWork.set(SILENCE);
}

/**
 * Runs one action and says how it went: `success`, or why it failed. `failure` stands before that where git's words, or
 * those of a project's own checks, wouldn't tell what became of the work. Answers whether it went well.
 */
export function runGitAction(
  // biome-ignore lint/suspicious/noConfusingVoidType: some actions have nothing to answer
  action: () => Promise<{ ok?: boolean; error?: string; url?: string; viaBrowser?: boolean } | void>,
  success: string | null = null,
  failure?: string,
): Promise<boolean> {
  return work(failure, async () => {
    const { ok, error, url, viaBrowser } = (await action()) ?? {};
    if (ok === false) return { error: error || 'The git operation failed.' };
    if (!url) return { notice: success };
    window.open(url, '_blank', 'noopener,noreferrer');
    return { notice: viaBrowser ? 'Finish opening the pull request in your browser.' : 'Pull request opened.' };
  });
}

export const changeBranch = (change: BranchChange): Promise<boolean> => work(undefined, () => leave(change, false));

/** For changes that are in the way: they move along. */
export const stashAndSwitch = (change: BranchChange): Promise<boolean> => work(undefined, () => leave(change, true));

async function leave({ branch, merged }: BranchChange, stash: boolean): Promise<Outcome> {
  const { branch: home } = gitState.get();
  const reply = await (merged ? finishMergedGitBranch(merged, { stash }) : switchGitBranch(branch, { stash }));
  if (!reply.ok) {
    if (reply.dirty && !stash) return { question: { branch, merged } };
    return { error: reply.error || 'Could not switch branch.' };
  }
  if (reply.stashKept) return { notice: stash ? keptFor(home, branch) : keptAt(branch), isNews: true };
  if (reply.stashReturned) return { notice: 'The changes that you had left on this branch are back.' };
  if (merged) return { notice: `Back on ${branch}.` };
  return { notice: stash ? 'Switched branches and restored your stashed changes.' : null };
}

async function work(failure: string | undefined, action: () => Promise<Outcome>): Promise<boolean> {
  gitWork.set({ busy: true, ...SILENCE });
  const { isNews, ...outcome } = await action().catch((reason: Error): Outcome => ({ error: reason.message }));
  const error = outcome.error ? [failure, inPlainWords(outcome.error)].filter(Boolean).join('\n') : null;
  gitWork.set({ busy: false, ...outcome, error });
  if (error || outcome.question || isNews) setPanelOpen(true);
  return !error && !outcome.question;
}

function keptFor(home: string, branch: string): string {
  const isBranch = home !== '' && home !== 'HEAD';
  const place = isBranch ? `wait on ${home}. Switch back, and they return.` : 'are kept in git’s stash.';
  return `You are on ${branch} now. Your uncommitted changes don’t fit onto it, so they ${place}`;
}

function keptAt(branch: string): string {
  return `The changes that you had left on ${branch} no longer fit onto it, so they stay in git’s stash.`;
}
