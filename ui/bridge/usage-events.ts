import { getBridge, isDesktopShell } from './shell.ts';

/** Records one usage event, if the user shares them. Never fails and never waits. */
export function trackUsageEvent(name: string, details: { durationMs?: number; workflow?: string } = {}): void {
  if (!isDesktopShell()) return;
  getBridge()
    .invoke('trackUsageEvent', name, details)
    .catch(() => {});
}
