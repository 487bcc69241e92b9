/*
 * Passes errors that the renderer reports straight on to the crash reporting.
 */
import { errorReports } from '../common/contract/error-reports.ts';
import { captureRendererError } from '../lib/diagnostics/crash-reporting.ts';
import { serve } from './serve.ts';

export const registerCrashReporting = () => serve(errorReports, { reportRendererError: captureRendererError });
