/*
 * Shows how the current branch stands with pull requests, provided that its remote is on GitHub. A
 * pull request known to `gitState` comes first; without one, the name of the branch decides
 * between a hint to start a branch and the form for a new pull request.
 */
import { ExternalLink } from 'lucide-react';
import type { PullRequest } from '../../../common/project/git.ts';
import { Badge, Button, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { gitState } from '../git-state.ts';
import { changeBranch } from './git-work.ts';
import { PullRequestForm } from './pull-request-form.tsx';

export function PullRequestSection({ isBlocked }: { isBlocked: boolean }) {
  const isOnGitHub = useStore(gitState, (now) => now.remote?.isGitHub);
  // Also the `key` of the form, so a switch of branches mounts a fresh one: neither the draft
  // checkbox nor an old proposal carries over.
  const branch = useStore(gitState, (now) => now.branch);
  // With `main` as the default branch, `main` gets the hint and `card` gets the form.
  const defaultBranch = useStore(gitState, (now) => now.defaultBranch);
  const pr = useStore(gitState, (now) => now.github?.pr);
  if (!isOnGitHub) return null;
  return (
    <section className="git-panel__section">
      <h3 className="git-panel__heading">Pull request</h3>
      {pr ? (
        <KnownPullRequest {...pr} isBlocked={isBlocked} />
      ) : ['', 'HEAD', defaultBranch].includes(branch) ? (
        <p className="git-panel__text">Start a branch to open a pull request.</p>
      ) : (
        <PullRequestForm key={branch} branch={branch} isBlocked={isBlocked} />
      )}
    </section>
  );
}

function KnownPullRequest({ number, url, title, state, isDraft, isBlocked }: PullRequest & { isBlocked: boolean }) {
  const branch = useStore(gitState, (now) => now.branch);
  // While this is empty or unknown, a merged pull request has no button back, as there is no
  // branch to name.
  const defaultBranch = useStore(gitState, (now) => now.defaultBranch);
  // The state is compared in capitals; the badge alone lowers it, as in "#12 merged".
  const isMerged = state === 'MERGED';
  return (
    <>
      <p className="git-panel__pull-request">
        <Badge size="extra-small" variant={isMerged ? 'success' : 'info'}>
          #{number} {state.toLowerCase()}
        </Badge>
        {isDraft && <Badge size="extra-small">Draft</Badge>}
        {title}
      </p>
      <div className="git-panel__row">
        <Button
          size="small"
          variant="secondary"
          href={url}
          target="_blank"
          rel="noopener noreferrer"
          trailingIcon={<Icon icon={ExternalLink} size="small" />}
        >
          View on GitHub
        </Button>
        {isMerged && defaultBranch && (
          <Button
            size="small"
            disabled={isBlocked}
            onClick={() => changeBranch({ branch: defaultBranch, merged: branch })}
          >
            Back to {defaultBranch}
          </Button>
        )}
      </div>
    </>
  );
}
