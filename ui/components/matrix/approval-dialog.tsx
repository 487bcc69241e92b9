/*
 * Lists the deviations of one component on one platform that await a decision, and hands them to
 * the caller when the user approves. The list is worked out from the props at each render, so a
 * caller that wants it to hold still must keep passing the same platform. Approval runs through
 * useAttempt, whose busy state locks the dialog and whose error appears below the list.
 */
import './approval-dialog.css';
import type { Deviation, PlatformComponentListing } from '../../../common/components/components.ts';
import { toDisplayText } from '../../../common/specs/value-text.ts';
import { Alert, Button, Modal } from '../../kit/kit.ts';
import { useAttempt } from '../../store/attempt.ts';
import { awaitingApproval } from './conformance.ts';

interface ApprovalDialogProps {
  componentName: string;
  platform: PlatformComponentListing | undefined;
  onClose: () => void;
  /**
   * Gets the very deviations that are listed, so nothing is approved that was not on show.
   */
  onApprove: (deviations: Deviation[]) => Promise<unknown>;
}

/** Only the designer says where a platform may differ from the spec. */
export function ApprovalDialog({ componentName, platform, onClose, onApprove }: ApprovalDialogProps) {
  const { error, isBusy, attempt } = useAttempt();
  // Empty if there is no platform, or no status for this component.
  const deviations = awaitingApproval(platform?.componentStatus[componentName]);
  const approve = async () => {
    // A failed approval leaves the dialog open, with the list still there for another try.
    if (await attempt(() => onApprove(deviations))) onClose();
  };
  return (
    <Modal
      open
      size="small"
      title={`May ${componentName} differ on ${platform?.name}?`}
      onOpenChange={() => !isBusy && onClose()}
      footer={
        <>
          <Button variant="secondary" size="small" disabled={isBusy} onClick={onClose}>
            Not now
          </Button>
          <Button size="small" loading={isBusy} disabled={isBusy} onClick={approve}>
            Approve
          </Button>
        </>
      }
    >
      <ul className="approval-dialog__deviations">
        {deviations.map((deviation) => (
          <li key={JSON.stringify(deviation)}>
            {deviation.section && <code className="approval-dialog__section">{toDisplayText(deviation.section)}</code>}
            <p>{toDisplayText(deviation.reason) || 'No reason is given.'}</p>
            {deviation.impact && <p className="approval-dialog__impact">{toDisplayText(deviation.impact)}</p>}
          </li>
        ))}
      </ul>
      {error && (
        <Alert variant="error" inverted>
          {error}
        </Alert>
      )}
    </Modal>
  );
}
ApprovalDialog.displayName = 'ApprovalDialog';
