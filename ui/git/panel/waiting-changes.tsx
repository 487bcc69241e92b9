/*
 * Shows a notice for a switch that broke off and one for each of the first sets of changes that
 * were put aside, with buttons that bring the files back through `runGitAction`. Both are read
 * from `gitState`, so a notice goes when the store no longer holds its cause. A set is first
 * brought back to where the user is; a new branch is offered once that has failed.
 */
import { useState } from 'react';
import type { StashedChanges } from '../../../common/project/git.ts';
import { counted } from '../../../common/text/counted.ts';
import { Button } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { gitState, putFilesBack, returnStashed } from '../git-state.ts';
import { runGitAction } from './git-work.ts';
import { gitTimeAgo } from './time-ago.ts';

/**
 * Sets beyond this are only counted: of 5, three get a notice and the text says that "2 older sets
 * of changes wait".
 */
const MOST_SHOWN = 3;

/** What stands between the designer and their files: changes that were put aside, and a switch that broke off. */
export function WaitingChanges({ isBlocked }: { isBlocked: boolean }) {
  const stashed = useStore(gitState, (now) => now.stashed) ?? [];
  // Below zero with fewer than three sets, which the check for `older > 0` treats like none.
  // Calling the rest older relies on `stashed` having the newest first.
  const older = stashed.length - MOST_SHOWN;
  const interrupted = useStore(gitState, (now) => now.interrupted);
  return (
    <>
      {interrupted && (
        <div className="git-panel__notice" role="alert">
          <p className="git-panel__text">{interrupted}</p>
          <p className="git-panel__text">
            Nothing is committed until they are whole again. Whatever differs is put aside first, and waits here.
          </p>
          <div className="git-panel__row">
            <Button
              size="small"
              disabled={isBlocked}
              onClick={() => runGitAction(putFilesBack, 'The files are whole again.')}
            >
              Put the files back
            </Button>
          </div>
        </div>
      )}
      {stashed.slice(0, MOST_SHOWN).map((changes) => (
        <PutAside key={changes.id} changes={changes} isBlocked={isBlocked} />
      ))}
      {older > 0 && (
        <p className="git-panel__text">
          {older === 1 ? 'One older set of changes waits' : `${older} older sets of changes wait`} in git’s stash, too.
        </p>
      )}
    </>
  );
}

function PutAside({ changes, isBlocked }: { changes: StashedChanges; isBlocked: boolean }) {
  const { id, branch, date, files } = changes;
  // The notice names the branch of the changes only when it differs from this one.
  const here = useStore(gitState, (now) => now.branch);
  // Belongs to one notice, which is keyed by the id of its set, so a failure here offers no new
  // branch on the others.
  const [hasNoPlace, setHasNoPlace] = useState(false);
  const bringBack = async (apart: boolean) => {
    const isBack = await runGitAction(() => returnStashed(id, apart), `${counted(files, 'changed file')} came back.`);
    // Whatever the reason of the failure, the second button appears; a success takes it away
    // again.
    setHasNoPlace(!isBack);
  };
  return (
    <div className="git-panel__notice">
      <p className="git-panel__text">
        {counted(files, 'changed file')}{' '}
        {branch && branch !== here && (
          <>
            of <strong>{branch}</strong>{' '}
          </>
        )}
        {files === 1 ? 'was' : 'were'} put aside {gitTimeAgo(date)} and {files === 1 ? 'waits' : 'wait'} here.
      </p>
      <div className="git-panel__row">
        <Button size="small" variant="secondary" disabled={isBlocked} onClick={() => bringBack(false)}>
          Bring back
        </Button>
        {hasNoPlace && (
          <Button size="small" variant="secondary" disabled={isBlocked} onClick={() => bringBack(true)}>
            Bring back on a new branch
          </Button>
        )}
      </div>
    </div>
  );
}
