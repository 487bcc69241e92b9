/*
 * Supplies the words, badge colours and time texts that the work order views share. The functions
 * keep no state, and input they don't know gets a fallback: a foreign status is shown as it is
 * written, an unreadable date likewise.
 */
import type { WorkOrderSummary } from '../../../common/project/work-orders.ts';
import type { BadgeVariant } from '../../kit/kit.ts';

/**
 * Sets the order of the choices in the edit form, which adds the order's own status if it isn't
 * among them.
 */
export const WORK_ORDER_STATUSES = ['open', 'in_progress', 'completed', 'archived'];

const STATUS_LABELS: Record<string, string> = {
  open: 'Open',
  in_progress: 'In progress',
  completed: 'Completed',
  archived: 'Archived',
};
const WORK_ORDER_STATUS_BADGES: Record<string, BadgeVariant> = {
  open: 'info',
  in_progress: 'warning',
  completed: 'success',
  archived: 'neutral',
};

/** Another program may have written a status of its own. */
export const workOrderStatusLabel = (status: string) => STATUS_LABELS[status] ?? status;
export const workOrderStatusBadge = (status: string) => WORK_ORDER_STATUS_BADGES[status] ?? 'neutral';

type About = Pick<WorkOrderSummary, 'artifactKind' | 'artifactName' | 'componentName'>;

/**
 * `||` also passes over an empty artifact name, not just a missing one.
 */
export function workOrderArtifactName({ artifactName, componentName }: About): string | undefined {
  return artifactName || componentName;
}

/**
 * Check for a name first, or the label ends in "undefined". Any kind but `recipe`, even a missing
 * one, is called a component.
 */
export function workOrderArtifactLabel(order: About): string {
  return `${order.artifactKind === 'recipe' ? 'Recipe' : 'Component'}: ${workOrderArtifactName(order)}`;
}

/** To the nearest unit: "just now", "5m ago", "2h ago", "12d ago". */
export function workOrderTimeAgo(time: string, now = Date.now()): string {
  // Each step rounds the already rounded unit: 40 seconds give 1m, 90 minutes give 2h, 36 hours
  // give 2d. A time in the future comes out below 1 and reads "just now".
  const minutes = Math.round((now - Date.parse(time)) / 60_000);
  if (minutes < 1) return 'just now';
  if (minutes < 60) return `${minutes}m ago`;
  const hours = Math.round(minutes / 60);
  return hours < 24 ? `${hours}h ago` : `${Math.round(hours / 24)}d ago`;
}

/** As it stands when it can't be read. */
export function formatDateTime(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? time : date.toLocaleString();
}

export function truncateText(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length)}…` : text;
}
