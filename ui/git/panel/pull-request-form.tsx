/*
 * Lets the user write the title and description of a pull request for the branch, and open it. The
 * fields show the text kept for the branch in `drafts`, or else a proposal from `getPrDraft`; the
 * first edit stores a text of the user's own, and newer proposals no longer show from then on.
 * Opening goes through `runGitAction`, after which the state of GitHub is read again.
 */
import { useEffect, useId, useState } from 'react';
import { Button, Checkbox, TextArea, TextInput } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { getPrDraft, gitState, openPullRequest, refreshGitHub } from '../git-state.ts';
import { drafts, dropPullRequest, keepPullRequest, type PullRequestText } from './drafts.ts';
import { runGitAction } from './git-work.ts';

interface PullRequestFormProps {
  branch: string;
  isBlocked: boolean;
}

export function PullRequestForm({ branch, isBlocked }: PullRequestFormProps) {
  const proposal = useProposal();
  const text = useStore(drafts, (now) => now.pullRequests[branch]) ?? proposal;
  const [isDraft, setIsDraft] = useState(false);
  const id = useId();
  // Stores title and body together, because a kept text replaces the proposal as a whole: after an
  // edit of the title alone, the proposed body would otherwise be gone.
  const edit = (change: Partial<PullRequestText>) => keepPullRequest(branch, { ...text, ...change });
  const open = async () => {
    await runGitAction(async () => {
      const reply = await openPullRequest(text.title, text.body, isDraft);
      // On GitHub's own page it isn't open yet.
      if (reply.ok && !reply.viaBrowser) dropPullRequest(branch);
      return reply;
    }, 'Pull request created.');
    // Once the store knows the pull request, `PullRequestSection` shows it in place of this form.
    // A refresh that fails is ignored.
    await refreshGitHub().catch(() => {});
  };

  return (
    // No form that Enter would send: others see what comes of it.
    <div className="git-panel__form">
      <label className="git-panel__label" htmlFor={`${id}-title`}>
        Title
      </label>
      <TextInput
        id={`${id}-title`}
        size="small"
        value={text.title}
        disabled={isBlocked}
        onChange={(event) => edit({ title: event.currentTarget.value })}
      />
      <label className="git-panel__label" htmlFor={`${id}-body`}>
        Description
      </label>
      <TextArea
        id={`${id}-body`}
        size="small"
        rows={4}
        value={text.body}
        disabled={isBlocked}
        onChange={(event) => edit({ body: event.currentTarget.value })}
      />
      <div className="git-panel__row">
        <Checkbox size="small" checked={isDraft} onChange={(event) => setIsDraft(event.currentTarget.checked)}>
          Draft pull request
        </Checkbox>
        <Button size="small" disabled={isBlocked || text.title.trim() === ''} onClick={open}>
          Open pull request
        </Button>
      </div>
    </div>
  );
}

/** Follows the branch: each commit adds its subject. */
function useProposal(): PullRequestText {
  const [proposal, setProposal] = useState<PullRequestText>({ title: '', body: '' });
  const dirty = useStore(gitState, (now) => now.dirty);
  const ahead = useStore(gitState, (now) => now.ahead);
  const defaultBranch = useStore(gitState, (now) => now.defaultBranch);
  // biome-ignore lint/correctness/useExhaustiveDependencies: any of them may change what is proposed
  useEffect(() => {
    // Each run of the effect has its own flag, which the cleanup lowers before the next run and on
    // unmount. A slow answer for an older state thus can't replace a newer proposal.
    let isWanted = true;
    // A failure keeps the last proposal, at first the empty one.
    getPrDraft().then(
      ({ title, body }) => {
        if (isWanted) setProposal({ title, body });
      },
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [dirty, ahead, defaultBranch]);
  return proposal;
}
