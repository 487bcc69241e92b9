/*
 * Turns the status of a change request into a badge, looking up both its wording and its colour in
 * one table.
 */
import type { ChangeRequest } from '../../../common/sync/change-requests.ts';
import { Badge, type BadgeVariant } from '../../kit/kit.ts';

/**
 * Keyed by the status type, so a status added there won't compile until it has a label here.
 */
const STATUSES: Record<ChangeRequest['status'], { label: string; variant: BadgeVariant }> = {
  open: { label: 'Waiting for review', variant: 'info' },
  approved: { label: 'Approved', variant: 'success' },
  changes_requested: { label: 'A teammate asks for changes', variant: 'warning' },
  merged: { label: 'Added', variant: 'success' },
  closed: { label: 'Closed', variant: 'neutral' },
};

export function RequestStatus({ status }: Pick<ChangeRequest, 'status'>) {
  const { label, variant } = STATUSES[status];
  return (
    <Badge variant={variant} size="xx-small">
      {label}
    </Badge>
  );
}
