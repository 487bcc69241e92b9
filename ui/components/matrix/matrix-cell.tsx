/*
 * Draws the cells of the component matrix: how a component stands on a platform, or an offer to
 * port it there. The cells keep no state and report each click through a callback, so the caller
 * decides what is locked and what is being recorded. The status decides which actions appear,
 * except that a deviation awaiting approval takes precedence over it.
 */
import { MoveRight } from 'lucide-react';
import type { ReactNode } from 'react';
import type { ConformanceStatus, ConformanceSummary } from '../../../common/components/components.ts';
import { Button, Icon } from '../../kit/kit.ts';
import { awaitingApproval, CONFORMANCE_ICONS, CONFORMANCE_LABELS, conformanceNote } from './conformance.ts';

interface StatusCellProps {
  /**
   * Undefined if nothing is known of the component here, which is shown as unknown.
   */
  summary: ConformanceSummary | undefined;
  /** This cell's own record is being written. */
  isRecording: boolean;
  /**
   * Locks all actions of the cell, whereas isRecording alters just the Record button.
   */
  disabled: boolean;
  onRecord: () => void;
  /**
   * Both Review and Resolve call it.
   */
  onReview: () => void;
  onApprove: () => void;
}

/**
 * Awaited deviations bring Approve and Resolve, whatever the status. Otherwise unknown brings
 * Record and Review, stale and failing bring Resolve, and synced and deviated bring no action.
 */
export function StatusCell({ summary, isRecording, disabled, onRecord, onReview, onApprove }: StatusCellProps) {
  // Comes first, as a spec that can't be read leaves nothing to compare with: neither a status nor
  // an action is shown.
  if (summary?.specProblem) {
    return (
      <span className="component-matrix__none" title={summary.specProblem}>
        spec can’t be read
      </span>
    );
  }
  // Also keeps Record away from an unknown component whose deviations are still open.
  const isAwaited = awaitingApproval(summary).length > 0;
  const status = summary?.status ?? 'unknown';
  // The cell names two libraries and counts the rest: a, b and c become "a, b +1". The tooltip has
  // them all.
  const libraries = summary?.implementation?.libraries ?? [];
  return (
    <div className="component-matrix__cell">
      <ConformanceLabel status={status} title={conformanceNote(status, summary)} />
      {libraries.length > 0 && (
        <span className="component-matrix__libraries" title={`Implementation detail: ${libraries.join(', ')}`}>
          {libraries.slice(0, 2).join(', ')}
          {libraries.length > 2 && ` +${libraries.length - 2}`}
        </span>
      )}
      {isAwaited && (
        <CellAction title="See how it differs from the spec, and approve that" disabled={disabled} onClick={onApprove}>
          Approve
        </CellAction>
      )}
      {status === 'unknown' && !isAwaited && (
        <>
          <CellAction
            title="Create .corvalen.json metadata and mark this implementation against the current spec"
            loading={isRecording}
            disabled={disabled}
            onClick={onRecord}
          >
            {isRecording ? 'Recording' : 'Record'}
          </CellAction>
          <CellAction
            title="Ask the agent to compare this implementation with the current spec"
            disabled={disabled}
            onClick={onReview}
          >
            Review
          </CellAction>
        </>
      )}
      {(status === 'stale' || status === 'failing' || isAwaited) && (
        <CellAction
          title="Ask the agent to bring this implementation up to the current spec"
          disabled={disabled}
          onClick={onReview}
        >
          Resolve
        </CellAction>
      )}
    </div>
  );
}

interface PortCellProps {
  /** The name of the platform that the component would come from. */
  from: string;
  disabled: boolean;
  onPort: () => void;
}

export function PortCell({ from, disabled, onPort }: PortCellProps) {
  return (
    <div className="component-matrix__cell">
      <Button
        className="component-matrix__action component-matrix__action--port"
        variant="ghost"
        size="small"
        leadingIcon={<Icon icon={MoveRight} />}
        title={`Port from ${from}`}
        disabled={disabled}
        onClick={onPort}
      >
        Port
      </Button>
    </div>
  );
}

/**
 * The status picks the class, the icon and the text together, so colour is not all that tells one
 * from another.
 */
export function ConformanceLabel({ status, title }: { status: ConformanceStatus; title?: string }) {
  return (
    <span className={`component-matrix__status component-matrix__status--${status}`} title={title}>
      <Icon icon={CONFORMANCE_ICONS[status]} size="small" />
      {CONFORMANCE_LABELS[status]}
    </span>
  );
}

interface CellActionProps {
  title: string;
  loading?: boolean;
  disabled: boolean;
  onClick: () => void;
  children: ReactNode;
}

/**
 * The look is set after the spread, so props can't override it.
 */
function CellAction(props: CellActionProps) {
  return <Button {...props} className="component-matrix__action" variant="tertiary" size="small" />;
}
