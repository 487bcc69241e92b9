/*
 * Holds the forms for starting a copy and for sharing one, and the notice of why nothing could be
 * shared. What is typed lives in `ownBranch`, while `branchWork` tells what is under way and locks
 * the field. Both forms hand their words and callbacks to `BranchForm`, which treats Enter, Escape
 * and Cancel alike for both. The actions take no text from the form: they read it from the store
 * again.
 */
import { type ReactNode, useId } from 'react';
import { Alert, Button, onEscape, TextInput } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { branchWork } from '../stage/undertaking.ts';
import { useOpenBranch } from './open-branch.ts';
import { branchNameAsTyped, ownBranch, shareForReview, startNewWork } from './own-branch.ts';

const UNSHARED_FILES_SHOWN = 12;

export function StartForm({ disabled }: { disabled: boolean }) {
  const name = useStore(ownBranch, (now) => now.name);
  // Only a start makes this button show its loading state; other undertakings don't.
  const isStarting = useStore(branchWork, (now) => now.underWay === 'start');
  const { standing, title } = useOpenBranch();
  // Decides the hint: on these two the changes stay where they are, while for every other
  // standing, also 'unknown', they are said to come along.
  const staysHere = standing === 'own' || standing === 'joined';
  return (
    <BranchForm
      hint={
        staysHere
          ? `The new copy begins as the shared copy is now. What you have changed stays on ${title}.`
          : 'What you have changed here comes along to the new copy.'
      }
      label="Name of the new copy"
      placeholder="e.g. button-hover-fix"
      value={name}
      disabled={disabled}
      onChange={(typed) => ownBranch.set({ name: branchNameAsTyped(typed) })}
      onSubmit={startNewWork}
      onCancel={() => ownBranch.set({ form: null, name: '' })}
    >
      <Button type="submit" size="small" loading={isStarting} disabled={disabled || name === ''}>
        Start
      </Button>
    </BranchForm>
  );
}

/**
 * Cancel drops the notice about unshared files but keeps the title for the next opening. The
 * button also goes ahead with an empty title, for which `shareForReview` finds a substitute.
 */
export function ShareForm({ disabled }: { disabled: boolean }) {
  const title = useStore(ownBranch, (now) => now.title);
  const isSharing = useStore(branchWork, (now) => now.underWay === 'share');
  return (
    <BranchForm
      label="What changed"
      placeholder="What changed? e.g. Alert and Badge refresh"
      value={title}
      disabled={disabled}
      onChange={(typed) => ownBranch.set({ title: typed })}
      // By Enter in the field: an empty one may only have got the press that was meant for its opener.
      onSubmit={() => title.trim() && shareForReview()}
      onCancel={() => ownBranch.set({ form: null, unshared: null })}
    >
      <Button size="small" loading={isSharing} disabled={disabled} onClick={shareForReview}>
        Share
      </Button>
    </BranchForm>
  );
}

interface BranchFormProps {
  hint?: string;
  label: string;
  placeholder: string;
  value: string;
  disabled: boolean;
  onChange: (typed: string) => void;
  onSubmit: () => unknown;
  onCancel: () => void;
  /** The button that does it. */
  children: ReactNode;
}

function BranchForm({
  hint,
  label,
  placeholder,
  value,
  disabled,
  onChange,
  onSubmit,
  onCancel,
  children,
}: BranchFormProps) {
  // Any undertaking counts, not just this form's own. While one runs the field is read-only and
  // neither Escape nor Cancel closes the form, so the words are still there if it fails.
  const isWorking = useStore(branchWork, (now) => now.underWay !== null);
  const hintId = useId();
  return (
    <form
      className="work-stage__form"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        // Enter may submit without the caller's button having a say, so `disabled` is checked here
        // too.
        if (!disabled) onSubmit();
      }}
      onKeyDown={onEscape(() => isWorking || onCancel())}
    >
      <TextInput
        size="small"
        autoFocus
        autoComplete="off"
        aria-label={label}
        aria-describedby={hint && hintId}
        placeholder={placeholder}
        value={value}
        readOnly={isWorking}
        onChange={(event) => onChange(event.target.value)}
      />
      {children}
      <Button variant="tertiary" size="small" disabled={isWorking} onClick={onCancel}>
        Cancel
      </Button>
      {hint && (
        <p id={hintId} className="work-stage__hint">
          {hint}
        </p>
      )}
    </form>
  );
}

/** Why there is nothing to review, and the files that don't travel. */
export function Unshared() {
  const unshared = useStore(ownBranch, (now) => now.unshared);
  if (!unshared) return null;
  const { message, files } = unshared;
  // With 15 files this is 3: twelve are listed, then “…and 3 more”.
  const more = files.length - UNSHARED_FILES_SHOWN;
  return (
    <Alert variant="warning">
      {message}
      {files.length > 0 && (
        <ul className="work-stage__files">
          {files.slice(0, UNSHARED_FILES_SHOWN).map((file) => (
            <li key={file}>
              <code>{file}</code>
            </li>
          ))}
          {more > 0 && <li>…and {more} more</li>}
        </ul>
      )}
    </Alert>
  );
}
