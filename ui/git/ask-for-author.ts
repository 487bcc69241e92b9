import { setPanelOpen } from './git-state.ts';
import { gitWork, runGitAction } from './panel/git-work.ts';

/** For a commit that the designer hasn't asked for here: the panel opens with the two fields, and then it is made. */
export function askForAuthor(commit: () => Promise<unknown>): void {
  const after = async (remedy: () => Promise<unknown>) =>
    (await runGitAction(remedy)) && runGitAction(commit, 'Changes committed.');
  gitWork.set({ help: { about: 'author', after } });
  setPanelOpen(true);
}
