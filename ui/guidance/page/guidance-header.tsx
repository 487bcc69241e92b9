/*
 * Shows the title, how much of the token budget the draft takes, and a button that asks before it
 * deletes. The first click only changes the label; a later one calls `onDelete`, provided that the
 * question has been on screen for `READING_MS`. Losing the focus withdraws the question. A summary
 * from the background sync adds a hint while the question stands, but does not change what the
 * clicks do.
 */
import { useEffect, useRef, useState } from 'react';
import { GUIDANCE_TOKEN_BUDGET, SYSTEM_GUIDANCE_FILENAME } from '../../../common/project/system-guidance.ts';
import { backgroundSync } from '../../cloud/background-sync.ts';
import { Button, Heading } from '../../kit/kit.ts';
import { useStore } from '../../store/store.ts';

/** What a button asks has to be read before it counts as answered. */
const READING_MS = 500;

export interface GuidanceHeaderProps {
  estimate: number;
  isSaving: boolean;
  onDelete: () => void;
}

export function GuidanceHeader({ estimate, isSaving, onDelete }: GuidanceHeaderProps) {
  return (
    <header className="guidance-page__header">
      <div className="guidance-page__title">
        <Heading level="h1" size="subsection">
          System Guidance
        </Heading>
        <p className="guidance-page__hint">
          The system's committed voice. Agents follow it over platform conventions; an explicit user request overrides
          it. Saved to <code>{SYSTEM_GUIDANCE_FILENAME}</code> at the project root.
        </p>
      </div>
      <BudgetMeter estimate={estimate} />
      <DeleteButton disabled={isSaving} onDelete={onDelete} />
    </header>
  );
}

/**
 * The bar stops at full width while the text tells the real number: at a budget of 1000, an
 * estimate of 250 fills 25%, and 1500 fills 100% beside "~1500 / 1000 tokens". Exactly 1000 fills
 * the bar without counting as over.
 */
function BudgetMeter({ estimate }: { estimate: number }) {
  const isOver = estimate > GUIDANCE_TOKEN_BUDGET;
  return (
    <div
      className={`guidance-page__budget ${isOver ? 'guidance-page__budget--over' : ''}`.trim()}
      title="This document rides into every generation prompt. Keep it a contract, not a wiki — long-form guidance belongs in docs pages."
    >
      <span>{`~${estimate} / ${GUIDANCE_TOKEN_BUDGET} tokens`}</span>
      <span className="guidance-page__budget-track" aria-hidden="true">
        <span style={{ width: `${Math.min(100, (100 * estimate) / GUIDANCE_TOKEN_BUDGET)}%` }} />
      </span>
    </div>
  );
}

/** Asks by its own label: the second click deletes. */
function DeleteButton({ disabled, onDelete }: { disabled: boolean; onDelete: () => void }) {
  const [isAsking, setIsAsking] = useState(false);
  const isInCloud = useStore(backgroundSync, (now) => now.lastSummary !== null);
  /** When the question was on the screen. A machine at work shows it long after the click. */
  const askedAt = useRef(Number.POSITIVE_INFINITY);
  // Until a frame comes, the time is infinite, so a click minus that time is never long enough.
  // The cleanup cancels a waiting frame and restores infinity; otherwise the time of a withdrawn
  // question would count for the next one.
  useEffect(() => {
    if (!isAsking) return;
    const frame = requestAnimationFrame(() => {
      askedAt.current = performance.now();
    });
    return () => {
      cancelAnimationFrame(frame);
      askedAt.current = Number.POSITIVE_INFINITY;
    };
  }, [isAsking]);
  return (
    <>
      <Button
        variant={isAsking ? 'danger' : 'secondary'}
        size="small"
        disabled={disabled}
        onBlur={() => setIsAsking(false)}
        onClick={({ timeStamp }) => {
          // `timeStamp` tells when the click happened, not when it was handled, and runs on the
          // same clock as `performance.now()`. With the question shown at 1000, a click at 1300 is
          // ignored and the question stays; one at 1500 deletes.
          if (!isAsking) setIsAsking(true);
          // The second click of a double click was meant for the first label.
          else if (timeStamp - askedAt.current >= READING_MS) onDelete();
        }}
      >
        {isAsking ? 'Confirm delete' : 'Delete'}
      </Button>
      <p className="guidance-page__hint guidance-page__return" role="status">
        {isAsking &&
          isInCloud &&
          'Your team keeps this guidance, and it comes back here within seconds. To drop a rule for everyone, clear its field and save.'}
      </p>
    </>
  );
}
