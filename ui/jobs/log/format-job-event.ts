import type { PlatformJobEvent } from '../../../common/platforms/platform-job.ts';

/** An event of a set-up job as a line of its log; empty for one that has nothing to say. */
export function formatJobEvent(event: PlatformJobEvent): string {
  switch (event.type) {
    case 'status':
      return `[${event.status}] ${event.message ?? ''}`.trim();
    case 'step':
      return `> ${event.step}`;
    case 'error':
      return `! ${event.message}`;
    case 'log':
      return (event.message ?? '').trimEnd();
    default:
      return '';
  }
}
