/*
 * Declares the reading and changing of diagnostics preferences and the tracking of usage events,
 * all through the bridge alone.
 */
import type { DiagnosticsPreferences } from '../account/product-metrics-types.ts';
import { family, operation, outside } from './operation.ts';
import { anything, flag, record, saying, text } from './shapes.ts';

/**
 * Both flags are required together, so a caller that changes one has to send the other as well.
 */
export const diagnostics = family({
  getDiagnosticsPreferences: operation<DiagnosticsPreferences>(outside.bridgeOnly),
  configureDiagnostics: operation<void>(outside.bridgeOnly).taking(
    saying('Choose which diagnostics to share.', record({ usageEnabled: flag, errorsEnabled: flag })),
  ),
  trackUsageEvent: operation<void>(outside.bridgeOnly).taking(text, anything<unknown>()),
});
