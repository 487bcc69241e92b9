import './git-panel.css';
import { GitBranch, X } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { Button, Icon, Spinner } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { gitState, refresh, refreshGitHub } from '../git-state.ts';
import { BranchSection } from './branch-section.tsx';
import { ChangesSection } from './changes-section.tsx';
import { Decision } from './decision.tsx';
import { forgetMessages, gitWork } from './git-work.ts';
import { GitHubHints } from './github-hints.tsx';
import { PullRequestSection } from './pull-request-section.tsx';
import { RemoteSection } from './remote-section.tsx';

export interface GitPanelProps {
  isAgentRunning: boolean;
  onClose: () => void;
}

export function GitPanel({ isAgentRunning, onClose }: GitPanelProps) {
  const isActive = useStore(gitState, (now) => now.active);
  const isUndecided = useStore(gitState, (now) => now.mode === null);
  const isBusy = useStore(gitWork, (now) => now.busy);
  const panel = useRef<HTMLDivElement>(null);
  useEffect(() => {
    panel.current?.focus();
    // The studio may have saved something since the last look, and GitHub's answer can take a minute.
    void refresh();
    return forgetMessages;
  }, []);
  useFreshGitHub(isActive);

  return (
    <div ref={panel} className="git-panel" role="dialog" aria-label="Git and GitHub" tabIndex={-1}>
      <header className="git-panel__header">
        <Icon icon={GitBranch} size="small" />
        <h2 className="git-panel__title">Git &amp; GitHub</h2>
        {isBusy && <Spinner size="small" label="Git is working" />}
        <Button
          className="git-panel__close"
          variant="ghost"
          size="small"
          aria-label="Close Git panel"
          leadingIcon={<Icon icon={X} size="small" />}
          onClick={onClose}
        />
      </header>
      <div className="git-panel__body">
        {!isActive && isUndecided && <Decision isBusy={isBusy} />}
        {isActive && <Sections isBlocked={isAgentRunning || isBusy} />}
      </div>
      <Message isWaiting={isActive && isAgentRunning} />
    </div>
  );
}
GitPanel.displayName = 'GitPanel';

function Sections({ isBlocked }: { isBlocked: boolean }) {
  return (
    <>
      <BranchSection isBlocked={isBlocked} />
      <ChangesSection isBlocked={isBlocked} />
      <RemoteSection isBlocked={isBlocked} />
      <PullRequestSection isBlocked={isBlocked} />
      <GitHubHints />
    </>
  );
}

/** Below all that scrolls, so that nobody misses it. */
function Message({ isWaiting }: { isWaiting: boolean }) {
  const error = useStore(gitWork, (now) => now.error);
  const done = useStore(gitWork, (now) => now.notice);
  const notice = isWaiting ? 'Git waits until the agent is done.' : done;
  if (error) {
    return (
      <p className="git-panel__message git-panel__message--error" role="alert">
        {error}
      </p>
    );
  }
  return (
    notice && (
      <p className="git-panel__message" role="status">
        {notice}
      </p>
    )
  );
}

/** Another branch may have a pull request too, and so may a remote that is new. */
function useFreshGitHub(isActive: boolean) {
  const branch = useStore(gitState, (now) => now.branch);
  const remote = useStore(gitState, (now) => now.remote?.url);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them changes what GitHub has to say
  useEffect(() => {
    // The last answer stays, and the panel works without a new one.
    if (isActive) refreshGitHub().catch(() => {});
  }, [isActive, branch, remote]);
}
