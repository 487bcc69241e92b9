import type { GitAnswer, GitRefusal, SecretFilesChoice } from '../../../common/project/git.ts';
import { createStore } from '../../store/store.ts';
import {
  finishMergedGitBranch,
  GitRefused,
  gitState,
  pullRemote,
  pushRemote,
  setPanelOpen,
  switchGitBranch,
} from '../git-state.ts';
import { inPlainWords } from '../plain-words.ts';

/** What the panel does and says. It outlives the panel, which may be closed while git is at work. */
interface GitWork {
  busy: boolean;
  error: string | null;
  notice: string | null;
  /** The change that uncommitted work is in the way of: the designer decides. */
  question: BranchChange | null;
  /** What the designer can do about a refusal. */
  help: GitHelp | null;
}

/** `after` does that first and then tries the action again; `again` only tries it. */
export type GitHelp =
  | { about: 'parted commits' }
  | { about: 'author' | 'lock' | 'new remote'; after: (remedy: () => Promise<GitAnswer>) => Promise<boolean> }
  | { about: 'secrets'; files: string[]; again: (choice: SecretFilesChoice) => Promise<boolean> };

interface BranchChange {
  branch: string;
  /** The branch that is left for good. */
  merged?: string | undefined;
}

interface Outcome extends Partial<Omit<GitWork, 'busy' | 'help'>> {
  refusal?: Refusal | undefined;
  /** The designer has to hear of it, as of every failure. */
  isNews?: boolean;
}

type Refusal = GitRefusal & { secrets?: string[] };

const SILENCE = { error: null, notice: null, question: null, help: null };

export const gitWork = createStore<GitWork>({ busy: false, ...SILENCE });

/** For a panel that goes away. What git still does is told once it is done. */
export function forgetMessages(): void {
  gitWork.set(SILENCE);
}

/** Some actions have nothing to answer. */
type GitAction = (secretFiles?: SecretFilesChoice) => Promise<unknown>;

/**
 * Runs one action and says how it went: `success`, or why it failed. `failure` stands before that where git's words, or
 * those of a project's own checks, wouldn't tell what became of the work. Answers whether it went well.
 */
export function runGitAction(
  action: GitAction,
  success: string | null = null,
  failure?: string,
  secretFiles?: SecretFilesChoice,
): Promise<boolean> {
  const again = (choice = secretFiles) => runGitAction(action, success, failure, choice);
  return work(failure, again, async () => {
    const reply = ((await action(secretFiles)) ?? {}) as Partial<Refusal> & {
      url?: string;
      viaBrowser?: boolean;
      notice?: string;
    };
    if (reply.ok === false) return { error: reply.error || 'The git operation failed.', refusal: reply as Refusal };
    const { url, viaBrowser, notice = success } = reply;
    if (!url) return { notice };
    window.open(url, '_blank', 'noopener,noreferrer');
    return { notice: viaBrowser ? 'Finish opening the pull request in your browser.' : 'Pull request opened.' };
  });
}

/** With `putAside`, after the designer has been asked. */
export const pull = (putAside = false): Promise<boolean> =>
  work(
    'Nothing was pulled.',
    () => pull(putAside),
    async () => {
      const reply = await pullRemote(putAside);
      if (!reply.ok) return { error: reply.error, refusal: reply };
      const kept = reply.putAside && ` Your own commits are on ${reply.putAside} now.`;
      return { notice: `Pulled from remote.${kept || ''}` };
    },
  );

/** With `join`, after the designer has been asked. */
export const push = (join = false): Promise<boolean> =>
  work(
    'Nothing was pushed.',
    () => push(join),
    async () => {
      const reply = await pushRemote(join);
      if (!reply.ok) return { error: reply.error, refusal: reply };
      return {
        notice: reply.tookIn ? `Pushed to remote, together with what is new on ${reply.tookIn}.` : 'Pushed to remote.',
      };
    },
  );

export const changeBranch = (change: BranchChange): Promise<boolean> =>
  work(
    undefined,
    () => changeBranch(change),
    () => leave(change, false),
  );

/** For changes that are in the way: they move along. */
export const stashAndSwitch = (change: BranchChange): Promise<boolean> =>
  work(
    undefined,
    () => stashAndSwitch(change),
    () => leave(change, true),
  );

async function leave({ branch, merged }: BranchChange, stash: boolean): Promise<Outcome> {
  const { branch: home } = gitState.get();
  const reply = await (merged ? finishMergedGitBranch(merged, { stash }) : switchGitBranch(branch, { stash }));
  if (!reply.ok) {
    if (reply.dirty && !stash) return { question: { branch, merged } };
    return { error: reply.error || 'Could not switch branch.', refusal: reply };
  }
  if (reply.stashKept) return { notice: stash ? keptFor(home, branch) : keptAt(branch), isNews: true };
  if (reply.stashReturned) return { notice: 'The changes that you had left on this branch are back.' };
  if (merged) return { notice: `Back on ${branch}.` };
  return { notice: stash ? 'Switched branches and restored your stashed changes.' : null };
}

async function work(
  failure: string | undefined,
  again: (choice?: SecretFilesChoice) => Promise<boolean>,
  action: () => Promise<Outcome>,
): Promise<boolean> {
  gitWork.set({ busy: true, ...SILENCE });
  const { isNews, refusal, ...outcome } = await action().catch(
    (reason: Error): Outcome => ({
      error: reason.message,
      refusal: reason instanceof GitRefused ? reason.refusal : undefined,
    }),
  );
  const help = refusal ? helpWith(refusal, again) : null;
  // The help says what is the matter.
  const error = outcome.error && !help ? [failure, inPlainWords(outcome.error)].filter(Boolean).join('\n') : null;
  gitWork.set({ busy: false, ...outcome, error, help });
  if (error || help || outcome.question || isNews) setPanelOpen(true);
  return !error && !help && !outcome.question;
}

function helpWith(
  { needsAuthor, hasStaleLock, hasParted, isNewRemote, secrets }: Refusal,
  again: (choice?: SecretFilesChoice) => Promise<boolean>,
): GitHelp | null {
  if (secrets) return { about: 'secrets', files: secrets, again };
  if (hasParted) return { about: 'parted commits' };
  if (!needsAuthor && !hasStaleLock && !isNewRemote) return null;
  const after = async (remedy: () => Promise<GitAnswer>) => (await runGitAction(remedy)) && again();
  return { about: needsAuthor ? 'author' : hasStaleLock ? 'lock' : 'new remote', after };
}

function keptFor(home: string, branch: string): string {
  const isBranch = home !== '' && home !== 'HEAD';
  const place = isBranch ? `wait on ${home}. Switch back, and they return.` : 'are kept in git’s stash.';
  return `You are on ${branch} now. Your uncommitted changes don’t fit onto it, so they ${place}`;
}

function keptAt(branch: string): string {
  return `The changes that you had left on ${branch} no longer fit onto it, so they stay in git’s stash.`;
}
