import type { ProductEventName, Workflow } from '../../common/account/product-metrics-types.ts';
import { getBridge, isDesktopShell } from './shell.ts';

/** Records one usage event, if the user shares them. Never fails and never waits. */
export function trackUsageEvent(
  name: ProductEventName,
  details: { durationMs?: number; workflow?: Workflow } = {},
): void {
  if (!isDesktopShell()) return;
  getBridge()
    .invoke('trackUsageEvent', name, details)
    .catch(() => {});
}
