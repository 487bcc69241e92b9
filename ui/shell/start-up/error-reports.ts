import { errorReports } from '../../../common/contract/error-reports.ts';
import { client } from '../../bridge/client.ts';
import { isDesktopShell } from '../../bridge/shell.ts';

const report = client(errorReports.reportRendererError);

const LEAST_MS_BETWEEN_REPORTS = 1000;
let lastReport = 0;

/** Tells the services of a failure in this window; they decide whether it leaves the machine. Never throws. */
export function reportRendererError(value: unknown): void {
  if (!isDesktopShell()) return;
  const now = Date.now();
  // A failure that repeats on every frame would flood the services.
  if (now - lastReport < LEAST_MS_BETWEEN_REPORTS) return;
  lastReport = now;
  const stack = value instanceof Error ? value.stack : undefined;
  report({ stack }).catch(() => {});
}

export function installErrorReporting(): void {
  window.addEventListener('error', ({ error }) => reportRendererError(error));
  window.addEventListener('unhandledrejection', ({ reason }) => reportRendererError(reason));
}
