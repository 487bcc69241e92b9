/*
 * Shows the form for a new version as a view of the `published` store: fields write straight into
 * it, and `publish` takes its input from there. While a suggestion is being made or a version
 * published, the fields are locked. Below them stand warnings on what the version will lack, which
 * are renewed after later sync passes for as long as the form is mounted. They inform and don't
 * block: the publish button needs just a version number and no work under way.
 */
import { useEffect, useId, useRef } from 'react';
import { branchesNow } from '../../branches/branches.ts';
import { backgroundSync } from '../../cloud/background-sync.ts';
import { reasonsOf } from '../../cloud/reasons.ts';
import { Alert, Button, Checkbox, Label, onEscape, TextArea, TextInput } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { leftOutOf } from './left-out.ts';
import { closePublishForm, publish, published, whyNotInstallable } from './published-releases.ts';
import { distributionTargetLabel } from './release-texts.ts';
import { TargetChoice } from './target-choice.tsx';

/**
 * Keeps a long list of warnings from pushing the buttons out of sight.
 */
const MOST_NAMED = 8;

/** Cuts a version. Everything is suggested, and anything can be changed. */
export function PublishForm() {
  const state = useStore(published, (now) => now);
  const { version, changelog, isSuggesting, isPublishing, isInstallable, brand, targets, refusal } = state;
  // A problem doesn't prevent publishing. It shows the checkbox unticked and locked but leaves
  // `isInstallable` in the store alone, so the user's choice shows again once the problem is gone.
  const problem = whyNotInstallable(state);
  const [versionId, changelogId, refusalId] = [useId(), useId(), useId()];
  const isWaiting = isPublishing || isSuggesting;
  const numberField = useRef<HTMLInputElement>(null);
  // Runs again whenever the waiting ends: after the suggestion has arrived, and after a refused
  // version, when the number is what has to be changed.
  useEffect(() => {
    // A field that can't be used yet takes no focus.
    if (!isWaiting) numberField.current?.focus();
  }, [isWaiting]);
  // Escape does nothing while publishing, just as Cancel is disabled then. Typing in the version
  // field clears the refusal, which was about the former number.
  return (
    <form
      className="published__form"
      // By Enter in a field: a version is for good, and takes a press on its own button.
      onSubmit={(event) => event.preventDefault()}
      onKeyDown={onEscape(() => isPublishing || closePublishForm())}
    >
      {problem !== null ? (
        <Alert variant="warning" heading="Product teams won’t be able to install this version">
          {problem}
        </Alert>
      ) : (
        brand !== null && (
          <p className="published__text">
            This version’s packages will be in the brand <strong>{brand}</strong>, the one that is open on the Tokens
            page.
          </p>
        )
      )}
      <div className="published__field">
        <Label htmlFor={versionId} size="small">
          Version
        </Label>
        <TextInput
          id={versionId}
          size="small"
          ref={numberField}
          className="published__number"
          placeholder={isSuggesting ? 'Suggesting…' : '1.0.0'}
          value={version}
          disabled={isWaiting}
          invalid={refusal !== null}
          aria-describedby={refusal === null ? undefined : refusalId}
          onChange={(event) => published.set({ version: event.currentTarget.value, refusal: null })}
        />
        {refusal !== null && (
          <p id={refusalId} className="published__refusal" role="alert">
            {refusal}
          </p>
        )}
      </div>
      <div className="published__field">
        <Label htmlFor={changelogId} size="small">
          What changed
        </Label>
        <TextArea
          id={changelogId}
          size="small"
          rows={5}
          placeholder={isSuggesting ? 'Drafting what changed…' : 'What changed in this version'}
          value={changelog}
          disabled={isWaiting}
          onChange={(event) => published.set({ changelog: event.currentTarget.value })}
        />
      </div>
      {targets.length > 0 && (
        <div className="published__row">
          <Checkbox
            size="small"
            checked={isInstallable && problem === null}
            disabled={isPublishing || problem !== null}
            onChange={(event) => published.set({ isInstallable: event.currentTarget.checked })}
          >
            Also make it installable
            {targets.length === 1 && targets[0] && ` (${distributionTargetLabel(targets[0])})`}
          </Checkbox>
          {targets.length > 1 && <TargetChoice disabled={isPublishing || (!isInstallable && problem === null)} />}
        </div>
      )}
      <p className="published__hint">
        {isSuggesting
          ? 'Working out the version number and writing up what changed…'
          : 'Both are suggested from what changed since the last version. Edit anything that reads wrong.'}
      </p>
      <LeftOut />
      <div className="published__row">
        <Button variant="secondary" size="small" disabled={isPublishing} onClick={closePublishForm}>
          Cancel
        </Button>
        <Button size="small" loading={isPublishing} disabled={isWaiting || !version.trim()} onClick={publish}>
          {isPublishing ? 'Publishing…' : `Publish ${version.trim() || 'version'}`}
        </Button>
      </div>
    </form>
  );
}

/** Whoever mends what was named sees that it is. */
function lookAgainAfterEachPass(): () => void {
  // Starts from the summary that is already there, so that a notification about something else,
  // with the same summary, doesn't pass for a finished pass.
  let last = backgroundSync.get().lastSummary;
  // Returns the function that unsubscribes, which the effect in `LeftOut` uses as its cleanup.
  return backgroundSync.subscribe(() => {
    const now = backgroundSync.get();
    // Compared by identity: a pass counts as new when it has put another summary object into the
    // store.
    const isNews = now.lastSummary !== last;
    // Noted before the return below. A pass that ends during a suggestion is thus used up, and
    // isn't taken for news at the next notification.
    last = now.lastSummary;
    // Until then the form waits for a pass of its own.
    if (!isNews || published.get().isSuggesting) return;
    // Replaces the whole list, so that reasons which have been settled disappear. The branch is
    // read anew, since it may have been switched while the form was open.
    published.set({ leftOut: leftOutOf({ branch: branchesNow().current, reasons: reasonsOf(now) }) });
  });
}

/** A version never changes, so nobody should find out afterwards. */
function LeftOut() {
  const leftOut = useStore(published, (now) => now.leftOut);
  const missing = useStore(published, (now) => now.unpublished?.missingImports);
  const alike = useStore(published, (now) => now.unpublished?.sharedNames);
  // No dependencies: one subscription per mounting, taken back on unmounting.
  useEffect(lookAgainAfterEachPass, []);
  return (
    <>
      <Faults heading="Not everything on this computer will be in the version" sentences={leftOut} />
      <Faults heading="The packages of this version can’t be built" sentences={missing ?? []} />
      <Faults heading="The packages of this version won’t have every component" sentences={alike ?? []} />
    </>
  );
}

function Faults({ heading, sentences }: { heading: string; sentences: readonly string[] }) {
  if (sentences.length === 0) return null;
  // Ten sentences show eight and "…and 2 more". With eight or fewer this is zero or negative, and
  // the last line is left out. The sentences are also the keys of the list, so they should differ
  // from one another.
  const more = sentences.length - MOST_NAMED;
  return (
    <Alert variant="warning" heading={heading}>
      <ul className="published__left-out">
        {sentences.slice(0, MOST_NAMED).map((sentence) => (
          <li key={sentence}>{sentence}</li>
        ))}
        {more > 0 && <li>…and {more} more</li>}
      </ul>
    </Alert>
  );
}
