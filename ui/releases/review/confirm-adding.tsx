/*
 * Shows the question that stands between a change request and the shared copy: what would change,
 * which clashing texts need a decision, and the buttons to go on or cancel. The diff, its error
 * and the choices come in through the confirmation from the store, so this code keeps no copy of
 * them. A choice goes out through chooseText and returns as a new confirmation, which is what
 * enables the add button once every clash has a side. addForEveryone then reads the choices from
 * the store itself, not from here.
 */
import { useEffect, useId, useRef } from 'react';
import type { ChangeRequest, ChangeRequestDiff, TextDifference } from '../../../common/sync/change-requests.ts';
import { counted } from '../../../common/text/counted.ts';
import { branches } from '../../branches/branches.ts';
import { Button, bringIntoView, focusPart, Spinner } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';
import { platforms } from '../../workspace/platforms.ts';
import { overruledNote } from '../merges/merge-texts.ts';
import { branchReference, unitLabel } from '../stage/branch-names.ts';
import { addForEveryone, type Confirmation, chooseText, closeConfirmation } from './change-requests.ts';
import { TEXT_LABELS, TextChoiceField } from './text-choice.tsx';

interface ConfirmAddingProps {
  request: ChangeRequest;
  confirmation: Confirmation;
  /**
   * Blocks adding, but not cancelling.
   */
  disabled: boolean;
}

export function ConfirmAdding({ request, confirmation, disabled }: ConfirmAddingProps) {
  const { diff, error, choices } = confirmation;
  const all = useStore(branches, (now) => now.all);
  // Texts that changed without clashing need no decision and appear only in the list of changes.
  // While the diff is null this is empty, and an empty list puts no condition on the button.
  const clashing = diff?.texts.filter(({ clashes }) => clashes.length > 0) ?? [];
  // Matches on seen, the same key that chooseText replaces by. It is undefined until a side is
  // chosen, and the button relies on that: with two clashes and one choice, every(sideFor) fails.
  const sideFor = ({ seen }: TextDifference) => choices.find((choice) => choice.seen === seen)?.side;
  const question = useRef<HTMLElement>(null);
  // A generated id keeps the link between the section and its description unique on the page.
  const textId = useId();
  // Focus moves once, when the question appears, so that a diff arriving later doesn't pull it
  // away from where the reader is. The void matters because React takes a value returned from an
  // effect for its cleanup.
  useEffect(() => void focusPart(question.current), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: once all of it is there, it needs more room
  useEffect(() => bringIntoView(question.current), [diff]);
  return (
    <section
      ref={question}
      className="review-stage__confirmation"
      aria-label={`Add “${request.title}”`}
      aria-describedby={textId}
    >
      {diff ? (
        <>
          <Changes {...diff} />
          {diff.overruledTokens?.length ? (
            <p className="review-stage__text">
              {overruledNote(diff.overruledTokens, branchReference(request.target, all))}
            </p>
          ) : null}
        </>
      ) : error !== null ? (
        <p className="review-stage__text">What this changes can't be shown now. {error}</p>
      ) : (
        <p className="release-stage__progress" role="status">
          <Spinner size="small" announce={false} />
          Working out what this changes…
        </p>
      )}
      {clashing.map((difference) => (
        <TextChoiceField
          key={difference.kind}
          difference={difference}
          source={branchReference(request.source, all)}
          target={branchReference(request.target, all)}
          chosen={sideFor(difference)}
          onChoose={(side) => chooseText({ seen: difference.seen, side })}
        />
      ))}
      <div id={textId} className="review-stage__question">
        {request.status !== 'approved' && <p className="review-stage__warning">No one has approved this yet.</p>}
        <p className="review-stage__text">
          This changes the shared copy for everyone. You'll be moved onto it, and “{request.source}” closes. Every
          version is kept.
        </p>
      </div>
      <div className="review-stage__actions">
        <Button size="small" disabled={disabled || !clashing.every(sideFor)} onClick={() => addForEveryone(request)}>
          Add for everyone
        </Button>
        <Button variant="tertiary" size="small" onClick={closeConfirmation}>
          Cancel
        </Button>
      </div>
    </section>
  );
}

/** Each copy counts its own versions: where both have changed a component, the numbers say nothing. */
function versions(source: number, target: number): string {
  // From target 3 to source 5 reads “v3 → v5”. A target of 0 has no number to show, so source 1
  // reads “v? → v1”. With both at 4 it is just “changed”.
  return target < source ? `v${target || '?'} → v${source}` : 'changed';
}

function Changes({ components, tokenChanges, texts }: ChangeRequestDiff) {
  const allPlatforms = useStore(platforms, (now) => now.all);
  // The platform is named only where it tells rows apart: a component changed on two platforms
  // gets “on …” in both rows, while one changed on a single platform keeps its plain label.
  const nameOf = ({ name, platform }: (typeof components)[number]) => {
    const label = unitLabel(name);
    const isOnSeveral = components.some((other) => other.name === name && other.platform !== platform);
    // Falls back to the id when the platform isn't among the known ones; without an id either, the
    // label stands alone.
    const platformName = allPlatforms.find(({ id }) => id === platform)?.name ?? platform;
    return isOnSeveral && platformName ? `${label} on ${platformName}` : label;
  };
  // tokenChanges is already a count, while the other two are lists. Two components, three token
  // changes and no texts make 5, so the list is shown; only a sum of 0 gives the sentence.
  if (components.length + tokenChanges + texts.length === 0) {
    return <p className="review-stage__text">No component or token changes found</p>;
  }
  return (
    <ul className="review-stage__changes">
      {texts.map(({ kind }) => (
        <li key={kind}>
          <strong>{TEXT_LABELS[kind]}</strong>
          <span>changed</span>
        </li>
      ))}
      {components.map((component) => (
        <li key={`${component.platform} ${component.name}`}>
          <strong>{nameOf(component)}</strong>
          <span>{component.kind === 'added' ? 'new' : versions(component.sourceVersion, component.targetVersion)}</span>
        </li>
      ))}
      {tokenChanges > 0 && <li>{counted(tokenChanges, 'token change')}</li>}
    </ul>
  );
}
