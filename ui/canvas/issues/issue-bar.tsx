/*
 * Shows one canvas problem at a time in a bar, with paging, details that unfold, dismissal and a
 * button that hands the fix to the agent. The list comes from the caller anew with each render;
 * the bar itself keeps only what was dismissed, the position and whether details are open. What is
 * shown is derived from both, so the position has to be brought back into range whenever the list
 * shrinks.
 */
import './issue-bar.css';
import { ChevronLeft, ChevronRight, CircleX, Info, Sparkle, TriangleAlert, X } from 'lucide-react';
import { useState } from 'react';
import { requestChange } from '../../agent/request-change.ts';
import { useAgentRunning } from '../../agent/run.ts';
import { Button, Icon } from '../../kit/kit.ts';
import { IconButton } from '../controls/icon-button.tsx';
import type { CanvasIssue } from './canvas-issues.ts';

const SEVERITY_ICONS = { error: CircleX, warning: TriangleAlert, info: Info };
/** What one line has room for. */
const SHORT_MESSAGE = 90;

/** A problem with another message is another problem: dismissing the one doesn't hide the other. */
const keyOf = ({ id, message }: CanvasIssue) => `${id}\n${message}`;

/** The problems of the canvas, one at a time. */
export function CanvasIssueBar({ issues }: { issues: CanvasIssue[] }) {
  const isAgentRunning = useAgentRunning();
  // Kept for as long as the bar is mounted. A problem that goes away and returns with the same
  // message stays dismissed.
  const [dismissed, setDismissed] = useState<ReadonlySet<string>>(new Set());
  const [position, setPosition] = useState(0);
  const [hasDetails, setHasDetails] = useState(false);
  const shown = issues.filter((issue) => !dismissed.has(keyOf(issue)));
  // With three problems and position 2, dismissing one leaves two, and the place becomes 1. For an
  // empty list the inner minimum is -1, which is raised to 0, and `issue` is then undefined.
  const place = Math.max(0, Math.min(position, shown.length - 1));
  // React allows setting state while rendering and renders again at once. The condition is needed:
  // without it this would repeat without end.
  if (place !== position) setPosition(place);
  const issue = shown[place];

  // The length is added because a remainder in JavaScript can be negative. Back from the first of
  // three is (0 - 1 + 3) % 3 = 2, the last.
  const turn = (step: number) => setPosition((place + step + shown.length) % shown.length);
  const dismiss = (key: string) => {
    // A new set, as React skips an update that hands it the same object.
    setDismissed(new Set([...dismissed, key]));
    // The next problem moves into this place and should start folded.
    setHasDetails(false);
  };
  return (
    <div className="canvas-issues" role="status">
      {issue && (
        <div className={`canvas-issues__bar canvas-issues__bar--${issue.severity}`}>
          {hasDetails && canUnfold(issue) && (
            <div className="canvas-issues__details">
              <p>{issue.message}</p>
              {issue.detail && <pre>{issue.detail}</pre>}
            </div>
          )}
          <div className="canvas-issues__line">
            <Icon icon={SEVERITY_ICONS[issue.severity]} size="small" className="canvas-issues__icon" />
            <strong className="canvas-issues__title">{issue.title}</strong>
            <span className="canvas-issues__message" title={issue.message}>
              {issue.message}
            </span>
            {canUnfold(issue) && (
              <button
                type="button"
                className="canvas-issues__more"
                aria-expanded={hasDetails}
                onClick={() => setHasDetails(!hasDetails)}
              >
                {hasDetails ? 'Less' : 'Details'}
              </button>
            )}
            {shown.length > 1 && <Pager place={place} count={shown.length} onTurn={turn} />}
            {issue.fixPrompt && (
              <Button
                size="small"
                leadingIcon={<Icon icon={Sparkle} />}
                disabled={isAgentRunning}
                title={isAgentRunning ? 'The agent is already working' : 'Ask the agent to fix this'}
                onClick={() => requestChange(issue.fixPrompt ?? '', `Fix this: ${issue.title}.`)}
              >
                {issue.fixLabel ?? 'Fix me'}
              </Button>
            )}
            <IconButton icon={X} label="Dismiss" onClick={() => dismiss(keyOf(issue))} />
          </div>
        </div>
      )}
    </div>
  );
}
CanvasIssueBar.displayName = 'CanvasIssueBar';

/**
 * A message of exactly 90 characters without detail doesn't unfold; one of 91 does.
 */
const canUnfold = ({ message, detail }: CanvasIssue) => message.length > SHORT_MESSAGE || !!detail;

/**
 * `place` counts from zero and is shown from one. Wrapping around at the ends is left to `onTurn`.
 */
function Pager({ place, count, onTurn }: { place: number; count: number; onTurn: (step: number) => void }) {
  return (
    <span className="canvas-issues__pager">
      <IconButton icon={ChevronLeft} label="Previous problem" onClick={() => onTurn(-1)} />
      {place + 1}/{count}
      <IconButton icon={ChevronRight} label="Next problem" onClick={() => onTurn(1)} />
    </span>
  );
}
