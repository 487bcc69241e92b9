import type { DiagnosticsChoice, DiagnosticsPreferences } from '../account/product-metrics-types.ts';
import { family, operation, operationOf, outside } from './operation.ts';
import { anything, flag, record, saying, text } from './shapes.ts';

export const diagnostics = family({
  getDiagnosticsPreferences: operation<void, DiagnosticsPreferences>(outside.bridgeOnly),
  configureDiagnostics: operation<DiagnosticsChoice, void>(
    outside.bridgeOnly,
    saying('Choose which diagnostics to share.', record({ usageEnabled: flag, errorsEnabled: flag })),
  ),
  trackUsageEvent: operationOf<[name: string, details?: unknown], void>(outside.bridgeOnly, text, anything()),
});
