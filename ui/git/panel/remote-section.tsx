/*
 * Connects the repository with its remote. With a remote, it shows how far the two are apart and
 * offers push and pull; without one, it offers to publish to GitHub, or links to instructions.
 * Both the choice and the numbers come from `gitState`, so the view follows the store and not the
 * outcome of a click.
 */
import { ArrowDown, ArrowUp } from 'lucide-react';
import { useState } from 'react';
import { Button, Checkbox, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { fetchRemote, gitState, publishGitHub } from '../git-state.ts';
import { pull, push, runGitAction } from './git-work.ts';
import { RemoteHelp } from './help.tsx';

const REMOTE_HELP =
  'https://docs.github.com/en/repositories/creating-and-managing-repositories/creating-a-new-repository';

export function RemoteSection({ isBlocked }: { isBlocked: boolean }) {
  // Any remote counts here, on GitHub or not.
  const hasRemote = useStore(gitState, (now) => now.remote !== null);
  return (
    <section className="git-panel__section">
      <h3 className="git-panel__heading">Sync with remote</h3>
      {hasRemote ? <Exchange isBlocked={isBlocked} /> : <Publish isBlocked={isBlocked} />}
    </section>
  );
}

/**
 * Fetches only after a push that didn't succeed. With 1 ahead and 0 behind, Pull is disabled; if
 * the fetch then finds 2 new commits, the button reads "Pull ↓2" and can be pressed. A failed
 * fetch is ignored.
 */
async function pushAndCount(): Promise<void> {
  // The remote may be ahead, which the numbers then show.
  if (!(await push())) await fetchRemote().catch(() => {});
}

function Exchange({ isBlocked }: { isBlocked: boolean }) {
  // Without an upstream, Push stays enabled even at 0 ahead, since the branch itself may still
  // have to reach the remote, while Pull has nothing to pull from. With an upstream, each button
  // needs a count above 0.
  const { upstream, ahead, behind, remote } = useStore(gitState, (now) => now);
  return (
    <>
      <p className="git-panel__text git-panel__distance">
        {upstream ? (
          <>
            <Icon icon={ArrowUp} size="small" />
            {ahead} {'\u00a0'} <Icon icon={ArrowDown} size="small" />
            {behind} against {upstream}
          </>
        ) : (
          `Remote: ${remote?.name}`
        )}
      </p>
      <div className="git-panel__row">
        <Button
          size="small"
          variant="secondary"
          disabled={isBlocked || (upstream !== null && ahead === 0)}
          onClick={pushAndCount}
        >
          Push{ahead > 0 && ` ↑${ahead}`}
        </Button>
        <Button
          size="small"
          variant="secondary"
          disabled={isBlocked || upstream === null || behind === 0}
          onClick={() => pull()}
        >
          Pull{behind > 0 && ` ↓${behind}`}
        </Button>
      </div>
      <RemoteHelp isBlocked={isBlocked} />
    </>
  );
}

function Publish({ isBlocked }: { isBlocked: boolean }) {
  // Undefined as long as nothing is known of GitHub, which shows the link just as `false` does.
  const canPublish = useStore(gitState, (now) => now.github?.ghAuthed);
  // Starts as true, so a public repository takes a deliberate untick.
  const [isPrivate, setIsPrivate] = useState(true);
  return (
    <>
      <p className="git-panel__text">This repository only lives on this machine.</p>
      {canPublish ? (
        <div className="git-panel__row">
          <Checkbox size="small" checked={isPrivate} onChange={(event) => setIsPrivate(event.currentTarget.checked)}>
            Private repository
          </Checkbox>
          <Button
            size="small"
            disabled={isBlocked}
            onClick={() => runGitAction(() => publishGitHub(isPrivate), 'Published to GitHub.')}
          >
            Publish to GitHub
          </Button>
        </div>
      ) : (
        <a className="git-panel__link" href={REMOTE_HELP} target="_blank" rel="noopener noreferrer">
          Learn how to add a remote
        </a>
      )}
    </>
  );
}
