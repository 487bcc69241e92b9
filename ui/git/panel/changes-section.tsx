/*
 * Shows the uncommitted files and lets the designer commit them or take back the last commit. Both
 * actions run through runGitAction, which keeps the busy flag, the messages and any help in
 * gitWork. When a commit is refused for a reason that has a remedy, Help offers it here and can
 * run the same commit again. The message being typed lives in the drafts store, and only a commit
 * that yields a sha empties it.
 */
import { Undo2 } from 'lucide-react';
import type { FormEvent } from 'react';
import { listedNames } from '../../../common/text/listed-names.ts';
import { Badge, Button, Icon, TextInput } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { commitChanges, gitState, revertLast } from '../git-state.ts';
import { ChangedFiles } from './changed-files.tsx';
import { drafts } from './drafts.ts';
import { runGitAction } from './git-work.ts';
import { Help } from './help.tsx';
import { History } from './history.tsx';
import { WaitingChanges } from './waiting-changes.tsx';

export function ChangesSection({ isBlocked }: { isBlocked: boolean }) {
  const files = useStore(gitState, (now) => now.changedFiles);
  // Changed files alone don't allow a commit: an interrupted operation holds it back too.
  const isInterrupted = useStore(gitState, (now) => now.interrupted !== undefined);
  return (
    <section className="git-panel__section">
      <h3 className="git-panel__heading">
        Changes
        <Badge size="xx-small" variant={files.length > 0 ? 'warning' : 'success'}>
          {files.length}
        </Badge>
      </h3>
      <WaitingChanges isBlocked={isBlocked} />
      {files.length > 0 ? <ChangedFiles files={files} /> : <p className="git-panel__text">Working tree is clean.</p>}
      <Commit isBlocked={isBlocked} isPossible={files.length > 0 && !isInterrupted} />
      <Help isBlocked={isBlocked} />
      <History>
        <Button
          size="small"
          variant="ghost"
          leadingIcon={<Icon icon={Undo2} size="small" />}
          title="Adds a commit that takes back the last one"
          disabled={isBlocked}
          onClick={() => runGitAction(undoLast, 'Last commit undone.')}
        >
          Undo last
        </Button>
      </History>
    </section>
  );
}

/**
 * A notice in the reply replaces the success text given to runGitAction. Failures, and replies
 * without stays, pass through unchanged, so the plain 'Last commit undone.' or the error is shown.
 */
async function undoLast() {
  const reply = await revertLast();
  if (!reply.ok || !reply.stays) return reply;
  return { ...reply, notice: `Last commit undone. What your team had sent stays: ${listedNames(reply.stays)}.` };
}

function Commit({ isBlocked, isPossible }: { isBlocked: boolean; isPossible: boolean }) {
  const message = useStore(drafts, (now) => now.commitMessage);
  const commit = async (event: FormEvent) => {
    event.preventDefault();
    await runGitAction(
      async (secretFiles) => {
        // The first run has no secretFiles. After a refusal over secrets, Help repeats this action
        // with 'leave out' or 'commit'.
        const { sha } = await commitChanges(message.trim(), secretFiles);
        // A reply without a sha counts as a failure, so it has to throw: returning normally would
        // announce 'Changes committed.' The dirty flag then tells files that were kept out from a
        // tree with nothing left to commit.
        if (sha) drafts.set({ commitMessage: '' });
        else if (gitState.get().dirty) throw new Error('This project keeps the changed files out of its commits.');
        else throw new Error('There were no changes left.');
      },
      'Changes committed.',
      'Nothing was committed.',
    );
  };
  return (
    <form className="git-panel__row" onSubmit={commit}>
      <TextInput
        size="small"
        placeholder="Commit message"
        aria-label="Commit message"
        value={message}
        disabled={isBlocked}
        onChange={(event) => drafts.set({ commitMessage: event.currentTarget.value })}
      />
      <Button size="small" type="submit" disabled={isBlocked || !isPossible || message.trim() === ''}>
        Commit
      </Button>
    </form>
  );
}
