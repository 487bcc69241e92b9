/*
 * Tells beside the element how a run stands, from sending through fixing to its result. The values
 * come from the run by way of the layer, and `usePopoverPosition` keeps the notice hidden until it
 * is measured. `phase` picks the icon and the words, while `changes` arrives a little later,
 * because the files are compared only after the agent is done.
 */
import './quick-fix.css';
import { Check, TriangleAlert, X } from 'lucide-react';
import { useRef } from 'react';
import type { CanvasRect } from '../../../common/canvas/protocol.ts';
import { counted } from '../../../common/text/counted.ts';
import { Button, Icon, Spinner } from '../../kit/kit.ts';
import { IconButton } from '../controls/icon-button.tsx';
import { type PopoverSurroundings, usePopoverPosition } from './popover-place.ts';
import type { QuickFixRun } from './quick-fix.ts';

interface QuickFixStatusProps extends PopoverSurroundings, Pick<QuickFixRun, 'phase' | 'isUnfinished' | 'changes'> {
  /**
   * Without one, the notice hangs from the top of the canvas.
   */
  anchor: CanvasRect | undefined;
  /** What the element is called. */
  label: string;
  onReview: () => void;
  /**
   * The layer passes `quickFix.close`, which clears the run from the state but doesn't stop the
   * agent.
   */
  onDismiss: () => void;
}

/** How a quick fix stands, beside its element. */
export function QuickFixStatus({
  anchor,
  label,
  phase,
  isUnfinished,
  changes,
  onReview,
  onDismiss,
  ...around
}: QuickFixStatusProps) {
  const notice = useRef<HTMLDivElement>(null);
  const style = usePopoverPosition(anchor, around, notice);
  const isDone = phase === 'done';
  // Even a stopped fix may have changed files, so this wording can stand beside the review button.
  const done = isUnfinished ? 'Stopped fixing' : 'Fixed';
  // `changes` has three cases: null shows neither button nor remark, an empty list says that no
  // file changed, and a filled one offers the review.
  return (
    <div ref={notice} role="status" className="quick-fix-status" style={style}>
      {isDone ? (
        <Icon icon={isUnfinished ? TriangleAlert : Check} size="small" />
      ) : (
        <Spinner size="small" announce={false} />
      )}
      <span className="quick-fix-status__text">
        {{ waiting: 'Sending', running: 'Fixing', done }[phase]} <code title={label}>{label}</code>
        {!isDone && '…'}
      </span>
      {changes && changes.length > 0 && (
        <Button variant="secondary" size="small" onClick={onReview}>
          {`Review ${counted(changes.length, 'change')}`}
        </Button>
      )}
      {changes?.length === 0 && <span className="quick-fix-status__note">no file changes here</span>}
      <IconButton icon={X} label="Dismiss" onClick={onDismiss} />
    </div>
  );
}
QuickFixStatus.displayName = 'QuickFixStatus';
