/*
 * Shows one of two small dialogs, depending on what the store of the branch gate holds: a notice
 * that waits for a running move, or a form that names a new branch. The form keeps only its own
 * draft, the last error and whether a creation is running. Every decision goes back through the
 * gate's functions. Both dialogs are rendered as open, so they go away only when the store
 * changes.
 */
import './branch-question.css';
import { useId, useState } from 'react';
import { DEFAULT_BRANCH } from '../../common/sync/branches.ts';
import { cloudFailureText } from '../bridge/cloud-failure.ts';
import { Button, Label, Modal, Spinner, TextInput } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import {
  type BranchQuestion,
  branchOff,
  branchQuestion,
  continueHere,
  dismissQuestion,
  isTaken,
} from './branch-gate.ts';
import { movement } from './movement.ts';
import { branchNameAsTyped, isBranchName } from './question/branch-name.ts';

/** Stands in front of work that would change a branch which takes changes only after a review. */
export function BranchQuestionDialog() {
  const { asked, isHeldUp } = useStore(branchQuestion, (now) => now);
  // Comes before the question, so the two dialogs never stand on top of each other.
  if (isHeldUp) return <HeldUp />;
  return asked && <Question {...asked} />;
}

function HeldUp() {
  // Stays null until a first step is reported, and outside the desktop shell no step ever is. The
  // general text stands in for it.
  const progress = useStore(movement, (now) => now.progress);
  return (
    <Modal
      open
      size="small"
      title="Another copy is being opened"
      onOpenChange={dismissQuestion}
      footer={
        <Button variant="secondary" onClick={dismissQuestion}>
          Don’t start it
        </Button>
      }
    >
      <p className="branch-question__introduction">
        Its files take the place of those here just now. What you asked for starts as soon as that is done.
      </p>
      <p className="branch-question__progress" role="status">
        <Spinner size="small" announce={false} />
        {progress ?? 'Working on it…'}
      </p>
    </Modal>
  );
}

function Question({ current, suggested, existing }: BranchQuestion) {
  // The submit button sits in the footer, outside the form, and belongs to it only through this
  // id. The label and the hint find the input by ids made from it.
  const id = useId();
  // The suggestion is only the starting value: while the dialog stays mounted, a later one doesn't
  // overwrite what was typed.
  const [typed, setTyped] = useState(suggested);
  const [error, setError] = useState<string | null>(null);
  const [isCreating, setIsCreating] = useState(false);
  const name = typed.trim();
  const isOfAll = current === DEFAULT_BRANCH;
  const isNameTaken = isTaken(name, existing);
  const mayCreate = isBranchName(name) && !isNameTaken && !isCreating;
  const create = async () => {
    // The form's submit event leads here too, so this doesn't rest on the disabled button alone.
    // It also keeps a second creation from starting beside the first.
    if (!mayCreate) return;
    setError(null);
    setIsCreating(true);
    // A refusal that is answered and an error that is thrown both end as text in the hint; null
    // means there is nothing to report. The draft stays, so the user can try again or change it.
    setError(await branchOff(name).catch(cloudFailureText));
    setIsCreating(false);
  };
  return (
    <Modal
      open
      size="small"
      className="branch-question"
      title="Start your own copy for this work?"
      onOpenChange={() => !isCreating && dismissQuestion()}
      footer={
        <>
          <Button variant="secondary" disabled={isCreating} onClick={continueHere}>
            Continue on {isOfAll ? 'the shared copy' : current}
          </Button>
          <Button form={id} type="submit" disabled={!mayCreate}>
            {isCreating ? 'Creating the copy…' : 'Create copy & start'}
          </Button>
        </>
      }
    >
      <form
        id={id}
        onSubmit={(event) => {
          // Otherwise the browser would send the form itself and load the page anew.
          event.preventDefault();
          void create();
        }}
      >
        <p className="branch-question__introduction">
          {isOfAll ? 'You are on the copy everyone shares. It' : <strong>{current}</strong>} only takes changes that
          were reviewed. Work on a copy of your own now, then share it for review when it's ready.
        </p>
        <div className="branch-question__field">
          <Label htmlFor={`${id}-name`}>Name of the new copy</Label>
          <TextInput
            id={`${id}-name`}
            autoFocus
            autoComplete="off"
            spellCheck={false}
            value={typed}
            disabled={isCreating}
            invalid={isNameTaken || error !== null}
            aria-describedby={`${id}-hint`}
            onChange={(event) => {
              // Cleaned with each keystroke: "feature/new button" stands in the field as
              // "feature-new-button".
              setTyped(branchNameAsTyped(event.target.value));
              // The error was about the name before this change.
              setError(null);
            }}
          />
          <p id={`${id}-hint`} className="branch-question__hint" role={error === null ? undefined : 'alert'}>
            {error ??
              (isNameTaken
                ? `A copy named "${name}" already exists.`
                : 'Letters, numbers, dots, hyphens and underscores. What you have changed here comes along.')}
          </p>
        </div>
      </form>
    </Modal>
  );
}
