/*
 * Asks whether git should be used for a folder that already is a repository, and stores either
 * answer with setMode through runGitAction, which reports a failure in the panel's message line.
 */
import type { GitMode } from '../../../common/project/git.ts';
import { Button } from '../../kit/kit.ts';
import { setMode } from '../git-state.ts';
import { runGitAction } from './git-work.ts';

export function Decision({ isBusy }: { isBusy: boolean }) {
  // The outer call only builds a click handler, so nothing is stored during rendering. Without a
  // success text, a reply that brings no notice leaves the message line empty.
  const decide = (mode: GitMode) => () => runGitAction(() => setMode(mode));
  return (
    <section className="git-panel__section">
      <h3 className="git-panel__question">Track your work in git here?</h3>
      <p className="git-panel__text">
        This folder is already a Git repository. Git history and pull requests stay separate from Corvalen cloud
        branches.
      </p>
      <div className="git-panel__row">
        <Button size="small" disabled={isBusy} onClick={decide('enabled')}>
          Use git
        </Button>
        <Button size="small" variant="secondary" disabled={isBusy} onClick={decide('disabled')}>
          Not for this project
        </Button>
      </div>
    </section>
  );
}
