/*
 * Switches between branches and creates new ones, reading the branch, the list and any pending
 * question from stores. Picking a branch calls changeBranch. If uncommitted work is in the way,
 * that puts a question in gitWork, which appears here and leads on to stashAndSwitch. A new branch
 * goes through runGitAction, so its outcome lands in gitWork too. While isBlocked is true the
 * controls that start git work are disabled, yet a question can still be cancelled.
 */
import { type FormEvent, useId, useState } from 'react';
import { Button, Select, TextInput } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { createGitBranch, gitState } from '../git-state.ts';
import { changeBranch, gitWork, runGitAction, stashAndSwitch } from './git-work.ts';

export function BranchSection({ isBlocked }: { isBlocked: boolean }) {
  // The select follows this value and not the last pick, so a switch that fails or awaits an
  // answer leaves the old branch selected.
  const branch = useStore(gitState, (now) => now.branch);
  const branches = useStore(gitState, (now) => now.branches);
  const id = useId();
  return (
    <section className="git-panel__section">
      <h3 className="git-panel__heading">Branch</h3>
      <div className="git-panel__field">
        <label className="git-panel__label" htmlFor={id}>
          Current branch
        </label>
        <Select
          id={id}
          size="small"
          value={branch}
          disabled={isBlocked}
          onChange={(event) => void changeBranch({ branch: event.currentTarget.value })}
        >
          {!branches.includes(branch) && <option value={branch}>{unlisted(branch)}</option>}
          {branches.map((name) => (
            <option key={name}>{name}</option>
          ))}
        </Select>
      </div>
      <StashQuestion isBlocked={isBlocked} />
      <NewBranch isBlocked={isBlocked} />
    </section>
  );
}

/**
 * Labels the extra option that gives the select a match when the list lacks the current branch.
 * 'HEAD' gets the sentence about a single commit, while an unlisted 'topic' keeps its name.
 */
function unlisted(branch: string): string {
  if (branch === '') return 'No commits yet';
  return branch === 'HEAD' ? 'No branch: a single commit is open' : branch;
}

function StashQuestion({ isBlocked }: { isBlocked: boolean }) {
  // The question is passed on whole, because its merged field decides which git call
  // stashAndSwitch makes.
  const question = useStore(gitWork, (now) => now.question);
  if (!question) return null;
  return (
    <div className="git-panel__notice" role="alert">
      <p className="git-panel__text">
        Uncommitted changes prevent switching to <strong>{question.branch}</strong>. Stash and switch?
      </p>
      <div className="git-panel__row">
        <Button size="small" disabled={isBlocked} onClick={() => stashAndSwitch(question)}>
          Stash and switch
        </Button>
        <Button size="small" variant="secondary" onClick={() => gitWork.set({ question: null })}>
          Cancel
        </Button>
      </div>
    </div>
  );
}

function NewBranch({ isBlocked }: { isBlocked: boolean }) {
  const [name, setName] = useState('');
  const create = async (event: FormEvent) => {
    event.preventDefault();
    const isCreated = await runGitAction(async () => {
      const reply = await createGitBranch(name.trim());
      return reply.ok ? reply : { ok: false, error: reply.error || 'Could not create branch.' };
    }, 'Branch created.');
    // After a failure the name stays in the field, ready to be corrected.
    if (isCreated) setName('');
  };
  return (
    <form className="git-panel__row" onSubmit={create}>
      <TextInput
        size="small"
        placeholder="New branch name"
        aria-label="New branch name"
        spellCheck={false}
        value={name}
        disabled={isBlocked}
        onChange={(event) => setName(event.currentTarget.value)}
      />
      <Button size="small" variant="secondary" type="submit" disabled={isBlocked || name.trim() === ''}>
        New branch
      </Button>
    </form>
  );
}
