/*
 * Renders a row with a History button and, once it is pressed, the commit log below, where a click
 * on a commit unfolds its diff. The log is fetched by a press alone and then kept in the
 * component's state, so a later commit shows up after the next press. A failed fetch is reported
 * through the `error` of `gitWork`, not in the list.
 */
import { HistoryIcon } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { GitCommit } from '../../../common/project/git.ts';
import { Button, bringIntoView, Icon } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { fetchLog } from '../git-state.ts';
import { CommitDiff } from './commit-diff.tsx';
import { gitWork } from './git-work.ts';
import { gitTimeAgo } from './time-ago.ts';

/** `children` stand beside the button. */
export function History({ children }: { children: ReactNode }) {
  const isBusy = useStore(gitWork, (now) => now.busy);
  // Null until a fetch has succeeded, which shows nothing; an empty array is an answer and shows
  // its own text.
  const [commits, setCommits] = useState<GitCommit[] | null>(null);
  // Holds one sha at most, so opening a commit closes the one before.
  const [openSha, setOpenSha] = useState<string | null>(null);
  const load = async () => {
    gitWork.set({ error: null });
    setOpenSha(null);
    try {
      // When this throws, `setCommits` isn't reached and the earlier list stays on screen.
      setCommits(await fetchLog());
    } catch (reason) {
      gitWork.set({ error: (reason as Error).message });
    }
  };
  return (
    <>
      <div className="git-panel__row">
        {children}
        <Button
          size="small"
          variant="ghost"
          leadingIcon={<Icon icon={HistoryIcon} size="small" />}
          disabled={isBusy}
          onClick={load}
        >
          History
        </Button>
      </div>
      {commits?.length === 0 && <p className="git-panel__text">No commits yet.</p>}
      {commits && commits.length > 0 && (
        <ol ref={bringIntoView} className="git-panel__history" aria-label="History">
          {commits.map(({ sha, message, date }) => (
            <li key={sha}>
              <button
                type="button"
                className="git-panel__commit"
                aria-expanded={sha === openSha}
                onClick={() => setOpenSha(sha === openSha ? null : sha)}
              >
                <span className="git-panel__subject">{message}</span>
                <time className="git-panel__date" dateTime={date}>
                  {gitTimeAgo(date)}
                </time>
              </button>
              {sha === openSha && <CommitDiff sha={sha} />}
            </li>
          ))}
        </ol>
      )}
    </>
  );
}
