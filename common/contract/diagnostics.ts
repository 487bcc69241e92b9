import type { DiagnosticsChoice, DiagnosticsPreferences } from '../product-metrics-types.ts';
import { family, operation, operationOf, outside } from './operation.ts';

export const diagnostics = family({
  getDiagnosticsPreferences: operation<void, DiagnosticsPreferences>(outside.bridgeOnly),
  configureDiagnostics: operation<DiagnosticsChoice, void>(outside.bridgeOnly),
  trackUsageEvent: operationOf<[name: string, details?: unknown], void>(outside.bridgeOnly),
});
