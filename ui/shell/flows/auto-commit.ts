import { commitChanges, createGitBranch, GitRefused, gitState, refresh } from '../../git/git-state.ts';
import { settings } from '../../workspace/settings.ts';

const NEW_WORK = 'Create ';

/**
 * Commits what a run of the agent has done. `summary` is its one line for the history. New work leaves the main branch
 * for one of its own. A failure is left to the window's error reports: the files are still there to be committed.
 */
export async function commitRun(summary: string): Promise<void> {
  if (!settings.get().gitAutoCommit) return;
  // The branch may have been changed in a terminal since the studio last looked.
  await refresh();
  const { active, branch, defaultBranch } = gitState.get();
  if (!active) return;
  if (summary.startsWith(NEW_WORK) && ['main', 'master', defaultBranch].includes(branch)) {
    // Refused, the work stays where it is.
    await createGitBranch(branchFor(summary.slice(NEW_WORK.length)));
  }
  const commit = () => commitChanges(summary, 'leave out');
  try {
    await commit();
  } catch (error) {
    if (!(error instanceof GitRefused && error.refusal.needsAuthor)) throw error;
    const { askForAuthor } = await import('../../git/ask-for-author.ts');
    askForAuthor(commit);
  }
}

const branchFor = (work: string) => `component/${work.toLowerCase().replace(/[^a-z0-9]+/g, '-')}`;
